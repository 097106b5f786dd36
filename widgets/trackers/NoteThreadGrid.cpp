/*
 * Lists notes and their replies as flat rows, with the author on the left and text and pictures on
 * the right. SetNotes replaces all rows, and drawing and clicks look them up by index.
 */
#include "widgets/trackers/NoteThreadGrid.h"

#include <utility>

NoteThreadGrid::NoteThreadGrid(wxWindow* parent, int id, TrackerLook look)
    : RegionGrid(parent, id, {}), look(std::move(look))
{
    SetColumns({{.width = 96}, {}});
    SetRowHeight(100, RowHeights::Growing);
}

void NoteThreadGrid::SetNotes(std::vector<Row> changed)
{
    rows = std::move(changed);
    SetRowCount(rows.size());
}

void NoteThreadGrid::DrawCell(CellRendererCommon& cell)
{
    const Row& row = rows[cell.row];
    cell.SetFont(8);
    if (cell.column == 0) {
        const wxColour grey(128, 128, 128);
        // Centred in the column: with a width of 96 the picture, 48 wide, starts at 24.
        cell.DrawPicture(ThumbnailCache::GetInstance().Get(row.authorPicture, this),
                         {(cell.GetWidth() - 48) / 2, 5, 48, 48}, look.unknownUser);
        const wxRect date = cell.DrawCentredText(row.date, 55, grey);
        cell.DrawCentredText(row.authorName, date.y + date.height, grey);
        return;
    }
    const wxRect text = cell.DrawWrappedText(row.text.empty() ? "No Notes" : row.text, 8, 5);
    DrawNotePictures(cell, *this, look, row.pictures, text.GetBottom() + 12, 0);
}

// For a note, its reply and another note, lines come below rows 1 and 2. Testing for the last row
// first also keeps `row + 1` in range.
bool NoteThreadGrid::HasSeparatorBelow(int row) const
{
    return row + 1 == GetRowCount() || !rows[row + 1].isReply;
}

// Pictures are the only regions here, so the id needs no test and the tag is the picture's index.
void NoteThreadGrid::OnRegionClick(const CellClickRegion& region)
{
    ShowInFrameViewer(*this, look, rows.at(region.row).pictures.at(region.tag));
}
