#pragma once

#include "widgets/controls/RegionGrid.h"
#include "widgets/trackers/NotePictures.h"

#include <functional>
#include <string>
#include <vector>

/// The notes that are about to be published: on the left the version with the buttons for its status and for
/// the note's target, then the text and the pictures, and on the right more buttons.
class PublishNoteGrid : public RegionGrid
{
public:
    struct Row {
        std::string text;
        std::vector<NotePicture> pictures;
        // Of the version; empty while it is not known
        ThumbnailSource thumbnail;
        std::string name, date, userName;
        std::string status, target; ///< the labels of the two buttons; empty: no button
        std::string description;
    };
    struct Button {
        std::string label;
        std::function<void(int row)> press;
    };
    struct Actions {
        /// `position`: where the button's menu opens, in the grid.
        std::function<void(int row, wxPoint position)> chooseStatus, chooseTarget;
        std::vector<Button> buttons; ///< of the last column, from its lower edge upwards
    };

    PublishNoteGrid(wxWindow* parent, int id, TrackerLook look, int buttonColumnWidth, Actions actions);
    void SetNotes(std::vector<Row> changed);

    enum Region { Status, Target, Picture, OtherButton };

private:
    void DrawCell(CellRendererCommon& cell) override;
    void DrawVersion(CellRendererCommon& cell, const Row& row);
    void OnRegionClick(const CellClickRegion& region) override;

    const TrackerLook look;
    const Actions actions;
    std::vector<Row> rows;
};
