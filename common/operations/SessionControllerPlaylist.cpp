// What the others do to the playlist and its items, and what they know of the media.
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/media/MediaFiles.h"
#include "common/media/NewItem.h"
#include "common/media/PassOnTrackerIds.h"
#include "common/operations/EndedTransfers.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"
#include "common/operations/ITrackerMedia.h"
#include "common/operations/MediaAvailability.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/operations/Transfers.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/MovieAnnouncement.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"
#include "common/scripts/UserScriptDebugLog.h"
#include "common/transfer/AccountArchive.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/HTTPAccount.h"
#include "common/transfer/IDataStream.h"
#include "common/transfer/SafeStreamAccount.h"

#include <algorithm>
#include <utility>

// -- The playlist -------------------------------------------------------------------------------------------

/// What this user has chosen for all items holds for those of the others, too: nobody else knows of it.
static void ShareProfile(OrderedMovieList& playList, const std::vector<NewMovieRecord>& added)
{
    const LockedEntry first = playList.GetLockedEntry(playList.GetFirstMovieIndex());
    for (const NewMovieRecord& record : added)
        playList.ChangeEntry(record.movieIndex,
                             [&](MovieListEntry& item) { TakeSharedProfile(item, *first); });
}

void SessionController::HandleNewMovies(Text, const MovieAnnouncement& announcement)
{
    const RegistrationResult registered = announcement.AddTo(state->playList);
    const ChangeCount before = state->CountChanges();
    if (!announcement.own) // this user's own items got it when they were added
        ShareProfile(state->playList, announcement.records);
    operations->AnnounceNewMovies(registered);
    state->playList.UpdateAllSequenceCrcs(); // sequences name their members by them
    operations->LinkMovie();
    state->ForgetWorkSince(before); // what the items bring was counted when they were added
}

namespace
{

/// What only the first of the two has, ascending.
std::vector<MovieIndex> Subtract(std::vector<MovieIndex> from, std::vector<MovieIndex> other)
{
    std::sort(from.begin(), from.end());
    std::sort(other.begin(), other.end());
    std::vector<MovieIndex> rest;
    std::set_difference(from.begin(), from.end(), other.begin(), other.end(), std::back_inserter(rest));
    return rest;
}

/// A session file can bring a sequence before its members, and a compared item before the other one.
void CompleteCurrentMovie(SessionController& controller, const std::vector<MovieIndex>& joined)
{
    const SessionState& state = *controller.GetState();
    const MovieIndex linked = state.playList.GetLinkedEntry(state.currentMovieIndex)->movieIndex;
    if (controller.GetMedia().IsCurrentMovieRefFile())
        OpenAwaitedMovie(controller);
    else if (std::ranges::count(joined, linked) > 0) {
        ShowArrivedFile(controller, linked); // whoever has brought it has its file already
        controller.GetLocator().GetSearches().Locate(linked, [](bool) {}); // taking its file reloads the item
    }
}

/// Whoever removes an item is asked about the drawings on it, but not about those that are still on their
/// way.
void TellLostDrawings(SessionController& controller, const std::vector<MovieIndex>& removed)
{
    SessionState& state = *controller.GetState();
    const auto isLost = [&](const DrawingsUnderWay::Line& line) {
        const IDisplayEntry* const drawing = line.isAdded ? state.FindDisplayEntry(line.objectId) : nullptr;
        return drawing && std::ranges::count(removed, drawing->place.movieIndex) > 0;
    };
    const auto& lines = state.drawingsUnderWay.GetLines();
    const auto lost = std::ranges::find_if(lines, isLost);
    if (lost == lines.end())
        return;
    const MovieIndex movie = state.FindDisplayEntry(lost->objectId)->place.movieIndex;
    RunLater([session = controller.weak_from_this(),
              name = state.playList.GetLockedEntry(movie)->GetDisplayName()] {
        if (const std::shared_ptr<SessionController> open = session.lock())
            open->GetView().Prompts().ShowMessage(
                "Another participant has removed \"" + name +
                    "\" from the playlist before your last drawings on it reached the others.",
                "Your last drawings are no longer in the session.");
    });
}

} // namespace

