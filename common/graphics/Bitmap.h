// Pictures in memory, as FreeImage keeps them.
#pragma once

#include <memory>
#include <string>
#include <string_view>

struct FIBITMAP;

struct BitmapDeleter {
    void operator()(FIBITMAP* bitmap) const;
};
using Bitmap = std::unique_ptr<FIBITMAP, BitmapDeleter>;

Bitmap DecodeBitmap(std::string_view data); ///< empty when it is no picture

/// The picture scaled to `width` × `height` in the middle of a black one of 256 × 144, as notes show it.
Bitmap MakeThumbnail(FIBITMAP* bitmap, int width, int height);

/// Writes a JPEG or PNG in the best quality, whole or not at all. False when it could not be written.
enum class ImageFormat { Jpeg, Png };
bool SaveBitmap(FIBITMAP* bitmap, ImageFormat format, const std::string& path);
