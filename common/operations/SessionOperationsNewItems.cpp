// From the number of a new item to everything that the others have to know of it.
#include "common/operations/ISessionView.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/MovieAnnotations.h"
#include "common/transfer/FASPAccount.h"
#include "common/transfer/SafeStreamAccount.h"

#include <algorithm>
#include <map>
#include <utility>

namespace
{

using GroupedDownloads = std::map<std::shared_ptr<FileTransferAccount>, std::vector<int>>;

/// An item that nobody has a file of yet is fetched by whoever has added it.
bool IsToBeDownloaded(const MovieListEntry& item)
{
    return !item.transferAccount->url.IsEmpty() && item.hash.empty() && item.downloadAfterRegistration &&
           !item.transferStream;
}

MovieListEntry CopyItem(SessionState& state, uint32_t movie)
{
    return state.playList.GetLockedEntry(movie).entry;
}

/// The item that this registration has become; MovieIndex_Invalid while it has no number.
uint32_t FindRegisteredItem(OrderedMovieList& playList, const MovieListEntry& registration)
{
    const PlaylistLockHandle lock = playList.GetLock();
    for (const uint32_t movie : playList.FindMovieIndexesByName(registration.fileName))
        if (playList.GetEntry(movie).registrationSerial == registration.registrationSerial)
            return movie;
    return MovieIndex_Invalid;
}

void SendMediaInfo(SessionSender& sender, const std::string& room, const MovieListEntry& item)
{
    if (!item.fullPathFileName.empty())
        sender.SendMovieLocated(room, item.movieIndex);
    sender.SendMovieInfoV21(room, item.movieIndex, item);
    if (!item.hash.empty() && !item.fullHash.empty())
        sender.SendMovieHash(room, item.movieIndex, item.hash, item.fullHash);
}

} // namespace

// -- Waiting for a number -----------------------------------------------------------------------------------

void SessionOperations::RegisterMovies(const std::vector<MovieListEntry>& entries)
{
    Sender().SendRegisterMoviesV13(Room(), entries);
    for (const MovieListEntry& entry : entries)
        waitingItems.push_back(std::make_shared<MovieListEntry>(entry));
    if (State().isOffline)
        SetupWaitingItems();
}

void SessionOperations::RegisterMovie(const MovieListEntry& entry,
                                      std::shared_ptr<MovieAnnotations> annotations)
{
    Sender().RegisterMovie(Room(), entry, std::move(annotations));
    waitingItems.push_back(std::make_shared<MovieListEntry>(entry));
    if (State().isOffline)
        SetupWaitingItems();
}

void SessionOperations::SetupWaitingItems()
{
    SessionState& state = State();
    const std::vector<uint32_t> previous = state.playList.GetPlayList();
    std::vector<uint32_t> order = previous;
    for (const std::shared_ptr<const MovieListEntry>& waiting : waitingItems)
        if (const uint32_t movie = FindRegisteredItem(state.playList, *waiting); movie != MovieIndex_Invalid)
            if (state.playList.GetPlayListPosition(movie) == -1)
                order.push_back(movie);
    if (state.playList.SetPlayList(order))
        SignalCentre::GetInstance().Playlist(Room(), previous, order, true);

    for (const uint32_t movie : order)
        state.nextMovieIndex = std::max(state.nextMovieIndex, movie + 1);
    for (const std::shared_ptr<const MovieListEntry>& waiting : std::exchange(waitingItems, {}))
        SetupOffline(*waiting, false);
    View().UpdateUserInterface();
}

int SessionOperations::SetupOffline(const MovieListEntry& entry, bool refreshView)
{
    SessionState& state = State();
    const uint32_t movie = state.nextMovieIndex;
    const RegistrationResult registered =
        state.playList.RegisterPendingMovies({{entry.registrationSerial, entry.fileName, entry.hash, movie}});
    if (registered.movieIndexes.empty())
        return -1;
    ++state.nextMovieIndex;

    const std::vector<uint32_t> previous = state.playList.GetPlayList();
    std::vector<uint32_t> order = previous;
    order.push_back(movie);
    state.playList.SetPlayList(order);
    for (const std::string& group : entry.pendingGroupNames)
        AddMovieToGroup(group, movie);
    for (const auto& [numbered, annotations] : registered.annotations)
        ApplyNewMovies(numbered, *annotations);
    if (state.currentMovieIndex == -1)
        SelectMovieAtFrame(movie, entry.lastDisplayedFrame);
    if (IsToBeDownloaded(CopyItem(state, movie)))
        DownloadMovie(movie);
    if (refreshView)
        View().UpdateUserInterface();
    LinkMovie();
    state.playList.MarkAddedLocally(movie);
    SignalCentre::GetInstance().Playlist(Room(), previous, order, true);
    if (entry.fileMovieIndex != -1)
        for (const std::string& group : entry.pendingGroupNames)
            state.playList.ResolveGroupFileIndexes(group);
    return static_cast<int>(movie);
}

// -- Telling the others -------------------------------------------------------------------------------------

