#include "common/shotgrid/ShotgunSessionMedia.h"

#include "common/foundations/Files.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/media/NewItem.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/SessionState.h"
#include "common/shotgrid/ShotgunSession.h"
#include "common/trackers/FirstFrame.h"
#include "common/trackers/HostedMedia.h"
#include "common/trackers/ReplyValues.h"
#include "common/trackers/StudioFile.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <ctime>
#include <utility>

using namespace ShotgunRequests;
using Entities = ShotgunNetwork::Entities;

namespace
{

bool IsHosted(const std::string& location)
{
    return (location.starts_with("http") || location.starts_with("ftp")) && MakeHostedAccount(location, {});
}

bool IsStudioFile(const std::string& location)
{
    return location.starts_with('/') &&
           ReadUnlessSilent({location}, [location] { return IsReadable(location); }).value_or(false);
}

/// A field holds a path or an address, or the site's record of a file: an upload, or one of the studio's own.
std::string ReadLocation(const JSONValue& version, const std::string& field)
{
    const JSONValue& value = Member(version, field);
    if (!value.IsObject())
        return ReadText(version, field);
    return MemberText(value, MemberText(value, "link_type") == "local" ? "local_path_linux" : "url");
}

/// The first frame of the first sequence that can be read here; empty when there is none.
std::string FindStudioFrames(const JSONValue& version, const std::string& fieldList)
{
    for (const std::string& field : SplitFieldList(fieldList))
        if (const std::string pattern = ReadLocation(version, field); pattern.starts_with('/')) {
            const auto find = [pattern] { return FindFirstFrame(pattern); };
            if (const std::string path = ReadUnlessSilent({pattern}, find).value_or(""); !path.empty())
                return path;
        }
    return "";
}

ShotgunFindRequest VersionsOfPlaylist(int projectId, int playlistId)
{
    ShotgunFindRequest find = VersionsWithMedia(projectId, playlistId);
    find.returnFields = {"entity", "playlists"};
    return find;
}

/// As the site calls it. The Version is one of that playlist.
std::string ReadPlaylistName(const JSONValue& version, int playlistId)
{
    for (const JSONValue& playlist : Member(version, "playlists").GetArray())
        if (ReadId(playlist) == playlistId)
            return ReadText(playlist, "name");
    return "";
}

} // namespace

bool ShotgunSessionMedia::IsVersionInSession(int versionId) const
{
    OrderedMovieList& playList = controller.GetState()->playList;
    return std::ranges::any_of(playList.GetPlayList(), [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return item->trackerIds.shotgunVersionId == versionId && !item->IsRefFile();
    });
}

bool ShotgunSessionMedia::IsAddingForUser() const
{
    return !addingPlaylistIds.empty() ||
           std::ranges::any_of(pendingVersions.waiting, &Pending::isAskedByUser);
}

void ShotgunSessionMedia::AddVersionToSession(int versionId, MovieIndex compareMovie)
{
    CompareWith(compareMovie, versionId);
    AddVersionsToSession({versionId});
}

void ShotgunSessionMedia::AddVersionsToSession(const std::vector<int>& versionIds)
{
    ++lastList;
    for (const int id : versionIds)
        FindVersionToAdd({id, -1, lastList});
}

void ShotgunSessionMedia::CompareWith(MovieIndex movie, int versionId)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    if (!playList.IsMovieIndexValid(movie) || !MayChangePlaylist(*controller.GetState()) ||
        playList.GetLockedEntry(movie)->trackerIds.shotgunVersionId == versionId)
        return;
    SessionOperations& operations = controller.GetOperations();
    operations.AddTrackerRecord({.movie = movie, .partnerShotgunVersionId = versionId});
    operations.LinkMovie(); // the session may have that Version already
}

void ShotgunSessionMedia::AddPlaylistToSession(int projectId, int playlistId, const std::string& name)
{
    if (!addingPlaylistIds.insert(playlistId).second)
        return;
    addRequests.FindAll(VersionsOfPlaylist(projectId, playlistId),
                        [this, playlistId, name](const Entities& versions) {
                            addingPlaylistIds.erase(playlistId);
                            if (!versions || versions->empty())
                                return onNotAdded();
                            ++lastList;
                            for (const JSONValue& version : *versions)
                                FindVersionToAdd({ReadId(version), playlistId, lastList},
                                                 name.empty() ? ReadPlaylistName(version, playlistId) : name);
                            AddPendingVersionsToSession();
                            onChanged();
                        });
}

