#include "widgets/boxes/CloseSessionConfirmationDialog.h"

CloseSessionConfirmationDialog::CloseSessionConfirmationDialog(wxWindow* parent)
    : QuorvaneDialog(parent, 10046, "Close Session", Leave::Freely)
{
    AddLogo();
    AddHeader("Are you sure you want to close this session?", 400);
    AddText("If you close this session, other users will no longer be able\nto add or remove media. Any "
            "actions they "
            "perform will not\nbe seen by other users.",
            500);
    SetDefaultButton(AddButton(DontClose, "Don't Close"));
    AddButton(Confirmed, "Close");
    FitAndCentre();
}
