#pragma once

#include "common/colour/CGHandler.h"
#include "common/colour/LutTextures.h"
#include "widgets/movie/DisplayPrograms.h"

#include <array>
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <utility>

class FrameTexture;
struct RenderPass;

/// Gives frames their colours: the matrix of a planar frame, the display transform and the item's grading.
/// All of that is read anew for each paint, from the pass's item and from GetOcioConfiguration, so nobody has
/// to tell it of a change. One for each GL context, which must be current.
class PictureShader
{
public:
    /// Calls `drawShape`, which paints the frame's first texture as it would without a shader. A frame that
    /// needs no shader gets none. When there is none to be had, a planar frame is not painted, and any other
    /// as it is. Nothing is painted as long as the files of its display transform are being read.
    void Draw(const RenderPass& pass, const FrameTexture& frame, const std::function<void()>& drawShape);

    /// GL is too old or has refused a program. No other one is tried. Any thread.
    bool HasFailed() const { return failed; }
    /// A frame has been left out since the last call.
    bool TakeAwaited() { return std::exchange(awaited, false); }
    void Release();

private:
    struct Grading {
        CGHandler handler;
        LutTextures textures;
    };
    unsigned UseProgram(const RenderPass& pass, bool planar,
                        const std::shared_ptr<const DisplayLut>& transform);
    void SetGrading(unsigned program, const RenderPass& pass);

    std::map<const DisplayLut*, DisplayPrograms> programs;
    std::array<Grading, 2> gradings; ///< of the item and of the one that it is compared with
    std::atomic<bool> failed{false};
    bool awaited = false;
};
