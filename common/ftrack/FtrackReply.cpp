#include "common/ftrack/FtrackReply.h"

#include "common/foundations/Text.h"
#include "common/ftrack/FtrackNetwork.h"
#include "common/preferences/Preferences.h"
#include "common/trackers/ReplyValues.h"

#include <algorithm>
#include <ctime>
#include <functional>

using Entity = FtrackReply::Entity;

const JSONValue& Entity::Value(std::string_view name) const
{
    if (const auto found = reply.mentions.find(GetKey(object));
        !object.Child(name) && found != reply.mentions.end())
        for (const JSONValue* const mention : found->second)
            if (const JSONValue* const member = mention->Child(name))
                return *member;
    return Member(object, name);
}

std::string Entity::Text(std::string_view name) const
{
    return ToValidUtf8(Value(name).GetString());
}

std::vector<Entity> Entity::List(std::string_view name) const
{
    std::vector<Entity> entities;
    for (const JSONValue& element : Value(name).GetArray())
        entities.push_back({reply, element});
    return entities;
}

FtrackReply::FtrackReply(const TrackerReply& reply) : root(ParseReply(reply.Ok() ? reply.text : ""))
{
    Collect(root);
}

FtrackReply::Key FtrackReply::GetKey(const JSONValue& object)
{
    return {Member(object, "__entity_type__").GetString(), Member(object, "id").GetString()};
}

void FtrackReply::Collect(const JSONValue& value)
{
    const Key key = GetKey(value);
    const size_t keyMembers = key.first.empty() ? 1 : 2;
    if (!key.second.empty() && value.GetObject().size() > keyMembers)
        mentions[key].push_back(&value);
    for (const auto& [name, member] : value.GetObject())
        Collect(member);
    for (const JSONValue& element : value.GetArray())
        Collect(element);
}

bool FtrackReply::HasResults() const
{
    return Member(Element(root, 0), "data").IsArray();
}

std::vector<Entity> FtrackReply::GetEntities() const
{
    std::vector<Entity> entities;
    for (const JSONValue& result : root.GetArray())
        for (const JSONValue& entity : Member(result, "data").GetArray())
            if (entity.IsObject())
                entities.push_back({*this, entity});
    return entities;
}

std::optional<int> FtrackReply::GetNextPageOffset() const
{
    const JSONValue& offset = Member(Member(Member(Element(root, 0), "metadata"), "next"), "offset");
    return offset.GetInt() > 0 ? std::optional(offset.GetInt()) : std::nullopt;
}

bool FtrackReply::IsConfirmed() const
{
    return Member(Element(root, 0), "data").IsObject();
}

std::string FtrackReply::GetNewId() const
{
    return MemberText(Member(Element(root, 0), "data"), "id");
}

std::string ReadRefusal(const TrackerReply& reply)
{
    const JSONValue answer = ParseReply(reply.text);
    return answer.Child("exception") ? ToValidUtf8(MemberText(answer, "content")) : "";
}

namespace
{

std::optional<int64_t> ReadTime(const Entity& entity, const char* name)
{
    return ParseTrackerDate(entity.Related(name).Text("value"));
}

template <class Record> void ReadDate(const Entity& entity, Record& record)
{
    if (const std::optional<int64_t> time = ReadTime(entity, "date")) {
        record.dateTime = *time;
        record.date = FormatTrackerDate(*time);
    }
}

std::string ReadPersonName(const Entity& person)
{
    const std::string first = person.Text("first_name"), last = person.Text("last_name");
    return first.empty() || last.empty() ? first + last : first + " " + last;
}

/// From the chain that leads from the project to the version: a member of its last entry of that type.
std::string ReadLink(const Entity& version, const char* type, const char* member)
{
    std::string text;
    for (const Entity& entry : version.List(version.Value("link").IsArray() ? "link" : "_link"))
        if (entry.Text("type") == type)
            text = entry.Text(member);
    return text;
}

std::optional<Entity> FindServerLocation(const Entity& component)
{
    for (const Entity& place : component.List("component_locations")) {
        const Entity location = place.Related("location");
        if (location.Text("label") == "Server" || location.Text("id") == FtrackNetwork::serverLocationId)
            return place;
    }
    return std::nullopt;
}

std::string ReadResourceIdentifier(const Entity& component)
{
    if (const std::optional<Entity> onServer = FindServerLocation(component))
        return onServer->Text("resource_identifier");
    const std::vector<Entity> places = component.List("component_locations");
    return places.empty() ? "" : places.front().Text("resource_identifier");
}

bool IsSearched(const Entity& component, const FtrackComponentChoice& choice)
{
    return !choice.searchedName.empty() && component.Text("name") == choice.searchedName;
}

/// The film for review names it.
std::string ReadOriginalId(const Entity& version)
{
    std::string id;
    for (const Entity& component : version.List("components"))
        for (const Entity& entry : component.List("metadata"))
            if (component.Text("name").ends_with("mp4") && entry.Text("key") == "source_component_id")
                id = entry.Text("value");
    return id;
}

/// Empty when it is not listed any more: it was deleted after the encoding.
std::string FindOriginal(const Entity& version, const std::string& id)
{
    for (const Entity& component : version.List("components"))
        if (!id.empty() && component.Text("id") == id)
            return ReadResourceIdentifier(component);
    return "";
}

std::string ReadMediaComponentId(const Entity& version, const FtrackComponentChoice& choice)
{
    std::string searched, movie, image;
    for (const Entity& component : version.List("components")) {
        const std::string name = component.Text("name");
        if (IsSearched(component, choice)) {
            searched = ReadResourceIdentifier(component);
        } else if (name.ends_with("image")) {
            image = ReadResourceIdentifier(component);
        } else if (name.ends_with("mp4")) {
            movie = ReadResourceIdentifier(component);
        }
    }
    return !searched.empty() ? searched : !movie.empty() ? movie : image;
}

/// A component can lie in several places. What is on the server first is played from there by everybody: the
/// other participants may not reach the studio's storage.
std::string ReadMediaPath(const Entity& version, const std::string& mediaComponentId)
{
    for (const Entity& component : version.List("components"))
        if (const std::vector<Entity> places = component.List("component_locations");
            !places.empty() && ReadResourceIdentifier(component) == mediaComponentId)
            if (const std::string path = places.front().Text("resource_identifier"); path.starts_with('/'))
                return path;
    return "";
}

std::string ReadLocalComponentId(const Entity& version, const FtrackComponentChoice& choice)
{
    for (const Entity& component : version.List("components"))
        if (IsSearched(component, choice))
            return FindServerLocation(component) ? "" : component.Text("id");
    return "";
}

FtrackNote ReadNoteWithoutReplies(const Entity& entity)
{
    FtrackNote note{entity.Text("id"), entity.Text("content")};
    note.authorName = ReadPersonName(entity.Related("author"));
    note.authorThumbnailId = entity.Related("author").Text("thumbnail_id");
    ReadDate(entity, note);
    for (const Entity& attachment : entity.List("note_components"))
        note.componentIds.push_back(attachment.Text("component_id"));
    return note;
}

} // namespace

