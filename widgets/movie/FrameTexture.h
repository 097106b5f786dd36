#pragma once

#include "common/graphics/PictureGeometry.h"
#include "widgets/media/MediaFrameBuffer.h"

#include <array>

/// The frame of one media object on the graphics card, in the precision that it came with. All but the
/// questions need the GL context.
class FrameTexture
{
public:
    FrameTexture() = default;
    FrameTexture(const FrameTexture&) = delete;
    FrameTexture& operator=(const FrameTexture&) = delete;

    /// Takes a new frame; one for which GL has no room is made smaller. `mipmaps`: also smaller
    /// versions, so that a large picture in a small window keeps its thin lines. They take too long for
    /// frames that are played.
    void Upload(const MediaFrameBuffer& buffer, bool mipmaps = false);
    void Release();

    explicit operator bool() const { return textures[0] != 0; }
    unsigned GetTexture(int plane = 0) const { return textures[plane]; }
    MediaFrameBuffer::Format GetFormat() const { return format; }
    const MediaFrameBuffer::YuvCoding& GetYuvCoding() const { return yuv; }
    std::string_view GetHdrColourSpace() const { return hdrColourSpace; } ///< empty: an ordinary frame
    /// The part of the colours' planes that the picture covers: their last samples may reach beyond it.
    QVPoint<float> GetChromaScale() const;
    bool IsReduced() const { return reduced; } ///< it has not all the frame's pixels
    bool HasMipmaps() const { return hasMipmaps; }
    FrameInTexture GetPlace() const { return place; }
    int GetFrame() const { return frame; } ///< its number in the media

private:
    void Create(const MediaFrameBuffer& buffer, int maximum);
    void Fill(const MediaFrameBuffer& buffer, bool mipmaps);
    void UploadPlane(int plane, const MediaFrameBuffer::Plane& pixels);

    std::array<unsigned, 3> textures{};
    std::array<PixelSize, 3> sizes; ///< of the frame's pixels in each texture
    MediaFrameBuffer::Format format = MediaFrameBuffer::Format::None;
    PixelSize frameSize;
    FrameInTexture place;
    MediaFrameBuffer::YuvCoding yuv;
    std::string_view hdrColourSpace;
    bool reduced = false;
    bool hasMipmaps = false;
    int frame = -1;
};
