// How the shown item is looked at, by everybody: its pixel ratio, its zoom and its mirroring.
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/SessionFrame.h"

#include <algorithm>

namespace
{

SessionOperations& Operations(const SessionFrame& frame)
{
    return frame.GetSessionController()->GetOperations();
}

bool MayChangePicture(const SessionFrame& frame)
{
    return frame.IsMediaOpen() && frame.HasCurrentMovie() && frame.MayDrawNow();
}

/// An entry with the defaults when nothing is shown.
MovieListEntry GetDisplayedEntry(const SessionFrame& frame)
{
    const MovieIndex movie = frame.GetDisplayedMovieIndex();
    const LockedEntry entry = frame.GetSessionState()->playList.GetLockedEntry(movie);
    return entry ? *entry : MovieListEntry();
}

// -- Pixel ratio --------------------------------------------------------------------------------------------

struct Preset {
    int command;
    float width, height;
};
/// Other clients know the horizontal one by its signs.
constexpr Preset presets[] = {
    {Command_PixelAspectSquare, 1, 1},      {Command_PixelAspectNtsc, 1, 0.9f},
    {Command_PixelAspectD4, 1, 0.95f},      {Command_PixelAspectPal, 1, 1.07f},
    {Command_PixelAspectNtscWide, 1, 1.2f}, {Command_PixelAspectHdv, 1, 1.33f},
    {Command_PixelAspectPalWide, 1, 1.42f}, {Command_PixelAspectD4Anamorphic, 1, 1.9f},
    {Command_PixelAspectVertical, 1, 2},    {Command_PixelAspectHorizontal, -1, -2},
    {Command_PixelAspectDvcpro, 1, 1.5f},
};

AspectRatioModifiers GetRatio(const SessionFrame& frame)
{
    return GetDisplayedEntry(frame).aspectRatioModifiers.Copy();
}

CommandState GetRatioState(const SessionFrame& frame, bool checked)
{
    const bool is360 = frame.GetSessionState()->view->is360;
    return {!is360 && MayChangePicture(frame), checked};
}

/// A ratio that the menu does not have counts as its first one.
const Preset& GetPreset(const SessionFrame& frame)
{
    const AspectRatioModifiers ratio = GetRatio(frame);
    for (const Preset& preset : presets)
        if (preset.width == ratio.sourceWidth && preset.height == ratio.sourceHeight)
            return preset;
    return presets[0];
}

void SetPixelAspectRatio(SessionFrame& frame, float width, float height)
{
    AspectRatioModifiers ratio = GetRatio(frame);
    ratio.Set(width, height, 1, 1);
    Operations(frame).SetMovieAspect(frame.GetDisplayedMovieIndex(), ratio);
}

void ToggleRatio(SessionFrame& frame)
{
    AspectRatioModifiers ratio = GetRatio(frame);
    ratio.enabled = !ratio.enabled;
    Operations(frame).SetMovieAspect(frame.GetDisplayedMovieIndex(), ratio);
}

void ToggleRatioForAll(SessionFrame& frame)
{
    AspectRatioModifiers ratio = GetRatio(frame);
    ratio.applyToAllMovies = !ratio.applyToAllMovies;
    frame.GetSessionController()->GetOperations().ApplyAspectToAllMovies(ratio);
}

void AttachPixelRatio(SessionFrame& frame)
{
    for (const Preset& preset : presets)
        frame.Attach(preset.command,
                     {[&frame, &preset] { return GetRatioState(frame, &GetPreset(frame) == &preset); },
                      [&frame, &preset] { SetPixelAspectRatio(frame, preset.width, preset.height); }});
    frame.Attach(Command_EnablePixelAspect, {[&frame] {
                                                 const ViewState view = frame.GetSessionState()->view.Copy();
                                                 return GetRatioState(frame, GetRatio(frame).IsActive(view));
                                             },
                                             [&frame] { ToggleRatio(frame); }});
    frame.Attach(Command_PixelAspectForAll,
                 {[&frame] { return GetRatioState(frame, GetRatio(frame).applyToAllMovies); },
                  [&frame] { ToggleRatioForAll(frame); }});
}

// -- Zoom ---------------------------------------------------------------------------------------------------

enum class Zoom { In, Out, ToFit };

void ChangeFieldOfView(SessionFrame& frame, Zoom zoom)
{
    const int before = frame.GetSessionState()->view->fieldOfView360;
    const int degrees = zoom == Zoom::ToFit ? 90 : std::clamp(before + (zoom == Zoom::In ? -2 : 2), 40, 120);
    if (degrees == before)
        return;
    Operations(frame).Set360Settings(true, degrees);
}

/// The item that it is compared with is zoomed alike.
void ChangeVisiblePart(SessionFrame& frame, Zoom zoom)
{
    SessionState& state = *frame.GetSessionState();
    const MovieIndex movie = frame.GetCurrentMovieIndex();
    if (!state.playList.IsMovieIndexValid(movie))
        return;
    const MovieListEntry entry = state.playList.GetEntry(movie);
    ZoomState shown = entry.zoomState.Copy().GetShown(entry.enableFlip, entry.enableFlop);
    const QVPoint<float> pivot = state.view->zoomPivot;
    if (zoom == Zoom::In) {
        shown.ZoomIn(pivot);
    } else if (zoom == Zoom::Out) {
        shown.ZoomOut(pivot);
    } else {
        shown.Reset();
        state.view->zoomPivot = {0.5f, 0.5f};
    }
    ZoomState stored;
    stored.SetShown(shown, entry.enableFlip, entry.enableFlop);
    Operations(frame).SetMovieZoom(movie, stored);
    const MovieIndex linked = state.playList.GetLinkedEntry(state.currentMovieIndex)->movieIndex;
    if (frame.HasSecondaryMedia())
        Operations(frame).SetMovieZoom(linked, stored);
}

void AttachZoom(SessionFrame& frame, int command, Zoom zoom)
{
    frame.Attach(command, {[&frame] { return CommandState{MayChangePicture(frame)}; },
                           [&frame, zoom] {
                               const bool is360 = frame.GetSessionState()->view->is360;
                               is360 ? ChangeFieldOfView(frame, zoom) : ChangeVisiblePart(frame, zoom);
                           }});
}

// -- Mirroring ----------------------------------------------------------------------------------------------

void AttachMirroring(SessionFrame& frame, int command, bool MovieListEntry::*isMirrored)
{
    const auto getState = [&frame, isMirrored] {
        return CommandState{MayChangePicture(frame), GetDisplayedEntry(frame).*isMirrored};
    };
    const auto toggle = [&frame, isMirrored] {
        MovieListEntry entry = GetDisplayedEntry(frame);
        entry.*isMirrored = !(entry.*isMirrored);
        Operations(frame).SetMovieMirrored(entry.movieIndex, entry.enableFlip, entry.enableFlop);
    };
    frame.Attach(command, {getState, toggle});
}

} // namespace

void AttachPictureCommands(SessionFrame& frame)
{
    AttachPixelRatio(frame);
    AttachZoom(frame, Command_ZoomIn, Zoom::In);
    AttachZoom(frame, Command_ZoomOut, Zoom::Out);
    AttachZoom(frame, Command_ZoomToFit, Zoom::ToFit);
    // In the menu "Flop" is left to right, as film people say. Lines and files have the two words exchanged.
    AttachMirroring(frame, Command_Flop, &MovieListEntry::enableFlip);
    AttachMirroring(frame, Command_Flip, &MovieListEntry::enableFlop);
}
