#include "widgets/movie/MovieWindow.h"

#include "common/colour/OcioInterface.h"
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

#include <FreeImage.h>
#include <glib-object.h>

#include <algorithm>
#include <utility>

static constexpr double tellInterval = 40; // milliseconds between two reports of frames while media plays
static constexpr int refusalLimit = 100;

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
      rangeEnd([this] { HandleRangeEnd(); }), diskFailed([this] { this->owner.OnDiskFailed(); }),
      framesReplaced([this] { this->owner.OnFramesReplaced(); }),
      shaderFailed([this] { HandleShaderFailure(); }),
      laterPaintWanted([this] { laterPaint.StartOnce(1000); }), mediaHolder(*this), painter(mediaHolder)
{
    if (!GetHandle()) { // a screen without GL
        wxWindow::Create(parent, id, wxDefaultPosition, wxDefaultSize, style, wxS("panel"));
        displayState = DisplayState::Missing;
        glMissing.Request();
    }
    Bind(wxEVT_PAINT, &MovieWindow::OnPaint, this);
    Bind(wxEVT_ERASE_BACKGROUND, [](wxEraseEvent&) {}); // the picture covers everything
    Bind(wxEVT_SIZE, &MovieWindow::OnSize, this);
    laterPaint.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { RefreshIfPaused(); });
    wxGetTopLevelParent(this)->Bind(wxEVT_MOVE, &MovieWindow::OnMove, this);
    g_signal_connect(m_wxwindow, "unrealize", G_CALLBACK(OnUnrealize), &glContext);
}

MovieWindow::~MovieWindow()
{
    mediaHolder.ReleaseMedia();
    g_signal_handlers_disconnect_by_data(m_wxwindow, &glContext);
    const GlPass gl(glContext, true);
    painter.Release();
}

void MovieWindow::SetSession(std::shared_ptr<SessionState> state)
{
    const GlPass gl(glContext, true);
    sessionState = std::move(state);
}

// -- Media

void MovieWindow::OpenMedia(const std::string& path, const std::string& secondaryPath, int startFrame,
                            MovieListEntry& entry)
{
    mediaHolder.ReleaseMedia();
    {
        const GlPass gl(glContext, true);
        painter.ReleaseFrames();
    }
    MediaRequest request;
    MovieListEntry second;
    request.path = path;
    request.secondPath = secondaryPath;
    request.frame = startFrame;
    request.looping = Preferences::GetInstance()->Looping;
    request.planarFrames = IsColourGraphAvailable();
    if (sessionState) {
        request.keys = sessionState->encryptionKeys.Copy();
        request.playList = &sessionState->playList;
        request.isShared = !sessionState->IsOffline();
        if (const LockedEntry linked = sessionState->playList.GetLinkedEntry(entry.movieIndex);
            !secondaryPath.empty()) {
            second = *linked;
            request.secondEntry = &second;
        }
    }
    mediaHolder.Open(request, entry);
    UpdateParticipants();
    if (request.secondEntry)
        sessionState->playList.ReplaceEntry(second, second.movieIndex); // with what opening has found out
    if (sessionState)
        sessionState->sequence.Set(mediaHolder.GetSequenceParts());
    UpdateAspectScale(); // a press may come before the first paint
    openedRanges = GetColourRanges();
    DeleteTextures();
    const bool mayBeThere = mediaHolder.IsDiskAwaited(); // it is opened when its disk answers
    if (!IsMediaOpen() && !mayBeThere && !entry.fullPathFileName.empty()) // its disk may be away only for now
        entry.missingFilePath = std::exchange(entry.fullPathFileName, "");
    RequestRedraw();
}

void MovieWindow::StopMedia()
{
    if (!IsMediaOpen())
        return;
    mediaHolder.Stop();
    diskFailed.Cancel(); // or the next film would be stopped for it
    if (sessionState)
        sessionState->sequence.Set({});
    RequestRedraw();
    owner.OnMediaOpened();
}

