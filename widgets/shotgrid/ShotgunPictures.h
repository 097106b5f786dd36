// Where the pictures of ShotGrid's windows come from.
#pragma once

#include "widgets/trackers/NotePictures.h"

#include <string>
#include <vector>

class ShotgunClient;
struct ShotgunAttachment;
struct ShotgunPicture;

inline const TrackerLook shotgunLook{"../Images/sgr_win_default_Version_thumb.png",
                                     "../Images/sgr_win_default_HumanUser_thumb.png",
                                     "ShotGrid Frame Viewer"};

ThumbnailSource GetThumbnail(ShotgunClient& client, const ShotgunPicture& picture);
std::vector<NotePicture> GetPictures(ShotgunClient& client,
                                     const std::vector<ShotgunAttachment>& attachments);
