#include "widgets/playlist/GroupList.h"

#include "common/session/OrderedMovieList.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Theme.h"

#include <wx/settings.h>

#include <algorithm>
#include <utility>

GroupList::GroupList(wxWindow* parent)
    : RegionGrid(parent, 10006, {.selectable = true}),
      closedFolder(ResourceBase::BitmapFromResource("../Images/folder.png")),
      openFolder(ResourceBase::BitmapFromResource("../Images/folderOpen.png"))
{
    SetColumns({{"Groups"}});
    SetRowHeight(36);
    Bind(wxEVT_CHAR, [this](wxKeyEvent& event) {
        const int key = event.GetKeyCode();
        if ((key == WXK_SPACE || key == WXK_RETURN || key == WXK_NUMPAD_ENTER) && GetCurrentRow() >= 0)
            activated(names[GetCurrentRow()]);
        else
            event.Skip();
    });
}

void GroupList::ShowGroups(const OrderedMovieList& playList)
{
    current = playList.GetCurrentGroupName();
    names.assign(1, "");
    for (const PlaylistGroup& group : playList.GetGroups())
        names.push_back(group.name);

    std::vector<int64_t> hashes;
    for (const std::string& name : names)
        hashes.push_back(static_cast<int64_t>(std::hash<std::string>()(name)));
    SetRows(std::move(hashes));
}

std::string GroupList::GetSelectedGroup() const
{
    return IsRowSelected(GetCurrentRow()) ? names[GetCurrentRow()] : "";
}

int GroupList::FindRowAt(const wxPoint& place) const
{
    for (int row = 0; row < GetRowCount() && GetRowsArea().Contains(place); ++row)
        if (GetCellRect(row, 0).Contains(place))
            return row;
    return -1;
}

std::string GroupList::GetGroupAt(const wxPoint& place) const
{
    const int row = FindRowAt(place);
    return row < 0 ? "" : names[row];
}

void GroupList::TrackDropTarget(const wxPoint& onScreen)
{
    constexpr int edge = 6;
    const wxPoint place = ScreenToClient(onScreen);
    const int row = onScreen == wxDefaultPosition ? -1 : FindRowAt(place);
    if (row >= 0 && place.y < GetRowsArea().GetTop() + edge)
        ScrollRowIntoView(std::max(0, row - 1));
    else if (row >= 0 && place.y > GetRowsArea().GetBottom() - edge)
        ScrollRowIntoView(std::min(row + 1, GetRowCount() - 1));
    if (std::exchange(dropTarget, row) != row)
        RequestRefresh();
}

void GroupList::DrawCell(CellRendererCommon& cell)
{
    if (cell.row == dropTarget && cell.row > 0)
        cell.DrawFilledRectangle({0, 0, cell.GetWidth(), cell.GetHeight()},
                                 Mix(*wxWHITE, wxSystemSettings::GetColour(wxSYS_COLOUR_HIGHLIGHT), 0.5));
    const std::string label = cell.row == 0 ? "All Files" : names[cell.row];
    cell.DrawBitmap(names[cell.row] == current ? openFolder : closedFolder, 4, 2);
    cell.DrawName(label, 42, (cell.GetHeight() - cell.Measure(label).y) / 2);
}

void GroupList::OnSelectionChanged()
{
    if (GetSelectedRows().size() > 1)
        SelectRows({GetCurrentRow()});
    selectionChanged();
}
