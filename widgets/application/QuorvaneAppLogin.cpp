// What the program asks while somebody logs in.
#include "widgets/application/QuorvaneApp.h"
#include "widgets/boxes/AccountExpired.h"
#include "widgets/boxes/SessionRunning.h"
#include "widgets/login/GuestAuthentication.h"
#include "widgets/login/ProxyAuthenticate.h"
#include "widgets/login/SessionManagerFrame.h"
#include "widgets/session/SessionFrame.h"

std::optional<UserPassword> QuorvaneApp::AskProxyLogin()
{
    ProxyAuthenticate dialog;
    if (dialog.ShowModal() != wxID_OK)
        return std::nullopt;
    return dialog.GetLogin();
}

std::string QuorvaneApp::RunGuestAuthentication(const std::string& managedKey)
{
    GuestAuthentication dialog(nullptr, managedKey);
    return dialog.ShowModal() == GuestAuthentication::Admitted ? dialog.GetSessionKey() : "";
}

bool QuorvaneApp::AskToReplaceSession()
{
    return SessionFrame::instance->AskToReplaceSession();
}

bool QuorvaneApp::AskToGoOffline()
{
    return ::AskToGoOffline([] { return SessionFrame::instance->AskToSaveSession(); });
}

void QuorvaneApp::ShowAccountExpired()
{
    AccountExpired(SessionFrame::instance).ShowModal();
}

std::shared_ptr<ISessionManagerView> QuorvaneApp::CreateSessionManagerView()
{
    return ::CreateSessionManagerView();
}
