#include "widgets/session/MoviePlayer.h"

#include "common/operations/MediaAvailability.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/FrameWriter.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/SidePanel.h"
#include "widgets/session/Thumbnails.h"
#include "widgets/session/TransportBar.h"

#include <algorithm>
#include <cstdlib>

/// The keys go to a picture that has opened, unless the user is working in a list or in another window.
static bool MayTakeFocus(const SessionFrame& frame)
{
    const wxWindow* window = wxWindow::FindFocus();
    while (window && !window->IsTopLevel() && !dynamic_cast<const SidePanel*>(window))
        window = window->GetParent();
    return window == &frame;
}

MoviePlayer::MoviePlayer(SessionFrame& frame, TransportBar& transportBar)
    : frame(frame), transportBar(transportBar), noteThumbnails([&frame] { frame.UpdateNoteThumbnails(); })
{
}

void MoviePlayer::OpenMovieInWindow(const std::string& path, int startFrame)
{
    const std::shared_ptr<SessionController> controller = frame.GetSessionController();
    SessionState& state = *controller->GetState();
    if (!frame.HasCurrentMovie())
        return;
    const MovieIndex movie = state.currentMovieIndex;
    const MovieIndex linked = state.playList.GetLinkedEntry(movie)->movieIndex;
    std::string linkedPath;
    if (!state.view->is360 && linked != MovieIndex_Invalid) {
        controller->GetLocator().GetSearches().Locate(
            linked, [](bool) {}); // taking its file reloads the current item
        linkedPath = state.playList.GetLockedEntry(linked)->fullPathFileName;
        if (!linkedPath.empty())
            state.view->stereoEnabled = false; // the second picture takes its place
    }

    // Opening must not hold the playlist's lock, so it works on a copy. Only this thread changes items.
    MovieListEntry entry = state.playList.GetEntry(movie);
    frame.GetMovieWindow().OpenMedia(path, linkedPath, startFrame, entry);
    state.playList.ReplaceEntry(entry, movie);
    TellWhetherHere(*controller, movie); // its disk may have gone
    frame.UpdateTimeline();
    frame.OnSessionChange(SessionChange::Colours);
    if (MayTakeFocus(frame))
        frame.FocusPicture();
}

void MoviePlayer::ReloadCurrentMovie()
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    if (!frame.HasCurrentMovie())
        return;
    const MovieListEntry entry = state->playList.GetEntry(state->currentMovieIndex);
    if (entry.fullPathFileName.empty())
        return;
    SessionOperations& operations = frame.GetSessionController()->GetOperations();
    operations.NotePlaying(); // the others are told nothing and play on
    if (entry.IsRefFile() && !UpdateSequenceMembers(*frame.GetSessionController(), entry.movieIndex)) {
        frame.GetMovieWindow().StopMedia();
        OpenAwaitedMovie(*frame.GetSessionController()); // it is missing, and the others are told
        return;
    }
    const int shown = state->GetPlayedFrame(frame.IsLooping());
    const SequenceParts parts = state->sequence.Copy();
    frame.GetMovieWindow().StopMedia();
    OpenMovieInWindow(entry.fullPathFileName, shown);
    if (const int found = state->sequence->FindFrameAgain(parts, shown); found != shown)
        operations.ApplyPlayState(state->playback.rate, found);
    else
        operations.GoOnPlaying();
    frame.RequestUserInterfaceUpdate();
}

/// Whoever plays along already is left alone: going to the frame would only hold up the picture.
void MoviePlayer::ApplyPlayState(float rate, int shownFrame)
{
    if (TakeNoteThumbnailsRequest())
        frame.UpdateNoteThumbnails();
    constexpr int fewFrames = 5;
    const bool playsAlong = rate != 0 && frame.GetPlaybackSpeed() == rate &&
                            std::abs(frame.GetCurrentFrame() - shownFrame) <= fewFrames;
    if (!playsAlong)
        frame.GetMovieWindow().Play(rate, shownFrame);
    transportBar.UpdatePlayPauseButtons();
    frame.OnSessionChange(SessionChange::Frame);
}

void MoviePlayer::Rest(float nextRate)
{
    frame.GetMovieWindow().GetMediaHolder().Rest(nextRate);
}

bool MoviePlayer::IsHeldUp() const
{
    return frame.GetPlaybackSpeed() != 0 && frame.GetMovieWindow().GetPlaybackFrameRate() == 0;
}

void MoviePlayer::RequestNoteThumbnails()
{
    noteThumbnails.StartOnce(500);
}

bool MoviePlayer::TakeNoteThumbnailsRequest()
{
    const bool isWaiting = noteThumbnails.IsRunning();
    noteThumbnails.Stop();
    return isWaiting;
}

void MoviePlayer::DeleteMovieTextures()
{
    frame.GetMovieWindow().DeleteTextures();
    frame.RedrawMovie();
}

void MoviePlayer::RefreshAnnotationViews()
{
    frame.FinishNoteThumbnails();
    UpdateMovieThumbnail(frame);
    frame.GetMovieWindow().StopMedia();
}

std::unique_ptr<IFrameWriter> MoviePlayer::OpenFrameWriter(MovieIndex movie)
{
    auto writer = std::make_unique<FrameWriter>(frame, movie);
    return writer->IsMediaOpen() ? std::move(writer) : nullptr;
}
