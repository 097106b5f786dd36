// What the program knows of ShotGrid's entities. Ids are -1 where there is none.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct ShotgunEntityRef {
    std::string type; ///< "Project", "Version", …
    int id = -1;
    std::string name; ///< only in references that the site has sent

    bool IsSet() const { return !type.empty(); }
};

/// One of the states that a Version can be in.
struct StatusValue {
    std::string code, name;
};

/// Somebody whom notes can be addressed to.
struct ShotgunAddressee {
    std::string name;
    int id = -1;
    bool isGroup = false;

    auto operator<=>(const ShotgunAddressee&) const = default;
};

/// A picture on the site. Its address is signed, and soon holds no longer: the field then has a new one.
struct ShotgunPicture {
    std::string url; ///< empty: there is none
    std::string entityType;
    int entityId = -1;
    std::string field;
};

struct ShotgunProject {
    int id = -1;
    std::string name;
    ShotgunPicture image;
};

struct ShotgunPlaylist {
    int id = -1;
    std::string name, updatedAt, updatedBy;
    int64_t updatedAtValue = 0; ///< seconds since 1970
};

/// A file of a note, or an annotated frame that is to become one.
struct ShotgunAttachment {
    std::string path;     ///< the local file, or the address of the site's
    ShotgunPicture image; ///< its thumbnail on the site
    int frame = -1;       ///< from 1; -1 when it is not known
    int attachmentId = -1;

    bool IsLocalOnly() const { return attachmentId == -1; }
};

struct ShotgunNote {
    int id = -1;
    std::string content, createdAt, creatorName;
    ShotgunPicture creatorImage;
    std::vector<ShotgunAttachment> attachments;
};

struct ShotgunVersion {
    int id = -1;
    std::string name, createdAt, userName, description;
    ShotgunPicture creatorImage, image;
    std::string statusCode;
    ShotgunEntityRef linkedEntity;  ///< its shot, sequence or asset
    std::vector<ShotgunNote> notes; ///< newest first; only of a Version that was asked for by its id
    bool attachmentsLoaded = false; ///< the notes are there, each with all its attachments
};
