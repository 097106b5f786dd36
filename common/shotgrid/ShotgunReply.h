// Reading the answers of ShotGrid's API. What is missing or of another kind reads as empty.
#pragma once

#include "common/foundations/JSONValue.h"
#include "common/shotgrid/ShotgunRecords.h"

#include <string>
#include <string_view>
#include <vector>

struct ShotgunFindRequest;
struct TrackerReply;

class ShotgunReply
{
public:
    explicit ShotgunReply(const TrackerReply& reply);

    JSONValue root; ///< null when the answer was no JSON, or did not come
    bool timedOut = false;

    bool WasRefused() const;
    std::string GetRefusal() const; ///< what the site says against the request
    int GetErrorCode() const;
    const JSONValue& GetResults() const; ///< null for a refusal
    /// What a create or an update has written.
    const JSONValue& GetWritten() const;

    bool HasEntities() const; ///< it answers a read, though perhaps with none
    /// Those that have an id.
    std::vector<JSONValue> GetEntities() const;
    /// For a site that does not tell: one more than this page, when that is full.
    int GetPageCount(const ShotgunFindRequest& find) const;
};

int ReadId(const JSONValue& entity); ///< -1 when it has none
std::string ReadText(const JSONValue& entity, std::string_view field);

/// The field is a thumbnail, or a file that is a picture.
ShotgunPicture ReadPicture(const JSONValue& entity, const std::string& field);
ShotgunProject ReadProject(const JSONValue& entity);
ShotgunPlaylist ReadPlaylist(const JSONValue& entity);
ShotgunVersion ReadVersion(const JSONValue& entity);
ShotgunNote ReadNote(const JSONValue& entity);
/// Its frame is that of a file name such as "shot.1012.png".
ShotgunAttachment ReadAttachment(const JSONValue& entity);
