#include "common/graphics/StrokePainter.h"

#include "common/graphics/BrushTexture.h"
#include "common/graphics/GlFunctions.h"

#include <algorithm>
#include <array>

static constexpr unsigned usesToKeep = 500; // how long strokes wait for their frame to be shown again

namespace
{

struct Vertex {
    float x, y;
    std::array<GLshort, 2> texture;
    std::array<GLushort, 4> colour;
};
using StampVertices = std::array<Vertex, 4>;

} // namespace

static StampVertices MakeVertices(const StrokeGeometry& stroke, const StrokeGeometry::Stamp& stamp,
                                  uint32_t colour)
{
    const auto channel = [&](int shift) { return static_cast<GLushort>((colour >> shift & 255) * 257); };
    const std::array<GLushort, 4> shade = {channel(0), channel(8), channel(16),
                                           static_cast<GLushort>(stamp.opacity * 65535)};
    const float left = stamp.x - stroke.halfWidth, right = stamp.x + stroke.halfWidth;
    const float bottom = stamp.y - stroke.halfHeight, top = stamp.y + stroke.halfHeight;
    return {Vertex{left, bottom, {0, 0}, shade}, Vertex{left, top, {0, 1}, shade},
            Vertex{right, top, {1, 1}, shade}, Vertex{right, bottom, {1, 0}, shade}};
}

StrokePainter::~StrokePainter()
{
    for (const auto& [stroke, run] : runs)
        glDeleteBuffers(1, &run.buffer);
}

void StrokePainter::Add(std::shared_ptr<const StrokeGeometry> stroke, uint32_t colour)
{
    if (!stroke->stamps.empty())
        strokes.push_back({std::move(stroke), colour});
}

// -- What is on the graphics card ---------------------------------------------------------------------------

StrokePainter::Run& StrokePainter::FindRun()
{
    Run& run = runs[strokes.front().geometry.get()];
    run.lastUse = ++uses;
    if (run.buffer == 0)
        glGenBuffers(1, &run.buffer);
    return run;
}

/// Only the strokes behind them are sent to the card. A growing one keeps what it had.
void StrokePainter::KeepEqualParts(Run& run) const
{
    size_t equal = 0;
    run.stamps = 0;
    while (equal < std::min(run.parts.size(), strokes.size())) {
        const Run::Part& part = run.parts[equal];
        const std::shared_ptr<const StrokeGeometry>& stroke = strokes[equal].geometry;
        // Another stroke may have come to the address of one that is gone: the owners differ then.
        if (part.geometry.owner_before(stroke) || stroke.owner_before(part.geometry))
            break;
        run.stamps += part.stamps;
        ++equal;
        if (part.stamps != stroke->stamps.size())
            break;
    }
    run.parts.resize(equal);
}

void StrokePainter::Fill(Run& run) const
{
    size_t total = 0;
    for (const Stroke& stroke : strokes)
        total += stroke.geometry->stamps.size();
    if (total > run.capacity) {
        run.capacity = std::max(total, run.capacity * 3 / 2);
        run.parts.clear();
        run.stamps = 0;
        glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(run.capacity * sizeof(StampVertices)), nullptr,
                     GL_DYNAMIC_DRAW);
    }
    if (run.stamps == total)
        return;
    std::vector<StampVertices> vertices;
    vertices.reserve(total - run.stamps);
    const size_t first = run.parts.empty() ? 0 : run.parts.size() - 1; // the last one may have grown
    for (size_t index = first; index < strokes.size(); ++index) {
        const StrokeGeometry& stroke = *strokes[index].geometry;
        if (index == run.parts.size())
            run.parts.push_back({strokes[index].geometry, 0});
        size_t& done = run.parts[index].stamps;
        for (; done < stroke.stamps.size(); ++done)
            vertices.push_back(MakeVertices(stroke, stroke.stamps[done], strokes[index].colour));
    }
    glBufferSubData(GL_ARRAY_BUFFER, static_cast<GLintptr>(run.stamps * sizeof(StampVertices)),
                    static_cast<GLsizeiptr>(vertices.size() * sizeof(StampVertices)), vertices.data());
    run.stamps = total;
}

void StrokePainter::DropUnusedRuns()
{
    std::erase_if(runs, [&](const auto& item) {
        const Run& run = item.second;
        const bool isUnused = run.parts.front().geometry.expired() || uses - run.lastUse > usesToKeep;
        if (isUnused)
            glDeleteBuffers(1, &run.buffer);
        return isUnused;
    });
}

// -- Painting -----------------------------------------------------------------------------------------------

void StrokePainter::Draw(BrushTexture& brush)
{
    if (strokes.empty())
        return;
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

    Run& run = FindRun();
    glBindBuffer(GL_ARRAY_BUFFER, run.buffer);
    KeepEqualParts(run);
    Fill(run);
    const auto place = [](size_t offset) { return reinterpret_cast<const void*>(offset); };
    glEnableClientState(GL_VERTEX_ARRAY);
    glEnableClientState(GL_TEXTURE_COORD_ARRAY);
    glEnableClientState(GL_COLOR_ARRAY);
    glVertexPointer(2, GL_FLOAT, sizeof(Vertex), place(offsetof(Vertex, x)));
    glTexCoordPointer(2, GL_SHORT, sizeof(Vertex), place(offsetof(Vertex, texture)));
    glColorPointer(4, GL_UNSIGNED_SHORT, sizeof(Vertex), place(offsetof(Vertex, colour)));
    glDrawArrays(GL_QUADS, 0, static_cast<GLsizei>(4 * run.stamps));
    glDisableClientState(GL_COLOR_ARRAY);
    glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    glDisableClientState(GL_VERTEX_ARRAY);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glDisable(GL_TEXTURE_2D);
    glColor4f(1, 1, 1, 1); // the colour array leaves the current colour undefined
    strokes.clear();
    if (uses % usesToKeep == 0)
        DropUnusedRuns();
}
