#include "widgets/viewing/ColourWheelControl.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

static constexpr int radius = 64;
static constexpr int side = 2 * radius + 1; // as far from the middle to either edge

static int GetSquaredDistance(wxPoint place)
{
    return (radius - place.x) * (radius - place.x) + (radius - place.y) * (radius - place.y);
}

static Hsv GetWheelColour(wxPoint place, int value)
{
    constexpr float huesPerRadian = 40.743698f;
    const float distance =
        std::sqrt(static_cast<float>(std::min(GetSquaredDistance(place), radius * radius)));
    const float angle =
        std::atan2(static_cast<float>(radius - place.y), static_cast<float>(radius - place.x));
    return {static_cast<int>(angle * huesPerRadian), static_cast<int>(distance * (255.0f / radius)), value};
}

ColourWheelControl::ColourWheelControl(wxWindow* parent, Picked picked)
    : ColourArea(parent, side, std::move(picked), wxBORDER_NONE), wheel(side, side)
{
    wheel.InitAlpha();
    for (int y = 0; y < side; ++y) {
        for (int x = 0; x < side; ++x) {
            const auto [red, green, blue] = HsvToRgb(GetWheelColour({x, y}, 255));
            wheel.SetRGB(x, y, red, green, blue);
            const double inside = radius + 1 - std::sqrt(GetSquaredDistance({x, y}));
            wheel.SetAlpha(x, y, static_cast<unsigned char>(255 * std::clamp(inside, 0.0, 1.0)));
        }
    }
}

wxImage ColourWheelControl::GetPicture(Hsv chosen) const
{
    wxImage picture = wheel.Copy();
    for (unsigned char& channel : std::span(picture.GetData(), 3 * side * side))
        channel = channel * chosen.value >> 8;
    return picture;
}

wxPoint ColourWheelControl::GetMarkerPlace(Hsv chosen) const
{
    constexpr float radiansPerHue = 0.024543673f;
    const float angle = static_cast<float>(chosen.hue) * radiansPerHue;
    const auto place = [&](float direction) {
        return radius - 1 - static_cast<int>(direction * chosen.saturation * (radius / 255.0f));
    };
    return {place(std::cos(angle)), place(std::sin(angle))};
}

Hsv ColourWheelControl::GetColourAt(wxPoint place, Hsv chosen) const
{
    return GetWheelColour(place, chosen.value);
}
