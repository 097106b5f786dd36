#include "widgets/movie/MovieWindowOverlay.h"

#include "common/graphics/GlFunctions.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/ItemName.h"
#include "common/session/SessionState.h"
#include "widgets/media/MediaFramePlayback.h"
#include "widgets/media/MediaHolder.h"
#include "widgets/movie/OverlayPainter.h"
#include "widgets/movie/RenderScene.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

using Control = OverlayControl;

MovieWindowOverlay::MovieWindowOverlay(std::shared_ptr<SessionController> controller, Commands commands)
    : controller(std::move(controller)), commands(std::move(commands)),
      readSession([this] { ReadSession(); }), redraw(this->commands.redraw)
{
}

MovieWindowOverlay::~MovieWindowOverlay() = default;

// -- Where it lies

QVPoint<float> MovieWindowOverlay::Shared::GetOrigin() const
{
    if (pinnedAt)
        return {std::round(pinnedAt->x * float(area.width)), std::round(pinnedAt->y * float(area.height))};
    return {std::floor((float(area.width) - look.layout.width * float(scale)) / 2),
            OverlayLayout::defaultBottom * float(scale)};
}

QVPoint<float> MovieWindowOverlay::Shared::WindowToArea(QVPoint<float> pointer) const
{
    return {pointer.x - float(area.x), float(windowHeight - area.y) - pointer.y};
}

QVPoint<float> MovieWindowOverlay::Shared::WindowToOverlay(QVPoint<float> pointer) const
{
    const QVPoint<float> place = WindowToArea(pointer), origin = GetOrigin();
    return {(place.x - origin.x) / float(scale), (place.y - origin.y) / float(scale)};
}

OverlayControl MovieWindowOverlay::Shared::HitTest(QVPoint<float> pointer) const
{
    return IsShown() ? look.layout.HitTest(WindowToOverlay(pointer)) : Control::None;
}

bool MovieWindowOverlay::Shared::IsInShowZone(QVPoint<float> pointer) const
{
    const QVPoint<float> place = WindowToArea(pointer);
    const float width = float(area.width);
    return place.x >= 0.125f * width && place.x <= 0.875f * width && place.y <= 0.04f * float(area.height);
}

/// Too little of the bar is left in the window to take hold of it.
bool MovieWindowOverlay::Shared::HasLeftWindow() const
{
    const OverlayRect bar = look.layout.GetRect(Control::Bar);
    const QVPoint<float> origin = GetOrigin();
    const auto pixels = float(scale);
    return origin.x > float(area.width) || origin.x < -bar.width * pixels ||
           origin.y > std::min(0.94f * float(area.height), float(area.height) - bar.bottom * pixels) ||
           origin.y < -bar.GetTop() * pixels;
}

void MovieWindowOverlay::Shared::ResetPosition()
{
    pinnedAt.reset();
    visible = false;
    look.layout.popup = Control::None;
}

bool MovieWindowOverlay::IsShown() const
{
    return shared->IsShown();
}

// -- The pointer

bool MovieWindowOverlay::OnMouseMove(QVPoint<float> pointer)
{
    if (gesture == Gesture::None)
        return Hover(pointer);
    if (gesture == Gesture::Timeline)
        SeekToPosition(pointer);
    else if (gesture == Gesture::Overlay)
        MoveOverlay(pointer);
    return true;
}

bool MovieWindowOverlay::Hover(QVPoint<float> pointer)
{
    bool wasShown, isTaken;
    {
        auto now = shared.Lock();
        wasShown = now->IsShown();
        now->look.hovered = now->HitTest(pointer);
        isTaken = now->look.hovered != Control::None;
        if (now->takesPart && !now->pinnedAt) {
            isTaken = now->visible = isTaken || now->IsInShowZone(pointer);
            if (!isTaken)
                now->ResetPosition();
        }
    }
    if (wasShown != IsShown()) {
        ReadSession();
        commands.redraw();
    }
    return isTaken;
}

