#include "common/ftrack/FtrackClient.h"

#include "common/foundations/Text.h"
#include "common/ftrack/FtrackLogin.h"
#include "common/ftrack/FtrackNetwork.h"
#include "common/ftrack/FtrackReply.h"
#include "common/ftrack/IFtrackOwner.h"
#include "common/preferences/Preferences.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{

template <class Record> const Record& FindById(const std::vector<Record>& records, const std::string& id)
{
    static const Record none;
    const auto found = std::ranges::find(records, id, &Record::id);
    return found == records.end() ? none : *found;
}

template <class Record> void ReadAll(const FtrackReply& reply, Record (*read)(const FtrackReply::Entity&),
                                     std::vector<Record>& records)
{
    for (const FtrackReply::Entity& entity : reply.GetEntities())
        if (Record record = read(entity); !record.id.empty())
            records.push_back(std::move(record));
}

bool IsFound(const std::string& text, const FtrackListing& listing)
{
    return FoldCase(text).find(FoldCase(listing.searchText)) != std::string::npos;
}

} // namespace

void FtrackClient::Login(const FtrackConnection& connection)
{
    FtrackLogin::GetInstance().loginRunning = true;
    loginRequests.CancelAll();
    loginRequests.Send(
        FtrackNetwork::QueryLane(),
        FtrackNetwork::Query(connection, {FtrackQueries::User(connection.userName)}),
        [this, connection](const TrackerReply& answer) {
            const FtrackReply reply(answer);
            const std::vector<FtrackReply::Entity> users = reply.GetEntities();
            const std::string userId = users.empty() ? "" : users.front().Text("id");
            FtrackLogin& login = FtrackLogin::GetInstance();
            if (!userId.empty()) {
                login.connection = connection;
                login.userId = userId;
                login.loggedIn = true;
            }
            login.loginRunning = false;
            Preferences::GetInstance().Set(&ApplicationPreferences::ftrackLastLoginSuccessful,
                                           !userId.empty());
            using enum IFtrackOwner::LoginResult;
            owner.LoginDone(!userId.empty() ? Succeeded : answer.transferred ? Refused : NoAnswer);
        });
}

void FtrackClient::CancelLogin()
{
    if (loginRequests.Count() == 0)
        return;
    loginRequests.CancelAll();
    FtrackLogin::GetInstance().loginRunning = false;
}

void FtrackClient::Ask(TrackerRequests& requests, const std::vector<std::string>& queries, Reader read)
{
    hasFailed = false;
    requests.Send(FtrackNetwork::QueryLane(), FtrackNetwork::Query(queries),
                  [this, read = std::move(read)](const TrackerReply& answer) {
                      const FtrackReply reply(answer);
                      hasFailed = !reply.HasResults();
                      read(reply);
                      FtrackLogin::GetInstance().IsEndedBy(answer);
                      owner.ListsChanged();
                  });
}

void FtrackClient::AskForPage(const std::string& query, Reader read)
{
    CancelPendingRequests();
    Ask(listRequests, {query}, [this, read = std::move(read)](const FtrackReply& reply) {
        read(reply);
        if (const std::optional<int> offset = reply.GetNextPageOffset())
            owner.NextPageStartsAt(*offset);
    });
}

void FtrackClient::RequestProjects()
{
    projectRequests.CancelAll();
    projects.clear();
    Ask(projectRequests, {FtrackQueries::Projects()},
        [this](const FtrackReply& reply) { ReadAll(reply, ReadProject, projects); });
}

void FtrackClient::RequestReviewSessions(const std::string& projectId, const FtrackListing& listing)
{
    reviewSessions.clear();
    AskForPage(FtrackQueries::ReviewSessions(projectId, listing),
               [this](const FtrackReply& reply) { ReadAll(reply, ReadReviewSession, reviewSessions); });
}

void FtrackClient::RequestLists(const std::string& projectId, const FtrackListing& listing)
{
    lists.clear();
    AskForPage(FtrackQueries::Lists(projectId, listing),
               [this](const FtrackReply& reply) { ReadAll(reply, ReadList, lists); });
}

void FtrackClient::RequestVersions(const std::string& query)
{
    versions.clear();
    AskForPage(query, [this](const FtrackReply& reply) {
        const FtrackComponentChoice choice = FtrackComponentChoice::FromPreferences();
        for (const FtrackReply::Entity& entity : reply.GetEntities())
            if (FtrackVersion version = ReadVersion(entity, choice); version.IsComplete())
                versions.push_back(std::move(version));
    });
}

