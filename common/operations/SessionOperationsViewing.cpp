// How items are looked at: grading, masks, pixel ratios, zoom, mirroring and the modes of the view.
#include "common/foundations/Timing.h"
#include "common/operations/ISessionView.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"

// -- Each item ----------------------------------------------------------------------------------------------

/// The item alone, or the whole playlist with it.
static std::vector<MovieIndex> GetChangedMovies(const OrderedMovieList& playList, MovieIndex movie, bool all)
{
    if (!playList.IsMovieIndexValid(movie))
        return {};
    return all ? playList.GetPlayList() : std::vector<MovieIndex>{movie};
}

bool SessionOperations::IsToBeTold(DragStep drag)
{
    constexpr double pause = 50; // milliseconds
    const double now = Stopwatch::NowMs();
    if (drag == DragStep::GoesOn && now - toldAt < pause)
        return false;
    toldAt = now;
    return true;
}

void SessionOperations::SetColourSettings(MovieIndex movie, const ColourSettings& settings, DragStep drag)
{
    const LineBatch batch(Sender());
    const bool isForAll = settings.applyColourGradingChangesToAllMovies && drag == DragStep::Ends;
    const bool isToBeTold = IsToBeTold(drag);
    for (const MovieIndex changed : GetChangedMovies(State().playList, movie, isForAll)) {
        ColourSettings own = settings;
        if (changed != movie)
            own.lutPath = State().playList.GetLockedEntry(changed)->colourSettings.lutPath;
        ChangeColourSettings(controller, changed, own);
        if (isToBeTold)
            Sender().SendColourSettingsV27(Room(), changed, settings);
    }
}

void SessionOperations::RememberMask(const MovieMask& mask)
{
    if (mask.IsDefault()) // nobody has touched it
        return;
    MovieMask remembered = mask;
    remembered.SetEnabled(false);
    remembered.SetMoving(false);
    Preferences::GetInstance()->LastUsedMask = remembered.ToText();
}

void SessionOperations::SetMovieMask(MovieIndex movie, const MovieMask& mask, DragStep drag)
{
    const LineBatch batch(Sender());
    const bool isToBeTold = IsToBeTold(drag);
    for (const MovieIndex changed :
         GetChangedMovies(State().playList, movie, mask.GetApplyToAllMovies() && drag == DragStep::Ends)) {
        MovieMask own = mask;
        own.SetMoving(mask.IsMoving() && changed == movie);
        const bool wasDefault = State().playList.GetLockedEntry(changed)->movieMask.Copy().IsDefault();
        ChangeMask(controller, changed, own);
        if (!isToBeTold)
            continue;
        RememberMask(own);
        if (own.IsDefault() && !wasDefault)
            Sender().SendMovieMask(Room(), changed, own);
        else
            Sender().SendMovieMaskV21(Room(), changed, own);
    }
}

void SessionOperations::SetMovieAspect(MovieIndex movie, const AspectRatioModifiers& modifiers)
{
    if (!ChangeAspect(controller, movie, modifiers))
        return;
    Sender().SendMovieAspect(Room(), movie, modifiers);
    if (modifiers.applyToAllMovies)
        ApplyAspectToAllMovies(modifiers);
}

void SessionOperations::ApplyAspectToAllMovies(const AspectRatioModifiers& modifiers)
{
    SessionState& state = State();
    const LineBatch batch(Sender());
    for (const MovieIndex movie : state.playList.GetPlayList()) {
        const AspectRatioModifiers before = state.playList.GetLockedEntry(movie)->aspectRatioModifiers.Copy();
        AspectRatioModifiers changed = modifiers.applyToAllMovies ? modifiers : before;
        changed.applyToAllMovies = modifiers.applyToAllMovies;
        if (changed != before && ChangeAspect(controller, movie, changed) && modifiers.applyToAllMovies)
            Sender().SendMovieAspect(Room(), movie, modifiers);
    }
}

void SessionOperations::SetMovieZoom(MovieIndex movie, const ZoomState& zoom)
{
    if (ChangeZoom(controller, movie, zoom))
        Sender().SendMovieZoom(Room(), movie, zoom.scale, zoom.centreX, zoom.centreY);
}

void SessionOperations::SetMovieMirrored(MovieIndex movie, bool flip, bool flop)
{
    if (ChangeMirroring(controller, movie, flip, flop))
        Sender().SendFlipflopMovie(Room(), movie, flip, flop);
}

void SessionOperations::Set360Camera(MovieIndex movie, float horizontal, float vertical, int fieldOfView,
                                     DragStep drag)
{
    if (!Change360Camera(controller, movie, horizontal, vertical))
        return;
    const ViewState view = State().view.Copy();
    if (view.fieldOfView360 != fieldOfView)
        Set360Settings(view.is360, fieldOfView);
    if (IsToBeTold(drag))
        Sender().Send360CameraMovie(Room(), movie, horizontal, vertical);
}

// -- All items ----------------------------------------------------------------------------------------------

void SessionOperations::Set360Settings(bool on, int fieldOfView)
{
    Change360Settings(controller, on, fieldOfView);
    Sender().Send360CameraSettings(Room(), on, fieldOfView);
}

void SessionOperations::SetCompareMode(CompareMode mode, float opacity)
{
    ChangeCompareMode(controller, mode, opacity);
    Sender().SendCompareMode(Room(), mode, opacity);
}

void SessionOperations::SetGhosting(bool on, int before, int after)
{
    ChangeGhosting(controller, on, before, after, ChangedBy::ThisUser);
    Preferences::GetInstance().Save();
    Sender().SendGhostingMode(Room(), on, before, after);
}

void SessionOperations::SetStereoEnabled(bool on)
{
    SessionState& state = State();
    const ViewState view = state.view.Copy();
    if (on && view.is360)
        Set360Settings(false, view.fieldOfView360);
    // The 360-degree view has kept a compared item out of sight, which would come back now.
    const bool wasHidden = view.is360 && state.playList.HasLinkedMovie(state.currentMovieIndex);
    if (on && (wasHidden || controller.GetMedia().HasSecondaryMedia()))
        UnlinkMovie(state.currentMovieIndex);
    state.view->stereoEnabled = on;
}

void SessionOperations::SetStereoDisplaySettings(const StereoDisplaySettings& settings)
{
    if (!MayDraw(State())) { // everybody chooses their own eyes, but the convergences are the session's
        StereoDisplaySettings own = State().view->stereo;
        own.eyes = settings.eyes;
        return ChangeStereoSettings(controller, own);
    }
    ChangeStereoSettings(controller, settings);
    Sender().SendStereoDisplaySettingsV16(Room(), settings);
}
