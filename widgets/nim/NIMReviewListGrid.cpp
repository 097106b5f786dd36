#include "widgets/nim/NIMReviewListGrid.h"

#include "widgets/controls/CellRendererCommon.h"
#include "widgets/nim/NimPictures.h"

#include <utility>

NIMReviewListGrid::NIMReviewListGrid(wxWindow* parent, Actions actions)
    : RegionGrid(parent, 10465, {.separators = true}), actions(std::move(actions))
{
    SetColumns({{.width = 149}, {}, {.width = 130}});
    SetRowHeight(90);
}

void NIMReviewListGrid::ShowRecords(NimLevel shownLevel, std::vector<NIMRecord> shown)
{
    level = shownLevel;
    records = std::move(shown);
    SetRowCount(records.size());
    if (!records.empty())
        ScrollRowIntoView(0);
}

void NIMReviewListGrid::SetIconPath(int id, const std::string& path)
{
    for (NIMRecord& record : records)
        if (record.id == id)
            record.iconPath = path;
    RequestRefresh();
}

void NIMReviewListGrid::DrawCell(CellRendererCommon& cell)
{
    const NIMRecord& record = records[cell.row];
    if (cell.column == 0)
        cell.DrawPicture(ThumbnailCache::GetInstance().Get(actions.getIcon(record.iconPath), this),
                         {2, 2, cell.GetWidth() - 4, cell.GetHeight() - 5}, nimMissingIcon);
    else if (cell.column == 1)
        DrawText(cell, record);
    else if (IsDailiesLevel(level) && actions.canAdd(record))
        cell.DrawButton("Add to Session", {5, (cell.GetHeight() - 24) / 2, cell.GetWidth() - 10, 24}, Add);
}

void NIMReviewListGrid::DrawText(CellRendererCommon& cell, const NIMRecord& record)
{
    const int height = cell.GetHeight();
    if (!IsDailiesLevel(level)) // as a region the keyboard reaches it too
        cell.RegisterClickRegion({0, 0, cell.GetWidth() - 1, height - 2}, Open);
    cell.SetFont(14);
    cell.DrawName(record.name, 5, IsTaskLevel(level) ? 2 : height / 2 - 14);
    if (!IsTaskLevel(level))
        return;
    const wxColour grey(128, 128, 128);
    cell.SetFont(10);
    if (!record.description.empty())
        cell.DrawClippedText("Description: " + record.description, 5, height - 40, grey);
    if (!record.userName.empty())
        cell.DrawClippedText("Artist: " + record.userName, 5, height - 20, grey);
}

void NIMReviewListGrid::OnRegionClick(const CellClickRegion& region)
{
    if (region.id == Add)
        actions.add(NIMRecord(records.at(region.row)));
    else
        actions.open(region.row);
}

void NIMReviewListGrid::OnCellClick(int row, int)
{
    if (!IsDailiesLevel(level))
        actions.open(row);
}
