// From the number of a new item to everything that the others have to know of it.
#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/Log.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaAvailability.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionFileOpening.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/MovieAnnotations.h"
#include "common/transfer/FASPAccount.h"
#include "common/transfer/SafeStreamAccount.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <utility>

namespace
{

/// An item that nobody has a file of yet is fetched by whoever has added it.
bool IsToBeDownloaded(const MovieListEntry& item)
{
    return !item.transferAccount->url.IsEmpty() && item.hash.empty() && item.downloadAfterRegistration &&
           !item.transferStream;
}

/// When it fails the item stays without its file, and the items after it still get their drawings.
void TryToDownload(const std::function<void()>& start)
{
    try {
        start();
    } catch (...) {
        LogException("Starting a download");
    }
}

std::vector<MovieListEntry> CopyItems(SessionState& state, const std::vector<MovieIndex>& movies)
{
    std::vector<MovieListEntry> items;
    for (const MovieIndex movie : movies)
        items.push_back(state.playList.GetEntry(movie));
    return items;
}

std::map<std::string, std::vector<MovieIndex>> GetNewMembers(const std::vector<MovieListEntry>& items)
{
    std::map<std::string, std::vector<MovieIndex>> members;
    for (const MovieListEntry& item : items)
        for (const std::string& group : item.pendingGroupNames)
            members[group].push_back(item.movieIndex);
    return members;
}

/// Whoever joins begins with the defaults.
void SendViewModes(SessionSender& sender, const std::string& room, const ViewState& view)
{
    const ViewState defaults;
    sender.Send360CameraSettings(room, view.is360, view.fieldOfView360);
    if (view.compareMode != defaults.compareMode || view.compareOpacity != defaults.compareOpacity)
        sender.SendCompareMode(room, view.compareMode, view.compareOpacity);
    if (view.stereo != StereoDisplaySettings{.eyes = view.stereo.eyes}) // the eyes are each user's own
        sender.SendStereoDisplaySettingsV16(room, view.stereo);
}

void SendMediaInfo(SessionSender& sender, const std::string& room, const MovieListEntry& item)
{
    if (item.HasDifferingMedia()) // the others' pictures may have another length
        sender.SendMoviePlace(room, item, item.remoteInfo.fullPathFileName);
    else
        sender.SendMovieInfoV21(room, item.movieIndex, item);
    if (item.hash.empty())
        return;
    // Somebody may bring a session file from before it was rendered again.
    for (const MediaContent& former : item.formerContents)
        sender.SendMovieHash(room, item.movieIndex, former.hash, former.fullHash);
    if (!item.formerContents.empty() || !item.fullHash.empty())
        sender.SendMovieHash(room, item.movieIndex, item.hash, item.fullHash);
}

} // namespace

// -- Waiting for a number -----------------------------------------------------------------------------------

void SessionOperations::RegisterMovies(const std::vector<MovieListEntry>& entries,
                                       const std::vector<std::shared_ptr<MovieAnnotations>>& annotations)
{
    for (size_t i = 0; i < entries.size(); ++i)
        State().playList.AddPendingEntry(entries[i], i < annotations.size() ? annotations[i] : nullptr);
    Sender().SendRegisterMoviesV13(Room(), entries);
    if (!State().IsInRoom())
        SetupWaitingItems();
}

void SessionOperations::RegisterMovie(const MovieListEntry& entry,
                                      std::shared_ptr<MovieAnnotations> annotations)
{
    RegisterMovies({entry}, {std::move(annotations)});
}

void SessionOperations::SetupWaitingItems()
{
    SessionState& state = State();
    const std::vector<MovieIndex> previous = state.playList.GetPlayList();
    std::vector<MovieIndex> order = previous;
    for (const MovieIndex movie : state.playList.GetUnorderedMovies())
        if (state.playList.GetLockedEntry(movie)->addedLocally)
            order.push_back(movie);
    if (state.playList.SetPlayList(order))
        SignalCentre::GetInstance().Playlist(Room(), previous, state.playList.GetPlayList(), true);

    for (const MovieIndex movie : order)
        state.nextMovieIndex = std::max(state.nextMovieIndex, movie.Next());
    NumberOffline();
    View().OnSessionChange(SessionChange::Everything);
}