void ShotgunSessionMedia::SyncPlaylistVersions()
{
    const ShotgunSession& session = ShotgunSession::GetInstance();
    if (!session.loggedIn || !MayChangePlaylist(*controller.GetState()))
        return;
    std::set<int> playlistsOfSite; // on another site the same id names something else
    for (const MovieListEntry& item : GetShotgunItems())
        if (session.IsOnSite(item.trackerIds.shotgunSource))
            playlistsOfSite.insert(item.trackerIds.shotgunPlayListId);
    for (const OrderedMovieList::ShotgunPlaylist& playlist :
         controller.GetState()->playList.GetShotgunPlaylistIds()) {
        const int id = playlist.playListId;
        if (!playlistsOfSite.contains(id) || !syncingPlaylistIds.insert(id).second)
            continue;
        refreshRequests.FindAll(
            VersionsOfPlaylist(playlist.projectId, id), [this, playlist](const Entities& versions) {
                syncingPlaylistIds.erase(playlist.playListId);
                const OrderedMovieList& playList = controller.GetState()->playList;
                if (!versions || std::ranges::count(playList.GetShotgunPlaylistIds(), playlist) == 0)
                    return;
                // A session file that is still being opened may bring them, with all that was set for them.
                if (controller.GetOperations().IsOpeningSessionFile())
                    return;
                const std::set<int> removed = playList.GetRemovedShotgunVersions();
                ++lastList;
                for (const JSONValue& version : *versions) {
                    const std::string name = ReadPlaylistName(version, playlist.playListId);
                    if (!removed.contains(ReadId(version)))
                        FindVersionToAdd({ReadId(version), playlist.playListId, lastList, false},
                                         playList.GroupExists(name) ? name : "");
                }
            });
    }
}

void ShotgunSessionMedia::Cancel()
{
    addRequests.CancelAll();
    refreshRequests.CancelAll();
    studioFiles.CancelAll();
    addingPlaylistIds.clear();
    syncingPlaylistIds.clear();
    pendingVersions.waiting.clear();
    refreshedMovies.clear();
}

void ShotgunSessionMedia::ResolveVersionMedia(int versionId, const std::string& fieldList, Purpose purpose,
                                              MediaHandler found)
{
    const bool isAdding = purpose == Purpose::Adding;
    ShotgunFindRequest find{"Version", SplitFieldList(fieldList), JSONValue::Array{Is("id", versionId)}};
    if (isAdding)
        find.returnFields.insert(find.returnFields.end(), {"project", "cached_display_name"});
    (isAdding ? addRequests : refreshRequests).Call(find.ToCall(), [=, this](const ShotgunReply& reply) {
        const std::vector<JSONValue> versions = reply.GetEntities();
        if (versions.empty()) // a Version that is gone has no address, which is an answer too
            return found(reply.HasEntities() && !isAdding ? std::optional(Media()) : std::nullopt);
        const JSONValue& version = versions.front();
        Media media{ReadText(version, "cached_display_name"), ReadId(Member(version, "project"))};
        media.fieldList = fieldList;
        for (const std::string& field : SplitFieldList(fieldList)) {
            const std::string location = ReadLocation(version, field);
            if (IsHosted(location) || (isAdding && IsStudioFile(location))) {
                media.location = location;
                media.fieldList = field; // another field may get a film later, with other pictures
                media.fileName = ReadText(Member(version, field), "name");
                media.fileId = ReadId(Member(version, field));
                return found(media);
            }
        }
        if (fieldList == UploadedMovieFields())
            return found(media);
        // Everybody can fetch an upload, so it goes before frames that only the studio has.
        ResolveVersionMedia(versionId, UploadedMovieFields(), purpose,
                            [=, version = JSONValue(version)](std::optional<Media> upload) {
                                if (isAdding && upload && upload->location.empty())
                                    upload->location = FindStudioFrames(version, fieldList);
                                found(upload);
                            });
    });
}

void ShotgunSessionMedia::FindVersionToAdd(Pending version, const std::string& group)
{
    if (!group.empty())
        version.groups.insert(group);
    std::list<Pending>& waiting = pendingVersions.waiting;
    const auto same = std::ranges::find(waiting, version.versionId, &Pending::versionId);
    if (same != waiting.end()) {
        same->isAskedByUser = same->isAskedByUser || version.isAskedByUser;
        return same->groups.merge(version.groups);
    }
    version.isAnswered = controller.GetState()->playList.ContainsShotgunVersion(version.versionId);
    if (version.isAnswered && (version.groups.empty() || !version.isAskedByUser))
        return; // the user may have taken it out of the group
    waiting.push_back(version);
    if (version.isAnswered)
        return;
    ResolveVersionMedia(version.versionId, PreferredMediaFields(), Purpose::Adding,
                        [this, version](const std::optional<Media>& media) {
                            if (!media || media->location.empty() || IsHosted(media->location))
                                return TakeAnswer(version.versionId, media);
                            ReadStudioFile(studioFiles, media->location, DescribeItem(version, *media),
                                           controller, [=, this](const NewItem& file) {
                                               TakeAnswer(version.versionId, media,
                                                          std::make_shared<NewItem>(file));
                                           });
                        });
}

