#include "widgets/application/TransferWindows.h"

#include "widgets/login/UrlPasswordDialog.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/WidgetsSessionState.h"
#include "widgets/transfers/FaspexPackageDetails.h"
#include "widgets/transfers/SafeStream.h"

namespace
{

/// Over the uppermost modal dialog, or else the window in use: a transfer can ask at any moment.
std::optional<UserPassword> AskUrlLoginInFront(const URL& url)
{
    wxWindow* parent = SessionFrame::instance ? GetWindowInUse(*SessionFrame::instance) : nullptr;
    for (wxWindow* const window : wxTopLevelWindows)
        if (const auto* const dialog = dynamic_cast<wxDialog*>(window); dialog && dialog->IsModal())
            parent = window;
    return AskUrlLogin(url, parent);
}

} // namespace

TransferHost::Windows GetTransferWindows()
{
    return {AskUrlLoginInFront, FaspexPackageDetails::OnPackageReady,
            FaspexPackageDetails::OnFaspexInvalidUsers, FaspexPackageDetails::OnAddressBookReady};
}

void AttachTransferWindows(SessionFrame& frame)
{
    frame.Attach(Command_SafeStream, {[] { return CommandState{true}; }, ShowSafeStreamDialog});
}