/// Those that wait for a number get one.
void SessionOperations::NumberOffline()
{
    SessionState& state = State();
    std::vector<NewMovieRecord> records;
    MovieIndex next = state.nextMovieIndex;
    for (const OrderedMovieList::PendingEntry& pending : state.playList.CopyPendingEntries())
        records.push_back({pending.entry.registrationSerial, pending.entry.fileName, pending.entry.hash,
                           std::exchange(next, next.Next())});
    const RegistrationResult registered = state.playList.RegisterPendingMovies(records);
    if (registered.movieIndexes.empty())
        return;
    state.nextMovieIndex = registered.movieIndexes.back().Next();

    const std::vector<MovieIndex> previous = state.playList.GetPlayList();
    std::vector<MovieIndex> order = previous;
    order.insert(order.end(), registered.movieIndexes.begin(), registered.movieIndexes.end());
    opening->PlaceLateItems(order);
    state.playList.SetPlayList(order);
    const std::vector<MovieListEntry> items = CopyItems(state, registered.movieIndexes);
    const auto newMembers = GetNewMembers(items);
    for (const MovieListEntry& item : items) {
        JoinGroups(newMembers, item);
        if (const auto found = registered.annotations.find(item.movieIndex);
            found != registered.annotations.end())
            ApplyNewMovies(item.movieIndex, *found->second);
        if (state.currentMovieIndex == MovieIndex_Invalid)
            SelectMovieAtFrame(item.movieIndex, item.lastDisplayedFrame);
        if (IsToBeDownloaded(item))
            TryToDownload([&] { DownloadMovie(item.movieIndex); });
        state.playList.MarkAddedLocally(item.movieIndex);
    }
    LinkMovie();
    SignalCentre::GetInstance().Playlist(Room(), previous, order, true);
    for (const MovieListEntry& item : items)
        if (item.fileMovieIndex != -1)
            for (const std::string& group : item.pendingGroupNames)
                state.playList.ResolveGroupFileIndexes(group);
    opening->NameSequences();
    opening->SettleItems();
}

/// New items that come together join a group together, when it is the turn of the last of them.
void SessionOperations::JoinGroups(const std::map<std::string, std::vector<MovieIndex>>& newMembers,
                                   const MovieListEntry& item)
{
    for (const std::string& group : item.pendingGroupNames) {
        const std::vector<MovieIndex>& members = newMembers.at(group);
        if (members.back() == item.movieIndex && State().playList.GroupExists(group))
            AddMoviesToGroup(group, members);
    }
}

// -- Telling the others -------------------------------------------------------------------------------------

