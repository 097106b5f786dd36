// The methods of ShotGrid's API and their arguments. Nothing is sent here: see ShotgunNetwork.h.
//
//     ShotgunFindRequest find{"Note", {"content"}, JSONValue::Array{Is("id", 7)}};
//     const std::string body = find.ToCall().GetBody(sessionToken);
#pragma once

#include "common/foundations/JSONValue.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

struct ShotgunCall {
    std::string method;
    JSONValue::Object arguments; ///< left out when there are none

    /// Without a token for the methods that log in.
    std::string GetBody(const std::optional<std::string>& sessionToken) const;
};

struct ShotgunSort {
    std::string fieldName; ///< empty: in the site's own order
    bool ascending = true;
};

/// One page of the entities that meet all conditions.
struct ShotgunFindRequest {
    std::string entityType;
    std::vector<std::string> returnFields;
    std::optional<JSONValue::Array> conditions;
    ShotgunSort sort;
    int page = 1, entitiesPerPage = 200;

    ShotgunCall ToCall() const;
};

using ShotgunFieldValues = std::vector<std::pair<std::string, JSONValue>>;

namespace ShotgunRequests
{

JSONValue EntityRef(const std::string& type, int id);
JSONValue Condition(const std::string& path, const char* relation, JSONValue value);
JSONValue Is(const std::string& path, JSONValue value);

ShotgunCall Info();
ShotgunCall TokenForUser(const std::string& login, const std::string& password, const std::string& code);
ShotgunCall TokenForScript(const std::string& name, const std::string& key);
ShotgunCall Create(const std::string& entityType, const ShotgunFieldValues& fields);
ShotgunCall Update(const std::string& entityType, int id, const ShotgunFieldValues& fields);
ShotgunCall Delete(const std::string& entityType, int id);
ShotgunCall ReadStatusSchema(int projectId); ///< -1: that of the site

// -- Versions and their media. Field lists are names with commas between them; the first usable field wins.

std::vector<std::string> SplitFieldList(const std::string& list);
std::string UploadedMovieFields();  ///< the site's own fields, in the order that the user prefers
std::string PreferredMediaFields(); ///< the user's own fields, when there are any; else the site's
/// Without return fields: the project's Versions that have media. Those of a playlist in its order, else
/// (-1) all, the newest first.
ShotgunFindRequest VersionsWithMedia(int projectId, int playlistId);
/// Takes the user's own fields out of the conditions: a site that lacks one refuses the whole request. False
/// when there are none in it.
bool LeaveOutOwnFields(ShotgunFindRequest& find);

} // namespace ShotgunRequests
