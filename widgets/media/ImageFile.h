// Picture files, read and converted with FreeImage: for stills, the frames of sequences and
// thumbnails. Any thread.
#pragma once

#include "common/foundations/EncryptionKeys.h"
#include "common/preferences/PreferenceModes.h"
#include "widgets/media/MediaFrameBuffer.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

struct FIBITMAP;

/// A file may claim any size: what lies beyond this one is taken for damage.
constexpr int longestPictureSide = 1 << 16;
constexpr bool IsSaneSize(int64_t width, int64_t height)
{
    constexpr int64_t mostPixels = int64_t{1} << 28;
    return width > 0 && height > 0 && width <= longestPictureSide && height <= longestPictureSide &&
           width * height <= mostPixels;
}

struct ImageDeleter {
    void operator()(FIBITMAP* bitmap) const;
};
using Image = std::unique_ptr<FIBITMAP, ImageDeleter>;

struct ImageFile {
    Image bitmap;    ///< as it was decoded, upright when the file tells how the camera was held
    int format = -1; ///< FreeImage's number of the file's format
};

/// Tells the format by the file's contents, whatever its name says. No bitmap when it is no picture or is
/// damaged beyond use. With keys the file is deciphered first.
ImageFile LoadImageFile(const std::string& path, const std::optional<EncryptionKeys>& keys = {});
/// -1: told by the contents. The flags are FreeImage's own for the format.
ImageFile LoadImageFile(const std::string& path, int format, int flags);
ImageFile DecodeImage(std::string_view data, int format = -1);
/// By its first bytes, one of the usual kinds of films, which no reader of pictures knows.
bool BeginsAsFilm(const std::string& path);
std::string GetImageFormatName(int format); ///< "PNG", "JPEG", "EXR", "DPX"...

/// What is shown: floats and integers of 16 bits stay such, everything else gets 8 bits a channel and loses
/// its alpha. Where the file brings a profile with wide colours, they become those of a usual screen.
Image ToDisplayable(Image bitmap);
/// A drawing on transparent ground gets a middle grey one, or black ink would be black on black. Other files
/// stay as they are: what else has an alpha has its colours beneath it, or its maker's own ground.
Image FillTransparentGround(ImageFile file);
Image ToRgb8(FIBITMAP* bitmap); ///< a copy with 24 bits a pixel, floats cut to 0 … 1
Image ScaleBitmap(FIBITMAP* bitmap, int width, int height); ///< smaller, by averaging
/// In exactly that size. A picture of another shape keeps its own, between black bars.
Image FitPicture(Image picture, int width, int height);

/// A displayable picture with more than 8 bits a channel, in that precision; any other stays as it is. The
/// pixels of half floats are blue, green, red in a bitmap of 16-bit samples; what is too bright for them
/// becomes 65504.
Image ConvertFloats(Image picture, FloatRenderType floatRenderType);
/// The same as half floats in the caller's memory, the upper row first and without padding. False for a
/// picture of 8 bits a channel.
bool WriteHalfFloats(FIBITMAP* displayable, unsigned char* target);

/// The pixels of a bitmap with 8 bits a channel, half floats or floats, for the screen. The record keeps the
/// bitmap.
MediaFrameBuffer MakeFrameBuffer(std::shared_ptr<FIBITMAP> bitmap);

/// Writes a PNG of at most 256 pixels on the longer side, enciphered for encrypted media. Takes 8-bit
/// pictures.
bool WriteThumbnail(FIBITMAP* bitmap, const std::string& path, const std::optional<EncryptionKeys>& keys);
/// The same of a file. The light of an EXR is linear: without the screen's curve its thumbnail would be
/// darker than the picture.
bool WriteFileThumbnail(const ImageFile& file, const std::string& path,
                        const std::optional<EncryptionKeys>& keys);
/// The same with 256 by 144 pixels and black borders, of a frame in the format Bgrx8.
bool WriteBorderedThumbnail(const MediaFrameBuffer& pixels, const std::string& path,
                            const std::optional<EncryptionKeys>& keys);
