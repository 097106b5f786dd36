// The ways of viewing that both the preferences and the session hold. The settings file stores their numbers.
#pragma once

/// How the time of a frame is written.
enum TimeDisplay : int {
    TimeDisplay_FrameNumber = 0,
    TimeDisplay_Time = 1,
    TimeDisplay_Timecode = 2,
    TimeDisplay_EmbeddedTimecode = 3,
};

/// Which pictures of a stereo pair are shown.
enum StereoEyes : int {
    StereoEyes_Both = 0,
    StereoEyes_Left = 1,
    StereoEyes_Right = 2,
    StereoEyes_Swapped = 3,
};

/// How the two pictures of a stereo pair share a frame or the screen. Frames of media are side by side or
/// top and bottom only.
enum StereoLayout : int {
    StereoLayout_SideBySide = 0,
    StereoLayout_Anaglyph = 1,
    StereoLayout_Interlaced = 2,
    StereoLayout_TopBottom = 3,
    StereoLayout_Checkerboard = 4,
};

/// The correction for stereo frames whose halves are squeezed.
enum StereoAspect : int {
    StereoAspect_1To1 = 0,
    StereoAspect_2To1 = 1, ///< halves the height
    StereoAspect_1To2 = 2, ///< halves the width
};
