#include "common/graphics/StencilPattern.h"

#include <GL/gl.h>

#include <array>

void BeginStencilPattern(const StencilPattern& pattern)
{
    if (pattern.kind == StencilPattern::Kind::None)
        return;
    std::array<GLubyte, 32 * 4> bits; // 32 × 32 pixels from the lower left corner of the window, repeated
    for (int line = 0; line < 32; ++line) {
        const int row = pattern.height - 1 - line;
        const int even = pattern.HasPixel(0, row) ? 0xaa : 0;
        const int odd = pattern.HasPixel(1, row) ? 0x55 : 0;
        for (int byte = 0; byte < 4; ++byte)
            bits[4 * line + byte] = static_cast<GLubyte>(even | odd);
    }
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPolygonStipple(bits.data());
    glEnable(GL_POLYGON_STIPPLE);
}

void EndStencilPattern()
{
    glDisable(GL_POLYGON_STIPPLE);
}
