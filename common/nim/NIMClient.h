#pragma once

#include "common/foundations/JSONValue.h"
#include "common/nim/NIMRecord.h"
#include "common/nim/NimSettings.h"
#include "common/trackers/TrackerRequests.h"

#include <functional>
#include <string>

struct NIMReply {
    bool isOk = false; ///< an answer came, with a status of success
    bool timedOut = false;
    std::string text;
    JSONValue value;   ///< null when the text is no JSON
    std::string error; ///< the server's refusal

    bool IsKeyRefused() const; ///< the server wants a key, or another one
};

/// The user at a NIM server, for all windows. Requests go without the key until the server asks for it; the
/// request is then repeated, and all later ones carry the key. GUI thread.
///
///     client.Query(requests, "getShows&ID=7", [](const NIMReply& reply) { ... });
///
/// Each window brings its own TrackerRequests, which must not outlive the client.
class NIMClient
{
public:
    using Handler = std::function<void(const NIMReply&)>;

    const NimSettings& GetSettings() const { return settings; }
    void SetServer(const std::string& url, const std::string& user); ///< another one has another user id
    void SetKey(const std::string& key) { settings.key = key; }

    void ForgetUserId() { userId = -1; }
    int GetUserId() const { return userId; } ///< -1 until it is known
    enum class Identity { Known, SetupNeeded, KeyNeeded };
    /// Answers at once when the id is known, or when server or user are not.
    void RequestUserID(TrackerRequests& requests, std::function<void(Identity)> done);

    /// `query` is what follows "q=", with its values encoded.
    void Query(TrackerRequests& requests, const std::string& query, Handler handler);
    /// The same as a POST, with the picture unless that is empty or cannot be read.
    void Upload(TrackerRequests& requests, const std::string& query, const std::string& imagePath,
                Handler handler);

    /// The address of an icon or a film.
    std::string GetFileUrl(const std::string& path) const;
    void DownloadIcon(TrackerRequests& requests, const std::string& url,
                      std::function<void(const std::string& bytes)> deliver);

private:
    CurlHandle MakeRequest(const std::string& url) const;
    void Send(TrackerRequests& requests, TrackerLane& lane, std::function<CurlHandle()> makeRequest,
              Handler handler);

    NimSettings settings = ReadNimPreferences();
    int userId = -1;
    bool sendsKey = false;
};
