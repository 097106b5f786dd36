#include "common/graphics/ResourceTexture.h"

#include "Resources/EmbeddedFiles.h"
#include "common/foundations/Log.h"
#include "common/graphics/Bitmap.h"
#include "common/graphics/GlFunctions.h"
#include "common/graphics/GlSupport.h"

#include <FreeImage.h>

#include <cstdint>
#include <span>

/// A picture that is scaled mixes the colour of its clear pixels into its edges. They come black, and get the
/// mean colour of what is seen instead.
static void ColourClearPixels(FIBITMAP* picture)
{
    const size_t count = size_t{FreeImage_GetWidth(picture)} * FreeImage_GetHeight(picture);
    const std::span pixels(reinterpret_cast<RGBQUAD*>(FreeImage_GetBits(picture)), count);
    uint64_t red = 0, green = 0, blue = 0, weight = 0;
    for (const RGBQUAD& pixel : pixels) {
        const uint64_t alpha = pixel.rgbReserved;
        red += alpha * pixel.rgbRed;
        green += alpha * pixel.rgbGreen;
        blue += alpha * pixel.rgbBlue;
        weight += alpha;
    }
    if (weight == 0)
        return;
    const auto mean = [weight](uint64_t sum) { return static_cast<BYTE>(sum / weight); };
    for (RGBQUAD& pixel : pixels)
        if (pixel.rgbReserved == 0)
            pixel = {mean(blue), mean(green), mean(red), 0};
}

OverlayImage LoadOverlayImage(const std::string& path)
{
    const Bitmap picture = DecodeBitmap(FindData(path));
    const Bitmap pixels(picture ? FreeImage_ConvertTo32Bits(picture.get()) : nullptr);
    if (!pixels) {
        LogLine("There is no picture " + path);
        return {};
    }
    FreeImage_FlipVertical(pixels.get());
    ColourClearPixels(pixels.get());

    OverlayImage image;
    image.size = {static_cast<int>(FreeImage_GetWidth(pixels.get())),
                  static_cast<int>(FreeImage_GetHeight(pixels.get()))};
    image.textureSize = {NextPowerOfTwo(image.size.width), NextPowerOfTwo(image.size.height)};
    glGenTextures(1, &image.texture);
    glBindTexture(GL_TEXTURE_2D, image.texture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, image.textureSize.width, image.textureSize.height, 0, GL_BGRA,
                 GL_UNSIGNED_BYTE, nullptr);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, image.size.width, image.size.height, GL_BGRA, GL_UNSIGNED_BYTE,
                    FreeImage_GetBits(pixels.get()));
    return image;
}

unsigned LoadResourceTexture(const std::string& path)
{
    return LoadOverlayImage(path).texture;
}
