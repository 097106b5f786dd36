#include "common/shotgrid/ShotgunSite.h"

#include "common/foundations/Text.h"
#include "common/trackers/ReplyValues.h"

#include <algorithm>

namespace
{

const JSONValue& GetProperties(const ShotgunReply& reply)
{
    return Member(Member(reply.GetResults(), "sg_status_list"), "properties");
}

const JSONValue& GetProperty(const ShotgunReply& reply, const char* name)
{
    return Member(Member(GetProperties(reply), name), "value");
}

} // namespace

void ShotgunSite::Load()
{
    if (addressees.empty() && !userRequests.IsBusy())
        FindUsers();
    if (!versionStatuses.empty() || statusRequests.IsBusy())
        return;
    statusRequests.Call(ShotgunRequests::ReadStatusSchema(-1), [this](const ShotgunReply& reply) {
        const JSONValue& names = GetProperty(reply, "display_values");
        for (const auto& [code, name] : names.GetObject())
            versionStatuses.push_back({code, ReadText(names, code)});
        onChanged();
    });
}

void ShotgunSite::FindUsers()
{
    using Entities = ShotgunNetwork::Entities;
    userRequests.FindAll(
        {"HumanUser", {"name"}, JSONValue::Array(), {"name"}}, [this](const Entities& users) {
            if (!users)
                return onChanged();
            userRequests.FindAll({"Group", {"code"}, JSONValue::Array(), {"code"}},
                                 [this, users](const Entities& groups) {
                                     for (const JSONValue& user : *users)
                                         addressees.push_back({ReadText(user, "name"), ReadId(user), false});
                                     // Not everybody may read the groups.
                                     for (const JSONValue& group : groups.value_or(JSONValue::Array()))
                                         addressees.push_back({ReadText(group, "code"), ReadId(group), true});
                                     onChanged();
                                 });
        });
}

void ShotgunSite::ReadStatusSchema(int projectId)
{
    projectRequests.Call(ShotgunRequests::ReadStatusSchema(projectId),
                         [this, projectId](const ShotgunReply& reply) {
                             if (GetProperties(reply).IsObject()) {
                                 std::set<std::string>& hidden = hiddenCodes[projectId] = {};
                                 for (const JSONValue& code : GetProperty(reply, "hidden_values").GetArray())
                                     hidden.insert(code.GetString());
                             }
                             onChanged();
                         });
}

void ShotgunSite::Forget()
{
    for (ShotgunNetwork* const requests : {&userRequests, &statusRequests, &projectRequests})
        requests->CancelAll();
    addressees.clear();
    versionStatuses.clear();
    hiddenCodes.clear();
    attachmentFrames.clear();
}

std::vector<StatusValue> ShotgunSite::GetStatuses(int projectId) const
{
    const auto hidden = hiddenCodes.find(projectId);
    if (hidden == hiddenCodes.end())
        return {};
    std::vector<StatusValue> statuses = versionStatuses;
    std::erase_if(statuses, [&](const StatusValue& status) { return hidden->second.contains(status.code); });
    return statuses;
}

std::string ShotgunSite::StatusCodeFromName(const std::string& name) const
{
    // The user may have typed it.
    const auto found = std::ranges::find(versionStatuses, FoldCase(TrimWhiteSpace(name)),
                                         [](const StatusValue& status) { return FoldCase(status.name); });
    return found == versionStatuses.end() ? "" : found->code;
}

std::string ShotgunSite::StatusNameFromCode(const std::string& code) const
{
    const auto found = std::ranges::find(versionStatuses, code, &StatusValue::code);
    return found == versionStatuses.end() ? "" : found->name;
}
