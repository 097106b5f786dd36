#include "common/shotgrid/ShotgunRequests.h"

#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"

#include <algorithm>

using Array = JSONValue::Array;
using Object = JSONValue::Object;

namespace
{

JSONValue Group(const char* logicalOperator, Array conditions)
{
    return Object{{"logical_operator", logicalOperator}, {"conditions", std::move(conditions)}};
}

Array WriteFields(const ShotgunFieldValues& fields)
{
    Array written;
    for (const auto& [name, value] : fields)
        written.push_back(Object{{"field_name", name}, {"value", value}});
    return written;
}

JSONValue HasMedia(const std::string& ownFields)
{
    std::vector<std::string> paths = {"sg_uploaded_movie.Attachment.id",
                                      "sg_uploaded_movie_mp4.Attachment.id",
                                      "sg_uploaded_movie_image.Attachment.id"};
    for (const std::string& field : ShotgunRequests::SplitFieldList(ownFields))
        paths.push_back(field == "sg_uploaded_movie" || field == "sg_qt" ? field + ".Attachment.id" : field);
    Array conditions;
    for (const std::string& path : paths)
        conditions.push_back(ShotgunRequests::Condition(path, "is_not", nullptr));
    return Group("or", std::move(conditions));
}

} // namespace

std::string ShotgunCall::GetBody(const std::optional<std::string>& sessionToken) const
{
    Array params;
    if (sessionToken)
        params.push_back(Object{{"session_token", *sessionToken}, {"reject_if_expired", true}});
    if (!arguments.empty())
        params.push_back(arguments);
    return JSONValue(Object{{"method_name", method}, {"params", std::move(params)}}).Serialize();
}

ShotgunCall ShotgunFindRequest::ToCall() const
{
    Object arguments{{"type", entityType},
                     {"return_fields", MakeJSONStringArray(returnFields)},
                     {"paging", Object{{"current_page", page}, {"entities_per_page", entitiesPerPage}}},
                     {"api_return_image_urls", true}};
    if (conditions)
        arguments["filters"] = Group("and", *conditions);
    if (!sort.fieldName.empty())
        arguments["sorts"] =
            Array(1, Object{{"field_name", sort.fieldName}, {"direction", sort.ascending ? "asc" : "desc"}});
    return {"read", std::move(arguments)};
}

namespace ShotgunRequests
{

JSONValue EntityRef(const std::string& type, int id)
{
    return Object{{"type", type}, {"id", id}};
}

JSONValue Condition(const std::string& path, const char* relation, JSONValue value)
{
    return Object{{"path", path}, {"relation", relation}, {"values", Array(1, value)}};
}

JSONValue Is(const std::string& path, JSONValue value)
{
    return Condition(path, "is", std::move(value));
}

ShotgunCall Info()
{
    return {"info"};
}

ShotgunCall TokenForUser(const std::string& login, const std::string& password, const std::string& code)
{
    ShotgunCall call{"get_session_token", {{"user_login", login}, {"user_password", password}}};
    if (!code.empty())
        call.arguments["auth_token"] = code;
    return call;
}

ShotgunCall TokenForScript(const std::string& name, const std::string& key)
{
    return {"get_session_token", {{"script_name", name}, {"script_key", key}}};
}

ShotgunCall Create(const std::string& entityType, const ShotgunFieldValues& fields)
{
    return {"create",
            {{"type", entityType}, {"fields", WriteFields(fields)}, {"return_fields", Array(1, "id")}}};
}

ShotgunCall Update(const std::string& entityType, int id, const ShotgunFieldValues& fields)
{
    return {"update", {{"type", entityType}, {"id", id}, {"fields", WriteFields(fields)}}};
}

ShotgunCall Delete(const std::string& entityType, int id)
{
    return {"delete", {{"type", entityType}, {"id", id}}};
}

ShotgunCall ReadStatusSchema(int projectId)
{
    ShotgunCall call{"schema_field_read", {{"type", "Version"}, {"field_name", "sg_status_list"}}};
    if (projectId != -1)
        call.arguments["project"] = EntityRef("Project", projectId);
    return call;
}

std::vector<std::string> SplitFieldList(const std::string& list)
{
    // The site refuses a whole query for an empty name, as a comma at the end would give.
    return SplitStringOnAny(FilterPrintable(list, true), ",");
}

std::string UploadedMovieFields()
{
    return Preferences::GetInstance()->ShotgunDownloadOriginalFile
               ? "sg_uploaded_movie,sg_uploaded_movie_image,sg_uploaded_movie_mp4"
               : "sg_uploaded_movie_image,sg_uploaded_movie_mp4,sg_uploaded_movie";
}

std::string PreferredMediaFields()
{
    const std::string ownFields = Preferences::GetInstance()->ShotgunSearchPath;
    return ownFields.empty() ? UploadedMovieFields() : ownFields;
}

ShotgunFindRequest VersionsWithMedia(int projectId, int playlistId)
{
    ShotgunFindRequest find{
        "Version", {}, Array{Is("project", EntityRef("Project", projectId))}, {"created_at", false}};
    if (playlistId != -1) {
        find.conditions->push_back(Is("playlists", EntityRef("Playlist", playlistId)));
        find.sort = {"playlists.PlaylistVersionConnection.sg_sort_order"};
    }
    find.conditions->push_back(HasMedia(Preferences::GetInstance()->ShotgunSearchPath));
    return find;
}

bool LeaveOutOwnFields(ShotgunFindRequest& find)
{
    const JSONValue own = HasMedia(Preferences::GetInstance()->ShotgunSearchPath), others = HasMedia("");
    if (own == others || !find.conditions) // else the same request would be refused again and again
        return false;
    const auto group = std::ranges::find(*find.conditions, own);
    if (group == find.conditions->end())
        return false;
    *group = others;
    return true;
}

} // namespace ShotgunRequests
