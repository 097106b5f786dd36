/*
 * Keeps one picture in GL textures, three for the planes of YUV and one for other formats, and
 * fills them again as long as format, size and chroma division stay the same. Upload is the way
 * in: it has Create make the textures if needed, has Fill copy the planes through UploadPlane, and
 * then notes how the picture is to be painted. Create settles the sizes which UploadPlane fills,
 * so it must have run before. When memory runs out, both are repeated with smaller textures.
 */
#include "widgets/movie/FrameTexture.h"

#include "common/graphics/GlFunctions.h"
#include "common/graphics/GlSupport.h"
#include "common/graphics/ScaleImage.h"

#include <algorithm>
#include <vector>

using Format = MediaFrameBuffer::Format;

namespace
{

struct GlFormat {
    int internal; ///< with its size: without one, drivers keep floats in 8 bits
    unsigned format;
    unsigned type;
};

/// Red and blue can change places when the texture is painted: ten times as fast as while it is copied.
bool CanSwizzle()
{
    // Asked once and then kept, so a GL context must be current at the first call.
    static const bool can = GetGLVersion() >= 4 || HasGLExtension("_texture_swizzle");
    return can;
}

GlFormat GetGlFormat(Format format)
{
    switch (format) {
    case Format::None:
    case Format::Bgr8:
        return {GL_RGB8, GL_BGR, GL_UNSIGNED_BYTE};
    case Format::Bgrx8:
        // The first choice declares the bytes as RGBA although blue comes first, so it is right
        // only together with the swizzle that Create sets under the same condition.
        return CanSwizzle() ? GlFormat{GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE}
                            : GlFormat{GL_RGB8, GL_BGRA, GL_UNSIGNED_BYTE};
    case Format::BgrHalf:
        return {GL_RGB16F, GL_BGR, GL_HALF_FLOAT};
    case Format::RgbFloat:
        return {GL_RGB32F, GL_RGB, GL_FLOAT};
    case Format::RgbaFloat: // a picture covers what lies under it, whatever its alpha says
        return {GL_RGB32F, GL_RGBA, GL_FLOAT};
    case Format::Yuv:
        return {GL_LUMINANCE8, GL_LUMINANCE, GL_UNSIGNED_BYTE};
    }
    return {};
}

/// Tells GL how far apart the rows lie. False when it has no way to express it.
bool SetUnpacking(int rowBytes, int pitch, int bytesPerPixel)
{
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    for (const int alignment : {1, 2, 4, 8}) {
        // Looks for an alignment that explains the padding. Five pixels of 3 bytes make 15; with a
        // pitch of 16, the alignment of 2 fits.
        if ((rowBytes + alignment - 1) / alignment * alignment == pitch) {
            glPixelStorei(GL_UNPACK_ALIGNMENT, alignment);
            return true;
        }
    }
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    // A row length counts whole pixels. For those 15 bytes, a pitch of 24 becomes 8 pixels, but a
    // pitch of 20 can't be expressed and the caller has to repack.
    if (pitch % bytesPerPixel != 0)
        return false;
    glPixelStorei(GL_UNPACK_ROW_LENGTH, pitch / bytesPerPixel);
    return true;
}

int CountPlanes(Format format)
{
    return format == Format::Yuv ? 3 : 1;
}

} // namespace

void FrameTexture::Upload(const MediaFrameBuffer& buffer, bool mipmaps)
{
    if (!buffer)
        return;
    const PixelSize size{buffer.width, buffer.height};
    if (buffer.format == format && size == frameSize && buffer.yuv.chromaWidth == yuv.chromaWidth &&
        buffer.yuv.chromaHeight == yuv.chromaHeight) {
        Fill(buffer, mipmaps);
    } else { // pictures of floats need more room than their sides tell, and mipmaps some more
        // The result is dropped: an earlier failure must not count against this picture.
        TakeOutOfMemory();
        int longestSide = std::min(std::max(size.width, size.height), GetMaxTextureSize());
        do {
            Create(buffer, longestSide);
            Fill(buffer, mipmaps);
            // A longest side of 4096 is followed by 2048, 1024 and so on. Create releases the
            // textures of the failed attempt before it makes smaller ones.
            longestSide /= 2;
        } while (TakeOutOfMemory() && longestSide > 0);
    }
    // Set after Create, whose Release has reset the place and the frame.
    place.bottomUp = buffer.bottomUp;
    yuv = buffer.yuv;
    hdrColourSpace = buffer.hdrColourSpace;
    frame = buffer.frame;
}

