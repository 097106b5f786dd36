/*
 * Attaches the playback commands to the SessionFrame, each as a pair of functions: one tells
 * whether the command is available, the other carries it out. The actions read the speed and the
 * current playlist entry, work out a new speed or frame and hand it to the session operations.
 * Several read the current entry without checking it, and rely on the state function having
 * required a current movie.
 */
#include "common/operations/SessionMedia.h"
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

MovieListEntry GetCurrentEntry(const SessionFrame& frame)
{
    // Returns a copy, so changing it has no effect on the playlist; PlayOrPause uses ChangeEntry
    // for that.
    SessionState& state = *frame.GetSessionState();
    return state.playList.GetEntry(state.currentMovieIndex);
}

/// A rate that was negative is positive from now on.
void PlayOrPause(SessionFrame& frame)
{
    if (frame.GetPlaybackSpeed() != 0)
        return Operations(frame).Play(0);
    // Comes before the start, while the picture of the paused frame is still there to be finished.
    frame.FinishNoteThumbnails();
    SessionState& state = *frame.GetSessionState();
    float rate = 1;
    state.playList.ChangeEntry(
        state.currentMovieIndex,
        [&](MovieListEntry& item) { rate = item.playbackRate = std::abs(item.playbackRate); },
        EntryChange::Incidental);
    Operations(frame).Play(rate);
}

/// Each press makes it twice as fast at first, then faster by 2, up to 8.
void PlayBackwards(SessionFrame& frame)
{
    const float speed = frame.GetPlaybackSpeed();
    // With a rate of 1, presses give -1, -2, -4, -6 and -8, where it stays. From playing forwards,
    // the first press turns to the item's own rate.
    const float faster = speed >= 0 ? -GetCurrentEntry(frame).playbackRate : speed > -2 ? -2 : speed - 2;
    Operations(frame).Play(std::max(faster, -8.0f));
}

void PlayForwards(SessionFrame& frame)
{
    const float speed = frame.GetPlaybackSpeed();
    // The mirror of PlayBackwards: from a rate of 1.5 the presses give 1.5, 2, 4, 6 and 8.
    const float faster = speed <= 0 ? GetCurrentEntry(frame).playbackRate : speed < 2 ? 2 : speed + 2;
    Operations(frame).Play(std::min(faster, 8.0f));
}

/// A step always pauses. Only looping keeps it within the play range.
void Step(SessionFrame& frame, int direction)
{
    frame.FinishNoteThumbnails();
    const MovieListEntry entry = GetCurrentEntry(frame);
    const int current = Operations(frame).HoldFrame(0);
    const int first = entry.GetFirstPlayFrame();
    const int last = entry.GetLastPlayFrame();
    // The inner maximum keeps the upper bound from falling to -1 without frames, which std::clamp
    // does not allow.
    int target = std::clamp(current + direction, 0, std::max(entry.GetWholeFrameCount() - 1, 0));
    // With a play range of 10 to 20 and looping on, a step forward from 20 goes to 10, and one
    // back from 10 goes to 20. Without looping, 20 is followed by 21.
    if (frame.IsLooping() && current == (direction > 0 ? last : first))
        target = direction > 0 ? first : last;
    Operations(frame).SetPlayState(0, target);
}

/// Playing goes on from there, unless it would end at once.
void Jump(SessionFrame& frame, bool toEnd)
{
    const MovieListEntry entry = GetCurrentEntry(frame);
    const float speed = frame.GetPlaybackSpeed();
    // Going to the end while playing backwards keeps the speed, as the whole range still lies
    // ahead.
    const bool runsOut = toEnd ? speed > 0 : speed < 0;
    Operations(frame).SetPlayState(runsOut && !frame.IsLooping() ? 0 : speed,
                                   toEnd ? entry.GetLastPlayFrame() : entry.GetFirstPlayFrame());
}

void TogglePlaySelectionOnly(SessionFrame& frame)
{
    const MovieListEntry entry = GetCurrentEntry(frame);
    Operations(frame).SetMoviePlayRange(entry.inFrame, entry.outFrame, !entry.playOnlyRange);
}

} // namespace

void AttachTransportCommands(SessionFrame& frame)
{
    const auto canPlay = [&frame] { return CommandState{frame.CanPlay() && frame.HasCurrentMovie()}; };
    // It copies canPlay, because the attached functions outlive this call. The check in front also
    // keeps GetCurrentEntry from being asked without a current movie. Stepping and jumping do
    // without a rate.
    const auto hasRate = [&frame, canPlay] {
        return CommandState{canPlay().enabled && GetPlayedRate(GetCurrentEntry(frame), 1) != 0};
    };
    frame.Attach(Command_PlayPause, {hasRate, [&frame] { PlayOrPause(frame); }});
    frame.Attach(Command_Play,
                 {hasRate, [&frame] { Operations(frame).Play(GetCurrentEntry(frame).playbackRate); }});
    frame.Attach(Command_Pause, {hasRate, [&frame] { Operations(frame).Play(0); }});
    frame.Attach(Command_PlayBackwards, {hasRate, [&frame] { PlayBackwards(frame); }});
    frame.Attach(Command_PlayForwards, {hasRate, [&frame] { PlayForwards(frame); }});
    frame.Attach(Command_StepBackward, {canPlay, [&frame] { Step(frame, -1); }});
    frame.Attach(Command_StepForward, {canPlay, [&frame] { Step(frame, 1); }});
    frame.Attach(Command_JumpToStart, {canPlay, [&frame] { Jump(frame, false); }});
    frame.Attach(Command_JumpToEnd, {canPlay, [&frame] { Jump(frame, true); }});
    frame.Attach(Command_Loop, {[&frame] {
                                    return CommandState{frame.CanPlay(), frame.IsLooping()};
                                },
                                [&frame] { Operations(frame).SetLooping(!frame.IsLooping()); }});
    frame.Attach(
        Command_PlaySelectionOnly,
        {[&frame] {
             const bool enabled = frame.CanPlay() && frame.HasCurrentMovie();
             return CommandState{enabled, frame.HasCurrentMovie() && GetCurrentEntry(frame).playOnlyRange};
         },
         [&frame] { TogglePlaySelectionOnly(frame); }});
}
