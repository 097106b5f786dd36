#pragma once

#include "common/graphics/Bitmap.h"
#include "common/graphics/PictureGeometry.h"

#include <vector>

/// Pictures that are painted outside the screen: the second item of a stacked compare view, the 360-degree
/// view, frames that are saved. Where GL has no framebuffer objects, or one of them fails, there are none
/// from then on, and everything here does nothing. The GL context must be current for every call, the
/// destructor included.
class FramebufferTargets
{
public:
    FramebufferTargets() = default;
    ~FramebufferTargets();
    FramebufferTargets(const FramebufferTargets&) = delete;
    FramebufferTargets& operator=(const FramebufferTargets&) = delete;

    /// Makes targets of these sizes, keeping those that have their size already. False when there are none,
    /// for example because GL has no pictures of such a size.
    bool CreateTargets(const std::vector<PixelSize>& sizes);
    void DestroyTargets();
    PixelSize GetTargetSize(int index) const; ///< 0, 0 when there is no such target

    /// Everything is painted into the target, and read from it, until it is unbound; then into what it was
    /// before. The viewport is the target's own meanwhile. False when it cannot be used: then it is not
    /// bound.
    bool BindTarget(int index, bool clear);
    void UnbindTarget();

    /// Puts the target's picture over the whole current viewport.
    void DrawTarget(int index, float alpha);

    Bitmap ReadTarget(int index); ///< 24 bits a pixel
    Bitmap ReadTargetRegion(int index, const PixelRect& region);

    static void SetUnavailable(); ///< as after a failure, for the rest of the run

private:
    struct FramebufferTarget {
        PixelSize size;
        unsigned framebuffer = 0;
        unsigned colour = 0;
        unsigned depthStencil = 0;
    };
    static bool Create(FramebufferTarget& target, PixelSize size);
    static void Release(FramebufferTarget& target);
    bool Bind(int index);
    void Unbind();

    std::vector<FramebufferTarget> targets;
    std::vector<int> outer; ///< the framebuffers under the bound targets
};
