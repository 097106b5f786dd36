#include "common/colour/LutTextures.h"

#include "colourGlue/QuorvaneLUTTest/LutBuffer.h"
#include "common/colour/CGHandler.h"

#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>
#include <GL/glext.h>

#include <utility>

unsigned LutTextures::Get1D(const CGHandler& handler)
{
    std::shared_ptr<const LutBuffer> table = handler.Get1DLut();
    if (!table || table == shown)
        return name;
    if (!name)
        glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_1D, name);
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_1D, filter, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_1D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    // Without a number of bits drivers take 8, which shows as bands.
    glTexImage1D(GL_TEXTURE_1D, 0, GL_RGBA16, static_cast<GLsizei>(table->size), 0, GL_RGBA, GL_FLOAT,
                 table->data.data());
    glBindTexture(GL_TEXTURE_1D, 0);
    shown = std::move(table);
    return name;
}

void LutTextures::Release()
{
    glDeleteTextures(1, &name); // 0 is ignored
    name = 0;
    shown.reset();
}
