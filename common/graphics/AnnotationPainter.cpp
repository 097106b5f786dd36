#include "common/graphics/AnnotationPainter.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/DisplayStore.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/graphics/AnnotationDrawContext.h"
#include "common/graphics/BrushTexture.h"
#include "common/graphics/GlFunctions.h"
#include "common/graphics/GlSupport.h"
#include "common/graphics/ResourceTexture.h"

#include <algorithm>
#include <array>
#include <utility>

static constexpr size_t mostMarks = 255; // that 8 bits of a stencil can tell apart

AnnotationPainter::~AnnotationPainter()
{
    const unsigned names[] = {arrow.name, specialArrow.name, circle.name};
    glDeleteTextures(3, names);
}

// -- The frame and its neighbours ---------------------------------------------------------------------------

void AnnotationPainter::DrawFrame(const AnnotationDrawContext& newContext, const DisplayStore& store,
                                  const FrameIdentifier& place, GhostFrames ghosts)
{
    context = &newContext;
    for (int distance = ghosts.before; distance > 0; --distance)
        DrawGhosts(store, {place.movieIndex, place.frame - distance},
                   1 - float(distance) / (float(ghosts.before) + 1));
    opacity = 1;
    DrawErased(store, store.GetFrameEntries(place.movieIndex, place.frame));
    for (int distance = 1; distance <= ghosts.after; ++distance)
        DrawGhosts(store, {place.movieIndex, place.frame + distance},
                   1 - float(distance) / (float(ghosts.after) + 1));
}

/// Drawings alone, without the text boxes and what belongs to them. What was erased on their frame stays
/// away.
void AnnotationPainter::DrawGhosts(const DisplayStore& store, const FrameIdentifier& place, float weight)
{
    opacity = weight;
    Entries drawings = store.GetFrameEntries(place.movieIndex, place.frame);
    std::erase_if(drawings, [](const IDisplayEntry* entry) {
        const bool isAttached = EntryAs<ArrowDisplayEntry>(entry) && !entry->linkId.empty();
        return isAttached || EntryAs<TextDisplayEntry>(entry);
    });
    DrawErased(store, drawings);
}

// -- Erasing ------------------------------------------------------------------------------------------------

static bool CanBeErased(const DisplayStore& store, const IDisplayEntry& entry)
{
    const bool isAttachedArrow = EntryAs<ArrowDisplayEntry>(&entry) && store.FindEntry(entry.linkId);
    return !isAttachedArrow && !EntryAs<TextDisplayEntry>(&entry);
}

/// An eraser stroke hides what was drawn before it. The strokes mark their pixels in the stencil with 1, 2, 3
/// …, each over those before it, so a drawing is hidden where the mark is above the number of strokes that it
/// has come after. Strokes with nothing drawn between them count as one.
void AnnotationPainter::DrawErased(const DisplayStore& store, const Entries& entries)
{
    Entries visible;
    std::vector<Entries> erasers;
    for (const IDisplayEntry* entry : entries) {
        if (entry->IsHiddenByCamera(context->camera))
            continue;
        if (EntryAs<EraseDisplayEntry>(entry)) {
            if (visible.empty() || visible.back()) {
                erasers.emplace_back();
                visible.push_back(nullptr); // their place among the others
            }
            erasers.back().push_back(entry);
        } else {
            visible.push_back(entry);
        }
    }
    size_t passed = 0;
    size_t marked = erasers.size(); // the marks count from there; at first there are none
    for (const IDisplayEntry* entry : visible) {
        if (!entry) {
            DrawStrokes();
            ++passed;
            continue;
        }
        if (!EntryAs<LineDisplayEntry>(entry))
            DrawStrokes(); // which still need the stencil as it is
        const bool isErased = passed < erasers.size() && CanBeErased(store, *entry);
        if (isErased && (marked == erasers.size() || passed - marked >= mostMarks)) {
            marked = passed;
            MarkErased(erasers, marked);
        }
        if (isErased) {
            glEnable(GL_STENCIL_TEST);
            glStencilFunc(GL_GEQUAL, static_cast<int>(passed - marked), 0xFF);
        }
        entry->Accept(*this);
        if (strokes.IsEmpty())
            glDisable(GL_STENCIL_TEST);
    }
    DrawStrokes();
}

void AnnotationPainter::MarkErased(const std::vector<Entries>& erasers, size_t first)
{
    const float shownOpacity = std::exchange(opacity, 1.f); // the faintest ghosts are erased as well
    glPushAttrib(GL_COLOR_BUFFER_BIT);
    glClearStencil(0);
    glStencilMask(0xFF);
    glClear(GL_STENCIL_BUFFER_BIT);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    glAlphaFunc(GL_GREATER, 0);
    for (size_t index = first; index < erasers.size(); ++index) {
        for (const IDisplayEntry* eraser : erasers[index])
            Visit(*EntryAs<LineDisplayEntry>(eraser));
        glEnable(GL_STENCIL_TEST);
        glStencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
        glStencilFunc(GL_ALWAYS, static_cast<int>(std::min(index - first + 1, mostMarks)), 0xFF);
        DrawStrokes();
    }
    glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
    glPopAttrib();
    opacity = shownOpacity;
}

