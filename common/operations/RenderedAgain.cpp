#include "common/operations/RenderedAgain.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/NumberedNames.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/operations/MediaFiles.h"
#include "common/operations/MediaOnDisk.h"
#include "common/operations/NewItem.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/operations/Transfers.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"
#include "common/session/WholeFileHashes.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>

namespace
{

/// Of the whole file, if the saved one is.
std::string GetPresentHash(const MediaPlace& place, const std::string& savedHash, const SavedMedia& media)
{
    const bool isWhole = savedHash == place.saved.fullHash;
    if (const MediaContent& present = place.present; !present.hash.empty())
        return isWhole && !present.fullHash.empty() ? present.fullHash : present.hash;
    if (isWhole && !place.standInHash.empty())
        return savedHash;
    const auto read = [path = place.path, isWhole, saved = place.saved]() -> std::string {
        const std::string present = ResolveMediaPath(path);
        if (GetFileAge(present).IsBefore(saved.age)) // this disk has not got the saved one yet
            return "";
        const std::string fingerprint = ComputeFileFingerprint(present);
        if (!isWhole)
            return fingerprint;
        // A film joins the session as the saved one. It is read whole later, and then its names follow.
        const bool isReadLater =
            fingerprint == saved.hash && saved.age.written != 0 && !MayBeUncompressedPicture(present);
        return isReadLater ? saved.fullHash : GetWholeFileHash(present);
    };
    const std::string hash = ReadUnlessSilent({place.path}, read).value_or("");
    const bool isOther = hash.empty() || hash == place.standInHash || IsFilmOfAnother(place, hash, media);
    return isOther ? savedHash : hash;
}

} // namespace

MediaPlace::MediaPlace(const std::string& path, const SessionFileContent::Item& item)
    : path(path), itemName(item.options.fileName), saved(item.options.GetContent()),
      standInHash(path == item.path ? item.options.standInHash : "")
{
}

bool IsFilmOfAnother(const MediaPlace& place, const std::string& presentHash, const SavedMedia& media)
{
    const auto isSaved = [&](const MediaContent& saved) {
        return presentHash == saved.hash || presentHash == saved.fullHash;
    };
    if (isSaved(place.saved))
        return false;
    if (const auto owner = media.find(presentHash); owner != media.end()) {
        const std::string& own = owner->second.path; // on a disk that is not here it may still be
        return own == place.path ||
               (HasGone(own, false, false) && IsReadableDirectory(GetParentDirectory(own)));
    }
    const std::string name = GetFileNameFromPath(place.path); // the next film there is that of this name
    return !IsNamedFor(place.itemName, name) && std::ranges::any_of(media, [&](const auto& each) {
        return each.second.path == place.path && IsNamedFor(each.second.itemName, name);
    });
}

void FollowRenderedMedia(SessionFileContent::Item& item, const SavedMedia& media)
{
    AddMovieOptions& options = item.options;
    if (!options.standInHash.empty() && !options.announcedPath.empty()) {
        const MediaContent saved = options.GetContent();
        options.hash = GetPresentHash({options.announcedPath, item}, options.hash, media);
        if (options.hash != saved.hash) {
            options.formerContents.push_back(saved);
            options.fullHash.clear();
        }
    }
    if (const auto linked = media.find(options.linkedHash); linked != media.end())
        options.linkedHash = GetPresentHash(linked->second, linked->first, media);
}

void BecomeRendering(MovieListEntry& item, const MovieListEntry& probed)
{
    item.SetRenderedContent(probed.copy);
    item.inFrame = probed.inFrame;
    item.outFrame = probed.outFrame;
    if (RemoteMovieInfo& announced = item.remoteInfo; announced.totalFrames > 0) {
        announced.width = probed.width;
        announced.height = probed.height;
        announced.totalFrames = probed.totalFrames;
        announced.durationScale = probed.durationScale;
        announced.duration = probed.duration;
        if (probed.mediaKind != MediaKind_ImageSequence) // a film brings its rate
            announced.framesPerSecond = probed.framesPerSecond;
        announced.fileSize = probed.fileSize;
        announced.codecName = probed.codecName;
    }
}

static void TellContent(SessionController& controller, const MovieListEntry& former)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    SessionSender& sender = controller.GetSender();
    const std::string& room = controller.GetSessionAddress();
    const MovieIndex movie = former.movieIndex;
    const MovieListEntry item = playList.GetEntry(movie);
    sender.SendMovieInfoV21(room, movie, item);
    sender.SendMovieHash(room, movie, item.hash, item.fullHash);
    sender.SendMovieSeqcrc(room, movie, item.sequenceCrc);
    if (item.uploaded) // the former one is on the server
        controller.GetTransfers().WithdrawUpload(movie);
    if (item.outFrame != former.outFrame)
        sender.SendSetMoviePlayRange(room, movie, item.inFrame, item.outFrame, item.playOnlyRange);

    const auto renewLinks = [&](const std::string& linkedHash) {
        for (const MovieIndex linked : playList.FindMovieIndexesLinkedTo(linkedHash))
            controller.GetOperations().LinkMovies(linked, movie);
    };
    renewLinks(former.fullHash);
    // Of several versions that begin alike, the first one is meant.
    const std::vector<MovieIndex> alike = playList.FindMovieIndexesByHash(former.hash);
    const bool isFirst = alike.empty() || alike.front() > movie;
    if (isFirst)
        renewLinks(former.hash);
}

void TellRenderings(SessionController& controller, const std::vector<MovieListEntry>& former)
{
    const LineBatch batch(controller.GetSender());
    for (const MovieListEntry& film : former)
        TellContent(controller, film);
    if (!former.empty())
        KeepSequenceMembers(controller, former);
}

void WithdrawCopy(SessionController& controller, MovieIndex movie)
{
    SessionState& state = *controller.GetState();
    const auto withdraw = [ownUserId = state.ownUserId.Copy()](MovieListEntry& item) {
        item.copy.differsUnasked = true;
        item.usersWhoHaveLocatedThis.erase(ownUserId);
    };
    state.playList.ChangeEntry(movie, withdraw, EntryChange::Incidental);
    controller.GetSender().SendMovieUnlocated(controller.GetSessionAddress(), movie);
}

void TellFormerMedia(SessionController& controller, MovieIndex movie)
{
    WithdrawCopy(controller, movie);
    controller.FetchMedia(movie, false);
    const SessionState& state = *controller.GetState();
    const MovieListEntry item = state.playList.GetEntry(movie);
    const bool isComing = HasOpenTransfer(item) || (item.uploaded && IsOnTracker(item));
    const auto author = state.participants.find(item.contentToldBy);
    const std::string name = author == state.participants.end()
                                 ? "Somebody"
                                 : state.GetParticipantLabel(author->second, state.ownUserId.Copy());
    controller.GetStatusText().SetStatusText(
        name + " has a newer copy of " + item.GetDisplayName() +
        (isComing ? ". It is being downloaded." : ". Yours is the former one."));
}
