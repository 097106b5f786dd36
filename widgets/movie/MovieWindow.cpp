#include "widgets/movie/MovieWindow.h"

#include "common/foundations/Timing.h"
#include "common/graphics/GlSupport.h"
#include "common/preferences/Preferences.h"
#include "common/session/SequenceParts.h"
#include "common/session/SessionState.h"
#include "widgets/media/MediaBase.h"
#include "widgets/movie/IMovieWindowOwner.h"
#include "widgets/movie/RenderScene.h"

#include <wx/dcclient.h>
#include <wx/toplevel.h>

#include <glib-object.h>

static constexpr int quitCommand = 10008; // of the menu bar

static wxGLAttributes GetAttributes()
{
    wxGLAttributes attributes;
    attributes.PlatformDefaults().RGBA().DoubleBuffer().Stencil(8).EndList();
    return attributes;
}

static void OnUnrealize(void*, void* glContext)
{
    static_cast<GlContext*>(glContext)->Detach();
}

MovieWindow::MovieWindow(wxWindow* parent, IMovieWindowOwner& owner, int id, long style)
    : wxGLCanvas(parent, GetAttributes(), id, wxDefaultPosition, wxDefaultSize,
                 style | wxFULL_REPAINT_ON_RESIZE, wxS("panel")),
      owner(owner), redraw([this] { Refresh(false); }), frameShown([this] { this->owner.OnFrameShown(); }),
      viewChanged([this] { this->owner.OnViewChanged(); }), glMissing([this] { TellGlMissing(); }),
      rangeEnd([this] { HandleRangeEnd(); }), mediaHolder(*this)
{
    if (!GetHandle()) { // a screen without GL
        wxWindow::Create(parent, id, wxDefaultPosition, wxDefaultSize, style, wxS("panel"));
        displayState = DisplayState::Missing;
        glMissing.Request();
    }
    Bind(wxEVT_PAINT, &MovieWindow::OnPaint, this);
    Bind(wxEVT_ERASE_BACKGROUND, [](wxEraseEvent&) {}); // the picture covers everything
    Bind(wxEVT_SIZE, &MovieWindow::OnSize, this);
    wxGetTopLevelParent(this)->Bind(wxEVT_MOVE, &MovieWindow::OnMove, this);
    g_signal_connect(m_wxwindow, "unrealize", G_CALLBACK(OnUnrealize), &glContext);
}

MovieWindow::~MovieWindow()
{
    mediaHolder.ReleaseMedia();
    g_signal_handlers_disconnect_by_data(m_wxwindow, &glContext);
    const GlPass gl(glContext, true);
    hooks = {};
    for (FrameTexture& frame : frames)
        frame.Release();
    stackedTarget.DestroyTargets();
    grabTarget.DestroyTargets();
}

void MovieWindow::SetSession(const std::string& address, std::shared_ptr<SessionState> state)
{
    roomAddress = address;
    const GlPass gl(glContext, true);
    sessionState = std::move(state);
}

// -- Media

void MovieWindow::OpenFiles(const std::string& path, const std::string& secondaryPath, int startFrame,
                            MovieListEntry& entry, bool forExport)
{
    mediaHolder.ReleaseMedia();
    {
        const GlPass gl(glContext, true);
        for (FrameTexture& frame : frames)
            frame.Release();
    }
    MediaRequest request;
    request.path = path;
    request.secondPath = secondaryPath;
    request.frame = startFrame;
    request.looping = Preferences::GetInstance()->Looping;
    request.planarFrames = hooks.shader && hooks.shader->CanDrawPlanar();
    if (sessionState) {
        request.keys = sessionState->encryptionKeys.Copy();
        request.playList = &sessionState->playList;
        request.playList = &sessionState->playList;
        if (!secondaryPath.empty())
            request.secondEntry = &sessionState->playList.GetLinkedEntry(entry.movieIndex);
    }
    if (forExport)
        mediaHolder.OpenForExport(request, entry);
    else
        mediaHolder.Open(request, entry);
    if (sessionState)
        sessionState->sequence.Set(mediaHolder.GetSequenceParts());
    if (sessionState)
        sessionState->sequence.Set(mediaHolder.GetSequenceParts());
    DeleteTextures();
    if (!IsMediaOpen())
        entry.fullPathFileName.clear();
    RequestRedraw();
}

void MovieWindow::StopMedia()
{
    if (IsMediaOpen())
        mediaHolder.Stop();
    RequestRedraw();
}

float MovieWindow::GetPlaybackFrameRate() const
{
    const MediaBase* media = mediaHolder.GetMedia(0);
    return media ? media->GetPlaybackFrameRate() : 0;
}

void MovieWindow::Play(float speed, int frame)
{
    mediaHolder.Play(speed, frame);
}

void MovieWindow::OnRangeEnd(float speed)
{
    endedSpeed = speed;
    rangeEnd.Request();
}

void MovieWindow::HandleRangeEnd()
{
    const float speed = endedSpeed;
    const MediaBase* media = mediaHolder.GetMedia(0);
    if (!IsMediaOpen() || mediaHolder.GetPlaybackSpeed() != speed || speed == 0)
        return; // somebody has paused or changed it meanwhile
    const int first = mediaHolder.GetFirstFrame();
    const int last = mediaHolder.GetLastFrame();
    if (media->IsLooping()) {
        mediaHolder.Play(mediaHolder.IsFramePlayback(0) ? 1 : speed, speed > 0 ? first : last);
        return;
    }
    const int frame = speed > 0 ? last : first;
    mediaHolder.Play(0, frame);
    owner.OnPlaybackEnded(frame);
}

