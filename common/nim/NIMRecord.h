// What NIM lists, and the way through it: from a job by its assets, or by its shows and their shots, to the
// tasks and their dailies.
#pragma once

#include <string>
#include <vector>

class JSONValue;

enum class NimLevel {
    Jobs,
    ShowsOrAssets,
    Assets,
    Shows,
    Shots,
    ShotTasks,
    AssetTasks,
    ShotDailies,
    AssetDailies
};

/// A job, show, shot, asset, task or daily. Paths are below the server's address.
struct NIMRecord {
    int id = -1;
    std::string name;
    std::string iconPath;
    std::string description, userName; ///< of a task
    std::string moviePath;             ///< of a daily

    bool operator==(const NIMRecord&) const = default;
};

/// One row of the table of levels. The members of a reply that a level lacks are empty.
struct NimLevelInfo {
    const char* title;
    NimLevel parent;
    const char* query;     ///< followed by the id of what was chosen on the way there
    const char* iconQuery; ///< followed by a record's id; for the levels whose list has no icons in it
    const char *id, *name, *icon;
};
const NimLevelInfo& GetLevelInfo(NimLevel level);

bool IsTaskLevel(NimLevel level);
bool IsDailiesLevel(NimLevel level);

/// Where a click on the row leads; the same level for dailies.
NimLevel GetLevelBelow(NimLevel level, int row);

/// An id may be a text or a number; -1 when it is neither.
int ReadNimId(const JSONValue& element, const char* member);

/// The records of a reply. Elements that tell an error, or have no id, are none.
std::vector<NIMRecord> ReadNimRecords(const JSONValue& reply, NimLevel level);

/// The first error that the reply tells: in its elements, or as an object by itself.
std::string FindNimError(const JSONValue& reply);
