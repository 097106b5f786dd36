// How the current item becomes pixels. Everything here runs with the window's GL context, also on threads
// that play media, and calls no toolkit function.

#include "common/foundations/Timing.h"
#include "common/graphics/AnnotationDrawContext.h"
#include "common/graphics/DrawGeometry.h"
#include "common/graphics/GlFunctions.h"
#include "common/graphics/MaskPainter.h"
#include "common/graphics/StencilPattern.h"
#include "common/graphics/VideoOutput.h"
#include "common/session/SessionState.h"
#include "common/session/ZoomState.h"
#include "widgets/media/MediaBase.h"
#include "widgets/movie/IMovieWindowOwner.h"
#include "widgets/movie/MovieWindow.h"
#include "widgets/movie/RenderScene.h"

#include <algorithm>
#include <cmath>

static constexpr double tellInterval = 40; // milliseconds between two reports of frames while media plays

static void ClearToBlack(PixelSize window)
{
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_DITHER);
    glViewport(0, 0, window.width, window.height);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
}

static void SetProjection(const RenderPass& pass)
{
    glViewport(pass.area.x, pass.area.y, pass.area.width, pass.area.height);
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glOrtho(pass.view.left, pass.view.right, pass.view.bottom, pass.view.top, -1, 1);
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
}

/// Limits painting to the pixels that the frame covers, whatever sticks out of it.
static void ClipToFrame(const RenderPass& pass)
{
    const auto pixel = [](int start, int size, float low, float high, float place) {
        const double at = (double{place} - low) / (double{high} - low) * size;
        return start + static_cast<int>(std::ceil(std::clamp<double>(at, 0, size) - 0.5));
    };
    const Extents& view = pass.view;
    const int left = pixel(pass.area.x, pass.area.width, view.left, view.right, 0);
    const int right = pixel(pass.area.x, pass.area.width, view.left, view.right, 1);
    const int bottom = pixel(pass.area.y, pass.area.height, view.bottom, view.top, 0);
    const int top = pixel(pass.area.y, pass.area.height, view.bottom, view.top, 1);
    glEnable(GL_SCISSOR_TEST);
    glScissor(left, bottom, std::max(right - left, 0), std::max(top - bottom, 0));
}

bool MovieWindow::ShowFrame(MediaBase&)
{
    const std::unique_lock guard(mediaHolder.GetLock(), std::try_to_lock);
    return guard && !PaintOrBusy();
}

bool MovieWindow::PaintOrBusy()
{
    GlPass gl(glContext, false);
    if (!gl)
        return true;
    const PixelSize window = place.Copy().size;
    const std::shared_ptr<SessionState> state = sessionState;
    if (!state || !IsMediaOpen()) {
        ClearToBlack(window);
        gl.Swap();
        return false;
    }
    const bool mayWait = IsGuiThread();
    const bool hasSecond = mediaHolder.GetMedia(1);
    UploadFrame(1);
    const bool newFrame = UploadFrame(0);
    const int frame = frames[0] ? frames[0].GetFrame() : mediaHolder.GetCurrentFrame();
    const std::optional<RenderScene> scene = TakeScene(*state, frame, hasSecond, mayWait);
    if (!scene && !mayWait)
        return true;
    if (scene) {
        std::optional<LockedStore> store;
        if (hooks.annotations && ShouldDrawAnnotations(*scene)) {
            store.emplace(mayWait ? state->GetDisplayStore() : state->TryGetDisplayStore());
            if (!*store)
                return true;
        }
        DisplayStore* const drawings = store ? &**store : nullptr;
        PaintPasses(*scene, window, true, drawings);
        SendFrameToVideoOutput(*scene, drawings);
    } else {
        ClearToBlack(window);
    }
    gl.Swap();
    if (scene && newFrame)
        TellFrameShown(scene->items[0].movieIndex);
    return false;
}

