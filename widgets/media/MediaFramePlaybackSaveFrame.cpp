/*
 * Reads the pictures of a numbered series one at a time, on the thread that asks for them. Open
 * lists the files and takes the canvas from the first one, then SetCurrentFrame reads, fits and
 * converts a single file and hands it to the base class through SetPicture. Asking again for the
 * loaded frame costs nothing.
 */
#include "widgets/media/MediaFramePlaybackSaveFrame.h"

#include "Resources/EmbeddedFiles.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"

void MediaFramePlaybackSaveFrame::Open(const std::string& path, int frame, const MediaOpenOptions&,
                                       MovieListEntry& entry)
{
    Close();
    sequenceWidth = entry.width;
    sequenceHeight = entry.height;
    const std::string pattern = Preferences::GetInstance()->FramePlaybackRegEX;
    files.emplace(path, pattern, entry.totalFrames);
    // Otherwise SetCurrentFrame would skip a frame that has the same number as the last one of the
    // previous series.
    loadedFrame = -1;
    const std::unique_ptr<ExrFile> first = ExrFile::Open(path);
    canvas = first ? std::optional(first->GetCanvas()) : std::nullopt;
    SetCurrentFrame(frame);
}

void MediaFramePlaybackSaveFrame::SetCurrentFrame(int frame)
{
    if (frame == loadedFrame || !files || !*files)
        return;
    const std::string path = files->GetPath(frame);
    const std::unique_ptr<ExrFile> exr = canvas ? ExrFile::Open(path) : nullptr;
    Image decoded = exr ? exr->ReadFrame(*canvas) : nullptr;
    // This is also the second try for an EXR file that ExrFile could not read.
    if (!decoded)
        decoded = LoadImageFile(path).bitmap;
    const FloatRenderType precision = Preferences::GetInstance()->FramePlaybackFloatingPointRenderType;
    Image picture = ToDisplayable(std::move(decoded));
    if (!picture)
        picture = ToRgb8(DecodeImage(FindData("Images/MissingFrame.png")).bitmap.get());
    if (sequenceWidth > 0 && sequenceHeight > 0)
        picture = FitPicture(std::move(picture), sequenceWidth, sequenceHeight);
    if (picture)
        picture = ConvertFloats(std::move(picture), precision);
    // loadedFrame keeps its old value, so the next call for this frame tries again.
    if (!picture)
        return;
    SetPicture(std::move(picture), frame);
    loadedFrame = frame;
    SetOpen(true);
}
