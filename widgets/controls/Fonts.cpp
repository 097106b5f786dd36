#include "widgets/controls/Fonts.h"

#include <wx/textentry.h>
#include <wx/window.h>

#include <gdk/gdk.h>

#include <cmath>

wxFont MakeFont(int points, bool bold, const char* face)
{
    return wxFont(
        wxFontInfo(points).Family(wxFONTFAMILY_SWISS).FaceName(wxString::FromAscii(face)).Bold(bold));
}

int ScaledForText(int pixels)
{
    // Negative when nobody has set it.
    const double dotsPerInch = gdk_screen_get_resolution(gdk_screen_get_default());
    return dotsPerInch <= 96 ? pixels : static_cast<int>(std::lround(pixels * dotsPerInch / 96));
}

void FitTextFields(wxWindow& window)
{
    for (wxWindow* child : window.GetChildren()) {
        FitTextFields(*child);
        if (!dynamic_cast<wxTextEntry*>(child) || child->HasFlag(wxTE_MULTILINE))
            continue;
        wxSize size = child->GetEffectiveMinSize();
        size.IncTo(wxSize(-1, child->GetCharHeight() + 10));
        child->SetMinSize(size);
    }
}
