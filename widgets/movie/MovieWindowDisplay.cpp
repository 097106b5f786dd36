#include "widgets/movie/MovieWindowDisplay.h"

#include "common/foundations/Log.h"
#include "common/graphics/AnnotationDrawContext.h"
#include "common/graphics/DrawGeometry.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/media/MediaBase.h"
#include "widgets/movie/IMovieWindowOwner.h"
#include "widgets/movie/RenderScene.h"

#include <array>

MovieWindowDisplay::MovieWindowDisplay(wxWindow* parent, IMovieWindowOwner& owner, int id)
    : MovieWindow(parent, owner, id)
{
    SetBackgroundColour(*wxBLACK);
    tablet.Open(this);
    Bind(wxEVT_SYS_COLOUR_CHANGED, &MovieWindowDisplay::OnLookChanged, this);
    ApplyVerticalSync();
}

MovieWindowDisplay::~MovieWindowDisplay()
{
    GetMediaHolder().ReleaseMedia();
    const GlPass gl(GetGlContext(), true);
    brushTexture.Release();
    brushRingTexture.Release();
}

void MovieWindowDisplay::InitDisplay()
{
    brushTexture.Make(false);
    brushRingTexture.Make(true);
}

void MovieWindowDisplay::OnLookChanged(wxSysColourChangedEvent& event)
{
    event.Skip();
    for (const int eye : {0, 1}) {
        if (MediaBase* media = GetMediaHolder().GetMedia(eye))
            media->SetFrameDirty(true);
    }
    Refresh(false);
}

// -- Media

void MovieWindowDisplay::OpenMedia(const std::string& path, const std::string& secondaryPath, int startFrame,
                                   MovieListEntry& entry)
{
    OpenFiles(path, secondaryPath, startFrame, entry, false);
    if (IsMediaOpen() && CHECK_THAT(entry.inFrame != -1 && entry.outFrame != -1)) {
        entry.ClampPlayRange();
        GetMediaHolder().SetFrameRange(entry.GetFirstPlayFrame(), entry.GetLastPlayFrame());
    }
    SetVolume(static_cast<int>(Preferences::GetInstance()->Volume * 255));
    if (const std::shared_ptr<SessionState>& state = GetSession()) {
        state->cameraPitch = entry.cameraPitch;
        state->cameraYaw = entry.cameraYaw;
        const bool zooming = state->view->zoomRectangle.shown;
        state->view->zoomRectangle.shown = false; // it was drawn in the picture before
        if (zooming && HasCapture())
            ReleaseMouse();
    }
    GetOwner().OnMediaOpened();
}

void MovieWindowDisplay::SetPlaybackSpeed(float speed)
{
    const bool sync = Preferences::GetInstance()->EnableVerticalSync;
    GetGlContext().SetSwapInterval(sync && (speed == 0 || speed == 1));
    GetMediaHolder().SetPlaybackSpeed(speed);
}

void MovieWindowDisplay::ApplyVerticalSync()
{
    GetGlContext().SetSwapInterval(Preferences::GetInstance()->EnableVerticalSync);
}

bool MovieWindowDisplay::IsLooping() const
{
    return Preferences::GetInstance()->Looping;
}

void MovieWindowDisplay::SetLooping(bool on)
{
    GetMediaHolder().SetLooping(on);
    Preferences::GetInstance()->Looping = on;
    Preferences::GetInstance().Save();
}

// -- Over the picture; these run on painting threads too

void MovieWindowDisplay::FillDrawContext(AnnotationDrawContext& context) const
{
    context.brush = &brushTexture;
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

void MovieWindowDisplay::DrawPointers(const RenderPass& pass)
{
    const float pixelWidth = (pass.view.right - pass.view.left) / pass.area.width;
    const float pixelHeight = (pass.view.top - pass.view.bottom) / pass.area.height;
    for (const QVPoint<float>& pointer : pass.scene.pointers) {
        DrawQuads(GetQuad(pointer, 6 * pixelWidth, 6 * pixelHeight), {1, 1, 1, 0.5f});
        DrawQuads(GetQuad(pointer, 4 * pixelWidth, 4 * pixelHeight), {0, 0, 0, 0.5f});
    }
}

void MovieWindowDisplay::DrawBrushCursor(const RenderPass& pass)
{
    const PictureLayout& layout = pass.scene.layout;
    if (layout.compare && (pass.scene.view.pointer.x >= 0.5f) != (pass.pass == 1))
        return;
    const QVPoint<float> pointer = GetPointerPosition();
    const QVPoint<float> centre = pass.item.zoom.ViewToMovie(pointer.x, pointer.y);
    const float height = pass.scene.lineThickness / 200;
    const float pixelRatio = pass.item.ratio.IsActive(pass.scene.view)
                                 ? pass.item.ratio.sourceWidth / pass.item.ratio.sourceHeight
                                 : 1;
    const float width = height * pass.frame.height / std::max(pass.frame.width, 1) * pixelRatio;
    static constexpr std::array<float, 8> whole = {0, 0, 0, 1, 1, 1, 1, 0};
    DrawTexturedQuads(GetQuad(centre, width, height), whole, brushRingTexture.GetTexture(), {},
                      DrawFlag_Blend | DrawFlag_Mipmaps);
}