// -- Sizes

PixelSize MovieWindow::GetEyeMediaSize(int eye) const
{
    const MediaBase* media = mediaHolder.GetMedia(eye);
    if (!media)
        media = mediaHolder.GetMedia(0);
    return media ? PixelSize{media->GetWidth(), media->GetHeight()} : PixelSize();
}

int MovieWindow::GetMediaWidth() const
{
    return GetEyeMediaSize(0).width;
}

int MovieWindow::GetMediaHeight() const
{
    return GetEyeMediaSize(0).height;
}

static PixelSize GetPictureSize(PixelSize media, const std::shared_ptr<SessionState>& state)
{
    return state ? GetEyeSize(media, GetPictureLayout(state->view.Copy(), false)) : media;
}

int MovieWindow::GetImageWidth() const
{
    return GetPictureSize(GetEyeMediaSize(0), sessionState).width;
}

int MovieWindow::GetImageHeight() const
{
    return GetPictureSize(GetEyeMediaSize(0), sessionState).height;
}

// -- The toolkit's window

void MovieWindow::UpdatePlace()
{
    if (!IsShownOnScreen())
        return; // the toolkit does not know its place yet
    const double scale = GetContentScaleFactor();
    const wxSize size = GetClientSize() * scale;
    const wxPoint corner = ClientToScreen(wxPoint(0, 0)) * scale;
    const PixelSize before = place.Copy().size;
    place.Set({{size.x, size.y}, corner.x, corner.y});
    if (before == PixelSize{size.x, size.y})
        return;
    for (const int eye : {0, 1}) {
        if (MediaBase* media = mediaHolder.GetMedia(eye))
            media->SetViewSize(size.x, size.y);
    }
}

void MovieWindow::OnPaint(wxPaintEvent&)
{
    const wxPaintDC dc(this); // the toolkit wants one
    if (displayState == DisplayState::Missing)
        return;
    const bool attached = glContext.Attach(*this);
    UpdatePlace();
    if (displayState == DisplayState::New) {
        const GlPass gl(glContext, true);
        displayState = attached && gl && IsGLNewEnough() ? DisplayState::Ready : DisplayState::Missing;
        if (displayState == DisplayState::Missing) {
            glMissing.Request(); // no box can be opened in the middle of a paint
            return;
        }
        InitDisplay();
    }
    if (PaintOrBusy())
        RequestRedraw(); // or an exposed window would stay as it is
}

void MovieWindow::TellGlMissing()
{
    owner.ShowMessage(
        "The version of openGL installed on this machine does not meet the minimum requirements by "
        "Quorvane. Quorvane requires at least openGl version 1.2.",
        "Invalid openGL version.");
    owner.RunCommand(quitCommand);
}

void MovieWindow::OnSize(wxSizeEvent& event)
{
    event.Skip();
    UpdatePlace();
    UpdateAspectScale();
    RefreshIfPaused();
}

void MovieWindow::OnMove(wxMoveEvent& event)
{
    event.Skip();
    UpdatePlace(); // rows of an interlaced picture belong to the screen
    RefreshIfPaused();
}

void MovieWindow::RequestRedraw()
{
    redraw.Request();
}

void MovieWindow::RefreshIfPaused()
{
    if (IsMediaOpen() && mediaHolder.GetPlaybackSpeed() == 0)
        Refresh(false);
}

void MovieWindow::DeleteTextures()
{
    const GlPass gl(glContext, true);
    if (hooks.shader)
        hooks.shader->DeleteTextures();
    if (hooks.sphere)
        hooks.sphere->DeleteTextures();
    for (const int eye : {0, 1}) {
        if (MediaBase* media = mediaHolder.GetMedia(eye))
            media->SetFrameDirty(true);
    }
}

void MovieWindow::SetVideoOutput(VideoOutput* output)
{
    const GlPass gl(glContext, true);
    videoOutput = output;
}

// -- From the window to the picture

QVPoint<float> MovieWindow::MapPosition(const wxPoint& position, bool forTools) const
{
    if (!sessionState)
        return {};
    const bool compare = mediaHolder.GetMedia(1);
    const ViewState view = sessionState->view.Copy();
    const PictureLayout layout = GetPictureLayout(view, compare);
    const WindowMapping mapping{place.Copy().size, GetEyeMediaSize(0), view.mainExtents, view.secondExtents};
    const float scale = GetContentScaleFactor();
    const float x = position.x * scale;
    const float y = position.y * scale;
    if (forTools && layout.IsBesideEachOther())
        sessionState->view->pointer = GetPointerFraction(x, y, mapping, layout);
    return MapWindowPoint(x, y, mapping, layout, forTools);
}

QVPoint<float> MovieWindow::WindowToMovie(const wxPoint& position) const
{
    return MapPosition(position, false);
}

QVPoint<float> MovieWindow::WindowToMovieForTools(const wxPoint& position) const
{
    return MapPosition(position, true);
}
