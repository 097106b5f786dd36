#pragma once

#include "common/foundations/ViewingModes.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/SessionFileResult.h"

#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

/// What a session file says, in the order in which it is applied. Where a file is damaged, this holds what
/// stood before the damage.
struct SessionFileContent {
    using Result = SessionFileResult;
    using enum SessionFileResult;
    Result result = NoSessionFile;

    struct OrderedGroup {
        std::string name;
        std::vector<int> fileMovieIndexes; ///< the numbers that the items have in the file
    };
    struct Stereo {
        bool enabled = false;
        std::optional<StereoLayout> outputLayout, inputLayout;
        std::optional<StereoAspect> aspectRatio;
        std::optional<StereoEyes> eyes;
        struct Separation {
            float annotation = 0.5f, image = 0;
        };
        std::optional<Separation> separation;
    };
    struct Item {
        std::string path; ///< as on the computer that wrote the file
        AddMovieOptions options;
        std::vector<std::string> groups;
    };

    std::optional<std::string> userData;
    std::vector<std::string> groups;
    std::vector<OrderedGroup> orderedGroups;
    std::set<int> removedShotgunVersions;
    std::optional<std::string> notes;
    std::string chat;
    std::optional<Stereo> stereo;
    std::vector<Item> items;
};
