#include "common/colour/LutTextures.h"

#include "colourGlue/QuorvaneLUTTest/LutBuffer.h"
#include "common/colour/CGHandler.h"

#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>
#include <GL/glext.h>

unsigned LutTextures::Get1D(const CGHandler& handler)
{
    return Show(lut1D, handler.Get1DLut(), GL_TEXTURE_1D);
}

unsigned LutTextures::Get3D(const CGHandler& handler)
{
    return Show(lut3D, handler.Get3DLut(), GL_TEXTURE_3D);
}

unsigned LutTextures::Show(Texture& texture, std::shared_ptr<const LutBuffer> table, unsigned target)
{
    if (!table || table == texture.table)
        return texture.name;
    if (!texture.name)
        glGenTextures(1, &texture.name);
    glBindTexture(target, texture.name);
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(target, filter, GL_LINEAR);
    for (const GLenum axis : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R})
        glTexParameteri(target, axis, GL_CLAMP_TO_EDGE);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    const auto size = static_cast<GLsizei>(table->size);
    const float* const colours = table->data.data();
    // Without a number of bits drivers take 8, which shows as bands.
    if (target == GL_TEXTURE_1D)
        glTexImage1D(target, 0, GL_RGBA16, size, 0, GL_RGBA, GL_FLOAT, colours);
    else
        glTexImage3D(target, 0, GL_RGBA16, size, size, size, 0, GL_RGBA, GL_FLOAT, colours);
    glBindTexture(target, 0);
    texture.table = std::move(table);
    return texture.name;
}

void LutTextures::Release()
{
    for (Texture* texture : {&lut1D, &lut3D}) {
        glDeleteTextures(1, &texture->name); // 0 is ignored
        *texture = {};
    }
}
