#include "common/shotgrid/ShotgunReply.h"

#include "common/foundations/Text.h"
#include "common/foundations/URL.h"
#include "common/shotgrid/ShotgunRequests.h"
#include "common/trackers/ReplyValues.h"
#include "common/trackers/TrackerRequests.h"

#include <optional>

namespace
{

std::string ReadDate(const JSONValue& entity, std::string_view field)
{
    const std::optional<int64_t> seconds = ParseTrackerDate(MemberText(entity, field));
    return seconds ? FormatTrackerDate(*seconds) : "";
}

std::string ReadPerson(const JSONValue& entity, std::string_view field, const char* nobody)
{
    const std::string name = ReadText(Member(entity, field), "name");
    return name.empty() ? nobody : name;
}

} // namespace

ShotgunReply::ShotgunReply(const TrackerReply& reply) : root(ParseReply(reply.text)), timedOut(reply.timedOut)
{
}

bool ShotgunReply::WasRefused() const
{
    return Member(root, "exception").GetBool();
}

std::string ShotgunReply::GetRefusal() const
{
    return WasRefused() ? ToValidUtf8(ReadText(root, "message")) : "";
}

int ShotgunReply::GetErrorCode() const
{
    return Member(root, "error_code").GetInt();
}

const JSONValue& ShotgunReply::GetResults() const
{
    static const JSONValue none;
    return WasRefused() ? none : Member(root, "results");
}

const JSONValue& ShotgunReply::GetWritten() const
{
    return GetResults().IsArray() ? Element(GetResults(), 0) : GetResults();
}

bool ShotgunReply::HasEntities() const
{
    return Member(GetResults(), "entities").IsArray();
}

std::vector<JSONValue> ShotgunReply::GetEntities() const
{
    std::vector<JSONValue> entities = Member(GetResults(), "entities").GetArray();
    std::erase_if(entities, [](const JSONValue& entity) { return ReadId(entity) == -1; });
    return entities;
}

int ShotgunReply::GetPageCount(const ShotgunFindRequest& find) const
{
    const JSONValue& paging = Member(GetResults(), "paging_info");
    if (const JSONValue& pages = Member(paging, "page_count"); pages.IsNumber())
        return pages.GetInt();
    if (const JSONValue& count = Member(paging, "entity_count"); count.IsNumber())
        return count.GetInt() <= 0 ? 0 : (count.GetInt() - 1) / find.entitiesPerPage + 1;
    const int received = static_cast<int>(Member(GetResults(), "entities").GetArray().size());
    return received < find.entitiesPerPage ? find.page : find.page + 1;
}

int ReadId(const JSONValue& entity)
{
    const int id = Member(entity, "id").GetInt();
    return id > 0 ? id : -1;
}

std::string ReadText(const JSONValue& entity, std::string_view field)
{
    std::string text = MemberText(entity, field);
    ReplaceAll(text, "&lt;", "<"); // the only character that the site escapes
    return text;
}

ShotgunPicture ReadPicture(const JSONValue& entity, const std::string& field)
{
    const JSONValue& value = Member(entity, field);
    return {value.IsObject() ? MemberText(value, "url") : MemberText(entity, field),
            MemberText(entity, "type"), ReadId(entity), field};
}

ShotgunProject ReadProject(const JSONValue& entity)
{
    return {ReadId(entity), ReadText(entity, "cached_display_name"), ReadPicture(entity, "image")};
}

ShotgunPlaylist ReadPlaylist(const JSONValue& entity)
{
    return {.id = ReadId(entity),
            .name = ReadText(entity, "cached_display_name"),
            .updatedAt = ReadDate(entity, "updated_at"),
            .updatedBy = ReadPerson(entity, "updated_by", "by Retired User"),
            .updatedAtValue = ParseTrackerDate(MemberText(entity, "updated_at")).value_or(0)};
}

ShotgunVersion ReadVersion(const JSONValue& entity)
{
    const JSONValue& linked = Member(entity, "entity");
    return {.id = ReadId(entity),
            .name = ReadText(entity, "cached_display_name"),
            .createdAt = ReadDate(entity, "created_at"),
            .userName = ReadPerson(entity, "user", "Retired User"),
            .description = ReadText(entity, "description"),
            .creatorImage = ReadPicture(entity, "created_by.HumanUser.image"),
            .image = ReadPicture(entity, "image"),
            .statusCode = MemberText(entity, "sg_status_list"),
            .linkedEntity = {MemberText(linked, "type"), ReadId(linked), ReadText(linked, "name")}};
}

ShotgunNote ReadNote(const JSONValue& entity)
{
    return {.id = ReadId(entity),
            .content = ReadText(entity, "content"),
            .createdAt = ReadDate(entity, "created_at"),
            .creatorName = ReadPerson(entity, "created_by", "Retired User"),
            .creatorImage = ReadPicture(entity, "created_by.HumanUser.image")};
}

ShotgunAttachment ReadAttachment(const JSONValue& entity)
{
    const JSONValue& file = Member(entity, "this_file");
    ShotgunAttachment attachment{MemberText(file, "url"), ReadPicture(entity, "image"), -1, ReadId(entity)};
    for (const std::string& name : {MemberText(file, "name"), URL(attachment.path).GetPath()})
        if (const std::vector<std::string> pieces = SplitString(name, '.'); pieces.size() == 3)
            attachment.frame = ParseInt(pieces[1]);
    return attachment;
}
