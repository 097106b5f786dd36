// Media that lies on a tracker's server and comes into the session by a download. GUI thread.
#pragma once

#include <functional>
#include <memory>
#include <string>

class FileTransferAccount;
class SessionState;
struct MovieListEntry;

/// What a tracker's preferences say about its downloads.
struct HostedMediaSettings {
    bool watermark = false; ///< http and https addresses go through the watermarking service
    bool temporary = true;  ///< the file gets a random name and is deleted when the program ends
    bool encrypt = false;
    bool useProxy = false;
    bool requireLogin = false; ///< each participant fetches the media with a log-in of their own
    bool isOffline = false;    ///< the session is
};

/// The account that fetches the address; null when no kind of account can.
std::shared_ptr<FileTransferAccount> MakeHostedAccount(const std::string& url,
                                                       const HostedMediaSettings& settings);

/// The item's film comes from a server, or will, once its tracker has told the address again.
bool IsHosted(const MovieListEntry& item);

/// The item's address is a link that a tracker signs and renews, or no film lies there yet.
bool HasRenewableAddress(const MovieListEntry& item);

/// One of the items that `isOfTracker` chooses is still to be downloaded, and is to be stored encrypted.
bool HasEncryptedHostedMedia(SessionState& state,
                             const std::function<bool(const MovieListEntry&)>& isOfTracker);
