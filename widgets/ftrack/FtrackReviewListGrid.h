#pragma once

#include "widgets/controls/RegionGrid.h"
#include "widgets/controls/ThumbnailCache.h"

#include <functional>
#include <string>
#include <vector>

/// The browser's list: projects, categories, lists, review sessions or versions.
class FtrackReviewListGrid : public RegionGrid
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

    FtrackReviewListGrid(wxWindow* parent, Command open, Command add);
    void SetRows(std::vector<Row> changed);
    void ScrollTo(const std::string& id); ///< to the first row when there is no such one
    const std::vector<Row>& GetRows() const { return rows; }

private:
    void DrawCell(CellRendererCommon& cell) override;
    void OnRegionClick(const CellClickRegion& region) override;
    void OnCellClick(int row, int column) override;

    const Command open, add;
    std::vector<Row> rows;
};
