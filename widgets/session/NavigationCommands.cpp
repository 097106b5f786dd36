#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/GoToDialog.h"
#include "widgets/session/SessionFrame.h"

#include <memory>

namespace
{

SessionOperations& Operations(const SessionFrame& frame)
{
    return frame.GetSessionController()->GetOperations();
}

MovieListEntry GetCurrentEntry(const SessionFrame& frame)
{
    SessionState& state = *frame.GetSessionState();
    return state.playList.GetEntry(state.currentMovieIndex);
}

void SetPlayRange(SessionFrame& frame, int in, int out)
{
    const MovieListEntry entry = GetCurrentEntry(frame);
    if (in == entry.inFrame && out == entry.outFrame)
        return;
    Operations(frame).SetMoviePlayRange(in, out, entry.playOnlyRange);
}

/// An end that would lie before the beginning gives way to the item's own.
void SetInPoint(SessionFrame& frame)
{
    const MovieListEntry entry = GetCurrentEntry(frame);
    const int in = frame.GetSessionController()->GetSharedFrame();
    SetPlayRange(frame, in, entry.outFrame < in ? entry.GetWholeFrameCount() - 1 : entry.outFrame);
}

void SetOutPoint(SessionFrame& frame)
{
    const int out = frame.GetSessionController()->GetSharedFrame();
    const int in = GetCurrentEntry(frame).inFrame;
    SetPlayRange(frame, out < in ? 0 : in, out);
}

void GoToNeighbour(SessionFrame& frame, bool next)
{
    SessionOperations& operations = Operations(frame);
    const bool inGroup = !frame.GetSessionState()->playList.GetCurrentGroupName().empty();
    if (next)
        inGroup ? operations.GoToNextMediaFileInGroup() : operations.GoToNextMediaFile();
    else
        inGroup ? operations.GoToPreviousMediaFileInGroup() : operations.GoToPreviousMediaFile();
}

bool MayGoToAnnotation(const SessionFrame& frame)
{
    const bool is360 = frame.GetSessionState()->view->is360;
    return frame.MayControl() && frame.HasCurrentMovie() && frame.IsMediaOpen() &&
           (frame.GetFrameCount() > 1 || is360) && Operations(frame).HasAnnotatedFrames();
}

} // namespace

void AttachNavigationCommands(SessionFrame& frame)
{
    const auto canPlay = [&frame] { return CommandState{frame.CanPlay() && frame.HasCurrentMovie()}; };
    const auto dialog = std::make_shared<OneWindow<GoToDialog>>();
    frame.Attach(Command_GoTo, {canPlay, [&frame, dialog] {
                                    const TimeDisplay mode =
                                        frame.GetSessionController()->GetTimeDisplayMode();
                                    dialog->Open(frame).ShowAt(frame.GetCurrentFrame(), mode);
                                }});
    frame.Attach(Command_GoToStart,
                 {canPlay, [&frame] {
                      Operations(frame).SetPlayState(0, GetCurrentEntry(frame).GetFirstPlayFrame());
                  }});
    frame.Attach(Command_GoToEnd,
                 {canPlay, [&frame] {
                      Operations(frame).SetPlayState(0, GetCurrentEntry(frame).GetLastPlayFrame());
                  }});
    frame.Attach(Command_SetInPoint, {canPlay, [&frame] { SetInPoint(frame); }});
    frame.Attach(Command_SetOutPoint, {canPlay, [&frame] { SetOutPoint(frame); }});
    frame.Attach(
        Command_ClearSelection,
        {canPlay, [&frame] { SetPlayRange(frame, 0, GetCurrentEntry(frame).GetWholeFrameCount() - 1); }});

    const auto mayGoToAnnotation = [&frame] { return CommandState{MayGoToAnnotation(frame)}; };
    frame.Attach(Command_PreviousAnnotation,
                 {mayGoToAnnotation, [&frame] { Operations(frame).GoToPreviousAnnotation(); }});
    frame.Attach(Command_NextAnnotation,
                 {mayGoToAnnotation, [&frame] { Operations(frame).GoToNextAnnotation(); }});

    const auto hasNeighbours = [&frame] {
        return CommandState{frame.MayControl() && frame.GetSessionState()->playList.GetPlayListSize() > 1};
    };
    frame.Attach(Command_PreviousMedia, {hasNeighbours, [&frame] { GoToNeighbour(frame, false); }});
    frame.Attach(Command_NextMedia, {hasNeighbours, [&frame] { GoToNeighbour(frame, true); }});
    const auto inSequence = [&frame] {
        return CommandState{frame.MayControl() &&
                            frame.GetSessionController()->GetMedia().IsCurrentMovieRefFile()};
    };
    frame.Attach(Command_PreviousMediaInSequence,
                 {inSequence, [&frame] { Operations(frame).GoToPreviousMediaFileInSequence(); }});
    frame.Attach(Command_NextMediaInSequence,
                 {inSequence, [&frame] { Operations(frame).GoToNextMediaFileInSequence(); }});
}
