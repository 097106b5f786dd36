/*
 * Computes where the controls of an overlay bar lie for its current width, and turns points into
 * controls or frames and frames into places. GetRect holds the places, and the hit test and both
 * timeline conversions ask it, so drawing and clicking agree as long as both use it. Heights count
 * upwards from the bottom. The numeric order of OverlayControl is part of the layout.
 */
#include "widgets/movie/OverlayLayout.h"

#include <algorithm>
#include <cmath>

using enum OverlayControl;

namespace
{

constexpr float gap = 10;
constexpr float toolWidth = 32, toolHeight = 24;
constexpr OverlayControl drawTools[] = {Zoom, Pencil, Arrow, Circle, Text, Eraser};
constexpr OverlayControl displayTools[] = {Stereo, FullScreen, Mask, ColourGrading};

OverlayRect GetToolButton(float width, int place)
{
    // Four places end 20 short of the right edge: at width 1000 place 0 starts at 852 and place 3
    // at 948.
    return {width - 2 * gap - float(4 - place) * toolWidth, 74, toolWidth, toolHeight};
}

OverlayRect GetPopupItem(const OverlayRect& button, OverlayControl item, OverlayControl lowest)
{
    // Items stack upwards by their distance in the enum, the fourth at 84 + 3 * 24 = 156, so those
    // of one popup must be consecutive there.
    return {button.left + 6, 84 + float(int(item) - int(lowest)) * toolHeight, toolWidth, toolHeight};
}

} // namespace

bool OverlayRect::Contains(QVPoint<float> point) const
{
    return point.x >= left && point.x <= GetRight() && point.y >= bottom && point.y <= GetTop();
}

float OverlayLayout::GetWidthFor(float pictureWidth, float room)
{
    constexpr float narrowest = 400; // below it the tool bar would cover the step button
    const float wanted = std::clamp(std::floor(0.9f * pictureWidth), 625.0f, 1500.0f);
    // The upper limit is at least 625, so the limits cannot cross, which std::clamp requires. A
    // picture of 1000 in a room of 800 gives 800; a room of 300 still gives 400.
    return std::clamp(std::floor(room), narrowest, wanted);
}

OverlayRect OverlayLayout::GetRect(OverlayControl control) const
{
    const float play = std::floor(width / 2) - 14;
    switch (control) {
    // clang-format off
    case Bar:          return {0, 48, width, 72};
    case Play:         return {play, 71, 28, 28};
    case StepBack:     return {play - gap - 20, 75, 20, 20};
    case StepForward:  return {play + 28 + gap, 75, 20, 20};
    case Loop:         return {gap, 54, 20, 12};
    case Close:        return {gap, 103, 12, 12};
    case Time:         return {gap, 79, timeWidth, 11};
    case Timeline:     return {50, 55, width - 125, 10};
    case VolumeUp:     return {width - 22, 54, 12, 12};
    case VolumeIcon:   return {width - 48, 54, 16, 12};
    case VolumeDown:   return {width - 70, 54, 12, 12};
    case DisplayTools: return GetToolButton(width, 0);
    case DrawTools:    return GetToolButton(width, 1);
    case Playlist:     return GetToolButton(width, 2);
    case Colour:       return GetToolButton(width, 3);
    // clang-format on
    default:
        // What has no case counts as a popup item, so the drawing tools must come before Stereo in
        // the enum.
        return control >= Stereo ? GetPopupItem(GetRect(DisplayTools), control, Stereo)
                                 : GetPopupItem(GetRect(DrawTools), control, Zoom);
    }
}

std::span<const OverlayControl> OverlayLayout::GetPopupItems() const
{
    if (popup == DrawTools)
        return drawTools;
    if (popup == DisplayTools)
        return displayTools;
    return {};
}

OverlayControl OverlayLayout::HitTest(QVPoint<float> point) const
{
    // An open popup goes first: its items start at 84, while the bar reaches up to 120.
    for (const OverlayControl item : GetPopupItems())
        if (GetRect(item).Contains(point))
            return item;
    if (!GetRect(Bar).Contains(point) || point.x < capWidth || point.x > width - capWidth)
        return None;
    // Finds only controls numbered from Play to DisplayTools; where two overlap, the lower number
    // wins.
    for (int control = int(Play); control <= int(DisplayTools); ++control)
        if (GetRect(OverlayControl(control)).Contains(point))
            return OverlayControl(control);
    return Bar;
}

int OverlayLayout::GetFrameAt(float x, int frameCount) const
{
    const OverlayRect timeline = GetRect(Timeline);
    const double part = std::clamp((double{x} - timeline.left) / timeline.width, 0.0, 1.0);
    // Rounds down, so the last frame needs the very end: at width 625 the line runs from 50 to
    // 550, and of 101 frames x = 300 gives frame 50, x = 550 frame 100.
    return static_cast<int>(part * std::max(frameCount - 1, 0));
}

float OverlayLayout::GetPlaceOf(int frame, int frameCount) const
{
    const OverlayRect timeline = GetRect(Timeline);
    // A single frame sits at the left end, which also avoids dividing by zero.
    const float part = frameCount > 1 ? std::clamp(float(frame) / float(frameCount - 1), 0.0f, 1.0f) : 0;
    return timeline.left + part * timeline.width;
}
