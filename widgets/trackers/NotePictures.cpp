/*
 * Draws the small pictures of a note as labelled tiles, and opens the large one of a picture in
 * the frame viewer. Both take images by way of the thumbnail cache.
 */
#include "widgets/trackers/NotePictures.h"

#include "widgets/controls/CellRendererCommon.h"
#include "widgets/trackers/FrameViewer.h"

std::vector<wxRect> DrawNotePictures(CellRendererCommon& cell, wxWindow& grid, const TrackerLook& look,
                                     const std::vector<NotePicture>& pictures, int y, int id)
{
    const std::vector<wxRect> tiles = cell.DrawTiles(
        static_cast<int>(pictures.size()), y,
        [&](int index) { return ThumbnailCache::GetInstance().Get(pictures[index].small, &grid); },
        look.missingPicture, id);
    cell.SetFont(7);
    for (size_t index = 0; index < tiles.size(); ++index) {
        const std::string& label = pictures[index].label;
        if (label.empty())
            continue;
        // Centred first for its x, then moved down: a label 10 high on a tile whose bottom is 79
        // gets y = 69. The white area goes below the text to keep it readable on the picture.
        wxRect area = wxRect(cell.Measure(label)).CentreIn(tiles[index]);
        area.y = tiles[index].GetBottom() - area.height;
        cell.DrawFilledRectangle(area, *wxWHITE);
        cell.DrawClippedText(label, area.x, area.y);
    }
    return tiles;
}

void ShowInFrameViewer(wxWindow& grid, const TrackerLook& look, const NotePicture& picture)
{
    // The small picture's key serves as the preview, since drawing the tile has already asked the
    // cache for it.
    FrameViewer::ShowInstance(wxGetTopLevelParent(&grid), look.frameViewerTitle, picture.large,
                              look.missingPicture, picture.small.key);
}
