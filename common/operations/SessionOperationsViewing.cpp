// How items are looked at: grading, masks, pixel ratios, zoom, mirroring and the modes of the view.
#include "common/operations/ISessionView.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"

// -- Each item ----------------------------------------------------------------------------------------------

/// The item alone, or the whole playlist with it.
std::vector<uint32_t> SessionOperations::GetChangedMovies(int movie, bool all) const
{
    if (!State().playList.IsMovieIndexValid(movie))
        return {};
    return all ? State().playList.GetPlayList() : std::vector<uint32_t>{static_cast<uint32_t>(movie)};
}

void SessionOperations::SetColourSettings(int movie, const ColourSettings& settings)
{
    const LineBatch batch(Sender());
    for (const uint32_t changed : GetChangedMovies(movie, settings.applyColourGradingChangesToAllMovies)) {
        ChangeItem(State(), changed, [&](MovieListEntry& item) {
            const std::string lutPath = item.colourSettings.lutPath;
            item.colourSettings = settings;
            if (static_cast<int>(changed) != movie)
                item.colourSettings.lutPath = lutPath;
        });
        State().MarkMovieFramesChanged(changed);
        Sender().SendColourSettingsV27(Room(), changed, settings);
    }
    View().ColourSettingsChanged(movie, settings);
}

void SessionOperations::SetMovieMask(int movie, const MovieMask& mask)
{
    const LineBatch batch(Sender());
    for (const uint32_t changed : GetChangedMovies(movie, mask.GetApplyToAllMovies())) {
        MovieMask own = mask;
        own.SetMoving(mask.IsMoving() && static_cast<int>(changed) == movie);
        ChangeItem(State(), changed, [&](MovieListEntry& item) { item.movieMask = own; });
        State().MarkMovieFramesChanged(changed);
        Sender().SendMovieMaskV21(Room(), changed, own);
    }
    View().Repaint();
}

void SessionOperations::SetMovieAspect(int movie, const AspectRatioModifiers& modifiers)
{
    if (!ChangeItem(State(), movie, [&](MovieListEntry& item) { item.aspectRatioModifiers = modifiers; }))
        return;
    Sender().SendMovieAspect(Room(), movie, modifiers);
    if (modifiers.applyToAllMovies)
        controller.GetMedia().ApplyAspectToAllMovies(modifiers);
    View().OnAspectRatioChanged();
}

void SessionOperations::SetMovieZoom(int movie, const ZoomState& zoom)
{
    if (!ChangeItem(State(), movie, [&](MovieListEntry& item) { item.zoomState = zoom; }))
        return;
    Sender().SendMovieZoom(Room(), movie, zoom.scale, zoom.centreX, zoom.centreY);
    View().RedrawMovie();
}

void SessionOperations::SetMovieMirrored(int movie, bool flip, bool flop)
{
    const auto change = [&](MovieListEntry& item) {
        item.enableFlip = flip;
        item.enableFlop = flop;
    };
    if (!ChangeItem(State(), movie, change))
        return;
    Sender().SendFlipflopMovie(Room(), movie, flip, flop);
    View().Repaint();
}

void SessionOperations::Set360Camera(int movie, float horizontal, float vertical, int fieldOfView)
{
    const auto change = [&](MovieListEntry& item) {
        item.cameraPitch = horizontal;
        item.cameraYaw = vertical;
    };
    if (!ChangeItem(State(), movie, change))
        return;
    State().cameraPitch = horizontal;
    State().cameraYaw = vertical;
    const ViewState view = State().view.Copy();
    if (view.fieldOfView360 != fieldOfView)
        Set360Settings(view.is360, fieldOfView);
    Sender().Send360CameraMovie(Room(), movie, horizontal, vertical);
}

// -- All items ----------------------------------------------------------------------------------------------

void SessionOperations::Set360Settings(bool on, int fieldOfView)
{
    const bool isSwitched = State().view->is360 != on;
    State().view->is360 = on;
    State().view->fieldOfView360 = fieldOfView;
    if (on)
        State().view->stereoEnabled = false; // never both
    if (isSwitched)
        DeleteMovieTextures();
    Sender().Send360CameraSettings(Room(), on, fieldOfView);
    View().RequestUserInterfaceUpdate();
}

void SessionOperations::SetCompareMode(int mode, float opacity)
{
    State().view->compareMode = mode;
    State().view->compareOpacity = opacity;
    Sender().SendCompareMode(Room(), mode, opacity);
    View().RedrawMovie();
}

void SessionOperations::SetGhosting(bool on, int before, int after)
{
    State().view->ghosting = on;
    Preferences::GetInstance()->GhostPreFrame = before;
    Preferences::GetInstance()->GhostPostFrame = after;
    Preferences::GetInstance().Save();
    Sender().SendGhostingMode(Room(), on, before, after);
    View().RedrawMovieOverlay();
}

void SessionOperations::SetStereoDisplaySettings(const StereoDisplaySettings& settings)
{
    State().view->stereo = settings;
    Sender().SendStereoDisplaySettingsV16(Room(), settings);
    View().Repaint();
}
