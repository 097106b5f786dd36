#include "widgets/boxes/AboutDialog.h"

#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/sizer.h>
#include <wx/stattext.h>

AboutDialog::AboutDialog(wxWindow* parent)
    : QuorvaneDialog(parent, 10011, "About Quorvane", Leave::ByCloseBox)
{
    const auto add = [this](const wxString& text, int border) {
        auto* line = new wxStaticText(this, wxID_STATIC, text);
        column->Add(line, wxSizerFlags().Centre().Border(wxALL, border));
        return line;
    };
    column->Add(MakeLogo(), wxSizerFlags().Centre().Border());
    add(Translated("Quorvane"), 5)->SetFont(MakeFont(11, true));
    add(ToWx("Quorvane " QUORVANE_VERSION), 5);
    add(Translated("Copyright © The Quorvane authors"), 22);
    FitAndCentre();
}
