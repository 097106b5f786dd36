#include "widgets/application/TransferWindows.h"

#include "widgets/login/UrlPasswordDialog.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/transfers/FaspexPackageDetails.h"
#include "widgets/transfers/SafeStream.h"

TransferHost::Windows GetTransferWindows()
{
    return {AskUrlLogin, FaspexPackageDetails::OnPackageReady, FaspexPackageDetails::OnFaspexInvalidUsers,
            FaspexPackageDetails::OnAddressBookReady};
}

void AttachTransferWindows(SessionFrame& frame)
{
    frame.Attach(Command_SafeStream, {[] { return CommandState{true}; }, ShowSafeStreamDialog});
}