bool MovieWindowOverlay::OnMouseDown(QVPoint<float> pointer)
{
    const Control control = shared->HitTest(pointer);
    if (control == Control::None)
        return false;
    gesture = Gesture::Button;
    lastPointer = pointer;
    if (control == Control::Timeline && commands.isEnabled(Control::Timeline)) {
        gesture = Gesture::Timeline;
        seekMovie = controller->GetState()->currentMovieIndex;
        const float speed = controller->GetView().GetPlaybackSpeed();
        shared->savedSpeed = speed;
        SeekToPosition(pointer);
    } else if (control == Control::Bar || control == Control::VolumeIcon) {
        gesture = Gesture::Overlay;
        auto now = shared.Lock();
        const QVPoint<float> origin = now->GetOrigin();
        now->pinnedAt = {origin.x / float(now->area.width), origin.y / float(now->area.height)};
    }
    return true;
}

void MovieWindowOverlay::MoveOverlay(QVPoint<float> pointer)
{
    auto now = shared.Lock();
    if (!now->pinnedAt)
        return; // it has snapped back
    now->pinnedAt->x += (pointer.x - lastPointer.x) / float(now->area.width);
    now->pinnedAt->y -= (pointer.y - lastPointer.y) / float(now->area.height);
    lastPointer = pointer;
    if (now->HasLeftWindow())
        now->ResetPosition();
}

/// During a drag the guests may be locked out, or somebody may choose another item.
bool MovieWindowOverlay::MaySeek() const
{
    return commands.isEnabled(Control::Timeline) && seekMovie == controller->GetState()->currentMovieIndex;
}

void MovieWindowOverlay::SeekToPosition(QVPoint<float> pointer)
{
    if (!MaySeek())
        return;
    const int frameCount = controller->GetView().GetFrameCount();
    const float x = shared->WindowToOverlay(pointer).x;
    seekFrame = shared->look.layout.GetFrameAt(x, frameCount);
    controller->GetOperations().SetPlayState(0, seekFrame);
}

void MovieWindowOverlay::OnMouseUp(QVPoint<float> pointer)
{
    if (gesture == Gesture::Timeline)
        SeekToPosition(pointer); // the toolkit may lose the last move
    const bool isClick = gesture == Gesture::Button || gesture == Gesture::Overlay;
    const Control control = shared->HitTest(pointer);
    CancelPress();
    if (isClick && control != Control::None)
        Click(control);
}

static bool IsAtEnd(SessionController& controller, float speed, int frame)
{
    const SessionState& state = *controller.GetState();
    const int ownEnd = controller.GetView().GetFrameCount() - 1;
    const LockedEntry item = state.playList.GetLockedEntry(state.currentMovieIndex);
    if (!item || speed <= 0)
        return item && frame <= item->GetFirstPlayFrame();
    return frame >= std::min(item->GetLastPlayFrame(), ownEnd);
}

/// Playing goes on from the chosen frame. Where it would end at once, that frame stays.
void MovieWindowOverlay::CancelPress()
{
    const float speed = std::exchange(shared->savedSpeed, 0);
    if (std::exchange(gesture, Gesture::None) != Gesture::Timeline || !MaySeek())
        return;
    controller->GetOperations().SetPlayState(0, seekFrame); // somebody may have moved on during the drag
    if (speed != 0 && (controller->GetView().IsLooping() || !IsAtEnd(*controller, speed, seekFrame)))
        controller->GetOperations().Play(speed);
}

/// While a pop-up is open, a click on the buttons of the pop-ups or of the colour only closes it.
void MovieWindowOverlay::Click(OverlayControl control)
{
    const bool hadPopup = std::exchange(shared->look.layout.popup, Control::None) != Control::None;
    if (control == Control::DrawTools || control == Control::DisplayTools) {
        if (!hadPopup)
            shared->look.layout.popup = control;
    } else if (control == Control::Close) {
        shared->ResetPosition();
    } else if (control != Control::Timeline && (control != Control::Colour || !hadPopup)) {
        Run(control);
    }
}

