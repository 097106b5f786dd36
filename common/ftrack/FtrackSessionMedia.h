#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/ftrack/FtrackLocalFileResolver.h"
#include "common/ftrack/FtrackLogin.h"
#include "common/ftrack/FtrackRecords.h"
#include "common/trackers/JoinOrder.h"
#include "common/trackers/TrackerRequests.h"

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

class FtrackReply;
class SessionController;
struct AddMovieOptions;
struct HostedMediaSettings;
struct MovieListEntry;
struct NewItem;

/// Brings ftrack's versions into the session and keeps their media within reach. A version's media is a file
/// that can be read here, a file that the event hub knows, or a download whose signed address has to be
/// renewed now and then. There is one for the session. GUI thread.
class FtrackSessionMedia
{
public:
    explicit FtrackSessionMedia(SessionController& controller, FtrackLocalFileResolver::Times hubTimes = {});

    // -- Adding (FtrackSessionMedia.cpp). A version joins once, and downloads in the order of their list.

    /// `compareMovie`: the item that it is to be shown beside, if any; also when the session has it already.
    void AddVersionToSession(FtrackVersion version, MovieIndex compareMovie = MovieIndex_Invalid);
    /// Versions of which nothing is known yet.
    void AddVersionsToSession(const std::vector<std::string>& ids);
    /// `failed` is called when the list could not be read.
    void AddListToSession(const std::string& listId, std::function<void()> failed);
    void AddReviewSessionToSession(const std::string& reviewSessionId, std::function<void()> failed);
    bool IsVersionInSessionOrPending(const std::string& versionId) const;
    bool IsAdding() const;        ///< something that the user asked for is still on its way
    bool HasPendingMedia() const; ///< something is still waited for
    /// Those whose media is known join. While the session goes on line they wait: call it again after that.
    void AddAnsweredVersions();
    void ForgetSession(); ///< nothing that is waited for joins the next one

    std::function<void()> onChanged = [] {}; ///< a version has joined, or will not after all
    /// None of a version's media could be reached.
    std::function<void(const std::string& name)> onNotAdded = [](const std::string&) {};

    // -- Renewing (FtrackSessionRefresh.cpp)

    /// Asks for new addresses where they are older than five minutes, and completes the items that a link
    /// has named by their version alone. With `prompt` only items that were never asked for; the result is
    /// then whether the user should be asked to log in for them. Without a log-in nothing is sent.
    bool RefreshSessionMedia(bool prompt);

private:
    struct Waiting {
        FtrackVersion version;
        int list = 0;              ///< of versions that were asked for together
        std::function<bool()> add; ///< once its media is known; false when that cannot join
        bool isAtHub = false;      ///< the hub's answer tells its media

        bool IsAnswered() const { return add != nullptr; }
    };

    // These notice when the server refuses the log-in.
    void Ask(TrackerRequests& lane, const std::vector<std::string>& queries,
             std::function<void(const FtrackReply&)> read);
    void AskForUrl(const std::string& componentId, TrackerRequests::Handler handler);

    void AddVersion(FtrackVersion version, int list);
    void CompareWith(MovieIndex movie, const std::string& versionId);
    void AddWhole(const std::string& query, std::function<void()> failed);
    bool AddHosted(const FtrackVersion& version, const std::string& url);
    /// It joins when its file has been read.
    void ReadFile(Waiting& version, const std::string& path, const AddMovieOptions& options);
    bool AddItem(const std::string& path, const AddMovieOptions& options, const NewItem* readAhead = nullptr);
    void ResolveFtrackComponent(const FtrackVersion& version);
    void TakeResolvedFile(const FtrackVersion& version, const std::string& path);

    void RequestVersionAgain(const std::string& versionId);
    void CompleteItems(const std::string& versionId, const FtrackReply& reply);
    void RequestFreshUrl(MovieIndex movie, const std::string& versionId, const std::string& componentId);
    void TakeFreshUrl(MovieIndex movie, const std::string& url);

    std::vector<MovieIndex> FindItems(const std::string& versionId) const;
    void Change(MovieIndex movie, const std::function<void(MovieListEntry&)>& change);
    void AskAgainLater(MovieIndex movie); ///< in five minutes
    HostedMediaSettings GetHostedSettings() const;

    SessionController& controller;
    const FtrackLocalFileResolver::Times hubTimes;
    JoinOrder<Waiting> sessionVersions; ///< whose address is asked for
    int lastList = 0;
    /// Versions whose file the event hub is being asked for.
    std::set<std::string> versionsAtHub;
    std::set<std::string> queriedVersions; ///< that are asked for again
    /// Items whose address is being asked for.
    std::set<MovieIndex> refreshedMovies;
    std::unique_ptr<FtrackLocalFileResolver> resolver;
    FtrackConnection hubLogin; ///< with which the resolver was made
    TrackerRequests listRequests, requests;
};
