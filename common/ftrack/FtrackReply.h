#pragma once

#include "common/foundations/JSONValue.h"
#include "common/ftrack/FtrackRecords.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct TrackerReply;

/// A reply of ftrack's API: one result for each operation. The server writes an entity out only once in a
/// reply and names it elsewhere by type and id alone; here every mention has all its members. A failure of
/// any kind reads as a reply without results.
class FtrackReply
{
public:
    /// An entity, or any other object of the reply. What is missing reads as empty.
    class Entity
    {
    public:
        const JSONValue& Value(std::string_view name) const;
        std::string Text(std::string_view name) const;
        Entity Related(std::string_view name) const { return {reply, Value(name)}; }
        std::vector<Entity> List(std::string_view name) const;

    private:
        friend class FtrackReply;
        Entity(const FtrackReply& reply, const JSONValue& object) : reply(reply), object(object) {}
        const FtrackReply& reply;
        const JSONValue& object;
    };

    explicit FtrackReply(const TrackerReply& reply);
    FtrackReply(const FtrackReply&) = delete;
    FtrackReply& operator=(const FtrackReply&) = delete;

    /// True also when the results are empty lists.
    bool HasResults() const;
    std::vector<Entity> GetEntities() const; ///< that the queries found, all in one list
    std::optional<int> GetNextPageOffset() const;
    bool IsConfirmed() const;     ///< a create or an update was carried out
    std::string GetNewId() const; ///< of what was created; empty when nothing was

private:
    using Key = std::pair<std::string, std::string>;
    static Key GetKey(const JSONValue& object);
    void Collect(const JSONValue& value);

    const JSONValue root;
    std::map<Key, std::vector<const JSONValue*>> mentions;
};

/// What the server says against a request that it has not carried out. Empty when it gives no reason.
std::string ReadRefusal(const TrackerReply& reply);

// -- Records from entities

/// Which of a version's components is played.
struct FtrackComponentChoice {
    std::string searchedName; ///< preferred to the one that ftrack has made for playing
    /// Prefer the original file from which the playable one was made.
    bool original = false;

    static FtrackComponentChoice FromPreferences();
};

FtrackVersion ReadVersion(const FtrackReply::Entity& entity, const FtrackComponentChoice& choice);
std::string ReadLinkVersionName(const FtrackReply::Entity& version); ///< without the shot's
FtrackProject ReadProject(const FtrackReply::Entity& entity);
FtrackReviewList ReadList(const FtrackReply::Entity& entity);
FtrackReviewList ReadReviewSession(const FtrackReply::Entity& entity);
std::vector<FtrackNote> ReadNotes(const FtrackReply& reply); ///< newest first