void SessionController::HandlePlaylistReceived(const std::vector<MovieIndex>& order, bool own)
{
    const std::vector<MovieIndex> previous = state->playList.GetPlayList();
    const std::vector<MovieIndex> leaving = Subtract(previous, order);
    transfers->CancelTransfersOf(leaving);
    PassOnTrackerIds(state->playList, leaving);
    TellLostDrawings(*this, leaving);
    if (state->playList.SetPlayList(order))
        SignalCentre::GetInstance().Playlist(GetSessionAddress(), previous, state->playList.GetPlayList(),
                                             own);
}

void SessionController::HandlePlaylist(const std::vector<MovieIndex>& previous,
                                       const std::vector<MovieIndex>& order, bool own)
{
    bool hadFrames = false;
    for (const MovieIndex movie : Subtract(previous, order)) {
        hadFrames = hadFrames || !state->GetDisplayStore()->GetFramesWithContent(movie).empty();
        state->RemoveMovieAnnotations(movie);
        state->playList.RemoveMovieFromAllGroups(movie); // somebody may have put it there meanwhile
    }
    // First, since whoever hears of a change looks at the current item.
    if (state->currentMovieIndex != MovieIndex_Invalid &&
        !state->playList.IsMovieIndexValid(state->currentMovieIndex))
        operations->SelectMovieAtFrame(MovieIndex_Invalid, 0);
    if (hadFrames)
        GetView().OnSessionChange(SessionChange::Drawings);
    if (const std::vector<MovieIndex> joined = Subtract(order, previous); !joined.empty()) {
        std::set<StatusTextOperations::FingerprintAndName> media;
        for (const MovieIndex movie : joined) {
            const LockedEntry item = state->playList.GetLockedEntry(movie);
            if (CHECK_THAT(item))
                media.emplace(item->hash, item->GetDisplayName());
        }
        statusText->AnnounceNewMedia(media);
        CompleteCurrentMovie(*this, joined);
        locator->GetComparison().CompareWithJoined(joined);
    }
    operations->ApplyPendingCurrentMovie();
    // Whoever has brought the first media shows it to everybody.
    if (own && previous.empty() && !order.empty() && state->currentMovieIndex == MovieIndex_Invalid &&
        state->pendingCurrentMovieName.empty())
        operations->SelectMovie(order.front());
    GetView().OnSessionChange(SessionChange::Item);
    GetView().OnSessionChange(SessionChange::Playlist);
    if (!own)
        return;
    for (ITrackerMedia* const tracker : services.trackers)
        tracker->RefreshSession(true);
    transfers->RenewExpiringTransferLinks();
}

void SessionController::HandleResetPlaylist()
{
    ResetFramePositions(*this);
}

void SessionController::HandleAddPlaylistGroup(Text name)
{
    AddGroup(*this, name);
}

void SessionController::HandleRemovePlaylistGroup(Text name)
{
    RemoveGroup(*this, name);
}

/// The last line about a group holds, also when somebody has removed the group just before.
void SessionController::HandleSetPlaylistGroup(Text name, const std::vector<MovieIndex>& movies)
{
    AddGroup(*this, name);
    ChangeGroupMembers(*this, name, movies);
}

// -- What is known of an item -------------------------------------------------------------------------------

/// More is known of media that is missing here: where somebody else has it, or what is in the new rendering.
static void LookAgain(SessionController& controller, MovieIndex movie)
{
    const SessionState& state = *controller.GetState();
    if (!state.IsReplayed()) // else when all is known
        controller.GetLocator().RecallPlaces({movie});
    if (movie == state.currentMovieIndex)
        OpenAwaitedMovie(controller);
    else if (movie == state.playList.GetLinkedEntry(state.currentMovieIndex)->movieIndex)
        controller.GetLocator().GetSearches().Locate(movie, [](bool) {}); // its file reloads the current item
    else if (!state.IsReplayed())
        controller.GetLocator().GetReturnedFiles().Take({movie});
}

