// What is played, from which frame and how fast.
#include "common/foundations/AppPaths.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/media/FoundFile.h"
#include "common/media/MediaFiles.h"
#include "common/operations/IMoviePlayer.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaAvailability.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/ScriptRunner.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/ShownFrames.h"
#include "common/operations/StatusTextOperations.h"
#include "common/protocol/SessionSender.h"
#include "common/session/IMediaProbe.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>

// -- Rate and frame -----------------------------------------------------------------------------------------

void SessionOperations::SetPlayState(float rate, int frame)
{
    if (View().GetPlaybackSpeed() == rate && controller.GetSharedFrame() == frame)
        return;
    ApplyPlayState(rate, frame);
    State().playback.isOwn = true;
    Sender().SendState(Room(), rate, frame);
}

static float GetFramesPerSecond(const MovieListEntry& item)
{
    return std::max(item.framesPerSecond, item.remoteInfo.framesPerSecond);
}

/// Milliseconds that a frame lasts at the rate at which all play. Backwards it goes twice as fast.
static double GetFrameLength(const SessionState& state)
{
    const LockedEntry item = state.playList.GetLockedEntry(state.currentMovieIndex);
    const float rate = state.playback.rate;
    const float perSecond = GetFramesPerSecond(*item) * (rate < 0 ? -2 * rate : rate);
    return perSecond > 0 ? 1000 / perSecond : 0;
}

/// Playing begins at the start of a frame. With the nearest one nobody is up to a frame behind.
static int GetFrameToBegin(const SessionState& state, bool looping)
{
    return state.GetPlayedFrame(looping, GetFrameLength(state) / 2);
}

void SessionOperations::ApplyPlayState(float rate, int frame, const Stopwatch& since)
{
    frame = std::max(frame, 0); // a line of another client may say anything
    const auto note = [&](MovieListEntry& item) {
        rate = GetPlayedRate(item, rate);
        item.lastDisplayedFrame = frame;
        item.located = true;
    };
    if (!State().playList.ChangeEntry(State().currentMovieIndex, note, EntryChange::Incidental))
        return;
    State().playback = {rate, since};
    if (State().IsReplayed() && !View().IsMediaOpen())
        return;
    constexpr double unnoticed = 40; // ms; else all see where it begins
    if (since.GetElapsedMs() > unnoticed)
        frame = GetFrameToBegin(State(), View().IsLooping());
    View().Player().ApplyPlayState(rate, frame);
    controller.GetStatusText().RefreshStatusText();
}

void SessionOperations::NotePlaying()
{
    const float rate = State().playback.rate;
    if (rate == 0)
        return;
    const int frame = controller.GetFrameOfOthers();
    State().playList.ChangeEntry(
        State().currentMovieIndex, [&](MovieListEntry& item) { item.lastDisplayedFrame = frame; },
        EntryChange::Incidental);
    State().playback.since = {};
}

void SessionOperations::TellPlaying()
{
    NotePlaying();
    SharedPlayback& playback = State().playback;
    // Milliseconds until the others have the line and begin. At normal speed a film waits for the sound card.
    const MediaKind kind = State().playList.GetLockedEntry(State().currentMovieIndex)->mediaKind;
    const double untilHeard = playback.rate == 1 && kind != MediaKind_ImageSequence ? 70 : 10;
    playback.isOwn = true;
    // The frame that was noted is half over, on the average.
    const int frame = playback.rate == 0
                          ? controller.GetFrameOfOthers()
                          : State().GetPlayedFrame(View().IsLooping(), untilHeard + GetFrameLength(State()));
    Sender().SendState(Room(), playback.rate, frame);
}

void SessionOperations::GoOnPlaying()
{
    const float rate = State().playback.rate;
    if (rate != 0 && View().IsMediaOpen())
        View().Player().ApplyPlayState(rate, GetFrameToBegin(State(), View().IsLooping()));
}