float MovieWindow::GetPlaybackFrameRate() const
{
    const MediaBase* media = mediaHolder.GetMedia(0);
    return media ? media->GetPlaybackFrameRate() : 0;
}

void MovieWindow::Play(float speed, int frame)
{
    mediaHolder.Play(speed, frame);
    ApplyVerticalSync();
}

/// Faster and slower media has frames between two refreshes of the screen, and would wait for each.
void MovieWindow::ApplyVerticalSync()
{
    const float speed = mediaHolder.GetPlaybackSpeed();
    const bool isWanted = Preferences::GetInstance()->EnableVerticalSync;
    glContext.SetSwapInterval(isWanted && (speed == 0 || speed == 1));
}

void MovieWindow::UpdateParticipants()
{
    mediaHolder.SetWatchedByOthers(sessionState && sessionState->CountParticipants() > 1);
}

void MovieWindow::OnRangeEnd()
{
    rangeEnd.Request();
}

void MovieWindow::HandleRangeEnd()
{
    const MediaBase* const media = mediaHolder.GetMedia(0);
    if (!media || !media->HasEnded())
        return; // somebody has paused or gone elsewhere meanwhile
    const int frame =
        media->GetPlaybackSpeed() > 0 ? mediaHolder.GetLastFrame() : mediaHolder.GetFirstFrame();
    Play(0, frame);
    owner.OnPlaybackEnded(frame);
}

// -- Colours

bool MovieWindow::IsColourGraphAvailable() const
{
    return Preferences::GetInstance()->UseColourGlue && !painter.HasShaderFailed();
}

std::string MovieWindow::DescribeMissingColours() const
{
    const std::optional<RenderScene> scene =
        sessionState ? TakeScene(mediaHolder.GetCurrentFrame(), true) : std::nullopt;
    if (!scene || !scene->coloursShown)
        return "";
    for (int pass = 0; pass < (scene->layout.compare ? 2 : 1); ++pass) {
        const LockedEntry item = sessionState->playList.GetLockedEntry(scene->GetItem(pass).movieIndex);
        const bool isMissing = item->fullPathFileName.empty(); // which the picture says
        const std::string reason = isMissing ? "" : GetOcioConfiguration().GetFailureOf(*item);
        if (!reason.empty())
            return "Shown without the chosen colours: " + reason;
    }
    return "";
}

void MovieWindow::UpdateColourLuts()
{
    if (IsMediaOpen() && GetColourRanges() != openedRanges)
        owner.RequestMovieReload();
    RefreshIfPaused();
}

std::vector<ColourRange> MovieWindow::GetColourRanges() const
{
    if (!sessionState)
        return {};
    const OrderedMovieList& playList = sessionState->playList;
    const MovieIndex current = sessionState->currentMovieIndex;
    std::vector<ColourRange> ranges;
    const auto add = [&](const LockedEntry& item) {
        if (item)
            ranges.push_back(item->colourSettings.enabled ? item->colourSettings.colourRange
                                                          : ColourRange_AsInFile);
    };
    if (mediaHolder.IsMovie(0))
        add(playList.GetLockedEntry(current));
    for (const MovieIndex part : sessionState->sequence.Copy().GetMovieIndexes())
        add(playList.GetLockedEntry(part));
    if (mediaHolder.IsMovie(1))
        add(playList.GetLinkedEntry(current));
    return ranges;
}

/// Films are opened again, so that their frames come as RGB.
void MovieWindow::HandleShaderFailure()
{
    sessionState->view->shadersUsable = false;
    owner.RequestMovieReload();
}

// -- Sizes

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

// -- Painting

bool MovieWindow::ShowFrame(MediaBase&)
{
    const std::unique_lock guard(mediaHolder.GetLock(), std::try_to_lock);
    return guard && !PaintOrBusy();
}

