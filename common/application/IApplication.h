#pragma once

#include "common/foundations/UserPassword.h"

#include <memory>
#include <optional>
#include <string>

class IBusyBox;
class ISessionManagerView;

/// What the core asks of the program's windows. GUI thread only. Tests answer from a list.
class IApplication
{
public:
    virtual ~IApplication() = default;

    /// Hides all windows, and ends the main loop as soon as the caller has returned to it.
    virtual void Exit() = 0;
    virtual IBusyBox& BusyBox() = 0;

    virtual void ShowMessage(const std::string& message, const std::string& header) = 0;
    static constexpr int FirstButton = 2;
    /// 2, 8 or 4 for the first, second or third button; 0 when the program ended the box.
    virtual int Ask(const std::string& message, const std::string& header, const char* first,
                    const char* second, const char* third = "") = 0;

    /// A dialog other than the start dialog waits for the user. When it has closed, the application calls
    /// SessionLife::OpenWaitingUris.
    virtual bool IsAsking() const = 0;

    virtual void ShowUpToDateDialog(const std::string& versions) = 0;
    virtual void ShowNewVersionDialog(const std::string& latest) = 0;

    // -- Logging in

    /// Another session takes the place of the open one, which can be saved first. False: the user stays. An
    /// empty session goes without a question.
    virtual bool AskToReplaceSession() = 0;
    /// What the proxy on the way to the server wants to know. Nothing when the user gives up.
    virtual std::optional<UserPassword> AskProxyLogin() = 0;
    /// The log-in of a managed session: the key of its room, or nothing when the user gives up.
    virtual std::string RunGuestAuthentication(const std::string& managedKey) = 0;
    /// The account has a session running elsewhere. False: the program is to end.
    virtual bool AskToGoOffline() = 0;
    virtual void ShowAccountExpired() = 0;
    virtual std::shared_ptr<ISessionManagerView> CreateSessionManagerView() = 0; ///< hidden
};
