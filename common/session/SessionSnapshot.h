#pragma once

#include "common/annotations/DisplayStore.h"
#include "common/session/MovieListEntry.h"
#include "common/session/PlaylistGroup.h"
#include "common/session/StereoDisplaySettings.h"

#include <set>
#include <string>
#include <vector>

/// Everything that a session file holds, at one moment. SessionState::TakeSnapshot makes it; nothing in it is
/// shared with the session, so it is written on any thread while the session goes on.
struct SessionSnapshot {
    std::vector<MovieListEntry> movies; ///< in play order; without their streams
    std::vector<PlaylistGroup> groups;
    std::set<int> removedShotgunVersions;
    DisplayStore annotations;
    std::string userData;
    std::string chatText;
    std::string noteUser; ///< the local participant's name
    ChangeCount changes;  ///< that the session had seen by then

    struct Stereo {
        bool enabled = false;
        // The preferences StereoOutputType, StereoInputType and StereoAspectRatio
        StereoLayout outputLayout = StereoLayout_SideBySide;
        StereoLayout inputLayout = StereoLayout_SideBySide;
        StereoAspect aspectRatio = StereoAspect_1To1;
        StereoDisplaySettings settings;
    };
    Stereo stereo;
};
