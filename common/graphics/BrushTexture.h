#pragma once

#include <vector>

/// The round brush of pencil and eraser as a texture with mipmaps: a soft white disc, or its outline for the
/// cursor. Everything here needs the GL context that it is drawn in.
class BrushTexture
{
public:
    BrushTexture() = default;
    BrushTexture(const BrushTexture&) = delete;
    BrushTexture& operator=(const BrushTexture&) = delete;

    void Make(bool ring); ///< replaces an earlier one
    void Release();
    unsigned GetTexture() const { return texture; } ///< 0 until it is made

private:
    unsigned texture = 0;
};

/// Its pixels, `size` × `size` in RGBA; without GL.
std::vector<unsigned char> MakeBrushPixels(bool ring, int size);