bool MovieWindow::UploadFrame(int eye)
{
    MediaBase* media = mediaHolder.GetMedia(eye);
    if (!media)
        return false;
    if (media->ShowDueFrame())
        media->SetFrameDirty(true);
    if (!media->IsFrameDirty())
        return false;
    media->SetFrameDirty(false); // first, so that a frame that comes meanwhile is not missed
    const bool still =
        media->GetType() == MediaBase::Type::Still || media->GetType() == MediaBase::Type::Page;
    frames[eye].Upload(media->GetFrameBuffer(), still);
    return true;
}

void MovieWindow::TellFrameShown(int movieIndex)
{
    if (movieIndex != shownMovie)
        viewChanged.Request();
    shownMovie = movieIndex;
    const double now = Stopwatch::NowMs();
    if (mediaHolder.GetPlaybackSpeed() != 0 && now - lastTold < tellInterval)
        return;
    lastTold = now;
    frameShown.Request();
}

bool MovieWindow::ShouldDrawAnnotations(const RenderScene& scene) const
{
    return mediaHolder.IsFreeImageFrame(0) || mediaHolder.IsPDF(0) || mediaHolder.GetPlaybackSpeed() == 0 ||
           scene.drawingsWhilePlaying;
}

// -- Where a pass paints

static QVPoint<float> GetAspectScale(const ShownItem& item, const RenderScene& scene)
{
    if (!item.ratio.IsActive(scene.view))
        return GetAspectScale(1, 1, 1, 1, scene.layout);
    return GetAspectScale(item.ratio.sourceWidth, item.ratio.sourceHeight, item.ratio.targetWidth,
                          item.ratio.targetHeight, scene.layout);
}

RenderPass MovieWindow::PreparePass(const RenderScene& scene, int number, PixelSize window,
                                    bool onScreen) const
{
    const PictureLayout& layout = scene.layout;
    RenderPass pass{scene, scene.GetItem(number)};
    pass.pass = number;
    pass.eye = GetEyeOfPass(number, layout);
    pass.onScreen = onScreen;
    pass.window = window;
    pass.area = GetPassArea(number, window, layout);
    pass.frame = GetEyeSize(GetEyeMediaSize(layout.compare ? number : 0), layout);
    pass.aspectScale = GetAspectScale(pass.item, scene);
    if (layout.is360) {
        const PixelRect fitted = FitIntoArea(pass.frame, {pass.area.width, pass.area.height});
        pass.area = {pass.area.x + fitted.x, pass.area.y + fitted.y, fitted.width, fitted.height};
        return pass;
    }
    const PixelSize area{pass.area.width, pass.area.height};
    const bool squarePixels = pass.aspectScale == QVPoint<float>{1, 1};
    pass.fitted = GetViewExtents({area.width, area.height}, {pass.frame.width, pass.frame.height},
                                 pass.aspectScale, scene.actualSize);
    if (squarePixels)
        AlignToPixels(pass.fitted, area, pass.frame);
    pass.view = pass.item.zoom.GetVisibleRect(pass.fitted);
    pass.pixelExact = squarePixels && AlignToPixels(pass.view, area, pass.frame);
    if (layout.stereo)
        pass.shift = GetConvergence(scene.view.stereo.imageConvergence) * (pass.eye == 0 ? -1 : 1);
    return pass;
}

/// Leaves the places where tools and controls look them up.
static void StoreView(const RenderPass& pass, SessionState& state)
{
    auto view = state.view.Lock();
    if (pass.pass == 1) {
        if (pass.scene.layout.compare)
            view->secondExtents = pass.fitted;
        return;
    }
    view->mainExtents = pass.fitted;
    view->aspectScale = pass.aspectScale;
    view->viewSize = {float(pass.area.width), float(pass.area.height)};
    view->pictureSize = {pass.area.width / (pass.fitted.right - pass.fitted.left),
                         pass.area.height / (pass.fitted.top - pass.fitted.bottom)};
}