std::optional<RenderScene> MovieWindow::TakeScene(int frame, bool wait) const
{
    std::optional<RenderScene> scene = ::TakeScene(*sessionState, frame, mediaHolder.GetMedia(1), wait);
    if (scene) {
        const WindowPlace corner = place.Copy();
        scene->screenX = corner.screenX;
        scene->screenY = corner.screenY;
        scene->brush = pointerPosition.Copy();
    }
    return scene;
}

/// Leaves the places where tools and controls look them up.
static void StoreView(const PicturePainter& painter, const RenderScene& scene, PixelSize window,
                      SessionState& state)
{
    const RenderPass first = painter.PreparePass(scene, 0, window, true);
    auto view = state.view.Lock();
    view->mainExtents = first.fitted;
    if (scene.layout.compare)
        view->secondExtents = painter.PreparePass(scene, 1, window, true).fitted;
    view->aspectScale = first.aspectScale;
    view->windowSize = {window.width, window.height};
    view->viewSize = {float(first.area.width), float(first.area.height)};
    view->pictureSize = {first.area.width / (first.fitted.right - first.fitted.left),
                         first.area.height / (first.fitted.top - first.fitted.bottom)};
}

/// Runs on the thread that plays the media, too: no toolkit function is called from here on.
bool MovieWindow::PaintOrBusy()
{
    GlPass gl(glContext, false);
    if (!gl)
        return true;
    const PixelSize window = place.Copy().size;
    if (window.width <= 0 || window.height <= 0)
        return false;
    if (!sessionState || !IsMediaOpen()) {
        PicturePainter::PaintNothing(window);
        gl.Swap();
        return false;
    }
    const bool mayWait = IsGuiThread();
    hasNewFrame = painter.UploadFrames() || hasNewFrame;
    // The media will not offer again what was just taken. The GUI thread can wait for the locks and paint it.
    const auto leaveToGuiThread = [this] {
        RequestRedraw();
        return true;
    };
    const std::optional<RenderScene> scene = TakeScene(painter.GetShownFrame(), mayWait);
    if (!scene) {
        if (!mayWait)
            return leaveToGuiThread();
        PicturePainter::PaintNothing(window); // nothing is current
        gl.Swap();
        return false;
    }
    StoreView(painter, *scene, window, *sessionState);
    {
        std::optional<LockedStore> drawings;
        if (painter.ShowsDrawings(*scene)) {
            drawings.emplace(mayWait ? sessionState->GetDisplayStore() : sessionState->TryGetDisplayStore());
            if (!*drawings)
                return leaveToGuiThread();
        }
        painter.Paint(*scene, window, true, drawings ? &**drawings : nullptr);
        VideoOutput* const output = videoOutput;
        if (output && scene->view.videoOutputEnabled)
            painter.PaintForVideo(*scene, *output, drawings ? &**drawings : nullptr);
    }
    gl.Swap();
    if (scene->view.shadersUsable && painter.HasShaderFailed())
        shaderFailed.Request();
    if (painter.TakeColoursAwaited() || !scene->pointers.empty())
        laterPaintWanted.Request();
    if (std::exchange(hasNewFrame, false)) {
        mediaHolder.GetMedia(0)->OnFramePainted();
        TellFrameShown(scene->items[0].movieIndex);
    }
    return false;
}

void MovieWindow::TellFrameShown(MovieIndex movieIndex)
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

void MovieWindow::UpdateAspectScale()
{
    if (!sessionState || !IsMediaOpen())
        return;
    if (const std::optional<RenderScene> scene = TakeScene(mediaHolder.GetCurrentFrame(), true))
        StoreView(painter, *scene, place.Copy().size, *sessionState);
}

Bitmap MovieWindow::RenderToBitmap(PixelSize size)
{
    const GlPass gl(glContext, true);
    if (!gl || !sessionState || !IsMediaOpen())
        return {};
    hasNewFrame = painter.UploadFrames() || hasNewFrame;
    RequestRedraw(); // the screen has not seen the frames that were taken here
    const std::optional<RenderScene> scene = TakeScene(painter.GetShownFrame(), true);
    if (!scene)
        return {};
    const LockedStore drawings = sessionState->GetDisplayStore();
    return painter.PaintBitmap(*scene, size, painter.ShowsDrawings(*scene) ? &*drawings : nullptr);
}

