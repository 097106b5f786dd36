#pragma once

/// How the time of a frame is written. The preference TimeDisplayType holds the number.
enum TimeDisplay : int {
    TimeDisplay_FrameNumber = 0,
    TimeDisplay_Time = 1,
    TimeDisplay_Timecode = 2,
    TimeDisplay_EmbeddedTimecode = 3
};
