// What the program knows of ftrack's entities, and the notes that it publishes there.
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <vector>

struct FtrackStatus {
    std::string id, name;

    bool operator==(const FtrackStatus&) const = default;
};

struct FtrackProject {
    std::string id, name, thumbnailId;
    bool active = false;
    std::vector<FtrackStatus> statuses; ///< that its versions can have
};

/// A list of versions, or a review session.
struct FtrackReviewList {
    std::string id, name;
    bool open = false;
};

/// A note, or a reply to one.
struct FtrackNote {
    std::string id, content;
    std::string authorName, authorThumbnailId;
    std::string date; ///< as it is shown
    int64_t dateTime = 0;
    std::vector<std::string> componentIds; ///< of its pictures
    std::vector<FtrackNote> replies;
};

struct FtrackVersion {
    std::string id, name, thumbnailId, projectId, userName;
    std::string statusId, statusName;
    std::string date; ///< as it is shown
    int64_t dateTime = 0;
    /// What is played: the id of a component in the server's storage, or a path in the studio's.
    std::string mediaComponentId;
    std::string mediaPath;            ///< in the studio's storage; goes first where it can be read
    std::string originalId;           ///< if originals are wanted; it may be gone
    std::string localComponentId;     ///< a component whose file the event hub may know
    std::vector<std::string> noteIds; ///< without replies
    std::vector<FtrackNote> notes;    ///< newest first
    bool notesLoaded = false;

    bool IsComplete() const { return !id.empty() && !name.empty() && !mediaComponentId.empty(); }
};

/// The picture of an annotated frame: a file to upload, or one that the note to merge with has already.
struct FtrackExportFrame {
    std::string imagePath;
    std::string existingComponentId;

    bool operator==(const FtrackExportFrame&) const = default;
};

/// What one item of the session has to say about its version.
struct FtrackExportNote {
    int serial = 0; ///< tells it from all others, also from another one for the same version
    std::string versionId, projectId;
    std::string content;
    std::vector<FtrackExportFrame> frames;
    /// Text and pictures as the session has them, whatever the user has changed here.
    std::string origin;
    std::set<std::string> hashes; ///< of its parts (ExportNote)
    std::string mergeNoteId; ///< the existing note that is replaced by this one; empty: a new one is made
    std::string mergeNoteContent; ///< what the user has seen there
    FtrackStatus status;
    bool statusChanged = false;
};