void MovieWindowOverlay::Run(OverlayControl control)
{
    if (commands.isEnabled(control))
        commands.run(control);
}

bool MovieWindowOverlay::OnWheel(QVPoint<float> pointer, int steps)
{
    const Control control = shared->HitTest(pointer);
    const bool isOnVolume = control >= Control::VolumeDown && control <= Control::VolumeUp;
    for (int step = 0; step < std::abs(steps) && !IsPressed(); ++step) {
        if (control == Control::Timeline)
            Run(steps > 0 ? Control::StepForward : Control::StepBack);
        else if (isOnVolume)
            Run(steps > 0 ? Control::VolumeUp : Control::VolumeDown);
    }
    return control != Control::None || IsPressed();
}

// -- What it shows

void MovieWindowOverlay::SetScale(int pixelsPerPoint)
{
    shared->scale = std::max(pixelsPerPoint, 1);
}

static std::vector<int> GetDrawnFrames(SessionState& state, MovieIndex movie)
{
    if (state.playList.GetLockedEntry(movie)->IsRefFile())
        return state.GetSequenceDrawingFrames();
    std::vector<int> frames = state.GetDrawingFramesOfMovie(movie);
    const MovieIndex linked = state.playList.GetLinkedEntry(movie)->movieIndex;
    if (linked != MovieIndex_Invalid) {
        const std::vector<int> more = state.GetDrawingFramesOfMovie(linked);
        frames.insert(frames.end(), more.begin(), more.end());
    }
    return frames;
}

/// Runs for each frame that is played, so the item is not copied: it holds the times of all its frames.
static void ReadItem(SessionController& controller, OverlayLook& look)
{
    SessionState& state = *controller.GetState();
    const MovieIndex movie = state.currentMovieIndex;
    look.title = ShortenOverlayTitle(GetNameToTellApart(state.playList, movie));
    {
        const LockedEntry entry = state.playList.GetLockedEntry(movie);
        if (!entry)
            return;
        look.rangeStart = entry->inFrame;
        look.rangeEnd = entry->outFrame;
        look.rangeEnabled = entry->playOnlyRange;
    }
    look.drawnFrames = GetDrawnFrames(state, movie);
    look.partStarts = controller.GetMedia().GetSequenceStartFrames();
}

void MovieWindowOverlay::ReadSession()
{
    if (!shared->visible && !shared->pinnedAt)
        return;
    OverlayLook look;
    ReadItem(*controller, look);
    look.timeDisplay = controller->GetTimeDisplayMode();
    look.looping = controller->GetView().IsLooping();
    look.fullScreen = controller->GetState()->view->fullScreen;
    look.volume = Preferences::GetInstance()->Volume;
    look.drawingColour = Preferences::GetInstance()->LineColour;
    look.tool = controller->GetState()->drawingTool;
    for (size_t control = 0; control < look.enabled.size(); ++control)
        look.enabled[control] = commands.isEnabled(Control(control));

    auto now = shared.Lock();
    look.layout = now->look.layout;
    look.hovered = now->look.hovered;
    now->look = std::move(look);
}

/// The time is that of the frame in this very picture. The paint may hold the drawings' lock and so must not
/// wait for the playlist. While that is in use the old text is shown, and a paused picture is painted again.
void MovieWindowOverlay::ReadMedia(OverlayLook& look, const RenderPass& pass, const MediaHolder& media)
{
    SessionState& state = *controller->GetState();
    if (const PlaylistLockHandle lock = state.playList.TryGetLock())
        timeText =
            controller->FormatTimeDisplay(look.timeDisplay, state.currentMovieIndex, pass.scene.frame, true);
    else
        redraw.Request();
    look.timeText = AddSpeed(timeText, media.GetPlaybackSpeed());
    look.playing = media.GetPlaybackSpeed() != 0;
    look.frame = pass.scene.frame;
    look.frameCount = media.GetFrameCount();
    look.rangeStart = std::min(look.rangeStart, look.frameCount - 1); // alone, a shorter copy is all there is
    look.rangeEnd = std::min(look.rangeEnd, look.frameCount - 1);
    if (const auto* sequence = dynamic_cast<const MediaFramePlayback*>(media.GetMedia(0)))
        look.cachedFrames = sequence->GetCachedFrameList();
}