void ShotgunSessionMedia::TakeAnswer(int versionId, const std::optional<Media>& media,
                                     std::shared_ptr<const NewItem> file)
{
    std::list<Pending>& waiting = pendingVersions.waiting;
    const auto pending = std::ranges::find(waiting, versionId, &Pending::versionId);
    if (pending == waiting.end())
        return;
    pending->isAnswered = true;
    pending->media = media;
    pending->file = std::move(file);
    AddPendingVersionsToSession();
}

void ShotgunSessionMedia::AddPendingVersionsToSession()
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    // What the session has already joins a group behind those before it, which join when they are numbered.
    const auto mayJoin = [&](const Pending& version) {
        return !playList.HasPendingEntries() || !playList.ContainsShotgunVersion(version.versionId);
    };
    const auto join = [&](const Pending& version) {
        if (playList.ContainsShotgunVersion(version.versionId))
            JoinGroups(version);
        else if (!(version.media && AddItem(version)) && version.isAskedByUser)
            onNotAdded();
    };
    if (pendingVersions.JoinAnswered(*controller.GetState(), join, mayJoin))
        onChanged();
}

void ShotgunSessionMedia::JoinGroups(const Pending& version)
{
    const SessionState& state = *controller.GetState();
    if (!MayChangePlaylist(state))
        return;
    const MovieIndex movie = state.playList.FindEntryByShotgunVersionId(version.versionId)->movieIndex;
    for (const std::string& group : version.groups) {
        controller.GetOperations().AddPlaylistGroup(group);
        controller.GetOperations().AddMoviesToGroup(group, {movie});
    }
}

HostedMediaSettings ShotgunSessionMedia::GetHostedSettings() const
{
    const ApplicationPreferences settings = Preferences::GetInstance().Copy();
    return {.watermark = settings.WatermarkShotgunHostedMedia,
            .temporary = settings.ShotgunAutoDeleteFiles,
            .encrypt = settings.ShotgunEncryptAtRest,
            .useProxy = settings.ShotgunConnectViaProxy,
            .requireLogin = settings.ShotgunForceGuestsToAuthenticate,
            .isOffline = controller.GetState()->IsOffline()};
}

/// Files that are kept are named after their items, so those get names that differ.
std::string ShotgunSessionMedia::MakeItemName(const Media& media, const FileTransferAccount& account)
{
    const bool urlNamesFile = !GetFileExtension(account.url.fileName).empty() || media.fileName.empty();
    const std::string fileName = urlNamesFile ? account.url.fileName : media.fileName;
    if (media.name.empty())
        return fileName;
    std::string name = media.name;
    if (!account.randomNames) {
        name = StringToLower(media.name);
        for (int number = 1; !usedFileNames.insert(name).second; ++number)
            name = StringToLower(media.name) + FormatText("(%d)", number);
    }
    const std::string extension = GetFileExtension(fileName);
    return extension.empty() ? name : name + "." + extension;
}

AddMovieOptions ShotgunSessionMedia::DescribeItem(const Pending& version, const Media& media)
{
    AddMovieOptions options;
    options.keepWhenMissing = true;
    options.ownerShouldAutomaticallyDownload = options.guestShouldAutomaticallyDownload = true;
    options.trackerIds.shotgunProjectId = media.projectId;
    options.trackerIds.shotgunVersionId = version.versionId;
    options.trackerIds.shotgunPlayListId = version.playlistId;
    options.trackerIds.shotgunSource = ShotgunSession::GetInstance().host;
    options.trackerRefreshTime = static_cast<int>(std::time(nullptr));
    return options;
}

/// A Version without usable media joins by its name alone, for the user to locate.
bool ShotgunSessionMedia::AddItem(const Pending& version)
{
    SessionState& state = *controller.GetState();
    if (!MayChangePlaylist(state))
        return false;
    const Media& media = *version.media;
    AddMovieOptions options = DescribeItem(version, media);
    const bool isHosted = IsHosted(media.location);
    if (isHosted) {
        const auto account = options.transferAccount = MakeHostedAccount(media.location, GetHostedSettings());
        account->cookieLine = ShotgunSession::GetInstance().GetCookieLine(media.location);
        account->trackerFieldList = media.fieldList;
        account->trackerFileId = std::to_string(media.fileId);
        options.fileName = MakeItemName(media, *account);
    } else if (media.location.empty()) {
        options.fileName = media.name;
    }

    SessionOperations& operations = controller.GetOperations();
    for (const std::string& group : version.groups)
        operations.AddPlaylistGroup(group);
    operations.AddMovies(isHosted ? "" : media.location, options,
                         {version.groups.begin(), version.groups.end()}, version.file.get());
    return state.playList.ContainsShotgunVersion(version.versionId); // else another one has its file
}
