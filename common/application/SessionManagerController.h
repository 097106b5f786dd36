#pragma once

#include "common/application/ISessionManagerView.h"

#include <memory>
#include <string>

/// Keeps the list of the account's sessions, in a window that is hidden until the user has none open. Made
/// with the first log-in with an account. GUI thread.
class SessionManagerController
{
public:
    explicit SessionManagerController(std::shared_ptr<ISessionManagerView> view);

    void ShowSessionManager();
    void HideSessionManager();

    void AddSession(const ISessionManagerView::Session& session);
    void UpdateSession(const ISessionManagerView::Session& session);
    void RemoveSession(const std::string& key);
    void ClearSessions();
    bool HasSession(const std::string& key) const { return view->HasSession(key); }

    // These show a message, but only while the window is shown.
    void OnInvalidSessionKey();
    void OnSessionAlreadyRunning(); ///< once, until a new key is granted or the window comes up again
    void OnSeatLimitReached();
    void OnAccountExpired();
    void ShowSessionFull();
    void ShowDisconnected();
    void ShowRefusal(const std::string& header, const std::string& reason);
    void ResetAlreadyRunning();

    void UpdateControls(); ///< a session key was asked for, or refused

private:
    void RequestKeyIfShown();

    const std::shared_ptr<ISessionManagerView> view;
    bool alreadyRunningShown = false;
};
