#pragma once

#include "common/operations/SessionController.h"
#include "common/session/SessionState.h"

#include <wx/dialog.h>

/// Runs the dialog modally, and has the picture ignore the mouse meanwhile.
inline int RunTransferDialog(wxDialog& dialog, const SessionController& controller)
{
    controller.GetState()->view->modalTransferDialog = true;
    const int result = dialog.ShowModal();
    controller.GetState()->view->modalTransferDialog = false;
    return result;
}
