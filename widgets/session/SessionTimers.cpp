#include "widgets/session/SessionTimers.h"

#include "common/foundations/Timing.h"
#include "common/operations/ITrackerMedia.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/ScriptRunner.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/operations/Transfers.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/media/MediaHolder.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/ScreenSaverPause.h"
#include "widgets/session/SessionFrame.h"

#include <gdk/gdkx.h>
#undef DisableScreenSaver // of X11, as the setting

#include <algorithm>

namespace
{

constexpr int second = 1000;
constexpr int minute = 60 * second;

/// The screen's idle time begins anew.
void ResetScreenSaver()
{
    GdkDisplay* const display = gdk_display_get_default();
    if (GDK_IS_X11_DISPLAY(display))
        XResetScreenSaver(gdk_x11_display_get_xdisplay(display));
}

void RefreshTrackers(SessionFrame& frame)
{
    if (frame.GetSessionState()->playList.GetPlayListSize() == 0)
        return;
    for (ITrackerMedia* tracker : frame.GetSessionController()->GetServices().trackers)
        tracker->RefreshSession(false);
    frame.GetSessionController()->GetTransfers().RenewExpiringTransferLinks();
}

void WithdrawEncryptedMedia(SessionFrame& frame)
{
    if (frame.IsLive() && !frame.GetSessionState()->IsOffline()) // another session has begun since
        return;
    // Asked first: what is withdrawn has no file any more, and the user is told once.
    const bool hadAny =
        std::ranges::any_of(frame.GetSessionState()->playList.CopyMovies(), [](const MovieListEntry& item) {
            return item.IsEncryptedKind() && !item.fullPathFileName.empty();
        });
    frame.GetSessionController()->GetOperations().WithdrawEncryptedMedia();
    if (!hadAny)
        return;
    QuorvaneMessageBox("Encrypted files are only available for " +
                           std::to_string(SessionTimers::expiryMinutes) +
                           " minutes after the review has been closed. This time has now expired so the "
                           "encrypted files are no longer accessible.",
                       "The encrypted media is no longer available within this review.", &frame);
}

/// A disk that did not answer does so again: the current item opens, or what it is compared with.
void OpenFromReturnedDisk(SessionFrame& frame)
{
    SessionController& controller = *frame.GetSessionController();
    const bool isAwaited = controller.GetMedia().IsAwaited(); // else it is missing, or only compared with one
    if (!(isAwaited || frame.IsMediaOpen()) || !frame.GetMovieWindow().GetMediaHolder().CanOpenAwaited())
        return;
    if (isAwaited)
        OpenAwaitedMovie(controller);
    else
        controller.GetOperations().ReloadCurrentMovie();
}

/// What is looked at opens by itself when its disk is back or it has been rendered again, and so does what it
/// is compared with.
void TakeAwaitedFiles(SessionFrame& frame)
{
    if (!frame.HasCurrentMovie())
        return;
    OpenFromReturnedDisk(frame);
    const std::shared_ptr<SessionController> controller = frame.GetSessionController();
    const SessionState& state = *controller->GetState();
    const MovieIndex linked = state.playList.GetLinkedEntry(state.currentMovieIndex)->movieIndex;
    controller->GetLocator().GetReturnedFiles().Take({controller->GetMedia().GetMovieToLocate(), linked},
                                                     true);
}

} // namespace

SessionTimers::SessionTimers(SessionFrame& frame)
    : frame(frame), statusText([&frame] {
          if (frame.IsShown())
              frame.GetSessionController()->GetStatusText().RefreshStatusText();
      }),
      scripts([&frame] {
          if (frame.GetPlaybackSpeed() == 0)
              ScriptRunner(*frame.GetSessionController()).RunDuePeriodicUserScripts();
      }),
      trackers([&frame] { RefreshTrackers(frame); }), expiry([&frame] { WithdrawEncryptedMedia(frame); }),
      keepAwake(ResetScreenSaver), update([this] { Update(); }),
      reload([&frame] { frame.GetSessionController()->GetOperations().ReloadCurrentMovie(); }),
      redraw([&frame] { frame.RedrawMovie(); }), returned([&frame] { TakeAwaitedFiles(frame); })
{
    statusText.Start(second); // takes timed texts away
    scripts.Start(minute);
    trackers.Start(30 * second);
    redraw.Start(10 * second);
    returned.Start(2 * second);
    ApplyPreferences();
}

void SessionTimers::ApplyPreferences()
{
    const bool isDisabled = Preferences::GetInstance()->DisableScreenSaver;
    PauseScreenSaver(isDisabled);
    if (isDisabled)
        keepAwake.Start(30 * second);
    else
        keepAwake.Stop();
}

void SessionTimers::RequestUpdate()
{
    if (update.IsRunning())
        return;
    if (Stopwatch::NowMs() - lastUpdate < second)
        update.StartOnce(second);
    else
        Update();
}

void SessionTimers::Update()
{
    lastUpdate = Stopwatch::NowMs();
    frame.UpdateUserInterface();
}

void SessionTimers::RequestMovieReload()
{
    reload.StartOnce(100);
}

void SessionTimers::StartEncryptedMediaExpiry(int milliseconds)
{
    if (!expiry.IsRunning())
        expiry.StartOnce(milliseconds);
}

void SessionTimers::StopEncryptedMediaExpiry()
{
    expiry.Stop();
}