// -- Painting

static auto GetStereoSettings(const PictureLayout& layout)
{
    return std::tie(layout.stereo, layout.stereoEyes, layout.stereoInput, layout.stereoOutput,
                    layout.stereoAspect);
}

/// Follows the window and the picture, and gives a copy to paint.
MovieWindowOverlay::Shared MovieWindowOverlay::Place(const RenderPass& pass, const PixelRect& area)
{
    auto now = shared.Lock();
    now->takesPart = !pass.scene.classicInterface || pass.scene.view.fullScreen;
    now->area = {0, 0, area.width, area.height};
    now->windowHeight = pass.window.height;
    const float pictureWidth = float(pass.scene.layout.is360 ? pass.area.width : area.width) /
                               (pass.fitted.right - pass.fitted.left);
    const auto pixels = float(now->scale);
    now->look.layout.width = OverlayLayout::GetWidthFor(pictureWidth / pixels, float(area.width) / pixels);
    if (GetStereoSettings(now->stereo) != GetStereoSettings(pass.scene.layout) ||
        (now->pinnedAt && now->HasLeftWindow()))
        now->ResetPosition();
    now->stereo = pass.scene.layout;
    return *now;
}

/// Points count from the origin, which is in pixels from the area's lower left corner.
static void ProjectPoints(const PixelRect& area, QVPoint<float> origin, int scale)
{
    glViewport(area.x, area.y, area.width, area.height);
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glOrtho(0, area.width, 0, area.height, -1, 1);
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    glTranslatef(origin.x, origin.y, 0);
    glScalef(float(scale), float(scale), 1);
}

void MovieWindowOverlay::Draw(const RenderPass& pass, const MediaHolder& media)
{
    const PictureLayout& layout = pass.scene.layout;
    const PixelRect area = layout.compare ? PixelRect{0, 0, pass.window.width, pass.window.height}
                                          : GetPassArea(pass.pass, pass.window, layout);
    if (area.width <= 0 || area.height <= 0)
        return;
    if (const int scale = shared->scale; !painter || painter->GetScale() != scale)
        painter = std::make_unique<OverlayPainter>(scale);
    if (pass.scene.showFps && media.IsFramePlayback(0))
        DrawFps(pass, media);
    if (layout.compare && pass.pass == 0)
        return; // it lies over both pictures
    Shared now = Place(pass, area);
    if (!now.IsShown())
        return;
    if (!IsGuiThread())
        readSession.Request();

    ReadMedia(now.look, pass, media);
    now.look.playing = now.look.playing || now.savedSpeed != 0;
    QVPoint<float> origin = now.GetOrigin();
    if (layout.stereo) {
        const float shift = GetConvergence(pass.scene.view.stereo.overlayConvergence) * now.look.layout.width;
        origin.x += std::round((pass.eye == 0 ? -shift : shift) * float(now.scale));
    }
    ProjectPoints(area, origin, painter->GetScale());
    painter->Draw(now.look);
    glLoadIdentity();
    shared->look.layout.timeWidth = painter->GetTimeWidth();
}

/// In the picture's upper left corner.
void MovieWindowOverlay::DrawFps(const RenderPass& pass, const MediaHolder& media)
{
    const Extents& view = pass.fitted;
    const QVPoint<float> place{
        std::round((0.01f - view.left) / (view.right - view.left) * float(pass.area.width)),
        std::round((0.95f - view.bottom) / (view.top - view.bottom) * float(pass.area.height))};
    ProjectPoints(pass.area, place, painter->GetScale());
    painter->DrawFps({0, 0}, GetShownFrameRate(media.GetPlaybackSpeed(), pass.scene.items[0].framesPerSecond,
                                               media.GetMedia(0)->GetPlaybackFrameRate()));
    glLoadIdentity();
}