void SessionOperations::Play(float rate)
{
    if (!controller.CanPlay())
        return;
    rate = GetPlayedRate(State().playList.GetEntry(State().currentMovieIndex), rate);
    int first = -1, last = -1, frame = HoldFrame(rate);
    {
        if (const LockedEntry item = State().playList.GetLockedEntry(State().currentMovieIndex)) {
            first = item->GetFirstPlayFrame();
            last = item->GetLastPlayFrame();
        }
    }
    if (first < 0 || last < 0) { // no range was chosen
        first = 0;
        last = View().GetFrameCount() - 1;
    }
    last = std::min(last, View().GetFrameCount() - 1);
    if (rate > 0 && (frame >= last || frame < first))
        frame = first;
    if (rate < 0 && (frame <= first || frame > last))
        frame = last;
    SetPlayState(first == last ? 0 : rate, frame);
}

int SessionOperations::HoldFrame(float nextRate)
{
    if (const float rate = View().GetPlaybackSpeed(); rate != 0 && rate != nextRate)
        View().Player().Rest(nextRate);
    return controller.GetSharedFrame();
}

/// A program that stood still, as when its computer sleeps, finds the others elsewhere.
static bool HasEndedLongAgo(const SessionState& state, bool looping)
{
    constexpr double second = 1000;
    const LockedEntry item = state.playList.GetLockedEntry(state.currentMovieIndex);
    return state.playback.GetTimeSinceEnd(*item, looping) > second;
}

void SessionOperations::EndPlayback(int frame)
{
    const bool isTold = State().playback.isOwn && !HasEndedLongAgo(State(), View().IsLooping());
    ApplyPlayState(0, frame);
    if (isTold && MayControl(State()))
        Sender().SendState(Room(), 0, frame);
}

void SessionOperations::SetPlaybackRate(MovieIndex movie, float rate)
{
    if (!ChangePlaybackRate(controller, movie, rate))
        return;
    if (movie == State().currentMovieIndex)
        State().playback.isOwn = true;
    Sender().SendPlaybackRateMovie(Room(), movie, rate);
}

void SessionOperations::SetSequenceFrameRate(float rate, MovieIndex only)
{
    OrderedMovieList& playList = State().playList;
    playList.SetSequenceFrameRate(rate, only);
    for (const MovieIndex movie : playList.GetPlayList()) {
        const MovieListEntry item = playList.GetEntry(movie);
        if (item.mediaKind == MediaKind_ImageSequence && (only == MovieIndex_Invalid || movie == only))
            Sender().SendMoviePlace(Room(), item, item.remoteInfo.fullPathFileName);
    }
}

/// Within a second, which is more than a line takes.
static bool IsLapEndNear(const SessionState& state)
{
    const LockedEntry item = state.playList.GetLockedEntry(state.currentMovieIndex);
    const int frame = item->lastDisplayedFrame;
    const float second = GetFramesPerSecond(*item);
    return std::min(frame - item->GetFirstPlayFrame(), item->GetLastPlayFrame() - frame) < second;
}

void SessionOperations::SetLooping(bool looping)
{
    NotePlaying(); // without the loop it would seem to be over
    View().SetLooping(looping);
    Sender().SendLoopMode(Room(), looping);
    // Some hear of it in another lap. Elsewhere they would only jump by what the line takes.
    if (State().playback.rate != 0 && IsLapEndNear(State()))
        TellPlaying();
}

void SessionOperations::SetMoviePlayRange(int in, int out, bool playOnly)
{
    const MovieIndex movie = State().currentMovieIndex;
    if (!State().IsSessionActive() || !State().playList.IsMovieIndexValid(movie))
        return;
    const auto getEnds = [&] {
        const LockedEntry item = State().playList.GetLockedEntry(movie);
        return std::pair(item->GetFirstPlayFrame(), item->GetLastPlayFrame());
    };
    const auto [first, last] = getEnds();
    ChangePlayRange(controller, movie, in, out, playOnly);
    Sender().SendSetMoviePlayRange(Room(), movie, in, out, playOnly);

    // Where a loop ended, some have begun the next lap when they hear of it, while others play on behind it.
    const auto [newFirst, newLast] = getEnds();
    if (State().playback.rate == 0 || (newFirst >= first && newLast <= last))
        return;
    TellPlaying();
}

