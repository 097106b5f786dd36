#include "common/application/SessionManagerController.h"

#include "common/application/ApplicationInterface.h"

SessionManagerController::SessionManagerController(std::shared_ptr<ISessionManagerView> view)
    : view(std::move(view))
{
}

void SessionManagerController::ShowSessionManager()
{
    alreadyRunningShown = false;
    view->Show([this] { RequestKeyIfShown(); });
}

void SessionManagerController::HideSessionManager()
{
    view->Hide();
}

/// A session can only be created with a key that the server has granted.
void SessionManagerController::RequestKeyIfShown()
{
    if (view->IsShown() && !App().session.IsNewSessionKeyPending())
        App().session.RequestNewSessionKey();
}

// -- The list -----------------------------------------------------------------------------------------------

void SessionManagerController::AddSession(const ISessionManagerView::Session& session)
{
    view->AddSession(session);
    RequestKeyIfShown();
}

void SessionManagerController::UpdateSession(const ISessionManagerView::Session& session)
{
    view->UpdateSession(session);
    RequestKeyIfShown();
}

void SessionManagerController::RemoveSession(const std::string& key)
{
    view->RemoveSession(key);
    if (!App().session.HasNewSessionKey())
        RequestKeyIfShown();
}

void SessionManagerController::ClearSessions()
{
    view->ClearSessions();
}

// -- Messages -----------------------------------------------------------------------------------------------

void SessionManagerController::OnInvalidSessionKey()
{
    if (view->IsShown())
        view->ShowInvalidSessionKey();
}

void SessionManagerController::OnSessionAlreadyRunning()
{
    if (view->IsShown() && !std::exchange(alreadyRunningShown, true))
        view->ShowSessionAlreadyRunning();
}

void SessionManagerController::OnSeatLimitReached()
{
    if (view->IsShown())
        view->ShowSeatLimit();
}

void SessionManagerController::OnAccountExpired()
{
    if (view->IsShown())
        view->ShowAccountExpired();
}

void SessionManagerController::ShowSessionFull()
{
    if (view->IsShown())
        view->ShowSessionFull();
}

void SessionManagerController::ShowDisconnected()
{
    if (view->IsShown())
        view->ShowDisconnected();
}

void SessionManagerController::ShowRefusal(const std::string& header, const std::string& reason)
{
    if (view->IsShown())
        view->ShowRefusal(header, reason);
}

void SessionManagerController::UpdateControls()
{
    view->UpdateControls();
}

void SessionManagerController::ResetAlreadyRunning()
{
    alreadyRunningShown = false;
    if (view->IsShown())
        view->RefreshControls();
}
