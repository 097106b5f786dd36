#include "common/graphics/Bitmap.h"

#include "common/foundations/Files.h"

#include <FreeImage.h>

#include <cstdlib>

static constexpr int thumbnailWidth = 256;
static constexpr int thumbnailHeight = 144;

void BitmapDeleter::operator()(FIBITMAP* bitmap) const
{
    FreeImage_Unload(bitmap);
}

Bitmap DecodeBitmap(std::string_view data)
{
    if (data.empty())
        return {};
    FIMEMORY* stream = FreeImage_OpenMemory(reinterpret_cast<BYTE*>(const_cast<char*>(data.data())),
                                            static_cast<DWORD>(data.size()));
    const FREE_IMAGE_FORMAT format = FreeImage_GetFileTypeFromMemory(stream);
    // The library crashes on some EXR, PSD and PICT files, and none is expected here.
    const bool isSafe = format != FIF_UNKNOWN && format != FIF_EXR && format != FIF_PSD && format != FIF_PICT;
    Bitmap bitmap(isSafe ? FreeImage_LoadFromMemory(format, stream) : nullptr);
    FreeImage_CloseMemory(stream);
    return bitmap;
}

static std::string Encode(FIBITMAP* bitmap, FREE_IMAGE_FORMAT format, int flags)
{
    FIMEMORY* stream = FreeImage_OpenMemory();
    BYTE* bytes = nullptr;
    DWORD size = 0;
    std::string data;
    if (bitmap && FreeImage_SaveToMemory(format, bitmap, stream, flags) &&
        FreeImage_AcquireMemory(stream, &bytes, &size))
        data.assign(reinterpret_cast<const char*>(bytes), size);
    FreeImage_CloseMemory(stream);
    return data;
}

Bitmap MakeThumbnail(FIBITMAP* bitmap, int width, int height)
{
    const Bitmap scaled(FreeImage_Rescale(bitmap, width, height, FILTER_BOX));
    Bitmap thumbnail(FreeImage_Allocate(thumbnailWidth, thumbnailHeight, 24));
    if (!scaled || !thumbnail ||
        !FreeImage_Paste(thumbnail.get(), scaled.get(), std::abs(width - thumbnailWidth) / 2,
                         std::abs(height - thumbnailHeight) / 2, 256))
        return {};
    return thumbnail;
}

bool SaveBitmap(FIBITMAP* bitmap, ImageFormat format, const std::string& path)
{
    const std::string data = format == ImageFormat::Jpeg
                                 ? Encode(bitmap, FIF_JPEG, JPEG_QUALITYSUPERB | JPEG_SUBSAMPLING_444)
                                 : Encode(bitmap, FIF_PNG, PNG_Z_BEST_SPEED);
    return WriteWholeFile(path, data);
}