void SessionOperations::AnnounceNewMovies(const RegistrationResult& registered)
{
    SessionState& state = State();
    SessionSender& sender = Sender();
    const LineBatch batch(sender);
    const std::vector<MovieListEntry> items = CopyItems(state, registered.movieIndexes);
    const auto newMembers = GetNewMembers(items);
    std::map<std::shared_ptr<FileTransferAccount>, std::vector<MovieIndex>> groupedDownloads;
    for (const MovieListEntry& item : items) {
        const MovieIndex movie = item.movieIndex;
        const std::shared_ptr<FileTransferAccount>& account = item.transferAccount;
        state.playList.MarkAddedLocally(movie);
        if (!item.LacksMedia())
            sender.SendMovieLocated(Room(), movie);
        SendMediaInfo(sender, Room(), item);
        JoinGroups(newMembers, item);

        if (!account->url.IsEmpty() && !dynamic_cast<const SafeStreamAccount*>(account.get()))
            sender.SendMovieAccount(Room(), movie, account);
        if (!account->url.IsEmpty() && item.uploaded)
            sender.SendMovieUploaded(Room(), movie);
        if (IsToBeDownloaded(item)) {
            if (dynamic_cast<const FASPAccount*>(account.get()))
                groupedDownloads[account].push_back(movie); // one transfer brings all of its files
            else
                TryToDownload([&] { DownloadMovie(movie); });
        }

        RememberMask(item.movieMask.Copy());
        sender.SendMovieSettings(Room(), movie, item);
        if (!item.linkedHash.empty()) // a session file has brought the link
            sender.SendLinkMovie(Room(), movie, item.linkedHash);
        if (const auto found = registered.annotations.find(movie); found != registered.annotations.end())
            ApplyNewMovies(movie, *found->second);
        if (item.fileMovieIndex != -1)
            for (const std::string& group : item.pendingGroupNames)
                if (state.playList.ResolveGroupFileIndexes(group))
                    sender.SendSetPlaylistGroup(Room(), group,
                                                state.playList.GetGroupMovieIndexes(group, false));
    }
    opening->NameSequences();
    opening->SendOrderSoon();
    opening->SettleItems();
    for (const auto& [account, movies] : groupedDownloads) {
        uint64_t totalBytes = 0;
        for (const MovieIndex movie : movies)
            totalBytes += static_cast<uint64_t>(state.playList.GetLockedEntry(movie)->fileSize);
        TryToDownload([&] { DownloadMoviesByIndex(account, movies, totalBytes); });
    }
}

/// A text box that the session has already lacks only the end of its text. False for what is new.
static bool CompleteText(SessionController& controller, const IDisplayEntry& saved)
{
    const auto* const typed = EntryAs<TextDisplayEntry>(&saved);
    if (!typed || !ChangeTextBox(controller, typed->objectId,
                                 [&](TextDisplayEntry& shown) { shown.SetText(typed->GetText()); }))
        return false;
    controller.GetSender().SendTextUpdateText(controller.GetSessionAddress(), typed->objectId,
                                              typed->GetText());
    return true;
}

static bool IsEraser(const IDisplayEntry& drawing)
{
    return EntryAs<EraseDisplayEntry>(&drawing);
}

/// What others have drawn on the frame since the file was saved, from the back to the front. Their own eraser
/// strokes come along: without them, what they have erased would be whole again.
static std::vector<std::string> FindNewerDrawings(SessionState& state, FrameIdentifier place,
                                                  const std::set<std::string>& savedIds)
{
    std::vector<std::string> newer;
    const LockedStore store = state.GetDisplayStore();
    for (const IDisplayEntry* const drawing : store->GetFrameEntries(place.movieIndex, place.frame))
        if (!savedIds.contains(drawing->objectId) && (!newer.empty() || !IsEraser(*drawing)))
            newer.push_back(drawing->objectId);
    return newer;
}

/// Whoever may not draw adds no drawings with a session file either.
static void LeaveOutForbidden(SessionController& controller, MovieAnnotations& annotations)
{
    const SessionState& state = *controller.GetState();
    if (annotations.drawings.empty() || !state.IsInRoom() || MayDraw(state))
        return;
    annotations.drawings.clear();
    controller.GetStatusText().SetStatusText(
        "The drawings of the file were left out: you may not draw in this session.", {128, 0, 0});
}

