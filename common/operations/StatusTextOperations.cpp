#include "common/operations/StatusTextOperations.h"

#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaAvailability.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionController.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr StatusTextOperations::Rgb darkRed = {128, 0, 0};
constexpr double timedTextMs = 5000;

/// The item that is shown beside the current one. A 360-degree view shows that one alone.
MovieIndex GetComparedItem(const SessionState& state)
{
    return state.view.Copy().is360 ? MovieIndex_Invalid
                                   : state.playList.GetLinkedEntry(state.currentMovieIndex)->movieIndex;
}

/// The current item and the compared one, and the films that they play if they are sequences.
std::vector<MovieIndex> CollectShownItems(const SessionState& state)
{
    std::vector<MovieIndex> shown;
    for (const MovieIndex movie : {state.currentMovieIndex.load(), GetComparedItem(state)}) {
        shown.push_back(movie);
        if (const LockedEntry item = state.playList.GetLockedEntry(movie))
            for (const SequenceMember& member : item->members)
                shown.push_back(member.movieIndex);
    }
    std::erase_if(shown, [&](MovieIndex movie) { return !state.playList.IsMovieIndexValid(movie); });
    return shown;
}

bool HasDifferingMedia(const SessionState& state, MovieIndex movie)
{
    const LockedEntry item = state.playList.GetLockedEntry(movie);
    return state.IsInRoom() && item && item->HasDifferingMedia();
}

/// With such a copy the user stays on its last frame while the others go on. Empty when all is well.
std::string DescribeShortCopy(const SessionState& state)
{
    const LockedEntry item = state.playList.GetLockedEntry(state.currentMovieIndex);
    if (state.IsOffline() || !item || item->fullPathFileName.empty() || item->IsRefFile())
        return "";
    const int own = std::max(item->totalFrames, item->probedFrameCount);
    if (own <= 0 || own >= item->remoteInfo.totalFrames)
        return "";
    return FormatText("Your copy of this media file has only %d of its %d frames.", own,
                      item->remoteInfo.totalFrames);
}

/// One key is enough to select that for everybody, and then nothing plays.
bool PlaysOneFrameOnly(const SessionState& state)
{
    const LockedEntry item = state.playList.GetLockedEntry(state.currentMovieIndex);
    return item && item->GetWholeFrameCount() > 1 && item->GetFirstPlayFrame() == item->GetLastPlayFrame();
}

} // namespace

StatusTextOperations::StatusTextOperations(SessionController& controller) : controller(controller) {}

void StatusTextOperations::SetStatusText(const std::string& text, Rgb colour, bool persistent)
{
    {
        const std::lock_guard lock(mutex);
        (persistent ? persistentText : timedText) = {text, colour};
        if (!persistent) {
            timedUntil = Stopwatch::NowMs() + timedTextMs;
            newMedia.clear();
        }
    }
    RefreshStatusText();
}

void StatusTextOperations::RefreshStatusText()
{
    if (!IsGuiThread()) {
        RunLater([session = controller.weak_from_this()] {
            if (const std::shared_ptr<SessionController> open = session.lock())
                open->GetStatusText().RefreshStatusText();
        });
        return;
    }
    const StatusText current = GetCurrentText();
    UpdateStatusMessageControl(current.text, current.colour.red, current.colour.green, current.colour.blue);
}

StatusTextOperations::StatusText StatusTextOperations::GetCurrentText()
{
    {
        const std::lock_guard lock(mutex);
        if (!timedText.text.empty() && Stopwatch::NowMs() < timedUntil)
            return timedText;
        if (!persistentText.text.empty())
            return persistentText;
    }
    return DescribeSession();
}

StatusTextOperations::StatusText StatusTextOperations::DescribeSession() const
{
    const SessionState& state = *controller.GetState();
    if (!state.IsRoomOpen())
        return {"This session is closed.", darkRed};
    if (!state.IsSessionActive())
        return {"Awaiting Session Information...", darkRed};
    const std::vector<MovieIndex> shown = CollectShownItems(state);
    if (std::ranges::any_of(shown, [&](MovieIndex movie) { return HasDifferingMedia(state, movie); }))
        return {"Your copy of this media file differs from that of the others.", darkRed};
    if (const std::string text = DescribeShortCopy(state); !text.empty())
        return {text, darkRed};
    if (const std::string text = controller.GetView().DescribeTrouble(); !text.empty())
        return {text, darkRed};
    // Of the current item the picture says so. Without the compared one, it looks as if nothing was compared.
    // As long as both are missing, nobody has looked for the compared one, and it may well be here.
    const std::string ownUserId = state.ownUserId.Copy();
    if (HasUserLocatedMovie(state, ownUserId, state.currentMovieIndex) &&
        !HasUserLocatedMovie(state, ownUserId, GetComparedItem(state)))
        return {"You are missing the media file that this one is compared with.", darkRed};
    int missing = 0;
    for (const MovieIndex movie : shown)
        missing = std::max(missing, CountParticipantsWithoutMovie(state, movie));
    if (missing == 1 && state.IsOffline())
        return {"You are missing this media file.", darkRed};
    if (missing == 1)
        return {"One participant has not located this media file.", darkRed};
    if (missing > 1)
        return {FormatText("%d participants have not located this media file.", missing), darkRed};
    if (PlaysOneFrameOnly(state))
        return {"Only one frame of this media file is selected.", darkRed};
    if (!MayControl(state)) // no key or button does anything
        return {"Guests may not control this session.", darkRed};
    return {};
}

void StatusTextOperations::AnnounceNewMedia(const std::set<FingerprintAndName>& media)
{
    const SessionState& state = *controller.GetState();
    std::set<FingerprintAndName> all = media;
    {
        const std::lock_guard lock(mutex);
        if (Stopwatch::NowMs() < timedUntil)
            all.insert(newMedia.begin(), newMedia.end());
    }
    if (all.size() > 1)
        SetStatusText(std::to_string(all.size()) + " new media files have been added to the playlist.");
    else if (all.size() == 1 && (state.IsOffline() || state.playList.GetPlayListSize() > 0))
        SetStatusText("A new media file (" + all.begin()->second + ") has been added to the playlist.");
    const std::lock_guard lock(mutex);
    newMedia = std::move(all);
}

void StatusTextOperations::AnnounceLocatedMedia(const std::vector<std::string>& paths)
{
    if (paths.size() > 1)
        SetStatusText("Located " + std::to_string(paths.size()) + " media files.");
    else if (paths.size() == 1 && controller.GetState()->playList.GetPlayListSize() > 0)
        SetStatusText("Located " + GetFileNameFromPath(paths[0]) + ".");
}

void StatusTextOperations::UpdateStatusMessageControl(const std::string& text, int red, int green, int blue)
{
    if (!IsGuiThread()) {
        RunLater([=, session = controller.weak_from_this()] {
            if (const std::shared_ptr<SessionController> open = session.lock())
                open->GetStatusText().UpdateStatusMessageControl(text, red, green, blue);
        });
        return;
    }
    if (!text.empty() || !emptyShown)
        controller.GetView().SetStatusMessage(text, red, green, blue);
    emptyShown = text.empty();
}
