#pragma once

#include "common/shotgrid/ShotgunNetwork.h"
#include "common/shotgrid/ShotgunRecords.h"

#include <functional>
#include <string>
#include <vector>

class ShotgunSite;

/// Which of a project's playlists or Versions the user wants to see.
struct ShotgunListing {
    static constexpr int allResults = -1;

    int projectId = -1;
    int playlistId = -1;           ///< only its Versions
    ShotgunEntityRef linkedEntity; ///< when set: only its Versions,
    int excludedVersionId = -1;    ///< and not this one
    std::string searchText;
    bool searchByStatus = false, sortPlaylistsByDate = false;
    int page = 1;
    /// The site searches and sorts what comes in pages. When all results are asked for at once, the Get…
    /// functions search and sort them here.
    int pageSize = allResults;

    bool IsPaged() const { return pageSize > 0; }
};

/// Asks ShotGrid for what one window shows, and holds the answers. Nothing here waits: a request empties its
/// list, and `onChanged` is called when that has been filled, or has failed. The answer to an older request
/// for the same list never arrives. GUI thread.
class ShotgunClient
{
public:
    ShotgunClient(const ShotgunSite& site, ShotgunPriority priority, std::function<void()> onChanged);

    void FindProjects(); ///< the known ones stay until the answer is there
    void FindPlaylists(const ShotgunListing& listing);
    void FindVersions(const ShotgunListing& listing);
    void FindVersionsById(const std::vector<int>& ids); ///< each with its notes and their attachments
    /// The user has left the list: neither it nor pictures for it are waited for any longer.
    void CancelPendingRequests();
    void Forget(); ///< everything, at a log-out

    bool IsUpdating() const { return projectRequests.IsBusy() || listRequests.IsBusy(); }
    bool HasFailed() const { return hasFailed; } ///< a part of what was asked for last is missing
    int GetPageCount() const { return pageCount; }

    std::vector<ShotgunProject> GetProjects(const std::string& searchText = "") const;
    std::vector<ShotgunPlaylist> GetPlaylists(const ShotgunListing& listing) const;
    std::vector<ShotgunVersion> GetVersions(const ShotgunListing& listing) const;
    const ShotgunVersion& FindVersion(int id) const; ///< one without an id when there is none
    std::string FindPlaylistName(int id) const;

    /// Takes the bytes of the image file; none after a failure.
    using DeliverBytes = std::function<void(const std::string&)>;
    void DownloadThumbnail(const ShotgunPicture& picture, DeliverBytes deliver);

private:
    void BeginList();
    void FindList(ShotgunFindRequest find, const ShotgunListing& listing,
                  std::function<void(const JSONValue&)> take);
    void FindNotes(int versionId);
    void FindAttachments(int versionId);
    ShotgunVersion& GetStored(int versionId);
    void Fail();
    void DownloadAnew(const ShotgunPicture& picture, const DeliverBytes& deliver);

    const ShotgunSite& site;
    const std::function<void()> onChanged;
    std::vector<ShotgunProject> projects;
    std::vector<ShotgunPlaylist> playlists;
    std::vector<ShotgunVersion> versions;
    int pageCount = 1;
    bool hasFailed = false;
    ShotgunNetwork projectRequests, listRequests, thumbnailRequests;
};
