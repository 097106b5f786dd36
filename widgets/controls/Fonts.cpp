#include "widgets/controls/Fonts.h"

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
