#pragma once

#include "common/operations/ISessionView.h"
#include "widgets/login/OfflineLoginDialog.h"

class SessionFrame;

/// The start dialog, again and again until the user is in a session, has opened one, or gives up.
class LoginLoop
{
public:
    explicit LoginLoop(SessionFrame& frame) : frame(frame) {}

    void Run(const std::string& userName);    ///< of somebody who is to log in; may be empty
    void End(ISessionView::LoginEnd reason);  ///< somebody gets in without the dialog
    void Forget() { remembered = {}; }        ///< what was typed last
    void OfferToJoin(const std::string& key); ///< when the dialog opens next

    /// Once a room was joined: for its owner the service is asked for the key that guests type, behind the
    /// wait box.
    void TakeManagedKey();

private:
    void Join(const std::string& key);
    bool LogOn(const std::string& userName, const std::string& password);
    void Pause();

    SessionFrame& frame;
    OfflineLoginDialog* dialog = nullptr; ///< while it is open
    ISessionView::LoginEnd endReason = ISessionView::LoginEnd::Connecting;
    std::string presetUser;
    OfflineLoginDialog::Remembered remembered;
};
