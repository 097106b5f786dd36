#pragma once

#include "common/graphics/Bitmap.h"
#include "common/graphics/BrushTexture.h"
#include "common/graphics/FramebufferTargets.h"
#include "common/graphics/PictureGeometry.h"
#include "widgets/movie/FrameTexture.h"
#include "widgets/movie/PictureShader.h"
#include "widgets/movie/RenderHooks.h"

#include <array>
#include <memory>

class AnnotationPainter;
class DisplayStore;
class MediaHolder;
class VideoOutput;

/// Paints what a media holder shows, and everything that lies over it: on the screen, or into a picture for a
/// file. It knows no window and calls no toolkit function, so the thread that plays the media may paint.
/// Everything here needs the GL context (GlPass), but for the questions.
class PicturePainter
{
public:
    explicit PicturePainter(const MediaHolder& media);
    ~PicturePainter(); ///< after Release

    RenderHooks hooks;

    /// Brings the frames that are due to the graphics card. True when the item shows another one than before.
    bool UploadFrames();
    int GetShownFrame() const; ///< of the item; the one on the graphics card when there is one
    void ReleaseFrames();      ///< other media is about to be opened
    void Release();            ///< everything that it has on the graphics card

    /// Paints into what is bound, a view of that size. `drawings` is locked, or null when none are to be
    /// seen.
    void Paint(const RenderScene& scene, PixelSize window, bool onScreen, DisplayStore* drawings);
    bool ShowsDrawings(const RenderScene& scene) const;
    static void PaintNothing(PixelSize window); ///< a black view
    /// The same as a picture of its own, without the controls. Empty when GL has no framebuffer objects, and
    /// until the colours are read.
    Bitmap PaintBitmap(const RenderScene& scene, PixelSize size, DisplayStore* drawings);
    void PaintForVideo(const RenderScene& scene, VideoOutput& output, DisplayStore* drawings);

    /// Where a pass paints. Any thread; no GL.
    RenderPass PreparePass(const RenderScene& scene, int number, PixelSize window, bool onScreen) const;
    PixelSize GetMediaSize(int eye) const; ///< 1: that of the compared item when there is one
    /// Frames have been painted without their colours since, and planar ones not at all.
    bool HasShaderFailed() const { return shader.HasFailed(); }
    /// A picture was left out since the last call, until its colours are read from the disk.
    bool TakeColoursAwaited() { return shader.TakeAwaited(); }

private:
    void PaintPass(const RenderPass& pass, DisplayStore* drawings);
    void PaintStacked(RenderPass pass, DisplayStore* drawings);
    void PaintContents(const RenderPass& pass, DisplayStore* drawings);
    void PaintFrame(const RenderPass& pass);
    void PaintDrawings(const RenderPass& pass, DisplayStore& drawings);
    void PaintHeadsUp(const RenderPass& pass);
    void PaintBrushCursor(const RenderPass& pass);
    bool UploadFrame(int eye);

    const MediaHolder& media;
    std::array<FrameTexture, 2> frames; ///< of the item and of the one that it is compared with
    PictureShader shader;
    std::unique_ptr<AnnotationPainter> annotations;
    BrushTexture brush;
    BrushTexture brushRing{true};
    FramebufferTargets stackedTarget;
    FramebufferTargets ownTarget;
};
