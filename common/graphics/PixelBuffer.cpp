#include "common/graphics/PixelBuffer.h"

#include "common/graphics/GlFunctions.h"
#include "common/graphics/GlSupport.h"

static bool ArePixelBuffersThere()
{
    static const bool there = GetGLVersion() >= 3 || HasGLExtension("GL_ARB_pixel_buffer_object");
    return there;
}

static void ForgetOlderErrors()
{
    while (glGetError() != GL_NO_ERROR) {
    }
}

bool PixelBuffer::Succeeded()
{
    glBindBuffer(GL_PIXEL_UNPACK_BUFFER, 0);
    usable = glGetError() == GL_NO_ERROR;
    return usable;
}

void PixelBuffer::Allocate(int newWidth, int newHeight, int bytesPerPixel)
{
    Release();
    if (!ArePixelBuffersThere())
        return;
    ForgetOlderErrors();
    width = newWidth;
    height = newHeight;
    size = long{width} * height * bytesPerPixel;
    glGenBuffers(1, &buffer);
    glBindBuffer(GL_PIXEL_UNPACK_BUFFER, buffer);
    glBufferData(GL_PIXEL_UNPACK_BUFFER, size, nullptr, GL_STREAM_DRAW);
    Succeeded();
}

void PixelBuffer::Fill(const void* pixels)
{
    if (!usable)
        return;
    ForgetOlderErrors();
    glBindBuffer(GL_PIXEL_UNPACK_BUFFER, buffer);
    glBufferData(GL_PIXEL_UNPACK_BUFFER, size, pixels, GL_STREAM_DRAW);
    filled = Succeeded();
}

void PixelBuffer::UploadToTexture(unsigned format, unsigned texture, unsigned type)
{
    if (!usable || !filled)
        return;
    ForgetOlderErrors();
    glBindTexture(GL_TEXTURE_2D, texture);
    glBindBuffer(GL_PIXEL_UNPACK_BUFFER, buffer);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width, height, format, type, nullptr);
    Succeeded();
}

void PixelBuffer::Release()
{
    if (buffer != 0)
        glDeleteBuffers(1, &buffer);
    buffer = 0;
    usable = filled = false;
}
