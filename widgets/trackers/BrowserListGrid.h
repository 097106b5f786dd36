#pragma once

#include "widgets/controls/RegionGrid.h"
#include "widgets/controls/ThumbnailCache.h"

#include <functional>
#include <string>
#include <vector>

/// The list of a tracker's browser: projects, versions, or what holds them.
class BrowserListGrid : public RegionGrid
{
public:
    struct Row {
        std::string id, name;
        int nameSize = 12; ///< in points
        ThumbnailSource thumbnail;
        std::string addLabel;             ///< of its button; empty: it has none
        std::vector<std::string> details; ///< lines below the name
    };
    enum Region { Open, Add };
    using Command = std::function<void(const std::string& id)>;

    BrowserListGrid(wxWindow* parent, int id, Command open, Command add);
    /// `placeholder`: the built-in image for rows without a picture.
    void SetRows(std::vector<Row> changed, const std::string& placeholder);
    void ScrollTo(const std::string& id); ///< to the first row when there is no such one
    const std::vector<Row>& GetRows() const { return rows; }

private:
    void DrawCell(CellRendererCommon& cell) override;
    void OnRegionClick(const CellClickRegion& region) override;
    void OnCellClick(int row, int column) override;

    const Command open, add;
    std::vector<Row> rows;
    std::string missingPicture;
};