void FtrackClient::RequestVersionsById(const std::vector<std::string>& ids,
                                       std::function<void(const FtrackVersion&)> arrived)
{
    CancelPendingRequests();
    versions.clear();
    std::vector<std::string> queries;
    for (const std::string& id : ids)
        if (const std::string query = FtrackQueries::Version(id); std::ranges::count(queries, query) == 0)
            queries.push_back(query);
    if (queries.empty())
        return;
    Ask(listRequests, queries, [this, arrived = std::move(arrived)](const FtrackReply& reply) {
        const FtrackComponentChoice choice = FtrackComponentChoice::FromPreferences();
        for (const FtrackReply::Entity& entity : reply.GetEntities()) {
            FtrackVersion version = ReadVersion(entity, choice);
            version.notesLoaded = version.noteIds.empty();
            arrived(version);
            if (!version.IsComplete())
                continue;
            if (!version.notesLoaded)
                RequestNotesOf(version);
            versions.push_back(std::move(version));
        }
    });
}

void FtrackClient::RequestNotesOf(const FtrackVersion& asked)
{
    Ask(noteRequests, {FtrackQueries::Notes(asked.noteIds)}, [this, id = asked.id](const FtrackReply& reply) {
        for (FtrackVersion& version : versions)
            if (version.id == id) {
                version.notes = ReadNotes(reply);
                version.notesLoaded = reply.HasResults();
            }
    });
}

void FtrackClient::RequestNotes(const std::vector<std::string>& ids)
{
    noteRequests.CancelAll();
    notes.clear();
    if (!ids.empty())
        Ask(noteRequests, {FtrackQueries::Notes(ids)},
            [this](const FtrackReply& reply) { notes = ReadNotes(reply); });
}

void FtrackClient::CancelPendingRequests()
{
    listRequests.CancelAll();
    noteRequests.CancelAll();
    thumbnailRequests.CancelWaiting();
    hasFailed = false;
}

bool FtrackClient::IsUpdating() const
{
    return projectRequests.Count() + listRequests.Count() + noteRequests.Count() > 0;
}

void FtrackClient::RequestThumbnail(const std::string& id, int size,
                                    std::function<void(const std::string&)> deliver)
{
    thumbnailRequests.Send(
        FtrackNetwork::ThumbnailLane(), FtrackNetwork::GetThumbnail(id, size),
        [deliver = std::move(deliver)](const TrackerReply& reply) { deliver(reply.Ok() ? reply.text : ""); });
}

const FtrackVersion& FtrackClient::FindVersion(const std::string& id) const
{
    return FindById(versions, id);
}

const FtrackProject& FtrackClient::FindProject(const std::string& id) const
{
    return FindById(projects, id);
}

void FtrackClient::AddNoteIdToVersion(const std::string& noteId, const std::string& versionId)
{
    for (FtrackVersion& version : versions)
        if (version.id == versionId)
            version.noteIds.push_back(noteId);
}

std::vector<FtrackProject> FilterProjects(std::vector<FtrackProject> projects, const FtrackListing& listing)
{
    std::erase_if(projects, [&](const FtrackProject& project) {
        return !IsFound(project.name, listing) || !(listing.all || project.active);
    });
    std::ranges::stable_sort(projects, {}, &FtrackProject::name);
    return projects;
}

std::vector<FtrackReviewList> FilterLists(std::vector<FtrackReviewList> lists, const FtrackListing& listing)
{
    std::erase_if(lists, [&](const FtrackReviewList& list) {
        return !IsFound(list.name, listing) || !(listing.all || list.open);
    });
    return lists;
}

std::vector<FtrackVersion> FilterVersions(std::vector<FtrackVersion> versions, const FtrackListing& listing)
{
    std::erase_if(versions, [&](const FtrackVersion& version) {
        return !IsFound(listing.searchByStatus ? version.statusName : version.name, listing);
    });
    if (listing.sort == FtrackSort::ByDate)
        std::ranges::stable_sort(versions, std::greater(), &FtrackVersion::dateTime);
    else
        std::ranges::stable_sort(versions, {},
                                 listing.sort == FtrackSort::ByName ? &FtrackVersion::name
                                                                    : &FtrackVersion::statusName);
    return versions;
}
