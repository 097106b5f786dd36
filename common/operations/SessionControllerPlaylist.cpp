// What the others do to the playlist and its items, and what they know of the media.
#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/operations/ISessionView.h"
#include "common/operations/ITrackerMedia.h"
#include "common/operations/MediaFiles.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/MovieAnnouncement.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"
#include "common/transfer/AccountArchive.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/HTTPAccount.h"
#include "common/transfer/IDataStream.h"
#include "common/transfer/SafeStreamAccount.h"

#include <algorithm>

// -- The playlist -------------------------------------------------------------------------------------------

void SessionController::HandleNewMovies(Text, const MovieAnnouncement& announcement)
{
    operations->AnnounceNewMovies(announcement.AddTo(state->playList));
    state->playList.UpdateAllSequenceCrcs(); // sequences name their members by them
    operations->LinkMovie();
}

void SessionController::HandlePlaylistReceived(Movies order, bool own)
{
    const std::vector<uint32_t> previous = state->playList.GetPlayList();
    if (state->playList.SetPlayList(order))
        SignalCentre::GetInstance().Playlist(GetSessionAddress(), previous, state->playList.GetPlayList(),
                                             own);
}

namespace
{

/// What only the first of the two has, ascending.
std::vector<uint32_t> Subtract(std::vector<uint32_t> from, std::vector<uint32_t> other)
{
    std::sort(from.begin(), from.end());
    std::sort(other.begin(), other.end());
    std::vector<uint32_t> rest;
    std::set_difference(from.begin(), from.end(), other.begin(), other.end(), std::back_inserter(rest));
    return rest;
}

} // namespace

void SessionController::HandlePlaylist(Movies previous, Movies order, bool own)
{
    if (order.size() < previous.size())
        for (const uint32_t movie : Subtract(previous, order)) {
            const bool hadFrames = !state->GetDisplayStore()->GetFramesWithContent(movie).empty();
            state->RemoveMovieAnnotations(movie);
            if (hadFrames)
                GetView().OnFramesCleared();
        }
    if (order.size() > previous.size()) {
        std::vector<std::string> names;
        for (const uint32_t movie : Subtract(order, previous)) {
            const PlaylistLockHandle lock = state->playList.GetLock();
            const MovieListEntry* const item = state->playList.FindEntry(movie);
            if (CHECK_THAT(item))
                names.push_back(item->GetDisplayName());
        }
        statusText->AnnounceNewMedia(names);
    }
    if (state->currentMovieIndex != -1 && !state->playList.IsMovieIndexValid(state->currentMovieIndex))
        operations->SelectMovieAtFrame(-1, 0);
    operations->ApplyPendingCurrentMovie();
    // Whoever has brought the first media shows it to everybody.
    if (own && previous.empty() && !order.empty() && state->currentMovieIndex == -1 &&
        state->pendingCurrentMovieName.empty())
        operations->SelectMovie(order.front());
}

void SessionController::HandleResetPlaylist()
{
    operations->ApplyPlayState(0, 0);
    state->playList.ResetAllFramePositions();
}

void SessionController::HandleAddPlaylistGroup(Text name)
{
    state->playList.AddGroup(name);
}

void SessionController::HandleRemovePlaylistGroup(Text name)
{
    state->playList.RemoveGroup(name);
}

void SessionController::HandleSetPlaylistGroup(Text name, Movies movies)
{
    state->playList.SetGroupMovies(name, movies);
}

// -- What is known of an item -------------------------------------------------------------------------------

void SessionController::HandleMovieInfo(const RemoteMovieInfo& info)
{
    const uint32_t movie = info.movieIndex;
    bool isMissing = false;
    const auto change = [&](MovieListEntry& item) {
        item.remoteInfo = info;
        if (info.shotgunProjectId != -1 && info.shotgunVersionId != -1) {
            item.shotgunProjectId = info.shotgunProjectId;
            item.shotgunVersionId = info.shotgunVersionId;
            item.shotgunSource = info.shotgunSource;
        }
        isMissing = item.fullPathFileName.empty();
    };
    if (ChangeItem(*state, movie, change) && isMissing && static_cast<int>(movie) == state->currentMovieIndex)
        operations->LocateMovie(movie, false);
}

