#pragma once

/// Which pictures of a stereo pair are shown. The preference StereoEyes holds the number.
enum StereoEyes : int {
    StereoEyes_Both = 0,
    StereoEyes_Left = 1,
    StereoEyes_Right = 2,
    StereoEyes_Swapped = 3,
};

/// How far apart the two pictures of a stereo display lie, and which eye sees which. Shared by the session.
struct StereoDisplaySettings {
    float imageConvergence = 0;
    float overlayConvergence = 0.5f;
    StereoEyes eyes = StereoEyes_Both;

    bool operator==(const StereoDisplaySettings&) const = default;
};