FtrackComponentChoice FtrackComponentChoice::FromPreferences()
{
    const ApplicationPreferences settings = Preferences::GetInstance().Copy();
    return {settings.ftrackComponentSearchField, settings.ftrackDownloadOriginalFile};
}

FtrackVersion ReadVersion(const Entity& entity, const FtrackComponentChoice& choice)
{
    FtrackVersion version{entity.Text("id"), ReadLinkVersionName(entity), entity.Text("thumbnail_id")};
    if (const std::string shot = ReadLink(entity, "TypedContext", "name");
        !shot.empty() && !version.name.empty())
        version.name = shot + "\\" + version.name;
    version.projectId = ReadLink(entity, "Project", "id");
    version.userName = ReadPersonName(entity.Related("user"));
    version.statusId = entity.Related("status").Text("id");
    version.statusName = entity.Related("status").Text("name");
    ReadDate(entity, version);
    version.originalId = choice.original ? ReadOriginalId(entity) : "";
    const std::string original = FindOriginal(entity, version.originalId);
    version.mediaComponentId =
        FtrackNetwork::IsOnServer(original) ? original : ReadMediaComponentId(entity, choice);
    version.mediaPath = ReadMediaPath(entity, original.empty() ? version.mediaComponentId : original);
    version.localComponentId = ReadLocalComponentId(entity, choice);
    for (const Entity& note : entity.List("notes"))
        if (note.Text("in_reply_to_id").empty())
            version.noteIds.push_back(note.Text("id"));
    return version;
}

std::string ReadLinkVersionName(const Entity& version)
{
    return ReadLink(version, "AssetVersion", "name");
}

FtrackProject ReadProject(const Entity& entity)
{
    FtrackProject project{entity.Text("id"), entity.Text("name"), entity.Text("thumbnail_id"),
                          entity.Text("status") == "active"};
    for (const Entity& status :
         entity.Related("project_schema").Related("_version_workflow").List("statuses"))
        if (!status.Text("name").empty())
            project.statuses.push_back({status.Text("id"), status.Text("name")});
    return project;
}

FtrackReviewList ReadList(const Entity& entity)
{
    return {entity.Text("id"), entity.Text("name"), entity.Value("is_open").GetBool()};
}

FtrackReviewList ReadReviewSession(const Entity& entity)
{
    const int64_t now = std::time(nullptr), today = now - now % (24 * 60 * 60);
    const bool isOpen = ReadTime(entity, "start_date").value_or(0) <= now &&
                        today <= ReadTime(entity, "end_date").value_or(0); // its last day included
    return {entity.Text("id"), entity.Text("name"), isOpen};
}

std::vector<FtrackNote> ReadNotes(const FtrackReply& reply)
{
    std::vector<FtrackNote> notes;
    for (const Entity& entity : reply.GetEntities()) {
        FtrackNote& note = notes.emplace_back(ReadNoteWithoutReplies(entity));
        ReplaceAll(note.content, "<br>", "\n");
        for (const Entity& answer : entity.List("replies"))
            note.replies.push_back(ReadNoteWithoutReplies(answer));
    }
    std::ranges::stable_sort(notes, std::greater(), &FtrackNote::dateTime);
    return notes;
}
