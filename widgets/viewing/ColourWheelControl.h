#pragma once

#include "widgets/viewing/ColourArea.h"

/// Hues around a circle, red on the left, and paler towards its middle. The brightness stays as it is.
class ColourWheelControl : public ColourArea
{
public:
    ColourWheelControl(wxWindow* parent, Picked picked);

private:
    wxImage GetPicture(Hsv chosen) const override;
    wxPoint GetMarkerPlace(Hsv chosen) const override;
    Hsv GetColourAt(wxPoint place, Hsv chosen) const override;

    wxImage wheel; ///< at full brightness, and transparent outside the circle
};