void SessionController::HandleMovieInfo(const RemoteMovieInfo& info)
{
    const MovieIndex movie = info.movieIndex;
    bool isMissing = false, playsOtherwise = false, isRestThere = false;
    const auto change = [&](MovieListEntry& item) {
        const bool wasStill = item.durationScale == 1 && item.remoteInfo.durationScale == 1;
        isRestThere = wasStill && info.durationScale != 1 && info.totalFrames > 1;
        const int frameCount = item.GetWholeFrameCount();
        const float told = item.remoteInfo.framesPerSecond, rate = told > 0 ? told : item.framesPerSecond;
        const bool hasNewRate = item.mediaKind == MediaKind_ImageSequence && info.framesPerSecond > 0 &&
                                info.framesPerSecond != rate;
        item.remoteInfo = info;
        if (hasNewRate) // who saves the session before looking at the item keeps it, too
            item.framesPerSecond = info.framesPerSecond;
        playsOtherwise = hasNewRate || item.GetWholeFrameCount() != frameCount;
        if (info.shotgunProjectId > 0 && info.shotgunVersionId > 0) { // old clients leave them at 0
            item.trackerIds.shotgunProjectId = info.shotgunProjectId;
            item.trackerIds.shotgunVersionId = info.shotgunVersionId;
            item.trackerIds.shotgunSource = info.shotgunSource;
        }
        isMissing = item.fullPathFileName.empty();
    };
    if (!state->playList.ChangeEntry(movie, change, EntryChange::Look))
        return;
    // A film is opened with everybody's length, and a sequence of pictures with their rate.
    if (isMissing)
        LookAgain(*this, movie);
    else if (isRestThere) // of a render: the file here is no still any more
        locator->GetRenderings().LookAtFileAgain(movie);
    else if (!LengthenSequence(*this, movie, info.totalFrames) && playsOtherwise)
        ReadShownFilesAgain(*this, movie);
}

void SessionController::HandleMovieHash(Text who, MovieIndex movie, Text hash, Text fullHash)
{
    const MediaContent told{hash, fullHash, {}};
    bool isMissing = false, isFormerHere = false, isNewHere = false;
    const auto change = [&](MovieListEntry& item) {
        const bool isHere = !item.fullPathFileName.empty(), wasShared = item.HasSharedMedia();
        const bool isRenderedAgain = !told.IsSameAs(item.GetContent());
        const bool wasKnown = !item.hash.empty(); // so a proxy shows the former pictures, too
        item.SetRenderedContent(told);
        item.contentToldBy = who == state->ownUserId.Copy() ? "" : who;
        isMissing = isRenderedAgain && !isHere;
        isFormerHere = isHere && !item.HasSharedMedia() && wasKnown && (isRenderedAgain || wasShared);
        isNewHere = isHere && !wasShared && item.HasSharedMedia();
    };
    state->playList.ChangeEntry(movie, change, EntryChange::Look);
    if (isMissing)
        LookAgain(*this, movie);
    if (isFormerHere)
        locator->GetRenderings().Follow(movie);
    else
        locator->GetComparison().CompareWhenSeen(movie);
    if (isNewHere)
        TellWhetherHere(*this, movie);
}

void SessionController::HandleMovieUserData(Text, MovieIndex movie, Text text)
{
    state->SetMovieUserData(movie, text);
    if (state->playList.IsMovieIndexValid(movie))
        LogMovieUserData(state->playList.GetEntry(movie).fileName, text);
}

void SessionController::HandleMovieHandle(Text, MovieIndex movie, int in, int out)
{
    ChangeHandles(*this, movie, in, out);
}

void SessionController::HandleSetMoviePlayRange(MovieIndex movie, int in, int out, bool playOnly)
{
    ChangePlayRange(*this, movie, in, out, playOnly);
}

/// Only the server sends them: where everybody looks at the items now.
void SessionController::HandleLastFrames(const std::vector<FrameIdentifier>& frames)
{
    for (const FrameIdentifier& place : frames)
        state->playList.ChangeEntry(
            place.movieIndex, [&](MovieListEntry& item) { item.lastDisplayedFrame = place.frame; },
            EntryChange::Incidental);
}

void SessionController::HandleLinkMovie(MovieIndex movie, Text hash)
{
    ChangeLink(*this, movie, hash);
}

void SessionController::HandleUnlinkMovie(MovieIndex movie)
{
    HandleLinkMovie(movie, "");
}

// -- Who has the media --------------------------------------------------------------------------------------

void SessionController::HandleMovieLocated(Text who, MovieIndex movie)
{
    state->playList.ChangeEntry(
        movie, [&](MovieListEntry& item) { item.usersWhoHaveLocatedThis.insert(who); },
        EntryChange::Incidental);
    UpdateMediaStatus(movie);
}

