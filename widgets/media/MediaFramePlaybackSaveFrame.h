#pragma once

#include "common/foundations/FrameNumber.h"
#include "widgets/media/ExrFile.h"
#include "widgets/media/MediaFreeImageFrame.h"

/// The frames of an image sequence one by one, for saving them: each is read when it is asked for, and
/// floats keep the precision that they have on the screen, so that both are graded alike. Where a file is
/// missing or damaged, the picture for missing frames takes its place.
class MediaFramePlaybackSaveFrame : public MediaFreeImageFrame
{
public:
    void Open(const std::string& path, int frame, const MediaOpenOptions& options,
              MovieListEntry& entry) override;
    void SetCurrentFrame(int frame) override;
    int GetCurrentFrame() const override { return loadedFrame; }
    std::string GetName() const override { return "MediaFramePlaybackSaveFrame"; }

private:
    int sequenceWidth = 0, sequenceHeight = 0; ///< drawings lie on frames of this shape
    std::optional<SequenceFiles> files;
    std::optional<ExrCanvas> canvas; ///< of EXR frames
    int loadedFrame = -1;
};
