// The two ways in which a picture gets to ShotGrid: in one form to the site itself, or in three steps by way
// of its storage (ask for a link, put the file there, tell the site). GUI thread.
#pragma once

#include <functional>
#include <string>

class ShotgunNetwork;

struct ShotgunUpload {
    enum Kind { Frame, VersionThumbnail };

    Kind kind = Frame;
    std::string path;
    int frame = -1;
    /// The Version of a thumbnail. A frame belongs to its note when it goes to the storage, and at first to
    /// the project when it goes to the site.
    int entityId = -1;
};

struct ShotgunUploadResult {
    bool isAccepted = false;
    int attachmentId = -1;     ///< when the site has told it
    bool mayBeDoubled = false; ///< the site may have attached it twice
    bool timedOut = false;
};
using ShotgunUploadHandler = std::function<void(const ShotgunUploadResult&)>;

/// This program has sent the file, under a name of its own.
bool IsOwnUpload(const std::string& fileName);

bool UseS3Upload(); ///< the site offers its storage, and the user has nothing against it

void ShotgunSendFile(ShotgunNetwork& network, const ShotgunUpload& upload, ShotgunUploadHandler handler);
void ShotgunSendFileS3(ShotgunNetwork& network, const ShotgunUpload& upload, ShotgunUploadHandler handler);
