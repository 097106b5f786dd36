#include "widgets/viewing/ColourSpectrumControl.h"

#include <algorithm>
#include <utility>

static constexpr int side = 160;
static constexpr int half = side / 2;

static Hsv GetSpectrumColour(int x, int y)
{
    const int hue = y * 255 / side;
    return x < half ? Hsv{hue, x * 255 / half, 255} : Hsv{hue, 255, (side - x) * 255 / half};
}

ColourSpectrumControl::ColourSpectrumControl(wxWindow* parent, Picked picked)
    : ColourArea(parent, side, std::move(picked), wxBORDER_SIMPLE), spectrum(side, side)
{
    for (int y = 0; y < side; ++y) {
        for (int x = 0; x < side; ++x) {
            const auto [red, green, blue] = HsvToRgb(GetSpectrumColour(x, y));
            spectrum.SetRGB(x, y, red, green, blue);
        }
    }
}

wxPoint ColourSpectrumControl::GetMarkerPlace(Hsv chosen) const
{
    const int x = chosen.saturation < chosen.value ? chosen.saturation * (half + 1) / 256
                                                   : half + (255 - chosen.value) * (half + 1) / 256;
    return {x - 1, (chosen.hue & 255) * (side + 1) / 256 - 1};
}

Hsv ColourSpectrumControl::GetColourAt(wxPoint place, Hsv) const
{
    return GetSpectrumColour(std::clamp(place.x, 0, side), std::clamp(place.y, 0, side));
}
