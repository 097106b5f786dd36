// Real clicks into a RegionGrid. Rows are scrolled into view first.
#pragma once

#include "tests/support/Windows.h"
#include "widgets/controls/RegionGrid.h"

#include <string>

inline wxPoint GetMiddle(const wxRect& area)
{
    return wxPoint(area.x + area.width / 2, area.y + area.height / 2);
}

/// The middle of the cell, for Click, DoubleClick and Drag.
inline wxPoint GetCellPlace(RegionGrid& grid, int row, int column, Caller caller = Caller::current())
{
    WaitFor([&] { return row < grid.GetRowCount() && grid.IsShownOnScreen(); }, caller);
    grid.ScrollRowIntoView(row);
    return GetMiddle(grid.GetCellRect(row, column).Intersect(grid.GetRowsArea()));
}

inline void ClickCell(RegionGrid& grid, int row, int column, int modifiers = 0,
                      Caller caller = Caller::current())
{
    Click(grid, GetCellPlace(grid, row, column, caller), 1, modifiers, caller);
}

/// Waits until the row has that link, button or picture, and clicks it. The tag -1 stands for any.
inline void ClickRegion(RegionGrid& grid, int row, int id, int tag = -1, Caller caller = Caller::current())
{
    wxPoint place;
    const auto isThere = [&] {
        grid.ScrollRowIntoView(row);
        for (const CellClickRegion& region : grid.GetClickRegions(row)) {
            place = GetMiddle(grid.GetRegionRect(region));
            if (region.id == id && (tag == -1 || region.tag == tag))
                return grid.IsShownOnScreen();
        }
        return false;
    };
    WaitFor(isThere, caller);
    Click(grid, place);
}