// -- Each kind ----------------------------------------------------------------------------------------------

void AnnotationPainter::Visit(const LineDisplayEntry& line)
{
    const PixelSize picture = context->pictureSize;
    if (context->brush && context->brush->GetTexture() != 0 && picture.width > 0)
        strokes.Add(GetStrokeGeometry(line, float(picture.height) / float(picture.width), opacity),
                    line.colour);
}

void AnnotationPainter::Visit(const EraseDisplayEntry&) {} // it is not seen itself

void AnnotationPainter::DrawStrokes()
{
    if (strokes.IsEmpty())
        return;
    glPushMatrix();
    if (context->flip) {
        glTranslatef(1, 0, 0);
        glScalef(-1, 1, 1);
    }
    if (context->flop) {
        glTranslatef(0, 1, 0);
        glScalef(1, -1, 1);
    }
    strokes.Draw(*context->brush);
    glPopMatrix();
    glDisable(GL_STENCIL_TEST);
}

static QVBox2<float> GetShownBox(QVBox2<float> box, const AnnotationDrawContext& context)
{
    if (context.flip)
        box = {1 - box.x1, box.y1, 1 - box.x2, box.y2};
    if (context.flop)
        box = {box.x1, 1 - box.y1, box.x2, 1 - box.y2};
    return box;
}

static Colour GetColour(uint32_t colour, float opacity)
{
    const auto channel = [&](int shift) { return float(colour >> shift & 255) / 255; };
    return {channel(0), channel(8), channel(16), channel(24) * opacity};
}

/// Drawings are often much smaller than their pictures: without smaller versions thin lines would break up.
void AnnotationPainter::DrawTexture(Texture& texture, std::span<const float> quad,
                                    std::span<const float> coordinates, uint32_t colour)
{
    if (texture.name == 0) {
        texture.name = LoadResourceTexture(texture.path);
        texture.flags = DrawFlag_Blend;
        if (texture.name != 0 && GetGLVersion() >= 3) {
            glGenerateMipmap(GL_TEXTURE_2D);
            texture.flags |= DrawFlag_Mipmaps;
        }
    }
    DrawTexturedQuads(quad, coordinates, texture.name, GetColour(colour, opacity), texture.flags);
}

void AnnotationPainter::Visit(const ArrowDisplayEntry& entry)
{
    DrawStrokes();
    const QVBox2<float> box = GetShownBox(entry.box, *context);
    const bool isMirrored = context->flip != context->flop || entry.flags & ArrowDisplayEntry::MirroredSide;
    const float side = isMirrored ? -0.5f : 0.5f;
    const float x = side * (box.y2 - box.y1); // to one side, half as far as the arrow is long
    const float y = -side * (box.x2 - box.x1);
    const std::array<float, 8> quad = {box.x1 - x, box.y1 - y, box.x1 + x, box.y1 + y,
                                       box.x2 + x, box.y2 + y, box.x2 - x, box.y2 - y};
    const float from = entry.flags & ArrowDisplayEntry::Reversed ? 1 : 0;
    const std::array<float, 8> coordinates = {0, from, 1, from, 1, 1 - from, 0, 1 - from};
    DrawTexture(entry.flags & ArrowDisplayEntry::Special ? specialArrow : arrow, quad, coordinates,
                entry.colour);
}

void AnnotationPainter::Visit(const CircleDisplayEntry& entry)
{
    DrawStrokes();
    const QVBox2<float> box = GetShownBox(entry.box, *context);
    const float left = 2 * box.x1 - box.x2;
    const float bottom = 2 * box.y1 - box.y2;
    const std::array<float, 8> quad = {left, box.y2, left, bottom, box.x2, bottom, box.x2, box.y2};
    const std::array<float, 8> coordinates = {0, 0, 0, 1, 1, 1, 1, 0};
    DrawTexture(circle, quad, coordinates, entry.colour);
}

void AnnotationPainter::Visit(const TextDisplayEntry& textBox)
{
    DrawStrokes();
    if (!textBoxes)
        textBoxes = std::make_unique<TextBoxPainter>();
    if (!context->flip && !context->flop) {
        textBoxes->Draw(textBox, *context);
        return;
    }
    TextDisplayEntry shown = textBox;
    if (context->flip)
        shown.Flip();
    if (context->flop)
        shown.Flop();
    textBoxes->Draw(shown, *context);
}
