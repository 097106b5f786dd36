#include "common/ftrack/FtrackQueries.h"

#include "common/foundations/Text.h"

#include <algorithm>
#include <cctype>
#include <ctime>

namespace
{

const std::string versionHead = "id, status.name, thumbnail_id, link, date, user.first_name, ";
const std::string versionNotes = "user.last_name, notes.id, notes.in_reply_to_id, ";
const std::string moreOfNotes = "notes.parent_type, notes.in_reply_to_id, ";
const std::string componentDetails = "components.metadata.key, components.metadata.value, "
                                     "components.component_locations.resource_identifier, "
                                     "components.component_locations.location.label";

std::string Quoted(std::string text)
{
    ReplaceAll(text, "\\", "\\\\");
    ReplaceAll(text, "\"", "\\\"");
    return "\"" + text + "\"";
}

/// Real ids need no quotes, but links and session files can name anything.
std::string Id(const std::string& id)
{
    const auto isPlain = [](unsigned char character) { return std::isalnum(character) || character == '-'; };
    return !id.empty() && std::ranges::all_of(id, isPlain) ? id : Quoted(id);
}

bool IsPaged(const FtrackListing& listing)
{
    return listing.pageSize != -1;
}

std::string AddFilterAndPaging(std::string query, const FtrackListing& listing, const std::string& searched,
                               const std::string& order = "")
{
    if (!IsPaged(listing))
        return query;
    if (!listing.searchText.empty())
        query += " and " + searched + " like " + Quoted("%" + listing.searchText + "%");
    return query + order + FormatText(" offset %d limit %d", listing.offset, listing.pageSize);
}

std::string PageOfVersions(const std::string& noteFields, const std::string& condition,
                           const FtrackListing& listing)
{
    const char* const order = listing.sort == FtrackSort::ByStatus ? " order by status.name"
                              : listing.sort == FtrackSort::ByName ? " order by asset.name"
                                                                   : " order by date descending";
    return AddFilterAndPaging("select " + versionHead + noteFields + "components.name, components.size, " +
                                  componentDetails + " from AssetVersion where " + condition +
                                  " and components.size > 0",
                              listing, listing.searchByStatus ? "status.name" : "asset.name", order);
}

/// The fields of the versions that an entity reaches by that path.
std::string SelectVersionsAt(const std::string& path)
{
    std::string fields = versionHead + versionNotes + moreOfNotes + "components.name, " + componentDetails;
    ReplaceAll(fields, ", ", ", " + path + ".");
    return "select " + path + "." + fields;
}

/// In UTC, as the server counts its days.
std::string GetDay(int daysFromToday)
{
    const std::time_t time = std::time(nullptr) + daysFromToday * std::time_t(24 * 60 * 60);
    std::tm day{};
    gmtime_r(&time, &day);
    return FormatText("%04d-%02d-%02d", day.tm_year + 1900, day.tm_mon + 1, day.tm_mday);
}

} // namespace

namespace FtrackQueries
{

std::string User(const std::string& userName)
{
    return "select id from User where username is " + Quoted(userName);
}

std::string Projects()
{
    return "select id, name, thumbnail_id, status, project_schema._version_workflow.statuses.name from "
           "Project";
}

std::string ReviewSessions(const std::string& projectId, const FtrackListing& listing)
{
    std::string query =
        "select id, name, end_date, start_date from ReviewSession where project_id is " + Id(projectId);
    // A day counts as its midnight, and many reviews are held on the day on which they begin or end.
    if (!listing.all && IsPaged(listing))
        query += " and (start_date < " + GetDay(1) + ") and (end_date >= " + GetDay(0) + ")";
    return AddFilterAndPaging(query, listing, "name");
}

std::string Lists(const std::string& projectId, const FtrackListing& listing)
{
    std::string query = "select id, name, is_open from AssetVersionList where project_id is " + Id(projectId);
    if (!listing.all && IsPaged(listing))
        query += " and is_open is true";
    return AddFilterAndPaging(query, listing, "name");
}

std::string ProjectVersions(const std::string& projectId, const FtrackListing& listing)
{
    return PageOfVersions("notes.parent_type, " + versionNotes,
                          "(asset.context_id is " + Id(projectId) + " or asset.parent.project_id is " +
                              Id(projectId) + ")",
                          listing);
}

std::string ListVersions(const std::string& listId, const FtrackListing& listing)
{
    return PageOfVersions(versionNotes + moreOfNotes, "lists.id is " + Id(listId), listing);
}

std::string ReviewSessionVersions(const std::string& reviewSessionId, const FtrackListing& listing)
{
    return PageOfVersions(versionNotes + moreOfNotes,
                          "review_session_objects.review_session.id is " + Id(reviewSessionId), listing);
}

std::string Version(const std::string& id)
{
    return "select " + versionHead + versionNotes + "components.name, " + componentDetails +
           " from AssetVersion where id is " + Id(id);
}

std::string WholeList(const std::string& listId)
{
    return SelectVersionsAt("items") + " from AssetVersionList where id is  " + Id(listId);
}

std::string WholeReviewSession(const std::string& reviewSessionId)
{
    return SelectVersionsAt("review_session_objects.asset_version") + " from ReviewSession where id is " +
           Id(reviewSessionId);
}

std::string Notes(const std::vector<std::string>& ids)
{
    std::string query =
        "select id, author.id, author.thumbnail_id, author.first_name, author.last_name, content, date,  "
        "note_components.component_id, replies.note_components.component_id, replies.id, replies.content, "
        "replies.date, replies.author.id, replies.author.thumbnail_id, replies.author.first_name, "
        "replies.author.last_name from Note";
    for (const std::string& id : ids)
        query += (&id == &ids.front() ? " where id is " : " or id is ") + Id(id);
    return query;
}

std::string NotesOfVersion(const std::string& versionId)
{
    return "select id, content, user_id, note_components.component_id from Note where parent_id is " +
           Id(versionId);
}

std::string NoteCategory()
{
    return "select id from NoteCategory where name is " + Quoted(noteCategoryName);
}

} // namespace FtrackQueries
