#include "common/graphics/StrokePainter.h"

#include "common/graphics/BrushTexture.h"
#include "common/graphics/GlFunctions.h"

#include <algorithm>
#include <array>
#include <vector>

static constexpr unsigned usesToKeep = 200; // how many paints a buffer waits for its frame to come again

namespace
{

struct Vertex {
    float x, y;
    GLshort textureX, textureY;
    std::array<GLushort, 4> colour;
};
using StampVertices = std::array<Vertex, 4>;

} // namespace

StrokePainter::~StrokePainter()
{
    for (const auto& [stroke, buffer] : buffers)
        glDeleteBuffers(1, &buffer.name);
}

void StrokePainter::Begin(const BrushTexture& brush)
{
    glEnable(GL_TEXTURE_2D);
    glDisable(GL_DEPTH_TEST);
    glEnable(GL_BLEND);
    glEnable(GL_ALPHA_TEST);
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glBindTexture(GL_TEXTURE_2D, brush.GetTexture());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glEnableClientState(GL_VERTEX_ARRAY);
    glEnableClientState(GL_TEXTURE_COORD_ARRAY);
    glEnableClientState(GL_COLOR_ARRAY);
    ++uses;
}

void StrokePainter::Draw(const std::shared_ptr<const StrokeGeometry>& stroke, uint32_t colour)
{
    if (stroke->stamps.empty())
        return;
    Buffer& buffer = buffers[stroke.get()];
    if (buffer.stroke.expired()) { // another one was at the same address
        buffer.stroke = stroke;
        buffer.stamps = 0;
    }
    buffer.lastUse = uses;
    if (buffer.name == 0)
        glGenBuffers(1, &buffer.name);
    glBindBuffer(GL_ARRAY_BUFFER, buffer.name);
    if (buffer.stamps != stroke->stamps.size())
        Fill(buffer, *stroke, colour);
    const auto place = [](size_t offset) { return reinterpret_cast<const void*>(offset); };
    glVertexPointer(2, GL_FLOAT, sizeof(Vertex), place(offsetof(Vertex, x)));
    glTexCoordPointer(2, GL_SHORT, sizeof(Vertex), place(offsetof(Vertex, textureX)));
    glColorPointer(4, GL_UNSIGNED_SHORT, sizeof(Vertex), place(offsetof(Vertex, colour)));
    glDrawArrays(GL_QUADS, 0, static_cast<GLsizei>(4 * buffer.stamps));
}

/// Adds what has come since the last time.
void StrokePainter::Fill(Buffer& buffer, const StrokeGeometry& stroke, uint32_t colour)
{
    if (stroke.stamps.size() > buffer.capacity) {
        buffer.capacity = std::max(stroke.stamps.size(), 2 * buffer.capacity);
        buffer.stamps = 0;
        glBufferData(GL_ARRAY_BUFFER, buffer.capacity * sizeof(StampVertices), nullptr, GL_DYNAMIC_DRAW);
    }
    std::vector<StampVertices> vertices;
    vertices.reserve(stroke.stamps.size() - buffer.stamps);
    const auto channel = [&](int shift) { return static_cast<GLushort>((colour >> shift & 255) * 257); };
    for (size_t index = buffer.stamps; index < stroke.stamps.size(); ++index) {
        const StrokeGeometry::Stamp& stamp = stroke.stamps[index];
        const std::array<GLushort, 4> shade = {channel(0), channel(8), channel(16),
                                               static_cast<GLushort>(stamp.opacity * 65535)};
        const float left = stamp.x - stroke.halfWidth, right = stamp.x + stroke.halfWidth;
        const float bottom = stamp.y - stroke.halfHeight, top = stamp.y + stroke.halfHeight;
        vertices.push_back({Vertex{left, bottom, 0, 0, shade}, Vertex{left, top, 0, 1, shade},
                            Vertex{right, top, 1, 1, shade}, Vertex{right, bottom, 1, 0, shade}});
    }
    glBufferSubData(GL_ARRAY_BUFFER, buffer.stamps * sizeof(StampVertices),
                    vertices.size() * sizeof(StampVertices), vertices.data());
    buffer.stamps = stroke.stamps.size();
}

void StrokePainter::End()
{
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glDisableClientState(GL_COLOR_ARRAY);
    glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    glDisableClientState(GL_VERTEX_ARRAY);
    glDisable(GL_TEXTURE_2D);
    glColor4f(1, 1, 1, 1); // the colour array leaves the current colour undefined
    if (uses % usesToKeep == 0)
        DropUnused();
}

void StrokePainter::DropUnused()
{
    std::erase_if(buffers, [&](const auto& item) {
        const Buffer& buffer = item.second;
        const bool isUnused = buffer.stroke.expired() || uses - buffer.lastUse > usesToKeep;
        if (isUnused)
            glDeleteBuffers(1, &buffer.name);
        return isUnused;
    });
}
