#pragma once

#include "common/session/AspectRatioModifiers.h"
#include "common/session/ColourSettings.h"
#include "common/session/MediaContent.h"
#include "common/session/MovieMask.h"
#include "common/session/TrackerIds.h"
#include "common/session/ZoomState.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class FileTransferAccount;
struct MovieAnnotations;

/// What a session file, a tracker, a URI or the media manager knows about an item that is added. The item's
/// fields have the same names. What is not given stays as it is or comes from the playlist's first item.
struct AddMovieOptions {
    std::shared_ptr<MovieAnnotations> annotations; ///< null: none
    std::optional<AspectRatioModifiers> aspectRatio;
    std::optional<MovieMask> mask;
    std::optional<ColourSettings> colourSettings;
    std::optional<ZoomState> zoomState;
    std::optional<std::string> userData;

    std::string hash;
    std::string fullHash; ///< of the file with that fingerprint; empty: not known
    FileAge age;          ///< likewise
    MediaContent GetContent() const { return {hash, fullHash, age}; }
    std::vector<MediaContent> formerContents;
    std::string fileName; ///< empty: taken from the path
    std::string linkedHash;
    MediaCopy copy;            ///< what was in its file here; empty: not known
    std::string announcedPath; ///< where another participant had it; for the item's remoteInfo
    std::shared_ptr<FileTransferAccount> transferAccount;

    bool keepWhenMissing = false;                  ///< also when the file cannot be read
    bool fromScript = false;                       ///< a user script wrote the session file
    bool ownerShouldAutomaticallyDownload = false; ///< becomes downloadAfterRegistration
    bool guestShouldAutomaticallyDownload = false; ///< becomes accountHostsMedia

    std::optional<int> currentFrame; ///< becomes lastDisplayedFrame; else the media says where it begins
    int savedMovieIndex = -1;        ///< becomes fileMovieIndex
    int totalFrames = 0;
    int64_t fileSize = 0;      ///< of an image sequence
    int width = 0;             ///< of everybody's pictures; for the item's remoteInfo
    float framesPerSecond = 0; ///< of an image sequence; 0: the user's own
    int inFrame = -1, outFrame = -1;
    bool playOnlyRange = true;
    int inHandle = -1, outHandle = -1;
    float playbackRate = 1;
    bool enableFlip = false, enableFlop = false;
    std::string ocioLook;
    std::string ocioColourSpace = "default";

    TrackerIds trackerIds;
    int trackerRefreshTime = -1; ///< becomes urlTime
};
