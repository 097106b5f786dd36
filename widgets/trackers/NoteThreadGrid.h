#pragma once

#include "widgets/controls/RegionGrid.h"
#include "widgets/trackers/NotePictures.h"

#include <string>
#include <vector>

/// The notes that a tracker has on a version, each followed by its replies. A click on a picture shows it
/// large.
class NoteThreadGrid : public RegionGrid
{
public:
    struct Row {
        ThumbnailSource authorPicture;
        std::string authorName, date, text;
        std::vector<NotePicture> pictures;
        bool isReply = false;
    };

    NoteThreadGrid(wxWindow* parent, int id, TrackerLook look);
    void SetNotes(std::vector<Row> changed);

private:
    void DrawCell(CellRendererCommon& cell) override;
    bool HasSeparatorBelow(int row) const override;
    void OnRegionClick(const CellClickRegion& region) override;

    const TrackerLook look;
    std::vector<Row> rows;
};
