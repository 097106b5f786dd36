/*
 * Reads one picture file, turns it into a bitmap that can be shown and keeps it for the painting
 * threads. Probe and Open load the file in the same way, but Probe only fills the list entry and
 * may write a thumbnail, while Open goes on through SetPicture and FinishOpening. The bitmap and
 * its frame number change together under the lock, so GetFrameBuffer never pairs one with the
 * other's predecessor.
 */
#include "widgets/media/MediaFreeImageFrame.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"

#include <FreeImage.h>

// Pictures beyond it are made smaller when the user asks for it.
static constexpr int limitedSide = 4096;

// The longer side becomes 4096 and the other keeps the proportion: 8000 x 3000 gives 4096 x 1536.
// The product is taken in 64 bits because a side of 524288 or more would overflow an int. A very
// thin picture keeps at least one pixel.
static std::pair<int, int> FitIntoLimit(int width, int height)
{
    if (height < width)
        return {limitedSide, std::max(1, static_cast<int>(int64_t{height} * limitedSide / width))};
    return {std::max(1, static_cast<int>(int64_t{width} * limitedSide / height)), limitedSide};
}

MediaFreeImageFrame::MediaFreeImageFrame(std::optional<EncryptionKeys> keys) : MediaBase(std::move(keys)) {}

MediaFreeImageFrame::~MediaFreeImageFrame()
{
    MediaFreeImageFrame::Close();
}

bool MediaFreeImageFrame::Probe(const std::string& path, MovieListEntry& entry)
{
    return Describe(LoadImageFile(path, GetKeys()), entry);
}

bool MediaFreeImageFrame::Describe(ImageFile file, MovieListEntry& entry) const
{
    // Taken before the file is moved away, as both the codec name and the thumbnail need it.
    const int format = file.format;
    Image picture = ToDisplayable(FillTransparentGround(std::move(file)));
    if (picture)
        picture = ConvertFloats(std::move(picture), FloatRenderType_Bytes);
    if (!picture)
        return false;

    entry.duration = 1;
    entry.durationScale = 1;
    entry.frameDuration = 1;
    entry.framesPerSecond = 1;
    entry.totalFrames = 1;
    entry.probedFrameCount = 1;
    entry.inFrame = 0;
    entry.outFrame = 0;
    entry.width = static_cast<int>(FreeImage_GetWidth(picture.get()));
    entry.height = static_cast<int>(FreeImage_GetHeight(picture.get()));
    entry.codecName = GetImageFormatName(format);
    if (entry.ocioColourSpace == "default")
        entry.ocioColourSpace = entry.GetColourSpaceOfFile();
    // This comes after the size has been read, since the picture is moved into the thumbnail's
    // file.
    if (Preferences::GetInstance()->DisplayThumbnails)
        WriteFileThumbnail({std::move(picture), format}, entry.thumbnailPath, GetKeys());
    return true;
}

void MediaFreeImageFrame::Open(const std::string& path, int frame, const MediaOpenOptions&,
                               MovieListEntry& entry)
{
    Close();
    Image picture = ToDisplayable(FillTransparentGround(LoadImageFile(path, GetKeys())));
    if (!picture)
        return;
    const int fullWidth = static_cast<int>(FreeImage_GetWidth(picture.get()));
    const int fullHeight = static_cast<int>(FreeImage_GetHeight(picture.get()));
    if (Preferences::GetInstance()->LimitSingleFrameMaxTextureSize &&
        std::max(fullWidth, fullHeight) > limitedSide) {
        const auto [smallWidth, smallHeight] = FitIntoLimit(fullWidth, fullHeight);
        picture = ScaleBitmap(picture.get(), smallWidth, smallHeight);
    }
    // If scaling failed there is no bitmap to ask for its type; the unknown type skips the
    // conversion, and the check below ends Open with the medium closed.
    const FREE_IMAGE_TYPE type = picture ? FreeImage_GetImageType(picture.get()) : FIT_UNKNOWN;
    if (type == FIT_UINT16 || type == FIT_RGB16 || type == FIT_RGBA16)
        picture = ConvertFloats(std::move(picture), FloatRenderType_Half);
    if (!picture)
        return;
    SetPicture(std::move(picture));
    FinishOpening(entry, frame);
}

void MediaFreeImageFrame::FinishOpening(const MovieListEntry& entry, int frame)
{
    // Must be set before SetCurrentFrame, which ignores the frame unless the picture stands for
    // layers.
    isCopyOfLayers = !entry.HasSharedMedia() && StringToLower(GetFileExtension(entry.fileName)) == "exr";
    SetCurrentFrame(frame);
    SetOpen(true);
}

void MediaFreeImageFrame::SetCurrentFrame(int frame)
{
    const std::lock_guard guard(lock);
    // For other pictures the number stays the one given to SetPicture.
    if (!isCopyOfLayers || frame < 0)
        return;
    shownFrame = frame;
    SetFrameDirty(bitmap != nullptr);
}

void MediaFreeImageFrame::Close()
{
    // Marked as closed first, so that the medium does not count as open while its picture is gone.
    SetOpen(false);
    SetPicture({});
}

std::string MediaFreeImageFrame::GetName() const
{
    return IsEncrypted() ? "FreeImage (Encrypted)" : "FreeImage";
}

MediaFrameBuffer MediaFreeImageFrame::GetFrameBuffer() const
{
    const std::lock_guard guard(lock);
    MediaFrameBuffer buffer = MakeFrameBuffer(bitmap);
    buffer.frame = shownFrame;
    return buffer;
}

void MediaFreeImageFrame::SetPicture(std::shared_ptr<FIBITMAP> picture, int frame)
{
    const std::lock_guard guard(lock);
    // The size is stored in atomics because GetWidth and GetHeight read it without the lock. No
    // picture means 0 x 0, and then nothing is marked for painting.
    width = picture ? static_cast<int>(FreeImage_GetWidth(picture.get())) : 0;
    height = picture ? static_cast<int>(FreeImage_GetHeight(picture.get())) : 0;
    bitmap = std::move(picture);
    shownFrame = frame;
    SetFrameDirty(bitmap != nullptr);
}
