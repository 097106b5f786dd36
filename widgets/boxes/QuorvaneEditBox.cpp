#include "widgets/boxes/QuorvaneEditBox.h"

#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/textctrl.h>

QuorvaneEditBox::QuorvaneEditBox(const std::string& message, const std::string& header, wxWindow* parent)
    : QuorvaneDialog(parent, 10046, "", Leave::ByCloseBox)
{
    const auto end = [this](int id, Answer given) {
        return [this, id, given] {
            answer = given;
            End(id);
        };
    };
    AddLogo();
    AddHeader(header);
    AddText(message, 300);
    field = new wxTextCtrl(this, 10143, wxString(), wxDefaultPosition, wxSize(ScaledForText(300), -1));
    column->Add(field, wxSizerFlags().Expand().Border());
    AddGap(10);
    AddButton(10299, "Cancel", end(10299, Cancelled));
    AddButton(10125, "OK", end(10125, Ok))->SetDefault();
    field->SetFocus();
    Fit();
}

std::string QuorvaneEditBox::GetText() const
{
    return FromWx(field->GetValue());
}