void MovieWindow::UpdateAspectScale()
{
    if (!sessionState || !IsMediaOpen())
        return;
    const bool hasSecond = mediaHolder.GetMedia(1);
    const std::optional<RenderScene> scene =
        TakeScene(*sessionState, mediaHolder.GetCurrentFrame(), hasSecond, true);
    for (int pass = 0; scene && pass <= hasSecond; ++pass)
        StoreView(PreparePass(*scene, pass, place.Copy().size, true), *sessionState);
}

// -- One picture

void MovieWindow::PaintPasses(const RenderScene& scene, PixelSize window, bool onScreen, DisplayStore* store)
{
    ClearToBlack(window);
    for (int number = 0; number < (scene.layout.HasSecondPass() ? 2 : 1); ++number) {
        const RenderPass pass = PreparePass(scene, number, window, onScreen);
        if (onScreen)
            StoreView(pass, *sessionState);
        PaintPass(pass, store);
    }
}

void MovieWindow::PaintPass(const RenderPass& pass, DisplayStore* store)
{
    SetProjection(pass);
    if (pass.scene.layout.compare && pass.scene.layout.stacked && pass.pass == 1) {
        PaintStacked(pass, store);
    } else {
        BeginEye(pass);
        PaintContents(pass, store);
        EndStencilPattern();
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    }

    ClipToFrame(pass);
    if (pass.onScreen && pass.scene.view.brushCursorShown && pass.scene.sessionOpen)
        DrawBrushCursor(pass);
    const ShownItem& item = pass.scene.items[0]; // a compare view has the mask of the first item
    MovieMask mask = item.mask;
    mask.SetMovieSize(pass.frame.width, pass.frame.height);
    mask.SetPixelRatio(item.ratio.IsActive(pass.scene.view) ? item.ratio.sourceWidth / item.ratio.sourceHeight
                                                            : 1);
    DrawMask(mask, item.flip, item.flop, pass.onScreen && pass.pass == 0);
    glDisable(GL_SCISSOR_TEST);
    if (pass.onScreen && hooks.headsUp)
        hooks.headsUp->Draw(pass);
}

/// Has GL paint only what the eye of the pass sees, on displays that mix both eyes.
void MovieWindow::BeginEye(const RenderPass& pass)
{
    const PictureLayout& layout = pass.scene.layout;
    if (!layout.stereo)
        return;
    const int eye = layout.stereoEyes == StereoEyes_Swapped ? 1 - pass.pass : pass.pass;
    if (layout.stereoOutput == StereoLayout_Anaglyph) {
        glColorMask(eye == 0, eye == 1, eye == 1, GL_FALSE);
        return;
    }
    StencilPattern pattern;
    if (layout.stereoOutput == StereoLayout_Interlaced)
        pattern.kind = StencilPattern::Kind::Interlaced;
    else if (layout.stereoOutput == StereoLayout_Checkerboard)
        pattern.kind = StencilPattern::Kind::Checkerboard;
    pattern.eye = eye;
    pattern.height = pass.window.height;
    if (pass.onScreen) {
        const WindowPlace corner = place.Copy();
        pattern.screenX = corner.screenX;
        pattern.screenY = corner.screenY;
    }
    BeginStencilPattern(pattern);
}

/// The second item over the first one: painted whole elsewhere, then laid over it.
void MovieWindow::PaintStacked(RenderPass pass, DisplayStore* store)
{
    const PixelRect area = pass.area;
    const float opacity = pass.scene.view.compareOpacity;
    if (stackedTarget.CreateTargets({{area.width, area.height}}) && stackedTarget.BindTarget(0, true)) {
        pass.area = {0, 0, area.width, area.height};
        SetProjection(pass);
        PaintContents(pass, store);
        stackedTarget.UnbindTarget();
        stackedTarget.DrawTarget(0, opacity);
        pass.area = area;
        SetProjection(pass);
    } else {
        pass.alpha = opacity;
        PaintContents(pass, store);
    }
}

void MovieWindow::PaintContents(const RenderPass& pass, DisplayStore* store)
{
    PaintFrame(pass);
    ClipToFrame(pass);
    if (store && hooks.annotations)
        PaintAnnotations(pass, *store);
    if (pass.onScreen && ShouldDrawAnnotations(pass.scene))
        DrawPointers(pass);
    glDisable(GL_SCISSOR_TEST);
}