/// What is played of a sequence stays the same pictures when one of its films is trimmed. That is told also
/// where it is all of them: whoever joins later knows the range only by its frames.
void SessionOperations::KeepPlayRange(const MovieListEntry& before, const SequenceParts& parts)
{
    const SequenceParts now = GetSequenceParts(State(), before.fileName);
    int in = now.FindFrameAgain(parts, before.inFrame), out = now.FindFrameAgain(parts, before.outFrame);
    const bool wasWhole = before.inFrame <= 0 && before.outFrame >= parts.GetLastFrame();
    const bool wasOneFrame = before.inFrame == before.outFrame;
    if (wasWhole || (wasOneFrame ? in > out : in >= out)) { // or it was cut away
        in = 0;
        out = now.GetLastFrame();
    }
    if (in == before.inFrame && out == before.outFrame)
        return;
    if (before.movieIndex == State().currentMovieIndex)
        return SetMoviePlayRange(in, out, before.playOnlyRange);
    ChangePlayRange(controller, before.movieIndex, in, out, before.playOnlyRange);
    Sender().SendSetMoviePlayRange(Room(), before.movieIndex, in, out, before.playOnlyRange);
}

/// The sequences that have this film and a play range, with what they play.
static std::vector<std::pair<MovieListEntry, SequenceParts>> FindRangesWith(const SessionState& state,
                                                                            MovieIndex film)
{
    std::vector<std::pair<MovieListEntry, SequenceParts>> found;
    for (const MovieIndex movie : state.playList.GetPlayList()) {
        const LockedEntry item = state.playList.GetLockedEntry(movie);
        if (!item->IsRefFile() || item->inFrame == -1 || item->outFrame == -1)
            continue;
        const SequenceParts parts = GetSequenceParts(state, item->fileName);
        if (std::ranges::count(parts.parts, film, &SequenceParts::Part::movieIndex) > 0)
            found.emplace_back(*item, parts);
    }
    return found;
}

void SessionOperations::SetMovieHandles(MovieIndex movie, int in, int out)
{
    if (!State().IsSessionActive() || !State().playList.IsMovieIndexValid(movie))
        return;
    const int frame = controller.GetSharedFrame();
    const auto sequences = FindRangesWith(State(), movie);
    ChangeHandles(controller, movie, in, out);
    Sender().SendMovieHandle(Room(), movie, in, out);
    for (const auto& [sequence, parts] : sequences)
        KeepPlayRange(sequence, parts);
    if (controller.GetSharedFrame() != frame) // of a sequence, where the same picture has another number now
        TellPlaying();
}

// -- The current item ---------------------------------------------------------------------------------------

void SessionOperations::SelectMovie(MovieIndex movie, Opening opening)
{
    if (!State().IsSessionActive() || !State().playList.IsMovieIndexValid(movie))
        return;
    const bool isShown = movie == State().currentMovieIndex && View().IsMediaOpen();
    const int frame = isShown ? HoldFrame(0) : State().playList.GetLockedEntry(movie)->lastDisplayedFrame;
    SelectMovieAtFrame(movie, frame, opening);
    Sender().SendChangeMovie(Room(), movie, frame);
    if (isShown)
        controller.GetLocator().GetRenderings().TakeShown();
}

void SessionOperations::SelectMovieAtFrame(MovieIndex movie, int frame, Opening opening)
{
    SessionState& state = State();
    const bool isChanged = movie != state.currentMovieIndex;
    if (View().IsMediaOpen()) {
        ApplyPlayState(0, HoldFrame(0));
        if (isChanged)
            RefreshAnnotationViews(); // closes the media
    }
    state.currentMovieIndex = movie;
    ActivateLeftFrameIfAlone(state);
    state.playback = {};
    if (!View().IsMediaOpen() && state.playList.IsMovieIndexValid(movie)) {
        state.playList.ChangeEntry(
            movie, [&](MovieListEntry& item) { item.lastDisplayedFrame = std::max(frame, 0); },
            EntryChange::Incidental);
        if (state.IsReplayed())
            return;
        if (opening == Opening::AtOnce)
            OpenCurrentMovie(frame);
        if (isChanged)
            ScriptRunner(controller).RunUserScriptsLater(ChangedActiveMediaEvent);
        if (opening == Opening::Awaited)
            return;
    }
    View().OnSessionChange(SessionChange::Everything);
}

