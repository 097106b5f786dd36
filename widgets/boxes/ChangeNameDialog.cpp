#include "widgets/boxes/ChangeNameDialog.h"

#include "common/preferences/Preferences.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

ChangeNameDialog::ChangeNameDialog(wxWindow* parent)
    : QuorvaneDialog(parent, 10115, "Change Name", Leave::Freely)
{
    const std::string current = Preferences::GetInstance()->DisplayName;
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(new wxStaticText(this, wxID_STATIC, Translated("Your Name:")), wxSizerFlags().Centre().Border());
    name = new wxTextCtrl(this, 10116, ToWx(current), wxDefaultPosition, wxSize(ScaledForText(225), -1));
    row->Add(name, wxSizerFlags().Centre());
    column->Add(row, wxSizerFlags().Centre().Border());
    // Enter in the field presses the default button.
    AddButton(10117, "OK", [this] {
        Preferences::GetInstance().Set(&ApplicationPreferences::DisplayName, FromWx(name->GetValue()));
        End(10117);
    })->SetDefault();
    name->SetFocus();
    name->SelectAll();
    FitAndCentre();
}
