#include "common/media/FoundFile.h"

#include "common/media/NewItem.h"
#include "common/session/MovieListEntry.h"

#include <algorithm>

void TakeProbedFile(MovieListEntry& item, const MovieListEntry& probed)
{
    // Of a shot some have the EXR frames and others a film, whose numbers mean other colours.
    const bool isChosen = HasChosenColourSpace(item);
    item.fullPathFileName = probed.fullPathFileName;
    item.missingFilePath.clear();
    item.mediaKind = probed.mediaKind;
    item.width = probed.width;
    item.height = probed.height;
    item.totalFrames = probed.totalFrames;
    item.probedFrameCount = probed.probedFrameCount;
    item.frameDuration = probed.frameDuration;
    item.duration = probed.duration;
    item.durationScale = probed.durationScale;
    item.framesPerSecond = probed.framesPerSecond;
    item.fileSize = probed.fileSize;
    item.codecName = probed.codecName;
    item.startTimecode = probed.startTimecode;
    item.hasEvenSound = probed.hasEvenSound;
    item.isCutOff = probed.isCutOff;
    item.frameTimes = probed.frameTimes;
    item.thumbnailPath = probed.thumbnailPath;
    if (item.inFrame == -1 && item.outFrame == -1 && probed.outFrame != -1) {
        item.inFrame = probed.inFrame;
        item.outFrame = std::max(probed.outFrame, item.GetWholeFrameCount() - 1);
    }
    item.ClampPlayRange();
    if (!isChosen)
        item.ocioColourSpace = item.GetColourSpaceOfFile();
}

void BecomeRendering(MovieListEntry& item, const MovieListEntry& probed)
{
    item.SetRenderedContent(probed.copy);
    item.inFrame = probed.inFrame;
    item.outFrame = probed.outFrame;
    RemoteMovieInfo& announced = item.remoteInfo;
    const bool wasStill = announced.durationScale == 1;
    announced.width = probed.width;
    if (announced.totalFrames > 0) {
        announced.height = probed.height;
        announced.totalFrames = probed.totalFrames;
        announced.durationScale = probed.durationScale;
        announced.duration = probed.duration;
        // A film brings its rate. A sequence keeps that of the others, but a still had none.
        if (probed.mediaKind != MediaKind_ImageSequence || wasStill)
            announced.framesPerSecond = probed.framesPerSecond;
        announced.fileSize = probed.fileSize;
        announced.codecName = probed.codecName;
    }
}

/// The fingerprint does not show each change of a film. What is known of the file at this place tells later
/// whether it has to be read whole (WholeFileComparison), so it stays known with its age. But it may only
/// have been copied anew: where nothing could tell, its upload stays.
static bool IsKnownCopy(const MovieListEntry& item, const MediaCopy& found)
{
    const MediaCopy& known = item.copy;
    const bool canBeCompared = !item.uploaded || !known.fullHash.empty();
    return found.hash == known.hash && found.fullHash.empty() && known.age.written != 0 &&
           !found.age.IsBefore(known.age) && canBeCompared;
}

bool BecomeFound(MovieListEntry& item, const MovieListEntry& found, bool mayTell)
{
    const bool isAtItsPlace = found.fullPathFileName == item.GetLastPath();
    const bool wasShared = isAtItsPlace && item.HasSharedMedia();
    const bool isAccepted = found.HasAcceptedCopy() && !found.isCutOff; // so it is no new rendering
    const bool isNew = wasShared && !isAccepted && !found.copy.IsSameAs(item.GetContent());
    const bool isNewForAll = isNew && !found.isCutOff && mayTell;
    const bool isKnown = wasShared && IsKnownCopy(item, found.copy);
    if (isNewForAll)
        BecomeRendering(item, found);
    TakeProbedFile(item, found);
    const FramesSize frames = item.copy.frames;
    if (!isKnown)
        item.copy = found.copy;
    // Of an image sequence only the first frame was read. The remembered size of all frames may be
    // yesterday's: if another one is known by now, they count as everybody's until they are measured.
    if (wasShared && !isNew && found.copy.frames.bytes == 0)
        item.copy.frames = frames.bytes == item.fileSize ? frames : FramesSize();
    if (isNew || item.HasSharedMedia()) // it was not accepted in the place of everybody's, or need not be
        item.copy.acceptedFor = {};
    item.searchForFile = true;
    return isNewForAll;
}