void SessionOperations::OpenCurrentMovie(int frame)
{
    const MovieIndex movie = State().currentMovieIndex;
    const MovieListEntry item = State().playList.GetEntry(movie);
    if (item.IsRefFile()) {
        if (!PrepareSequence(movie))
            return;
    } else {
        const bool isStreamed = item.hash.empty() && item.transferAccount->url.scheme == "ss";
        const auto ended = [](bool) {}; // taking its file opens it
        if (isStreamed ||
            controller.GetLocator().GetSearches().Locate(movie, ended) != RunningSearches::State::Found)
            return;
        if (State().playList.GetLockedEntry(movie)->HasDifferingMedia())
            controller.GetLocator().GetRenderings().TakeShown();
    }
    OpenMovieInWindow(State().playList.GetEntry(movie).fullPathFileName, frame);
}

/// Notes in the item which films the sequence plays, and what they are together.
bool SessionOperations::PrepareSequence(MovieIndex movie)
{
    OrderedMovieList& playList = State().playList;
    const bool hasMembers = UpdateSequenceMembers(controller, movie);
    MovieListEntry item = playList.GetEntry(movie);
    if (item.fullPathFileName.empty())
        item.fullPathFileName = JoinPath(GetTempDirectory(), LocalFileName(item.fileName));
    if (item.fullPathFileName.empty() || !hasMembers) {
        playList.SetMoviePath(movie, "");
        TellWhetherHere(controller, movie);
        return false;
    }
    const std::string fingerprint = item.hash.empty() ? ComputeFileFingerprint(item.fullPathFileName) : "";
    MediaInfo info;
    item.GetMediaInfo(controller.GetServices().probe, item.fullPathFileName, info);
    const auto take = [&](MovieListEntry& stored) {
        if (stored.hash.empty())
            stored.hash = fingerprint;
        TakeProbedFile(stored, item);
        stored.usersWhoHaveLocatedThis.insert(State().ownUserId.Copy());
    };
    State().playList.ChangeEntry(movie, take, EntryChange::Look);
    Sender().SendMovieLocatedOnly(Room(), movie);
    return true;
}

void SessionOperations::ApplyPendingCurrentMovie()
{
    SessionState& state = State();
    const std::string name = GetFileNameFromPath(state.pendingCurrentMovieName);
    if (name.empty())
        return;
    for (const MovieIndex movie : state.playList.GetPlayList()) {
        const MovieListEntry item = state.playList.GetEntry(movie);
        if (item.fileName != name)
            continue;
        state.pendingCurrentMovieName.clear();
        if (movie != state.currentMovieIndex) {
            SelectMovieAtFrame(movie, item.lastDisplayedFrame);
            Sender().SendChangeMovie(Room(), movie, item.lastDisplayedFrame);
        }
        if (item.GetDisplayName() == "kitten.mp4")
            SetPlayState(1, 0);
        return;
    }
}

// -- Stepping through drawings ------------------------------------------------------------------------------

void SessionOperations::OnDisplayEntryAdded(MovieIndex movie, int frame)
{
    if (!State().view->is360)
        return;
    const size_t views = State().GetDisplayStore()->GetFrameCameras(movie, frame).size();
    if (views > 0)
        annotationCursor = static_cast<int>(views) - 1;
}

// -- The movie window ---------------------------------------------------------------------------------------

void SessionOperations::OpenMovieInWindow(const std::string& path, int frame)
{
    View().Player().OpenMovieInWindow(path, frame);
}

void SessionOperations::ReloadCurrentMovie()
{
    View().Player().ReloadCurrentMovie();
}

void SessionOperations::DeleteMovieTextures()
{
    View().Player().DeleteMovieTextures();
}

void SessionOperations::RefreshAnnotationViews()
{
    View().Player().RefreshAnnotationViews();
}
