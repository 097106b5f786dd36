#include "widgets/trackers/PublishNoteGrid.h"

#include <utility>

namespace
{

constexpr int buttonHeight = 22;

} // namespace

PublishNoteGrid::PublishNoteGrid(wxWindow* parent, int id, TrackerLook look, int buttonColumnWidth,
                                 Actions actions)
    : RegionGrid(parent, id, {.separators = true}), look(std::move(look)), actions(std::move(actions))
{
    SetColumns({{.width = 160}, {}, {.width = buttonColumnWidth}});
    SetRowHeight(205, RowHeights::Growing);
}

void PublishNoteGrid::SetNotes(std::vector<Row> changed)
{
    rows = std::move(changed);
    SetRowCount(rows.size());
}

void PublishNoteGrid::DrawCell(CellRendererCommon& cell)
{
    const Row& row = rows[cell.row];
    cell.SetFont(8);
    if (cell.column == 0) {
        DrawVersion(cell, row);
    } else if (cell.column == 1) {
        const int top = row.text.empty() ? 5 : cell.DrawWrappedText(row.text, 8, 5).GetBottom() + 8;
        DrawNotePictures(cell, *this, look, row.pictures, top, Picture);
    } else {
        for (int index = 0; const Button& button : actions.buttons) {
            const int top = cell.GetHeight() - (index + 1) * (buttonHeight + 5) - 1;
            cell.DrawButton(button.label, {5, top, cell.GetWidth() - 10, buttonHeight}, OtherButton, index++);
        }
    }
}

void PublishNoteGrid::DrawVersion(CellRendererCommon& cell, const Row& row)
{
    const wxColour grey(128, 128, 128);
    cell.DrawPicture(ThumbnailCache::GetInstance().Get(row.thumbnail, this), {5, 5, 150, 81},
                     look.missingPicture);
    int y = 91;
    y += cell.DrawName(row.name, 5, y).height;
    if (!row.date.empty())
        y += cell.DrawClippedText("Created " + row.date, 5, y, grey).height;
    if (!row.userName.empty())
        y += cell.DrawClippedText("By " + row.userName, 5, y, grey).height;
    if (!row.description.empty())
        y += cell.DrawClippedText(row.description.substr(0, row.description.find('\n')), 5, y, grey).height;
    if (!row.status.empty()) {
        cell.DrawButton(row.status, {5, y + 4, 150, buttonHeight}, Status);
        y += buttonHeight + 4;
    }
    if (!row.target.empty()) {
        y += 4 + cell.DrawCentredText("This note will:", y + 4, grey).height;
        cell.DrawButton(row.target, {5, y + 1, 150, buttonHeight}, Target);
        cell.NeedHeight(y + buttonHeight + 7);
    }
}

void PublishNoteGrid::OnRegionClick(const CellClickRegion& region)
{
    if (region.id == Picture)
        ShowInFrameViewer(*this, look, rows.at(region.row).pictures.at(region.tag));
    else if (region.id == OtherButton)
        actions.buttons.at(region.tag).press(region.row);
    else
        (region.id == Status ? actions.chooseStatus
                             : actions.chooseTarget)(region.row, GetRegionRect(region).GetBottomLeft());
}
