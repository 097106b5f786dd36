#include "widgets/playlist/AttachPlaylistWindows.h"

#include "common/operations/Rights.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/playlist/MinimalPlayListView.h"
#include "widgets/playlist/PlayListViewer.h"
#include "widgets/playlist/PlaylistCommands.h"
#include "widgets/playlist/TransferPlans.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/WidgetsSessionState.h"

#include <optional>

namespace
{

template <class Window> bool IsShown()
{
    return Window::instance && Window::instance->IsShown();
}

/// Only one of the two windows is shown at a time.
template <class Window, class Other> void ShowInsteadOf(SessionFrame& frame)
{
    if (Other::instance)
        Other::instance->Hide();
    if (IsShown<Window>()) {
        Window::instance->Iconize(false);
        Window::instance->Raise();
    } else {
        Window::instance.Open(frame).BeginShowing();
    }
}

template <class Window, class Other> void Toggle(SessionFrame& frame, PlaylistView preference)
{
    if (frame.GetSessionState()->view->fullScreen) {
        frame.ToggleSidePanel(); // a window of its own would be behind the picture
    } else if (IsShown<Window>() && !IsOutOfSight(*Window::instance.Get(), frame)) {
        Window::instance->Close();
    } else {
        ShowInsteadOf<Window, Other>(frame);
        Preferences::GetInstance().Set(&ApplicationPreferences::PreferredPlaylistView, preference);
    }
}

/// The media manager shows how far it is.
void Download(SessionFrame& frame, MovieIndex movie)
{
    const SessionState& state = *frame.GetSessionState();
    if (!state.view.Copy().fullScreen && !IsFetchedByTracker(state.playList.GetEntry(movie)))
        ShowInsteadOf<PlayListViewer, MinimalPlayListView>(frame);
    wxWindow* const window =
        IsShown<PlayListViewer>() ? static_cast<wxWindow*>(PlayListViewer::instance.Get()) : &frame;
    DownloadMovie({frame, window, {}}, movie);
    frame.UpdateUserInterface();
}

bool IsComparing(const SessionState& state)
{
    return !state.playList.GetLockedEntry(state.currentMovieIndex)->linkedHash.empty();
}

/// Without an opacity, the one of the stacked view stays for the next time.
void AttachCompareMode(SessionFrame& frame, CommandId command, CompareMode mode,
                       std::optional<float> opacity = std::nullopt)
{
    const auto getState = [=, &frame] {
        const SessionState& state = *frame.GetSessionState();
        const ViewState view = state.view.Copy();
        return CommandState{MayChangePlaylist(state) && IsComparing(state),
                            view.compareMode == mode && (!opacity || view.compareOpacity == *opacity)};
    };
    frame.Attach(command, {getState, [=, &frame] {
                               const float kept = frame.GetSessionState()->view.Copy().compareOpacity;
                               frame.GetSessionController()->GetOperations().SetCompareMode(
                                   mode, opacity.value_or(kept));
                           }});
}

void AttachCompareCommands(SessionFrame& frame)
{
    for (const CompareSide side : {CompareSide::Left, CompareSide::Right}) {
        const auto getState = [&frame, side] {
            const SessionState& state = *frame.GetSessionState();
            const bool may = MayChangePlaylist(state) || frame.MayDrawNow();
            return CommandState{may && frame.IsMediaOpen() && IsComparing(state),
                                state.IsLeftFrameActive() == (side == CompareSide::Left)};
        };
        frame.Attach(side == CompareSide::Left ? Command_LeftFrameActive : Command_RightFrameActive,
                     {getState, [&frame, side] { SetActiveFrame(frame, side); }});
    }
    frame.Attach(Command_StopCompare,
                 {[&frame] {
                      const SessionState& state = *frame.GetSessionState();
                      return CommandState{MayChangePlaylist(state) && IsComparing(state)};
                  },
                  [&frame] {
                      frame.GetSessionController()->GetOperations().UnlinkMovie(
                          frame.GetSessionState()->currentMovieIndex);
                  }});
    AttachCompareMode(frame, Command_ViewSideBySide, CompareMode_SideBySide);
    AttachCompareMode(frame, Command_ViewStacked25, CompareMode_Stacked, 0.25f);
    AttachCompareMode(frame, Command_ViewStacked50, CompareMode_Stacked, 0.5f);
    AttachCompareMode(frame, Command_ViewStacked75, CompareMode_Stacked, 0.75f);
}

} // namespace

void AttachPlaylistWindows(SessionFrame& frame)
{
    frame.Attach(Command_ViewPlaylist,
                 {nullptr, [&frame] {
                      Toggle<PlayListViewer, MinimalPlayListView>(frame, PlaylistView_MediaManager);
                  }});
    frame.Attach(
        Command_ViewMinimalPlaylist,
        {nullptr, [&frame] { Toggle<MinimalPlayListView, PlayListViewer>(frame, PlaylistView_Compact); }});
    frame.GetMediaWork().download = [&frame](MovieIndex movie) { Download(frame, movie); };
    AttachCompareCommands(frame);
}
