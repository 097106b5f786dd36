#pragma once

#include "common/annotations/IDisplayEntryVisitor.h"
#include "common/graphics/StrokePainter.h"
#include "common/graphics/TextBoxPainter.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class DisplayStore;
class IDisplayEntry;
struct AnnotationDrawContext;
struct FrameIdentifier;

/// Frames before and after the current one whose drawings are seen too, the weaker the farther away.
struct GhostFrames {
    int before = 0, after = 0;
};

/// Paints the drawings of a frame, in the order in which they were made. One for each GL context, which is
/// current for every call, the destructor included; its buffer for stencils has 8 bits.
class AnnotationPainter : private IDisplayEntryVisitor
{
public:
    AnnotationPainter() = default;
    ~AnnotationPainter() override;

    /// The store is locked. Nothing in it changes.
    void DrawFrame(const AnnotationDrawContext& context, const DisplayStore& store,
                   const FrameIdentifier& place, GhostFrames ghosts);

private:
    using Entries = std::vector<const IDisplayEntry*>;

    void Visit(const ArrowDisplayEntry& arrow) override;
    void Visit(const CircleDisplayEntry& circle) override;
    void Visit(const LineDisplayEntry& line) override;
    void Visit(const EraseDisplayEntry& stroke) override;
    void Visit(const TextDisplayEntry& textBox) override;

    void DrawGhosts(const DisplayStore& store, const FrameIdentifier& place, float weight);
    void DrawErased(const DisplayStore& store, const Entries& entries);
    void MarkErased(const std::vector<Entries>& erasers, size_t first);
    void DrawStrokes();

    /// Loaded when it is painted for the first time: most films open without a drawing.
    struct Texture {
        const char* path;
        unsigned name = 0;
        int flags = 0;
    };
    void DrawTexture(Texture& texture, std::span<const float> quad, std::span<const float> coordinates,
                     uint32_t colour);

    Texture arrow{"../Images/Arrow.png"};
    Texture specialArrow{"../Images/SpecialArrow.png"};
    Texture circle{"../Images/Circle.png"};
    StrokePainter strokes; ///< painted when something else comes: together they are much faster
    std::unique_ptr<TextBoxPainter> textBoxes;

    // Of the frame that is being painted
    const AnnotationDrawContext* context = nullptr;
    float opacity = 1;
};
