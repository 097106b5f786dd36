#pragma once

#include <functional>
#include <string>

/// The window that lists the account's sessions, as SessionManagerController knows it. GUI thread.
class ISessionManagerView
{
public:
    virtual ~ISessionManagerView() = default;

    struct Session {
        std::string key;
        std::string name;
        int participants = 0;
    };
    virtual void AddSession(const Session& session) = 0; ///< nothing when it is listed
    virtual void UpdateSession(const Session& session) = 0;
    virtual void RemoveSession(const std::string& key) = 0;
    virtual void ClearSessions() = 0;
    virtual bool HasSession(const std::string& key) const = 0; ///< in any case, with or without a host

    /// As soon as no question is open. `shown` is called when it is there.
    virtual void Show(std::function<void()> shown) = 0;
    virtual void Hide() = 0;
    virtual bool IsShown() const = 0;

    virtual void UpdateControls() = 0;  ///< a session key was asked for, or has come
    virtual void RefreshControls() = 0; ///< everything that the state allows is possible again
    virtual void ShowInvalidSessionKey() = 0;
    virtual void ShowSessionAlreadyRunning() = 0;
    virtual void ShowSessionFull() = 0;
    virtual void ShowSeatLimit() = 0;
    virtual void ShowAccountExpired() = 0;
    virtual void ShowDisconnected() = 0;
    virtual void ShowRefusal(const std::string& header, const std::string& reason) = 0;
};