void SessionController::HandleMovieHash(uint32_t movie, Text hash, Text fullHash)
{
    ChangeItem(*state, movie, [&](MovieListEntry& item) {
        item.hash = hash;
        if (!fullHash.empty())
            item.fullHash = fullHash;
        item.UpdateSequenceCrc();
    });
}

void SessionController::HandleMovieUserData(Text, uint32_t movie, Text text)
{
    state->SetMovieUserData(movie, text);
}

void SessionController::HandleMovieHandle(Text, uint32_t movie, int in, int out)
{
    state->SetMovieHandles(movie, in, out);
    GetView().OnHandlesChanged();
}

void SessionController::HandleSetMoviePlayRange(uint32_t movie, int in, int out, bool playOnly)
{
    state->SetMoviePlayRange(movie, in, out, playOnly);
    GetView().OnPlayRangeChanged();
}

/// Only the server sends them: where everybody looks at the items now.
void SessionController::HandleLastFrames(const std::vector<FrameIdentifier>& frames)
{
    const PlaylistLockHandle lock = state->playList.GetLock();
    for (const FrameIdentifier& place : frames)
        if (MovieListEntry* const item = state->playList.FindEntry(place.movieIndex))
            item->lastDisplayedFrame = place.frame;
}

void SessionController::HandleLinkMovie(uint32_t movie, Text hash)
{
    if (!ChangeItem(*state, movie, [&](MovieListEntry& item) { item.linkedHash = hash; }))
        return;
    if (static_cast<int>(movie) == state->currentMovieIndex)
        operations->ReloadCurrentMovie(); // with the linked one beside it
    GetView().RequestUserInterfaceUpdate();
}

void SessionController::HandleUnlinkMovie(uint32_t movie)
{
    HandleLinkMovie(movie, "");
}

// -- Who has the media --------------------------------------------------------------------------------------

void SessionController::HandleMovieLocated(Text who, uint32_t movie)
{
    ChangeItem(*state, movie, [&](MovieListEntry& item) { item.usersWhoHaveLocatedThis.insert(who); });
    UpdateMediaStatus(movie);
}

void SessionController::HandleMovieUnlocated(Text who, uint32_t movie)
{
    ChangeItem(*state, movie, [&](MovieListEntry& item) { item.usersWhoHaveLocatedThis.erase(who); });
    UpdateMediaStatus(movie);
}

/// The history tells of files that this client had on an earlier visit. Nobody shall count on them.
void SessionController::WithdrawMissingMedia()
{
    const std::string ownUserId = state->ownUserId.Copy();
    for (const uint32_t movie : state->playList.GetPlayList()) {
        bool isMissing = false;
        ChangeItem(*state, movie, [&](MovieListEntry& item) {
            isMissing = item.fullPathFileName.empty() && item.usersWhoHaveLocatedThis.erase(ownUserId) > 0;
        });
        if (isMissing)
            GetSender().SendMovieUnlocated(GetSessionAddress(), movie);
    }
}

void SessionController::UpdateMediaStatus(uint32_t movie)
{
    if (static_cast<int>(movie) != state->currentMovieIndex)
        return;
    operations->UpdateParticipantMediaStatus();
    statusText->RefreshStatusText();
}

/// Only sequences get new names: the name tells what they play.
void SessionController::HandleMovieRelocate(Text, uint32_t movie, Text name)
{
    const std::string path = JoinPath(GetTempDirectory(), name);
    bool hasNewMembers = false;
    const auto change = [&](MovieListEntry& item) {
        const std::string& oldPath = item.fullPathFileName;
        hasNewMembers = oldPath.empty() || GetSequenceMembers(oldPath) != GetSequenceMembers(name);
        item.fileName = name;
        if (item.IsRefFile())
            item.fullPathFileName = path;
    };
    if (!ChangeItem(*state, movie, change))
        return;
    const bool isCurrent = static_cast<int>(movie) == state->currentMovieIndex;
    if (hasNewMembers && isCurrent && GetView().WriteReferenceFile(path))
        operations->ReloadCurrentMovie();
    GetView().RequestUserInterfaceUpdate();
}

// -- Where the media can be fetched -------------------------------------------------------------------------

namespace
{

/// The item's media is among the files that have been sent in the account's package.
bool IsInPackage(const MovieListEntry& item, const FASPEXAccount& package)
{
    const URL &own = item.transferAccount->url, &sent = package.url;
    return own.host == sent.host && own.directory == sent.directory && own.port == sent.port &&
           !package.FindPackageFile(own.fileName).empty();
}

} // namespace

