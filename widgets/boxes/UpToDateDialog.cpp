/*
 * Shows a fixed header above the caller's `versions` text, with a single Continue button that gets
 * the keyboard focus.
 */
#include "widgets/boxes/UpToDateDialog.h"

#include <wx/button.h>

UpToDateDialog::UpToDateDialog(wxWindow* parent, const std::string& versions)
    : QuorvaneDialog(parent, wxID_ANY, "", Leave::Freely)
{
    AddLogo();
    AddHeader("This copy of Quorvane is up to date.", 270);
    AddText(versions, 600);
    AddGap(10);
    AddButton(10049, "Continue")->SetFocus();
    FitAndCentre();
}
