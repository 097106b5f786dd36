#pragma once

#include <vector>

/// The round brush of pencil and eraser as a texture with mipmaps: a soft white disc, or its outline for the
/// cursor. Everything here needs the GL context that it is drawn in.
class BrushTexture
{
public:
    explicit BrushTexture(bool ring = false) : isRing(ring) {}
    BrushTexture(const BrushTexture&) = delete;
    BrushTexture& operator=(const BrushTexture&) = delete;

    unsigned GetTexture(); ///< made when it is asked for the first time
    void Release();

private:
    const bool isRing;
    unsigned texture = 0;
};

/// Its pixels, `size` × `size` in RGBA; without GL.
std::vector<unsigned char> MakeBrushPixels(bool ring, int size);
