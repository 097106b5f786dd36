#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/shotgrid/ShotgunNetwork.h"
#include "common/trackers/JoinOrder.h"
#include "common/trackers/PublishRun.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

class FileTransferAccount;
class SessionController;
struct AddMovieOptions;
struct HostedMediaSettings;
struct MovieListEntry;
struct NewItem;

/// Brings ShotGrid's Versions into the session and keeps their media within reach. A Version's media is a
/// file that can be read here, or a download whose signed address has to be renewed now and then. There is
/// one for the session. GUI thread.
class ShotgunSessionMedia
{
public:
    explicit ShotgunSessionMedia(SessionController& controller) : controller(controller) {}

    // -- Adding (ShotgunSessionMedia.cpp). A Version joins once, and Versions join in the order of their
    // list.

    /// `compareMovie`: the item that it is to be shown beside, if any; also when the session has it already.
    void AddVersionToSession(int versionId, MovieIndex compareMovie = MovieIndex_Invalid);
    void AddVersionsToSession(const std::vector<int>& versionIds);
    /// `name`: of the group that its Versions join; empty: as the site calls the playlist.
    void AddPlaylistToSession(int projectId, int playlistId, const std::string& name);
    /// Adds the Versions that have joined the session's playlists on the site, but none that was removed
    /// here.
    void SyncPlaylistVersions();
    bool IsVersionInSession(int versionId) const;
    bool IsAdding() const { return !addingPlaylistIds.empty() || !pendingVersions.waiting.empty(); }
    bool IsAddingForUser() const; ///< and the user has asked for some of it
    /// Those whose media is known join. While the session goes on line they wait: call it again after that.
    void AddPendingVersionsToSession();
    void Cancel(); ///< everything, at a log-out and when the session ends

    std::function<void()> onChanged = [] {}; ///< a Version has joined, or will not after all
    /// Something that the user asked for could not be added.
    std::function<void()> onNotAdded = [] {};
    std::function<void()> onNotFetched = [] {}; ///< the site has not given the media of an item

    // -- Items that are in the session (ShotgunSessionRefresh.cpp)

    /// Makes the item that Version of this site, for this participant. False when the item is gone.
    bool LinkMovie(MovieIndex movie, int projectId, int versionId);
    /// Asks for new addresses where they are older than five minutes, and tells them to the others.
    /// `ended` is told whether every one that was asked for has come; its owner may be gone by then.
    void RefreshSessionMedia(PublishRun::Ended ended = [](bool) {});
    /// While logged out: whether items have come for which the user has not yet been asked to log in.
    bool TakeItemsThatNeedLogin();
    /// Makes all addresses due for RefreshSessionMedia. False when there are none.
    bool MarkHostedUrlsAsExpired();
    /// After a log-in: the media that only the site itself gives out, and that is still missing.
    void RefetchMissingSessionMedia();
    /// Downloads the media of an item that everybody fetches with a log-in of their own.
    void RefreshMovieUrl(MovieIndex movie);
    /// The user has turned the proxy on: downloads that have failed start again through it.
    void RetryShotgunDownloads();

private:
    /// What the site has said about a Version.
    struct Media {
        std::string name;
        int projectId = -1;
        std::string location;  ///< an address or a path; empty when no field has a usable one
        std::string fileName;  ///< of the upload; an address need not end in it
        std::string fieldList; ///< that gave the location, or was searched in vain
        int fileId = -1;       ///< of the upload; -1 when the site does not tell it
    };
    using MediaHandler = std::function<void(const std::optional<Media>&)>;
    enum class Purpose { Adding, Renewing }; ///< for renewing only addresses count
    /// Looks through the fields, and then through the site's own. Nothing for a failure or an unknown
    /// Version.
    void ResolveVersionMedia(int versionId, const std::string& fieldList, Purpose purpose,
                             MediaHandler found);

    struct Pending {
        int versionId = -1, playlistId = -1;
        int list = 0; ///< of Versions that were asked for together
        bool isAskedByUser = true;
        std::set<std::string> groups = {}; ///< that it joins, also when the session has it already
        bool isAnswered = false;
        std::optional<Media> media = {};
        std::shared_ptr<const NewItem> file = {}; ///< of the studio, once it has been read

        bool IsAnswered() const { return isAnswered; }
    };
    void CompareWith(MovieIndex movie, int versionId);
    void FindVersionToAdd(Pending version, const std::string& group = "");
    static AddMovieOptions DescribeItem(const Pending& version, const Media& media);
    void TakeAnswer(int versionId, const std::optional<Media>& media,
                    std::shared_ptr<const NewItem> file = {});
    void JoinGroups(const Pending& version);
    bool AddItem(const Pending& version);
    std::string MakeItemName(const Media& media, const FileTransferAccount& account);
    HostedMediaSettings GetHostedSettings() const;

    enum class Renewal { Announced, Private };
    void RefreshVersionMedia(const MovieListEntry& item, Renewal renewal,
                             std::optional<PublishRun::Step> step = {});
    void TakeFreshUrl(const MovieListEntry& item, const Media& media, Renewal renewal);
    std::vector<MovieListEntry> GetShotgunItems() const; ///< copies, in play order

    SessionController& controller;
    std::set<int> addingPlaylistIds, syncingPlaylistIds;
    JoinOrder<Pending> pendingVersions;
    int lastList = 0;
    std::set<std::string> usedFileNames;
    /// Items whose address is being asked for, and who waits for it.
    std::map<MovieIndex, std::vector<PublishRun::Step>> refreshedMovies;
    TrackerRequests studioFiles; ///< that are being read
    ShotgunNetwork addRequests{ShotgunPriority::Adding}, refreshRequests{ShotgunPriority::Browser};
};