void SessionController::HandleMovieUnlocated(Text who, MovieIndex movie)
{
    state->playList.ChangeEntry(
        movie, [&](MovieListEntry& item) { item.usersWhoHaveLocatedThis.erase(who); },
        EntryChange::Incidental);
    UpdateMediaStatus(movie);
    // Both may see one disk, on which frames are being rendered, and the other one has looked later.
    const std::optional<MovieListEntry> item = locator->FindItem(movie);
    if (item && item->mediaKind == MediaKind_ImageSequence && item->HasSharedMedia())
        locator->GetComparison().Compare(movie);
}

/// The history tells of files that this client had on an earlier visit. Nobody shall count on them.
void SessionController::WithdrawMissingMedia()
{
    for (const MovieIndex movie : state->playList.GetPlayList())
        TellWhetherHere(*this, movie);
}

void SessionController::UpdateMediaStatus(MovieIndex movie)
{
    statusText->RefreshStatusText();
    if (movie == state->currentMovieIndex)
        GetView().OnSessionChange(SessionChange::Item);
    GetView().OnSessionChange(SessionChange::Participants);
}

/// Only sequences get new names: the name tells what they play. This user's own line counts, too: for the
/// room it ends the play range that somebody has set just before, for the films that the sequence had then.
void SessionController::HandleMovieRelocate(Text, MovieIndex movie, Text name)
{
    const auto former = state->formerSequenceNames.extract(movie);
    const MovieListEntry item = state->playList.GetEntry(movie);
    if (former && item.inFrame != -1 && GetSequenceMembers(former.mapped()) != GetSequenceMembers(name))
        ChangePlayRange(*this, movie, -1, -1, item.playOnlyRange);
    ChangeSequenceName(*this, movie, name);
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

/// The item's file goes elsewhere, or is being replaced. How its download has failed before would only hide
/// that it can be had.
void ForgetFailedDownload(MovieListEntry& item)
{
    if (item.LacksMedia() && item.transferStream && !item.transferStream->IsSend() && !HasOpenTransfer(item))
        ClearTransfer(item);
}

} // namespace

void SessionController::HandleMovieUploaded(Text, MovieIndex movie)
{
    bool isChanged = false;
    const auto markUploaded = [&](MovieListEntry& item) {
        if (std::exchange(item.uploaded, true))
            return;
        isChanged = true;
        ForgetFailedDownload(item); // the upload may have written over the file that was being fetched
    };
    const auto change = [&](MovieListEntry& uploaded) {
        markUploaded(uploaded);
        const auto package = std::dynamic_pointer_cast<FASPEXAccount>(uploaded.transferAccount);
        if (!package)
            return;
        const auto markMember = [&](MovieListEntry& item) {
            if (item.fullPathFileName.empty() && IsInPackage(item, *package))
                markUploaded(item);
        };
        for (const MovieIndex other : state->playList.GetPlayList())
            state->playList.ChangeEntry(other, markMember, EntryChange::Look);
    };
    if (state->playList.ChangeEntry(movie, change, EntryChange::Look) && isChanged)
        GetView().OnSessionChange(SessionChange::Item);
    // An upload of this user's may be writing over that very file.
    if (const std::shared_ptr<IDataStream> stream = state->playList.GetLockedEntry(movie)->transferStream;
        stream && stream->IsSend() && !stream->IsFinished())
        endedTransfers->OnDataStreamStatusChanged(stream);
    // Before this user counts as lacking it, the new one is still looked for here.
    if (const MovieListEntry item = state->playList.GetEntry(movie);
        item.HasDifferingMedia() && !item.usersWhoHaveLocatedThis.contains(state->ownUserId.Copy()))
        FetchMedia(movie, false);
}

void SessionController::HandleMovieUnuploaded(Text who, MovieIndex movie)
{
    const bool isOwn = who == state->ownUserId.Copy();
    const auto change = [&](MovieListEntry& item) {
        if (isOwn && HasSentFile(item))
            return; // a small file can be there before the line that was sent ahead of it comes back
        MarkAsNotUploaded(item);
        ForgetFailedDownload(item);
    };
    state->playList.ChangeEntry(movie, change, EntryChange::Look);
    GetView().OnSessionChange(SessionChange::Item);
}

