#pragma once

#include "common/foundations/ViewingModes.h"
#include "common/session/DrawingTool.h"
#include "widgets/movie/OverlayLayout.h"

#include <bitset>
#include <cstdint>
#include <string>
#include <vector>

/// Everything that the heads-up overlay shows. It is a copy, so the thread that plays the media can paint it.
struct OverlayLook {
    OverlayLayout layout;
    OverlayControl hovered = OverlayControl::None;

    // From the session, taken on the GUI thread
    std::string title;
    std::vector<int> drawnFrames;
    std::vector<int> partStarts; ///< of a sequence: where its second and later items begin
    int rangeStart = -1, rangeEnd = -1;
    bool rangeEnabled = false;
    TimeDisplay timeDisplay = TimeDisplay_FrameNumber;
    bool looping = false;
    bool fullScreen = false;
    float volume = 1;
    uint32_t drawingColour = 0;
    DrawingTool tool = Tool_Pencil;
    std::bitset<size_t(OverlayControl::Count)> enabled;

    // From the media, taken with each frame
    std::string timeText;
    int frame = 0;
    int frameCount = 0;
    bool playing = false;
    std::vector<bool> cachedFrames; ///< of an image sequence: those that are in memory

    bool IsEnabled(OverlayControl control) const { return enabled[size_t(control)]; }
};

/// A title of more than 53 characters loses its middle.
std::string ShortenOverlayTitle(const std::string& title);

/// The time, and behind it the speed when that is more than normal.
std::string AddSpeed(const std::string& timeText, float speed);

/// The frame rate that is shown for an image sequence: the expected one unless playing is 2 or more off.
int GetShownFrameRate(float speed, float framesPerSecond, float measured);
