#pragma once

#include "common/ftrack/FtrackQueries.h"
#include "common/ftrack/FtrackRecords.h"
#include "common/trackers/TrackerRequests.h"

#include <functional>
#include <string>
#include <vector>

class FtrackReply;
class IFtrackOwner;
struct FtrackConnection;

/// Asks ftrack for what one window shows, and holds the answers. Nothing here waits: a request empties its
/// list, and the owner is told when that has been filled. The answer to an older request for the same list
/// never arrives. GUI thread.
class FtrackClient
{
public:
    explicit FtrackClient(IFtrackOwner& owner) : owner(owner) {}

    void Login(const FtrackConnection& connection); ///< for all clients
    void CancelLogin();                             ///< if this one has begun it

    void RequestProjects();
    void RequestReviewSessions(const std::string& projectId, const FtrackListing& listing);
    void RequestLists(const std::string& projectId, const FtrackListing& listing);
    /// `query`: one of FtrackQueries that asks for versions.
    void RequestVersions(const std::string& query);
    /// With their notes. `arrived` hears of each, also of one that has nothing to play and is not listed.
    void RequestVersionsById(const std::vector<std::string>& ids,
                             std::function<void(const FtrackVersion&)> arrived);
    void RequestNotes(const std::vector<std::string>& ids); ///< into `notes`
    /// The user has left the list: neither it nor notes or pictures for it are waited for any longer.
    void CancelPendingRequests();
    bool IsUpdating() const;
    bool HasFailed() const { return hasFailed; } ///< what was asked for last has not arrived

    /// The bytes of the image file; none after a failure.
    void RequestThumbnail(const std::string& id, int size, std::function<void(const std::string&)> deliver);

    // An empty record when there is none.
    const FtrackVersion& FindVersion(const std::string& id) const;
    const FtrackProject& FindProject(const std::string& id) const;
    void AddNoteIdToVersion(const std::string& noteId, const std::string& versionId);

    // In the server's order
    std::vector<FtrackProject> projects;
    std::vector<FtrackReviewList> reviewSessions, lists;
    std::vector<FtrackVersion> versions;
    std::vector<FtrackNote> notes;

private:
    using Reader = std::function<void(const FtrackReply&)>;
    void Ask(TrackerRequests& requests, const std::vector<std::string>& queries, Reader read);
    void AskForPage(const std::string& query, Reader read);
    void RequestNotesOf(const FtrackVersion& version);

    IFtrackOwner& owner;
    bool hasFailed = false;
    TrackerRequests loginRequests, projectRequests, listRequests, noteRequests, thumbnailRequests;
};

// What a server that pages does with a listing, for lists that came whole.
std::vector<FtrackProject> FilterProjects(std::vector<FtrackProject> projects, const FtrackListing& listing);
std::vector<FtrackReviewList> FilterLists(std::vector<FtrackReviewList> lists, const FtrackListing& listing);
std::vector<FtrackVersion> FilterVersions(std::vector<FtrackVersion> versions, const FtrackListing& listing);
