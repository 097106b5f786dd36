#include "widgets/nim/NIMExportListGrid.h"

#include "widgets/controls/CellRendererCommon.h"
#include "widgets/nim/NimPictures.h"
#include "widgets/trackers/FrameViewer.h"

#include <utility>

NIMExportListGrid::NIMExportListGrid(wxWindow* parent) : RegionGrid(parent, 10477, {.separators = true})
{
    SetColumns({{.width = 149}, {}});
    SetRowHeight(106, RowHeights::Growing);
}

void NIMExportListGrid::ShowNotes(std::vector<Row> shown)
{
    rows = std::move(shown);
    SetRowCount(rows.size());
}

void NIMExportListGrid::DrawCell(CellRendererCommon& cell)
{
    const Row& row = rows[cell.row];
    cell.SetFont(8);
    if (cell.column == 1)
        return DrawNotes(cell, row.notes);
    const wxRect box(0, 2, cell.GetWidth(), cell.GetWidth() * 9 / 16);
    cell.DrawPicture(ThumbnailCache::GetInstance().Get(row.icon, this), box, nimMissingIcon);
    cell.DrawName(row.name, 1, box.GetBottom() + 3, wxColour(128, 128, 128));
}

void NIMExportListGrid::DrawNotes(CellRendererCommon& cell, const NimExportNote& notes)
{
    constexpr int gap = 11;
    int y = 2;
    if (!notes.movieNote.empty())
        y += cell.DrawWrappedText(notes.movieNote, 8, y).height + gap;
    for (int index = 0; index < static_cast<int>(notes.frameNotes.size()); ++index) {
        const NimFrameNote& note = notes.frameNotes[index];
        const std::string text =
            "Frame: " + std::to_string(note.frame) + (note.note.empty() ? "" : "\n" + note.note);
        y += cell.DrawWrappedText(text, 8, y).height + (note.imagePath.empty() ? gap : 3);
        if (note.imagePath.empty())
            continue;
        const wxRect box(8, y, 160, 90);
        const wxImage picture = ThumbnailCache::GetInstance().Get({note.imagePath}, this);
        if (picture.IsOk())
            cell.DrawClickableRectangle(box, *wxBLACK, Picture, index);
        cell.DrawPicture(picture, box, nimMissingIcon);
        y += box.height + gap;
    }
    cell.NeedHeight(y);
}

void NIMExportListGrid::OnRegionClick(const CellClickRegion& region)
{
    FrameViewer::ShowInstance(GetParent(), "NIM Frame Viewer",
                              {rows.at(region.row).notes.frameNotes.at(region.tag).imagePath},
                              nimMissingIcon);
}
