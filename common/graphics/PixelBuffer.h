#pragma once

/// Memory of the graphics card through which a frame goes into its texture while the program does other
/// things. Where GL has no such buffers, or one fails, nothing happens and IsUsable is false: upload directly
/// then.
class PixelBuffer
{
public:
    PixelBuffer() = default;
    PixelBuffer(const PixelBuffer&) = delete;
    PixelBuffer& operator=(const PixelBuffer&) = delete;

    void Allocate(int width, int height, int bytesPerPixel); ///< replaces an earlier one
    void Fill(const void* pixels);                           ///< rows without padding
    void UploadToTexture(unsigned format, unsigned texture, unsigned type);
    void Release();

    bool IsUsable() const { return usable; }
    bool IsFilled() const { return filled; }

private:
    bool Succeeded(); ///< unbinds the buffer; a GL error ends the use of this one

    unsigned buffer = 0;
    int width = 0;
    int height = 0;
    long size = 0;
    bool usable = false;
    bool filled = false;
};
