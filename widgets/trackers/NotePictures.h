// The pictures of annotated frames, as tiles in a cell.
#pragma once

#include "widgets/controls/ThumbnailCache.h"

#include <string>
#include <vector>

class CellRendererCommon;

/// What differs between the windows of the trackers.
struct TrackerLook {
    std::string missingPicture, unknownUser; ///< built-in images
    std::string frameViewerTitle;
};

struct NotePicture {
    ThumbnailSource small, large; ///< for its tile, and for the frame viewer
    std::string label;            ///< written on the tile
    bool isRemovable = false;     ///< when the note is edited
};

/// From `y` down. A picture that is there is the region `id`, with its index as the tag. Returns the tiles.
std::vector<wxRect> DrawNotePictures(CellRendererCommon& cell, wxWindow& grid, const TrackerLook& look,
                                     const std::vector<NotePicture>& pictures, int y, int id);

void ShowInFrameViewer(wxWindow& grid, const TrackerLook& look, const NotePicture& picture);