void SessionOperations::AnnounceNewMovies(const RegistrationResult& registered)
{
    SessionState& state = State();
    std::erase_if(waitingItems, [&](const std::shared_ptr<const MovieListEntry>& waiting) {
        return state.playList.GetPlayListPosition(FindRegisteredItem(state.playList, *waiting)) != -1;
    });
    SessionSender& sender = Sender();
    const LineBatch batch(sender);
    GroupedDownloads groupedDownloads;
    for (const uint32_t movie : registered.movieIndexes) {
        state.playList.MarkAddedLocally(movie);
        const MovieListEntry item = CopyItem(state, movie);
        const std::shared_ptr<FileTransferAccount>& account = item.transferAccount;
        SendMediaInfo(sender, Room(), item);
        for (const std::string& group : item.pendingGroupNames)
            AddMovieToGroup(group, movie);

        if (!account->url.IsEmpty() && !dynamic_cast<const SafeStreamAccount*>(account.get()))
            sender.SendMovieAccount(Room(), movie, account);
        if (!account->url.IsEmpty() && item.uploaded)
            sender.SendMovieUploaded(Room(), movie);
        if (IsToBeDownloaded(item)) {
            if (dynamic_cast<const FASPAccount*>(account.get()))
                groupedDownloads[account].push_back(movie); // one transfer brings all of its files
            else
                DownloadMovie(movie);
        }

        sender.SendMovieSettings(Room(), movie, item);
        if (const auto found = registered.annotations.find(movie); found != registered.annotations.end())
            ApplyNewMovies(movie, *found->second);
        if (item.fileMovieIndex != -1)
            for (const std::string& group : item.pendingGroupNames)
                if (state.playList.ResolveGroupFileIndexes(group))
                    sender.SendSetPlaylistGroup(Room(), group,
                                                state.playList.GetGroupMovieIndexes(group, false));
    }
    for (const auto& [account, movies] : groupedDownloads) {
        uint64_t totalBytes = 0;
        for (const int movie : movies)
            totalBytes += static_cast<uint64_t>(CopyItem(state, movie).fileSize);
        DownloadMoviesByIndex(account, movies, totalBytes);
    }
}

void SessionOperations::ApplyNewMovies(int movie, MovieAnnotations& annotations)
{
    SessionState& state = State();
    const LineBatch batch(Sender());
    for (const auto& [frame, marker] : annotations.markers)
        state.GetDisplayStore()->AppendFrameNote(movie, frame, marker);
    if (annotations.notes)
        state.GetDisplayStore()->AppendMovieNote(movie, FrameMarker(Room(), *annotations.notes, "Label"));
    for (auto& [frame, drawings] : annotations.drawings)
        for (std::unique_ptr<IDisplayEntry>& drawing : drawings)
            Sender().SendDisplayEntry(Room(), state.AddDisplayEntry(movie, frame, std::move(drawing)));
    annotations = {};
}

/// All items keep their numbers, so that everything after them can name them.
void SessionOperations::SendSessionToRoom()
{
    SessionState& state = State();
    SessionSender& sender = Sender();
    const LineBatch batch(sender);
    std::vector<MovieListEntry> items;
    for (const uint32_t movie : state.playList.GetPlayList()) {
        ChangeItem(state, movie, [&](MovieListEntry& item) { item.offlineMovieIndex = movie; });
        items.push_back(CopyItem(state, movie));
    }
    const ViewState view = state.view.Copy();
    const int current = state.currentMovieIndex;

    sender.SendSessionUserdata(Room(), state.userData);
    sender.SendGhostingMode(Room(), view.ghosting, Preferences::GetInstance()->GhostPreFrame,
                            Preferences::GetInstance()->GhostPostFrame);
    sender.SendRegisterOfflineMovies(Room(), items);
    sender.SendChangeMovie(Room(), current, controller.GetCurrentFrame());
    sender.Send360CameraSettings(Room(), view.is360, view.fieldOfView360);
    for (const MovieListEntry& item : items) {
        const int movie = static_cast<int>(item.movieIndex);
        SendMediaInfo(sender, Room(), item);
        if (!item.linkedHash.empty())
            sender.SendLinkMovie(Room(), movie, item.linkedHash);
        if (!item.transferAccount->url.IsEmpty())
            sender.SendMovieAccount(Room(), movie, item.transferAccount);
        if (item.uploaded)
            sender.SendMovieUploaded(Room(), movie);
        sender.SendMovieSettings(Room(), movie, item);
    }
    for (const PlaylistGroup& group : state.playList.GetGroups()) {
        sender.SendAddPlaylistGroup(Room(), group.name);
        sender.SendSetPlaylistGroup(Room(), group.name, group.movieIndexes);
    }
    SendAnnotationsToRoom();
}

void SessionOperations::SendAnnotationsToRoom()
{
    const LineBatch batch(Sender());
    std::vector<const IDisplayEntry*> drawings;
    {
        const LockedStore store = State().GetDisplayStore();
        for (const uint32_t movie : store->GetAnnotatedMovies())
            for (const int frame : store->GetDrawingFrames(movie))
                for (const IDisplayEntry* const drawing : store->GetFrameEntries(movie, frame))
                    drawings.push_back(drawing);
    }
    for (const IDisplayEntry* const drawing : drawings) // only this thread changes them
        Sender().SendDisplayEntry(Room(), *drawing);
}
