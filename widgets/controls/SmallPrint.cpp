#include "widgets/controls/SmallPrint.h"

#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/stattext.h>

wxStaticText* MakeSmallPrint(wxWindow* parent, std::string_view text, int width)
{
    auto* label = new wxStaticText(parent, wxID_ANY, wxString());
    label->SetFont(MakeFont(8));
    const wxString lines = WrapText(*label, Translated(text), ScaledForText(width));
    label->SetLabelText(lines);
    // The toolkit measures a hidden label in the usual font. Its dialog would be too wide at first, and
    // shrink under the pointer when it is fitted again.
    label->SetMinSize(label->GetTextExtent(lines) + wxSize(2, 0));
    return label;
}
