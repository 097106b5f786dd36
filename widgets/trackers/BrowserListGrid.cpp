/*
 * Shows rows of picture, texts and an optional button, and turns clicks on them into two commands
 * that get the row's id. SetRows replaces the whole list; DrawCell reads it by row index and
 * registers the regions that OnRegionClick tells apart. The list itself knows nothing of what the
 * commands do.
 */
#include "widgets/trackers/BrowserListGrid.h"

#include <algorithm>
#include <utility>

namespace
{

void DrawTexts(CellRendererCommon& cell, const BrowserListGrid::Row& row)
{
    cell.SetFont(row.nameSize);
    // A name without details is centred: 20 high in a cell of 80, it starts at 30.
    int y = row.details.empty() ? (cell.GetHeight() - cell.Measure(row.name).y) / 2 : 4;
    y += cell.DrawName(row.name, 8, y).height + 1;
    cell.SetFont(8);
    for (const std::string& line : row.details) {
        y += cell.DrawClippedText(line, 8, y, wxColour(128, 128, 128)).height;
        // Compares addresses, so a later line with the same text as the first gets no gap.
        if (&line == &row.details.front())
            y += 6; // the first line belongs to the name
    }
}

} // namespace

BrowserListGrid::BrowserListGrid(wxWindow* parent, int id, Command open, Command add)
    : RegionGrid(parent, id, {.separators = true}), open(std::move(open)), add(std::move(add))
{
    SetColumns({{.width = 149}, {}, {.width = 136}});
    SetRowHeight(80);
}

void BrowserListGrid::SetRows(std::vector<Row> changed, const std::string& placeholder)
{
    missingPicture = placeholder;
    rows = std::move(changed);
    // Comes after the rows are stored, since DrawCell indexes them without a check.
    SetRowCount(rows.size());
}

void BrowserListGrid::ScrollTo(const std::string& id)
{
    const auto found = std::ranges::find(rows, id, &Row::id);
    if (!rows.empty())
        ScrollRowIntoView(found == rows.end() ? 0 : static_cast<int>(found - rows.begin()));
}

void BrowserListGrid::DrawCell(CellRendererCommon& cell)
{
    const Row& row = rows[cell.row];
    const wxRect whole(0, 0, cell.GetWidth(), cell.GetHeight());
    if (cell.column == 0) {
        const wxImage image = ThumbnailCache::GetInstance().Get(row.thumbnail, this);
        cell.DrawPicture(image, wxRect(whole).Deflate(2), missingPicture);
    } else if (cell.column == 1) {
        DrawTexts(cell, row);
        cell.RegisterClickRegion(whole, Open); // a region, so that the keys reach it too
    } else if (!row.addLabel.empty()) {
        // In a cell 136 wide the button gets 126, with 5 left free on either side.
        cell.SetFont(9);
        cell.DrawButton(row.addLabel, wxRect(0, 0, whole.width - 10, 24).CentreIn(whole), Add);
    }
}

// The commands change the rows, so they get copies of the id.

void BrowserListGrid::OnRegionClick(const CellClickRegion& region)
{
    (region.id == Add ? add : open)(std::string(rows.at(region.row).id));
}

void BrowserListGrid::OnCellClick(int row, int column)
{
    open(std::string(rows.at(row).id));
}