void MovieWindow::PaintFrame(const RenderPass& pass)
{
    const FrameTexture& frame = frames[pass.scene.layout.compare ? pass.pass : 0];
    if (!frame)
        return;
    if (pass.scene.layout.is360 && hooks.sphere && hooks.sphere->Draw(pass, frame)) {
        SetProjection(pass);
        return;
    }
    const std::array<float, 8> coordinates =
        GetTextureCoordinates(pass.eye, pass.scene.layout, frame.GetPlace(), pass.item.flip, pass.item.flop);
    if (hooks.shader && pass.scene.view.shadersUsable && hooks.shader->Draw(pass, frame, coordinates))
        return;
    if (frame.GetFormat() == MediaFrameBuffer::Format::Yuv)
        return;
    int flags = pass.alpha != 1 ? DrawFlag_Blend : 0;
    if (pass.pixelExact && !frame.IsReduced())
        flags |= DrawFlag_Nearest;
    else if (frame.HasMipmaps())
        flags |= DrawFlag_Mipmaps;
    glPushMatrix();
    glTranslatef(pass.shift, 0, 0);
    DrawTexturedQuads(pictureQuad, coordinates, frame.GetTexture(), {1, 1, 1, pass.alpha}, flags);
    glPopMatrix();
}

void MovieWindow::PaintAnnotations(const RenderPass& pass, DisplayStore& store)
{
    AnnotationDrawContext context;
    context.pictureSize = {static_cast<int>(pass.frame.width * pass.aspectScale.x),
                           static_cast<int>(pass.frame.height * pass.aspectScale.y)};
    context.viewportSize = {pass.area.width, pass.area.height};
    context.view = pass.fitted;
    const int frameWidth = GetEyeMediaSize(0).width;
    context.scale = frameWidth > 0 ? float(pass.frame.width) / frameWidth : 1;
    if (pass.scene.layout.is360)
        context.camera = {pass.scene.cameraPitch, pass.scene.cameraYaw, pass.scene.view.fieldOfView360};
    context.flip = pass.item.flip;
    context.flop = pass.item.flop;
    FillDrawContext(context);

    glPushMatrix();
    if (pass.scene.layout.stereo) {
        const float shift = GetConvergence(pass.scene.view.stereo.overlayConvergence);
        glTranslatef(pass.eye == 0 ? -shift : shift, 0, 0);
    }
    hooks.annotations->Draw(pass, context, store);
    glPopMatrix();
}

// -- Elsewhere than on the screen

Bitmap MovieWindow::RenderToBitmap(PixelSize size)
{
    const GlPass gl(glContext, true);
    if (!gl || !sessionState || !IsMediaOpen())
        return {};
    const bool hasSecond = mediaHolder.GetMedia(1);
    UploadFrame(1);
    UploadFrame(0);
    const std::optional<RenderScene> scene = TakeScene(*sessionState, frames[0].GetFrame(), hasSecond, true);
    if (!scene || !grabTarget.CreateTargets({size}) || !grabTarget.BindTarget(0, true))
        return {};
    {
        const LockedStore store = sessionState->GetDisplayStore();
        PaintPasses(*scene, size, false, ShouldDrawAnnotations(*scene) ? &*store : nullptr);
    }
    grabTarget.UnbindTarget();
    return grabTarget.ReadTarget(0);
}

void MovieWindow::SendFrameToVideoOutput(const RenderScene& scene, DisplayStore* store)
{
    VideoOutput* const output = videoOutput;
    if (!output || !scene.view.videoOutputEnabled)
        return;
    const auto [width, height] = output->GetFrameSize();
    if (width <= 0 || !grabTarget.CreateTargets({{width, height}}) || !grabTarget.BindTarget(0, true))
        return;
    PaintPasses(scene, {width, height}, false, store);
    output->OutputFrame();
    grabTarget.UnbindTarget();
}
