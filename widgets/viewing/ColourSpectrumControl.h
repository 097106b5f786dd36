#pragma once

#include "widgets/viewing/ColourArea.h"

/// Hues from top to bottom; each runs from white on the left through its full colour to black on the right.
class ColourSpectrumControl : public ColourArea
{
public:
    ColourSpectrumControl(wxWindow* parent, Picked picked);

private:
    wxImage GetPicture(Hsv) const override { return spectrum; }
    wxPoint GetMarkerPlace(Hsv chosen) const override;
    Hsv GetColourAt(wxPoint place, Hsv chosen) const override;

    wxImage spectrum;
};
