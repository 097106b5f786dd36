#include "common/graphics/DrawGeometry.h"

#include "common/graphics/GlFunctions.h"

static void SetBlending(int flags)
{
    if (flags & DrawFlag_Blend) {
        glEnable(GL_BLEND);
        glEnable(GL_ALPHA_TEST);
        // What is painted onto something solid leaves it solid, also in a target that is blended later.
        glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    } else {
        glDisable(GL_BLEND);
        glDisable(GL_ALPHA_TEST);
    }
}

static void DrawPlain(GLenum mode, std::span<const float> vertices, Colour colour, int flags)
{
    if (vertices.empty())
        return;
    glDisable(GL_TEXTURE_2D);
    glDisable(GL_DEPTH_TEST);
    SetBlending(flags);
    glColor4f(colour.red, colour.green, colour.blue, colour.alpha);
    glEnableClientState(GL_VERTEX_ARRAY);
    glVertexPointer(2, GL_FLOAT, 0, vertices.data());
    glDrawArrays(mode, 0, static_cast<GLsizei>(vertices.size() / 2));
    glDisableClientState(GL_VERTEX_ARRAY);
}

void DrawQuads(std::span<const float> vertices, Colour colour, int flags)
{
    DrawPlain(GL_QUADS, vertices, colour, flags);
}

void DrawLines(std::span<const float> vertices, float width, Colour colour, int flags)
{
    glLineWidth(width);
    DrawPlain(GL_LINES, vertices, colour, flags);
}

void DrawLineStrip(std::span<const float> vertices, float width, Colour colour, int flags)
{
    glLineWidth(width);
    DrawPlain(GL_LINE_STRIP, vertices, colour, flags);
}

void DrawTexturedQuads(std::span<const float> vertices, std::span<const float> coordinates, unsigned texture,
                       Colour colour, int flags)
{
    if (vertices.empty())
        return;
    glEnable(GL_TEXTURE_2D);
    glDisable(GL_DEPTH_TEST);
    SetBlending(flags);
    glColor4f(colour.red, colour.green, colour.blue, colour.alpha);
    glBindTexture(GL_TEXTURE_2D, texture);
    const int smaller = flags & DrawFlag_Mipmaps ? GL_LINEAR_MIPMAP_NEAREST : GL_LINEAR;
    const bool nearest = flags & DrawFlag_Nearest;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, nearest ? GL_NEAREST : smaller);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, nearest ? GL_NEAREST : GL_LINEAR);
    // GL_CLAMP mixes a border colour into the outermost texels, which darkens the picture's edge.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);

    glEnableClientState(GL_VERTEX_ARRAY);
    glEnableClientState(GL_TEXTURE_COORD_ARRAY);
    glVertexPointer(2, GL_FLOAT, 0, vertices.data());
    glTexCoordPointer(2, GL_FLOAT, 0, coordinates.data());
    glDrawArrays(GL_QUADS, 0, static_cast<GLsizei>(vertices.size() / 2));
    glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    glDisableClientState(GL_VERTEX_ARRAY);
    glDisable(GL_TEXTURE_2D);
}