void SessionOperations::ApplyNewMovies(MovieIndex movie, MovieAnnotations& annotations)
{
    SessionState& state = State();
    const LineBatch batch(Sender());
    LeaveOutForbidden(controller, annotations);
    const auto addNotes = [&](bool areDrawingsThere) {
        for (const auto& [frame, marker] : annotations.markers)
            if (annotations.notesAfterDrawings.contains(frame) == areDrawingsThere)
                state.GetDisplayStore()->AppendFrameNote(movie, frame, marker);
    };
    addNotes(false);
    if (annotations.notes)
        state.GetDisplayStore()->AppendMovieNote(movie, FrameMarker(Room(), *annotations.notes, "Label"));
    for (auto& [frame, drawings] : annotations.drawings) {
        std::vector<std::string> newer; // the file's eraser strokes are not meant for them
        if (std::ranges::any_of(drawings, [](const auto& drawing) { return IsEraser(*drawing); }))
            newer = FindNewerDrawings(state, {movie, frame}, annotations.savedIds);
        for (std::unique_ptr<IDisplayEntry>& drawing : drawings) {
            if (CompleteText(controller, *drawing))
                continue;
            const auto findArrow = [&state, id = drawing->linkId] {
                return EntryAs<ArrowDisplayEntry>(state.FindDisplayEntry(id));
            };
            const ArrowDisplayEntry* arrow = findArrow();
            const bool wasLoose = arrow && arrow->linkId.empty(); // its note had been removed
            Sender().SendDisplayEntry(Room(), state.AddDisplayEntry(movie, frame, std::move(drawing)));
            arrow = findArrow(); // a damaged file may have put another in its place
            if (wasLoose && arrow && !arrow->linkId.empty())
                AttachAgain(*arrow);
        }
        for (const std::string& id : newer)
            if (RaiseDrawing(controller, id, ChangedBy::ThisUser))
                Sender().SendMoveToTop(Room(), id);
    }
    addNotes(true);
    annotations = {};
}

/// All items keep their numbers, so that everything after them can name them.
void SessionOperations::SendSessionToRoom()
{
    SessionState& state = State();
    SessionSender& sender = Sender();
    const LineBatch batch(sender);
    std::vector<MovieListEntry> items = CopyItems(state, state.playList.GetPlayList());
    for (MovieListEntry& item : items)
        item.offlineMovieIndex = item.movieIndex;
    const ViewState view = state.view.Copy();
    const MovieIndex current = state.currentMovieIndex;

    sender.SendSessionUserdata(Room(), state.userData);
    const int ghostsBefore = Preferences::GetInstance()->GhostPreFrame;
    const int ghostsAfter = Preferences::GetInstance()->GhostPostFrame;
    sender.SendGhostingMode(Room(), view.ghosting, ghostsBefore, ghostsAfter);
    sender.SendRegisterOfflineMovies(Room(), items);
    sender.SendChangeMovie(Room(), current, controller.GetSharedFrame());
    SendViewModes(sender, Room(), view);
    for (const MovieListEntry& item : items) {
        const MovieIndex movie = item.movieIndex;
        TellWhetherHere(controller, movie);
        SendMediaInfo(sender, Room(), item);
        if (!item.linkedHash.empty())
            sender.SendLinkMovie(Room(), movie, item.linkedHash);
        if (!item.transferAccount->url.IsEmpty())
            sender.SendMovieAccount(Room(), movie, item.transferAccount);
        if (item.uploaded)
            sender.SendMovieUploaded(Room(), movie);
        RememberMask(item.movieMask.Copy());
        sender.SendMovieSettings(Room(), movie, item);
    }
    for (const PlaylistGroup& group : state.playList.GetGroups()) {
        sender.SendAddPlaylistGroup(Room(), group.name);
        sender.SendSetPlaylistGroup(Room(), group.name, group.movieIndexes);
    }
    SendAnnotationsToRoom();
    controller.GetLocator().GetRenderings().Notice();
}

void SessionOperations::SendAnnotationsToRoom()
{
    const LineBatch batch(Sender());
    std::vector<const IDisplayEntry*> drawings;
    {
        const LockedStore store = State().GetDisplayStore();
        for (const MovieIndex movie : store->GetAnnotatedMovies())
            for (const int frame : store->GetDrawingFrames(movie))
                for (const IDisplayEntry* const drawing : store->GetFrameEntries(movie, frame))
                    drawings.push_back(drawing);
    }
    for (const IDisplayEntry* const drawing : drawings) // only this thread changes them
        Sender().SendDisplayEntry(Room(), *drawing);
}