/// Old clients send nothing else, and mean that the media is there. Behind the account that it follows today
/// it says nothing new: the media may still be on its way to the server.
void SessionController::HandleSetUrl(MovieIndex movie, Text url)
{
    const URL address(url);
    if (!url.starts_with("ftp") || !address.IsSupportedScheme() || address.IsEmpty())
        return;
    const auto change = [&](MovieListEntry& item) {
        const URL& known = item.transferAccount->url;
        if (known.scheme == address.scheme && known.GetHostAndPath() == address.GetHostAndPath())
            return;
        // A transfer may be at work with the old account.
        item.transferAccount = item.transferAccount->url.GetServerAddress() == address.GetServerAddress()
                                   ? item.transferAccount->Clone()
                                   : CreateAccountForURL(address);
        item.transferAccount->url.Parse(url);
        item.transferAccount->url.SetFileName(item.fileName);
        item.uploaded = true;
    };
    state->playList.ChangeEntry(movie, change, EntryChange::Look);
    GetView().OnSessionChange(SessionChange::Playlist);
}

void SessionController::HandleSetAccount(MovieIndex movie, Text text)
{
    try {
        const std::shared_ptr<FileTransferAccount> received = ReadAccount(text);
        std::string before, after;
        const auto change = [&](MovieListEntry& item) {
            before = item.transferAccount->url.ToString();
            after = received->url.ToString();
            // The cookies and log-in of an account in use stay.
            const std::shared_ptr<FileTransferAccount> present =
                std::exchange(item.transferAccount, received);
            if (!present->url.IsEmpty() && dynamic_cast<HTTPAccount*>(present.get()) &&
                dynamic_cast<HTTPAccount*>(received.get())) {
                item.transferAccount = present->Clone();
                item.transferAccount->url = received->url;
                item.transferAccount->hostsMedia = present->hostsMedia || received->hostsMedia;
            }
            if (before != after)
                ForgetFailedDownload(item);
        };
        state->playList.ChangeEntry(movie, change, EntryChange::Look);
        if (before != after)
            operations->RestartWaitingDownload(movie);
    } catch (const std::exception&) {
        LogException("the received transfer account of an item");
    }
    GetView().OnSessionChange(SessionChange::Item);
    GetView().OnSessionChange(SessionChange::Playlist);
    FetchMedia(movie, true);
}

void SessionController::FetchMedia(MovieIndex movie, bool searchFirst)
{
    if (state->IsReplayed() || !state->playList.IsMovieIndexValid(movie))
        return;
    const MovieListEntry item = state->playList.GetEntry(movie);
    FileTransferAccount& account = *item.transferAccount;
    const bool isRenewed = item.HasDifferingMedia() && item.uploaded; // else the former pictures lie there
    if (!(account.hostsMedia || item.accountHostsMedia) || !(item.fullPathFileName.empty() || isRenewed) ||
        HasOpenTransfer(item))
        return;

    const auto* const safeStream = dynamic_cast<const SafeStreamAccount*>(&account);
    if (safeStream && (safeStream->processing || safeStream->mediaId.empty()))
        return;
    const bool isOnShotgun = item.IsOnShotGrid();
    const bool needsTracker = isOnShotgun && account.requiresTrackerLogin;
    if (!needsTracker && account.url.IsEmpty())
        return;
    const auto ended = [this, movie](bool isFound) {
        if (!isFound)
            FetchMedia(movie, false);
    };
    if (searchFirst && !isRenewed &&
        locator->GetSearches().Locate(movie, ended) != RunningSearches::State::Missing)
        return;
    if (WasDownloadCancelled(item))
        return;
    if (needsTracker) {
        for (ITrackerMedia* const tracker : services.trackers)
            if (tracker->Owns(item))
                tracker->Fetch(movie, AskedBy::Program);
        return;
    }
    if (isOnShotgun)
        account.useProxy = Preferences::GetInstance()->ShotgunConnectViaProxy;
    state->playList.ChangeEntry(
        movie, [](MovieListEntry& stored) { stored.transferStream.reset(); }, EntryChange::Incidental);
    operations->DownloadMovie(movie);
}

void SessionController::HandleEncryptionKeys(Text initialisationVector, Text cipherKey)
{
    state->encryptionKeys.Set({initialisationVector, cipherKey});
}
