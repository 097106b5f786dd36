// Where the controls of the heads-up overlay lie. The overlay is a sheet of `width` by 240 points, of which
// the bar takes a strip and the pop-ups the room above it. Places count from its lower left corner; a point
// is one pixel, or two on a screen of double scale. The sizes are those of the pictures in Images/controls.
#pragma once

#include "common/annotations/Geometry.h"

#include <span>

enum class OverlayControl {
    None,
    Bar, ///< between the controls
    Play,
    StepForward,
    StepBack,
    Playlist,
    VolumeDown,
    VolumeIcon,
    VolumeUp,
    Loop,
    Close,
    Time,
    Timeline,
    Colour,
    DrawTools,    ///< opens a pop-up
    DisplayTools, ///< opens the other one
    // The pop-up of the drawing tools, from the bottom
    Zoom,
    Pencil,
    Arrow,
    Circle,
    Text,
    Eraser,
    // The pop-up of the display tools, from the bottom
    Stereo,
    FullScreen,
    Mask,
    ColourGrading,
    Count
};

struct OverlayRect {
    float left = 0, bottom = 0, width = 0, height = 0;

    float GetRight() const { return left + width; }
    float GetTop() const { return bottom + height; }
    bool Contains(QVPoint<float> point) const; ///< edges included
};

struct OverlayLayout {
    static constexpr float height = 240;
    static constexpr float defaultBottom = -42; ///< puts the bar 6 points above the window's lower edge
    static constexpr float capWidth = 12;       ///< of the bar's round ends
    static constexpr float titleBaseLine = 103;

    float width = 625;
    float timeWidth = 0;                         ///< of the time's text, as it was drawn last
    OverlayControl popup = OverlayControl::None; ///< DrawTools or DisplayTools while its pop-up is open

    /// `room` is the width of the window, or of one eye's half of it.
    static float GetWidthFor(float pictureWidth, float room);
    OverlayRect GetRect(OverlayControl control) const;
    std::span<const OverlayControl> GetPopupItems() const; ///< from the bottom; empty while none is open

    /// None beside the overlay, and on the bar's round ends. An open pop-up covers what lies below it.
    OverlayControl HitTest(QVPoint<float> point) const;

    /// The frame at that place of the timeline, kept within the media.
    int GetFrameAt(float x, int frameCount) const;
    float GetPlaceOf(int frame, int frameCount) const;
};
