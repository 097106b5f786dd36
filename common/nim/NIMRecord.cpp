#include "common/nim/NIMRecord.h"

#include "common/foundations/JSONValue.h"
#include "common/trackers/ReplyValues.h"

using enum NimLevel;

const NimLevelInfo& GetLevelInfo(NimLevel level)
{
    // clang-format off
    static constexpr NimLevelInfo levels[] = {
        {"Jobs",            Jobs,          "getUserJobs&u=",                  "",                 "ID",     "jobname",  "job_icon"},
        {"Shows or Assets", Jobs,          "",                                "",                 "",       "",         ""},
        {"Assets",          ShowsOrAssets, "getAssets&ID=",                   "getAssetIcon&ID=", "ID",     "name",     ""},
        {"Shows",           ShowsOrAssets, "getShows&ID=",                    "",                 "ID",     "showname", ""},
        {"Shots",           Shows,         "getShots&ID=",                    "getShotIcon&ID=",  "ID",     "name",     ""},
        {"Tasks",           Shots,         "getTaskInfo&class=shot&itemID=",  "",                 "taskID", "taskName", ""},
        {"Tasks",           Assets,        "getTaskInfo&class=asset&itemID=", "",                 "taskID", "taskName", ""},
        {"Dailies",         ShotTasks,     "getTaskDailies&taskID=",          "",                 "ID",     "name",     "iconPath"},
        {"Dailies",         AssetTasks,    "getTaskDailies&taskID=",          "",                 "ID",     "name",     "iconPath"},
    };
    // clang-format on
    return levels[static_cast<int>(level)];
}

bool IsTaskLevel(NimLevel level)
{
    return level == ShotTasks || level == AssetTasks;
}

bool IsDailiesLevel(NimLevel level)
{
    return level == ShotDailies || level == AssetDailies;
}

NimLevel GetLevelBelow(NimLevel level, int row)
{
    if (level == ShowsOrAssets)
        return row == 0 ? Assets : Shows;
    for (const NimLevel below : {ShowsOrAssets, Shots, ShotTasks, AssetTasks, ShotDailies, AssetDailies})
        if (GetLevelInfo(below).parent == level)
            return below;
    return level;
}

int ReadNimId(const JSONValue& element, const char* member)
{
    const JSONValue& value = Member(element, member);
    return value.IsNumber() ? value.GetInt() : GetJSONIntFromString(&value);
}

std::vector<NIMRecord> ReadNimRecords(const JSONValue& reply, NimLevel level)
{
    const NimLevelInfo& info = GetLevelInfo(level);
    std::vector<NIMRecord> records;
    for (const JSONValue& element : reply.GetArray())
        if (const int id = ReadNimId(element, info.id); id != -1 && MemberText(element, "error").empty())
            records.push_back({id, MemberText(element, info.name), MemberText(element, info.icon),
                               MemberText(element, "taskDesc"), MemberText(element, "username"),
                               MemberText(element, "dailiesMP4")});
    return records;
}

std::string FindNimError(const JSONValue& reply)
{
    for (const JSONValue& element : reply.GetArray())
        if (std::string error = MemberText(element, "error"); !error.empty())
            return error;
    return MemberText(reply, "error");
}
