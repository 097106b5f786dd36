#include "widgets/movie/PicturePainter.h"

#include "common/annotations/FrameIdentifier.h"
#include "common/graphics/AnnotationDrawContext.h"
#include "common/graphics/AnnotationPainter.h"
#include "common/graphics/DrawGeometry.h"
#include "common/graphics/GlFunctions.h"
#include "common/graphics/MaskPainter.h"
#include "common/graphics/StencilPattern.h"
#include "common/graphics/TextLayout.h"
#include "common/graphics/VideoOutput.h"
#include "common/session/ZoomState.h"
#include "widgets/media/MediaBase.h"
#include "widgets/media/MediaHolder.h"
#include "widgets/movie/RenderScene.h"
#include "widgets/movie/SphereView.h"

#include <algorithm>
#include <cmath>

PicturePainter::PicturePainter(const MediaHolder& media) : media(media) {}
PicturePainter::~PicturePainter() = default;

// -- Frames

PixelSize PicturePainter::GetMediaSize(int eye) const
{
    const MediaBase* shown = media.GetMedia(eye);
    if (!shown)
        shown = media.GetMedia(0);
    return shown ? PixelSize{shown->GetWidth(), shown->GetHeight()} : PixelSize();
}

bool PicturePainter::UploadFrames()
{
    const bool isNew = UploadFrame(0);
    UploadFrame(1); // shows the same frame as the first
    return isNew;
}

bool PicturePainter::UploadFrame(int eye)
{
    MediaBase* const shown = media.GetMedia(eye);
    if (!shown)
        return false;
    if (shown->ShowDueFrame())
        shown->SetFrameDirty(true);
    if (!shown->IsFrameDirty())
        return false;
    shown->SetFrameDirty(false); // first, so that a frame that comes meanwhile is not missed
    const MediaFrameBuffer buffer = shown->GetFrameBuffer();
    const MediaBase::Type type = shown->GetType();
    frames[eye].Upload(buffer, type == MediaBase::Type::Still || type == MediaBase::Type::Page);
    return static_cast<bool>(buffer); // a film that was only just opened has decoded nothing yet
}

int PicturePainter::GetShownFrame() const
{
    return frames[0] ? frames[0].GetFrame() : media.GetCurrentFrame();
}

void PicturePainter::ReleaseFrames()
{
    for (FrameTexture& frame : frames)
        frame.Release();
}

void PicturePainter::Release()
{
    hooks = {};
    shader.Release();
    annotations.reset();
    ReleaseFrames();
    brush.Release();
    brushRing.Release();
    stackedTarget.DestroyTargets();
    ownTarget.DestroyTargets();
}