void SessionController::HandleMovieUploaded(Text, uint32_t movie)
{
    bool isChanged = false;
    const auto markUploaded = [&](MovieListEntry& item) {
        isChanged = isChanged || !item.uploaded;
        item.uploaded = true;
    };
    const auto change = [&](MovieListEntry& uploaded) {
        markUploaded(uploaded);
        const auto package = std::dynamic_pointer_cast<FASPEXAccount>(uploaded.transferAccount);
        if (!package)
            return;
        for (const uint32_t other : state->playList.GetPlayList()) {
            MovieListEntry* const item = state->playList.FindEntry(other);
            if (item && item->fullPathFileName.empty() && IsInPackage(*item, *package))
                markUploaded(*item);
        }
    };
    if (ChangeItem(*state, movie, change) && isChanged)
        GetView().RequestUserInterfaceUpdate();
}

void SessionController::HandleMovieUnuploaded(Text, uint32_t movie)
{
    ChangeItem(*state, movie, [](MovieListEntry& item) { item.uploaded = false; });
    GetView().RequestUserInterfaceUpdate();
}

/// Follows an account, but old clients send nothing else.
void SessionController::HandleSetUrl(uint32_t movie, Text url)
{
    const URL address(url);
    if (!url.starts_with("ftp") || address.IsEmpty())
        return;
    ChangeItem(*state, movie, [&](MovieListEntry& item) {
        if (item.transferAccount->url.GetServerAddress() != address.GetServerAddress())
            item.transferAccount = CreateAccountForURL(address);
        item.transferAccount->url.Parse(url);
        item.transferAccount->url.SetFileName(item.fileName);
        item.uploaded = true;
    });
}

void SessionController::HandleSetAccount(uint32_t movie, Text text)
{
    try {
        const std::shared_ptr<FileTransferAccount> received = ReadAccount(text);
        received->downloadFolder = Preferences::GetInstance()->DefaultDownloadFolder;
        ChangeItem(*state, movie, [&](MovieListEntry& item) {
            // The cookies and log-in of an account in use stay.
            const auto present = std::dynamic_pointer_cast<HTTPAccount>(item.transferAccount);
            if (present && !present->url.IsEmpty() && dynamic_cast<HTTPAccount*>(received.get())) {
                present->url = received->url;
                present->hostsMedia = present->hostsMedia || received->hostsMedia;
            } else {
                item.transferAccount = received;
            }
        });
    } catch (const std::exception&) {
        LogException("the received transfer account of an item");
    }
    GetView().RequestUserInterfaceUpdate();
    FetchMedia(movie);
}

/// Media that lies on a server for everybody is fetched without asking, unless it is on this computer.
void SessionController::FetchMedia(int movie)
{
    MovieListEntry item;
    {
        const PlaylistLockHandle lock = state->playList.GetLock();
        if (const MovieListEntry* const stored = state->playList.FindEntry(movie))
            item = *stored;
    }
    FileTransferAccount& account = *item.transferAccount;
    const bool isOnItsWay = item.transferStream && !item.transferStream->IsFinished();
    if (!account.hostsMedia || !item.fullPathFileName.empty() || isOnItsWay)
        return;

    const auto* const safeStream = dynamic_cast<const SafeStreamAccount*>(&account);
    if (safeStream && (safeStream->processing || safeStream->mediaId.empty()))
        return;
    const bool isOnShotgun = item.shotgunProjectId != -1 && item.shotgunVersionId != -1;
    const bool needsTracker = isOnShotgun && account.requiresTrackerLogin;
    if ((!needsTracker && account.url.IsEmpty()) || locator->LocateMovie(movie, false))
        return;
    if (needsTracker) {
        for (ITrackerMedia* const tracker : services.trackers)
            if (tracker->Owns(item))
                tracker->Fetch(movie);
        return;
    }
    if (isOnShotgun)
        account.useProxy = Preferences::GetInstance()->ShotgunConnectViaProxy;
    ChangeItem(*state, movie, [](MovieListEntry& stored) { stored.transferStream.reset(); });
    operations->DownloadMovie(movie);
}

void SessionController::HandleEncryptionKeys(Text initialisationVector, Text cipherKey)
{
    state->encryptionKeys.Set({initialisationVector, cipherKey});
}
