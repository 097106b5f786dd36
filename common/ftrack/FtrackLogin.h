// Who is logged in to which ftrack server. There is one log-in for all windows, which lasts until the server
// refuses it. GUI thread: requests take their copies when they are made.
#pragma once

#include <functional>
#include <string>
#include <vector>

struct TrackerReply;

struct FtrackConnection {
    std::string serverUrl, userName, apiKey;

    bool operator==(const FtrackConnection&) const = default;
};

struct FtrackLogin {
    FtrackConnection connection; ///< of the log-in that succeeded
    std::string userId;
    bool loggedIn = false;
    bool loginRunning = false;

    /// When the server refuses the key, the user is logged out.
    bool IsEndedBy(const TrackerReply& answer);
    std::function<void()> onRefused = [] {}; ///< told once, whoever had asked the server

    static FtrackLogin& GetInstance();
};

FtrackConnection GetSavedFtrackConnection(); ///< from the preferences
void SaveFtrackConnection(const FtrackConnection& connection);

/// The accounts that the tracker's own desktop program has on this computer.
std::vector<FtrackConnection> LoadFtrackConnectAccounts();
/// When it has exactly one, that fills the preferences that are empty. They are not saved.
void AdoptFtrackConnectAccount();