Bitmap MovieWindow::RenderEyeToBitmap(int eye, PixelSize size)
{
    const int wanted = mediaHolder.GetCurrentFrame();
    const GlPass gl(glContext, true);
    if (!gl || !sessionState || !IsMediaOpen())
        return {};
    const bool newFrame = painter.UploadFrames();
    std::optional<RenderScene> scene = TakeScene(wanted, true);
    if (scene && newFrame) { // the next paint will not find it new
        RequestRedraw();
        TellFrameShown(scene->items[0].movieIndex);
    }
    const MediaFrameBuffer shown = mediaHolder.GetMedia(0)->GetFrameBuffer();
    if (!scene || !shown || painter.GetShownFrame() != wanted)
        return {};
    scene->actualSize = false;
    scene->layout.stacked = false;
    const LockedStore drawings = sessionState->GetDisplayStore();
    if (!scene->layout.compare)
        return painter.PaintBitmap(*scene, size, &*drawings);
    const Bitmap both = painter.PaintBitmap(*scene, {2 * size.width, size.height}, &*drawings);
    return Bitmap(FreeImage_Copy(both.get(), eye * size.width, 0, (eye + 1) * size.width, size.height));
}

// -- The toolkit's window

void MovieWindow::UpdatePlace()
{
    if (!IsShownOnScreen())
        return; // the toolkit does not know its place yet
    const double scale = GetContentScaleFactor();
    const wxSize size = GetClientSize() * scale;
    const wxPoint corner = ClientToScreen(wxPoint(0, 0)) * scale;
    place.Set({{size.x, size.y}, corner.x, corner.y});
    mediaHolder.SetViewWidth(size.x);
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
        const bool isReady = attached && gl && IsGLNewEnough();
        // A window that has only just appeared may refuse the context for a moment.
        if (!isReady && attached && ++refusals < refusalLimit) {
            RequestRedraw();
            return;
        }
        displayState = isReady ? DisplayState::Ready : DisplayState::Missing;
        if (displayState == DisplayState::Missing) {
            glMissing.Request(); // no box can be opened in the middle of a paint
            return;
        }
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
    owner.RunCommand(Command_Quit);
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

/// Behind the work that waits: a pen that moves faster than the picture is painted would keep all that the
/// colleagues do from being seen.
void MovieWindow::RefreshIfPaused()
{
    if (IsMediaOpen() && mediaHolder.GetPlaybackSpeed() == 0)
        RequestRedraw();
}

void MovieWindow::DeleteTextures()
{
    const GlPass gl(glContext, true);
    for (const int eye : {0, 1}) {
        if (MediaBase* media = mediaHolder.GetMedia(eye))
            media->SetFrameDirty(true);
    }
    RequestRedraw();
}

void MovieWindow::SetVideoOutput(VideoOutput* output)
{
    const GlPass gl(glContext, true);
    videoOutput = output;
}

// -- From the window to the picture

QVPoint<float> MovieWindow::WindowToMovie(const wxPoint& position, std::optional<wxPoint> press) const
{
    if (!sessionState)
        return {};
    const bool compare = mediaHolder.GetMedia(1);
    const ViewState view = sessionState->view.Copy();
    const PictureLayout layout = GetPictureLayout(view, compare);
    WindowMapping mapping{place.Copy().size, GetEyeMediaSize(0), view.mainExtents, view.secondExtents};
    const float scale = GetContentScaleFactor();
    if (press)
        mapping.press = {press->x * scale, press->y * scale};
    const float x = position.x * scale;
    const float y = position.y * scale;
    if (layout.IsBesideEachOther())
        sessionState->view->pointer = GetPointerFraction(x, y, mapping, layout);
    return MapWindowPoint(x, y, mapping, layout);
}