void FrameTexture::Fill(const MediaFrameBuffer& buffer, bool mipmaps)
{
    for (int plane = 0; plane < CountPlanes(format); ++plane)
        UploadPlane(plane, buffer.planes[plane]);
    // Otherwise the row length of this picture would apply to later uploads from this context.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    hasMipmaps = mipmaps && GetGLVersion() >= 3;
    if (hasMipmaps)
        glGenerateMipmap(GL_TEXTURE_2D);
}

// The part of the chroma planes that the picture covers, as their last sample may reach over its
// edge. With 2 pixels a sample, a width of 5 needs 3 samples, which cover 6 pixels: 5 / 6. Even
// widths give 1. The chroma sizes must not be 0.
QVPoint<float> FrameTexture::GetChromaScale() const
{
    const auto covered = [](int pixels, int sample) {
        return float(pixels) / float((pixels + sample - 1) / sample * sample);
    };
    return {covered(frameSize.width, yuv.chromaWidth), covered(frameSize.height, yuv.chromaHeight)};
}

void FrameTexture::Create(const MediaFrameBuffer& buffer, int maximum)
{
    Release();
    format = buffer.format;
    frameSize = {buffer.width, buffer.height};
    const GlFormat gl = GetGlFormat(format);
    glGenTextures(CountPlanes(format), textures.data());
    for (int plane = 0; plane < CountPlanes(format); ++plane) {
        const PixelSize size{buffer.planes[plane].width, buffer.planes[plane].height};
        sizes[plane] = FitIntoTexture(size, maximum);
        // Release has cleared this, and one plane that had to shrink is enough to set it.
        reduced = reduced || sizes[plane] != size;
        glBindTexture(GL_TEXTURE_2D, textures[plane]);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glTexParameterf(GL_TEXTURE_2D, GL_TEXTURE_LOD_BIAS, -0.5f); // rather sharp than soft
        if (format == Format::Bgrx8 && CanSwizzle()) {
            const int order[] = {GL_BLUE, GL_GREEN, GL_RED, GL_ONE};
            glTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_RGBA, order);
        }
        // Only reserves the memory; UploadPlane fills it. Where sides must be powers of two, the
        // texture is larger than the picture.
        glTexImage2D(GL_TEXTURE_2D, 0, gl.internal, PowerOfTwoIfRequired(sizes[plane].width),
                     PowerOfTwoIfRequired(sizes[plane].height), 0, gl.format, gl.type, nullptr);
    }
    // The share of the texture that holds pixels: 720 in a texture of 1024 gives 0.703.
    place.width = float(sizes[0].width) / PowerOfTwoIfRequired(sizes[0].width);
    place.height = float(sizes[0].height) / PowerOfTwoIfRequired(sizes[0].height);
}

void FrameTexture::UploadPlane(int plane, const MediaFrameBuffer::Plane& pixels)
{
    const GlFormat gl = GetGlFormat(format);
    const int pixelSize = BytesPerPixel(format);
    const PixelSize size = sizes[plane];
    glBindTexture(GL_TEXTURE_2D, textures[plane]);
    const auto upload = [&](const void* data) {
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, size.width, size.height, gl.format, gl.type, data);
    };
    const bool sameSize = size == PixelSize{pixels.width, pixels.height};
    // The direct way needs no copy, but only works for an unchanged size and a pitch that GL can
    // be told.
    if (sameSize && SetUnpacking(pixels.width * pixelSize, pixels.pitch, pixelSize)) {
        upload(pixels.data);
        return;
    }
    std::vector<unsigned char> packed(size_t(size.width) * size.height * pixelSize);
    // Serves both other cases: it shrinks the plane to the size of the texture, or, if the sizes
    // agree, just drops the padding between the rows.
    ScaleImageNearest(pixelSize, {pixels.data, pixels.width, pixels.height, pixels.pitch}, packed.data(),
                      size.width, size.height);
    SetUnpacking(size.width * pixelSize, size.width * pixelSize, pixelSize);
    upload(packed.data());
}

// Can be called repeatedly, as textures that were never made or are already gone have the name 0.
// Setting the format to None and the size to nothing makes the next Upload create textures anew.
void FrameTexture::Release()
{
    for (const unsigned texture : textures) {
        if (texture != 0)
            glDeleteTextures(1, &texture);
    }
    textures = {};
    format = Format::None;
    frameSize = {};
    place = {};
    reduced = hasMipmaps = false;
    frame = -1;
}