bool PicturePainter::ShowsDrawings(const RenderScene& scene) const
{
    return media.IsFreeImageFrame(0) || media.IsPDF(0) || media.GetPlaybackSpeed() == 0 ||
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

RenderPass PicturePainter::PreparePass(const RenderScene& scene, int number, PixelSize window,
                                       bool onScreen) const
{
    const PictureLayout& layout = scene.layout;
    RenderPass pass{scene, scene.GetItem(number)};
    pass.pass = number;
    pass.eye = GetEyeOfPass(number, layout);
    pass.onScreen = onScreen;
    pass.window = window;
    pass.area = GetPassArea(number, window, layout);
    pass.frame = GetEyeSize(GetMediaSize(layout.compare ? number : 0), layout);
    pass.aspectScale = GetAspectScale(pass.item, scene);
    if (layout.is360) {
        const PixelRect fitted = FitIntoArea(GetMediaSize(0), {pass.area.width, pass.area.height});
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

// -- GL's state

void PicturePainter::PaintNothing(PixelSize window)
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

/// Has GL paint only what the eye of the pass sees, on displays that mix both eyes.
static void BeginEye(const RenderPass& pass)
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
        pattern.screenX = pass.scene.screenX;
        pattern.screenY = pass.scene.screenY;
    }
    BeginStencilPattern(pattern);
}

// -- Pointers

/// Marks on the picture grow with the screen's scale, as text boxes do.
static float GetScreenScale(const RenderPass& pass)
{
    return static_cast<float>(GetTextBoxScale(pass.scene.view));
}

/// Height by width of a pixel as it is shown, also where the halves of a stereo frame are squeezed.
static float GetPixelRatio(const RenderPass& pass)
{
    return pass.aspectScale.y / pass.aspectScale.x;
}

/// The corners of a rectangle around a place, as one quad.
static std::array<float, 8> GetQuad(QVPoint<float> centre, float width, float height)
{
    const float left = centre.x - width / 2;
    const float right = centre.x + width / 2;
    const float bottom = centre.y - height / 2;
    const float top = centre.y + height / 2;
    return {left, bottom, left, top, right, top, right, bottom};
}

/// Where the other participants point.
static void PaintPointers(const RenderPass& pass)
{
    const float pixelWidth = GetScreenScale(pass) * (pass.view.right - pass.view.left) / pass.area.width;
    const float pixelHeight = GetScreenScale(pass) * (pass.view.top - pass.view.bottom) / pass.area.height;
    for (const QVPoint<float>& pointer : pass.scene.pointers) {
        DrawQuads(GetQuad(pointer, 6 * pixelWidth, 6 * pixelHeight), {1, 1, 1, 0.5f});
        DrawQuads(GetQuad(pointer, 4 * pixelWidth, 4 * pixelHeight), {0, 0, 0, 0.5f});
    }
}

/// What is being dragged with the zoom tool.
static void PaintZoomRectangle(const RenderPass& pass)
{
    const ViewState::ZoomRectangle& drawn = pass.scene.view.zoomRectangle;
    if (!drawn.shown || drawn.movieIndex != pass.item.movieIndex)
        return;
    const auto [left, bottom] = pass.item.zoom.ViewToMovie(drawn.x, drawn.y);
    const auto [right, top] = pass.item.zoom.ViewToMovie(drawn.x + drawn.width, drawn.y + drawn.height);
    const std::array<float, 10> outline = {left, bottom, left, top, right, top, right, bottom, left, bottom};
    DrawLineStrip(outline, GetScreenScale(pass), {1, 1, 1, 0.5f});
}

void PicturePainter::PaintBrushCursor(const RenderPass& pass)
{
    const PictureLayout& layout = pass.scene.layout;
    if (layout.compare && (pass.scene.view.pointer.x >= 0.5f) != (pass.pass == 1))
        return;
    const QVPoint<float> centre = pass.item.zoom.ViewToMovie(pass.scene.brush.x, pass.scene.brush.y);
    const float height = pass.scene.lineThickness / 200;
    const float width = height * pass.frame.height / std::max(pass.frame.width, 1) * GetPixelRatio(pass);
    DrawTexturedQuads(GetQuad(centre, width, height), pictureQuad, brushRing.GetTexture(), {},
                      DrawFlag_Blend | DrawFlag_Mipmaps);
}

// -- Painting

void PicturePainter::Paint(const RenderScene& scene, PixelSize window, bool onScreen, DisplayStore* drawings)
{
    if (!annotations)
        annotations = std::make_unique<AnnotationPainter>();
    PaintNothing(window);
    const int passCount = scene.layout.HasSecondPass() ? 2 : 1;
    for (int number = 0; number < passCount; ++number)
        PaintPass(PreparePass(scene, number, window, onScreen), drawings);
    for (int number = 0; onScreen && number < passCount; ++number)
        PaintHeadsUp(PreparePass(scene, number, window, onScreen));
}

static MovieMask GetMask(const RenderPass& pass)
{
    MovieMask mask = pass.item.mask;
    mask.SetMovieSize(pass.frame.width, pass.frame.height);
    mask.SetPixelRatio(GetPixelRatio(pass));
    mask.SetAlpha(mask.GetAlpha() * pass.alpha);
    return mask;
}

static void PaintMask(const RenderPass& pass)
{
    ClipToFrame(pass);
    DrawMask(GetMask(pass), pass.item.flip, pass.item.flop);
    glDisable(GL_SCISSOR_TEST);
}

void PicturePainter::PaintPass(const RenderPass& pass, DisplayStore* drawings)
{
    SetProjection(pass);
    if (pass.scene.layout.compare && pass.scene.layout.stacked && pass.pass == 1) {
        PaintStacked(pass, drawings);
        return;
    }
    BeginEye(pass);
    PaintContents(pass, drawings);
    EndStencilPattern();
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    PaintMask(pass);
}

/// What the user works with. It comes after both pictures, since one may be laid over the other.
void PicturePainter::PaintHeadsUp(const RenderPass& pass)
{
    SetProjection(pass);
    ClipToFrame(pass);
    if (pass.scene.view.brushCursorShown && pass.scene.sessionOpen)
        PaintBrushCursor(pass);
    PaintZoomRectangle(pass);
    if (pass.pass == 0 || pass.scene.layout.compare)
        DrawMaskHandles(GetMask(pass), pass.item.flip, pass.item.flop, GetScreenScale(pass));
    glDisable(GL_SCISSOR_TEST);
    if (!hooks.headsUp)
        return;
    if (!pass.scene.layout.compare)
        BeginEye(pass);
    hooks.headsUp->Draw(pass, media);
    EndStencilPattern();
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
}

/// The second item over the first one: painted whole elsewhere, with its mask, then laid over it.
void PicturePainter::PaintStacked(RenderPass pass, DisplayStore* drawings)
{
    const PixelRect area = pass.area;
    const float opacity = pass.scene.view.compareOpacity;
    if (stackedTarget.CreateTargets({{area.width, area.height}}) && stackedTarget.BindTarget(0, true)) {
        pass.area = {0, 0, area.width, area.height};
        SetProjection(pass);
        PaintContents(pass, drawings);
        PaintMask(pass);
        stackedTarget.UnbindTarget();
        stackedTarget.DrawTarget(0, opacity);
        pass.area = area;
        SetProjection(pass);
    } else {
        pass.alpha = opacity;
        PaintContents(pass, drawings);
        PaintMask(pass);
    }
}

void PicturePainter::PaintContents(const RenderPass& pass, DisplayStore* drawings)
{
    PaintFrame(pass);
    ClipToFrame(pass);
    if (drawings)
        PaintDrawings(pass, *drawings);
    if (pass.onScreen && ShowsDrawings(pass.scene))
        PaintPointers(pass);
    glDisable(GL_SCISSOR_TEST);
}

void PicturePainter::PaintFrame(const RenderPass& pass)
{
    const FrameTexture& frame = frames[pass.scene.layout.compare ? pass.pass : 0];
    if (!frame)
        return;
    if (pass.scene.layout.is360) {
        shader.Draw(pass, frame, [&] { DrawSphere(pass, frame); });
        SetProjection(pass);
        return;
    }
    const std::array<float, 8> coordinates =
        GetTextureCoordinates(pass.eye, pass.scene.layout, frame.GetPlace(), pass.item.flip, pass.item.flop);
    int flags = pass.alpha != 1 ? DrawFlag_Blend : 0;
    if (pass.pixelExact && !frame.IsReduced())
        flags |= DrawFlag_Nearest;
    else if (frame.HasMipmaps())
        flags |= DrawFlag_Mipmaps;
    glPushMatrix();
    glTranslatef(pass.shift, 0, 0);
    shader.Draw(pass, frame, [&] {
        DrawTexturedQuads(pictureQuad, coordinates, frame.GetTexture(), {1, 1, 1, pass.alpha}, flags);
    });
    glPopMatrix();
}

/// A saved picture looks like the screen: its text boxes are as large beside what they are about. In one that
/// is smaller than on the screen they could not be read, and keep their size.
static float GetTextBoxScale(const RenderPass& pass)
{
    const float scale = GetScreenScale(pass);
    const QVPoint<float> screen = pass.scene.view.viewSize;
    if (pass.onScreen || !(screen.x >= 1 && screen.y >= 1))
        return scale;
    const Extents seen =
        GetViewExtents({static_cast<int>(screen.x), static_cast<int>(screen.y)},
                       {pass.frame.width, pass.frame.height}, pass.aspectScale, pass.scene.actualSize);
    const float here = pass.area.width / (pass.fitted.right - pass.fitted.left);
    return std::max(scale * here / (screen.x / (seen.right - seen.left)), 1.0f);
}

void PicturePainter::PaintDrawings(const RenderPass& pass, DisplayStore& drawings)
{
    AnnotationDrawContext context;
    context.pictureSize = {static_cast<int>(pass.frame.width * pass.aspectScale.x),
                           static_cast<int>(pass.frame.height * pass.aspectScale.y)};
    context.viewportSize = {pass.area.width, pass.area.height};
    context.textBoxScale = GetTextBoxScale(pass);
    context.view = pass.fitted;
    if (pass.scene.layout.is360)
        context.camera = {pass.scene.horizontalAngle, pass.scene.verticalAngle,
                          pass.scene.view.fieldOfView360};
    context.flip = pass.item.flip;
    context.flop = pass.item.flop;
    context.onScreen = pass.onScreen;
    context.brush = &brush;

    glPushMatrix();
    if (pass.scene.layout.stereo) {
        const float shift = GetConvergence(pass.scene.view.stereo.overlayConvergence);
        glTranslatef(pass.eye == 0 ? -shift : shift, 0, 0);
    }
    annotations->DrawFrame(context, drawings, {pass.item.movieIndex, pass.item.frame},
                           {pass.scene.ghostsBefore, pass.scene.ghostsAfter});
    glPopMatrix();
}

// -- Pictures of their own

Bitmap PicturePainter::PaintBitmap(const RenderScene& scene, PixelSize size, DisplayStore* drawings)
{
    if (!ownTarget.CreateTargets({size}) || !ownTarget.BindTarget(0, true))
        return {};
    RenderScene saved = scene;
    if (!saved.ghostsInFiles)
        saved.ghostsBefore = saved.ghostsAfter = 0;
    Paint(saved, size, false, drawings);
    ownTarget.UnbindTarget();
    return shader.TakeAwaited() ? Bitmap() : ownTarget.ReadTarget(0);
}

void PicturePainter::PaintForVideo(const RenderScene& scene, VideoOutput& output, DisplayStore* drawings)
{
    const auto [width, height] = output.GetFrameSize();
    if (width <= 0 || !ownTarget.CreateTargets({{width, height}}) || !ownTarget.BindTarget(0, true))
        return;
    Paint(scene, {width, height}, false, drawings);
    output.OutputFrame();
    ownTarget.UnbindTarget();
}
