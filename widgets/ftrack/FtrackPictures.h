// Where the pictures of ftrack's windows come from.
#pragma once

#include "widgets/trackers/NotePictures.h"

#include <string>
#include <vector>

class FtrackClient;
struct FtrackExportFrame;

// Being inline, this is one object shared by the files that include it.
inline const TrackerLook ftrackLook{"../Images/MissingFtrackThumbnailWhite.png",
                                    "../Images/FtrackDefaultUser.png", "Ftrack Frame Viewer"};

ThumbnailSource GetThumbnail(FtrackClient& client, const std::string& thumbnailId);
// The sources keep a reference to the client, so it must outlive them.
std::vector<NotePicture> GetPictures(FtrackClient& client, const std::vector<FtrackExportFrame>& frames);
