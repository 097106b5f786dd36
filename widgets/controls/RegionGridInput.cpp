// What a RegionGrid does with the pointer and the keys.

#include "widgets/controls/LatinKey.h"
#include "widgets/controls/RegionGrid.h"

#include <wx/settings.h>
#include <wx/utils.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <utility>

namespace
{

constexpr int scrollStep = 20;
constexpr int dragThreshold = 6;

/// Two quick presses in one place, the first of which has moved the grid or brought another one beneath the
/// pointer. The toolkit takes them for two clicks, and the second would open what nobody has seen yet.
bool IsDoubleClickOnSomethingElse(const wxWindow& grid, const wxMouseEvent& event)
{
    struct Press {
        const wxWindow* grid = nullptr;
        wxPoint gridPlace, place;
        long time = 0;
    };
    static Press last;
    const Press press{&grid, grid.GetScreenPosition(), grid.ClientToScreen(event.GetPosition()),
                      event.GetTimestamp()};
    const Press before = std::exchange(last, press);
    return press.place == before.place &&
           (press.grid != before.grid || press.gridPlace != before.gridPlace) &&
           press.time - before.time < wxSystemSettings::GetMetric(wxSYS_DCLICK_MSEC);
}

} // namespace

void RegionGrid::BindInput()
{
    Bind(wxEVT_LEFT_DOWN, &RegionGrid::OnLeftDown, this);
    Bind(wxEVT_LEFT_DCLICK, &RegionGrid::OnDoubleClick, this);
    Bind(wxEVT_MOTION, &RegionGrid::OnMotion, this);
    Bind(wxEVT_LEFT_UP, &RegionGrid::OnLeftUp, this);
    Bind(wxEVT_KEY_DOWN, &RegionGrid::OnKeyDown, this);
    Bind(wxEVT_LEAVE_WINDOW, [this](wxMouseEvent&) { Hover(wxDefaultPosition); });
    Bind(wxEVT_MOUSE_CAPTURE_LOST, [this](wxMouseCaptureLostEvent&) { EndPress(); });
    Bind(wxEVT_RIGHT_DOWN, [this](wxMouseEvent& event) {
        EndPress();
        SetFocus();
        if (event.GetY() >= headerHeight)
            OnRowMenu(GetRowAt(event.GetY()));
    });
    Bind(wxEVT_MOUSEWHEEL, [this](wxMouseEvent& event) {
        if (event.GetWheelAxis() == wxMOUSE_WHEEL_VERTICAL)
            ScrollBy(-event.GetWheelRotation() * ToPixels(3 * scrollStep) / event.GetWheelDelta());
    });
    for (const auto& type : {wxEVT_SET_FOCUS, wxEVT_KILL_FOCUS}) {
        Bind(type, [this](wxFocusEvent& event) {
            RequestRefresh();
            event.Skip();
        });
    }
    dragTimer.Bind(wxEVT_TIMER, [this](wxTimerEvent&) {
        const wxRect area = GetRowsArea().Deflate(0, ToPixels(scrollStep));
        const wxPoint place = ScreenToClient(wxGetMousePosition());
        if (GetColumnAt(place.x) >= 0)
            ScrollBy(std::min(0, place.y - area.y) + std::max(0, place.y - area.GetBottom()));
        FollowDrag();
    });
}

// -- The pointer

std::optional<CellClickRegion> RegionGrid::FindRegionAt(const wxPoint& place)
{
    const int row = GetRowAt(place.y), column = GetColumnAt(place.x);
    if (!GetRowsArea().Contains(place) || row < 0 || column < 0)
        return std::nullopt;
    const wxRect area = GetCellRect(row, column);
    CellRendererCommon cell(*this, row, column, area, nullptr);
    DrawCell(cell);
    for (const CellClickRegion& region : cell.regions) {
        if (region.Contains(FromPixels(place.x - area.x), FromPixels(place.y - area.y), column, row))
            return region;
    }
    return std::nullopt;
}

int RegionGrid::FindColumnBorderAt(const wxPoint& place) const
{
    for (int column = 0; column < std::ssize(columns) && place.y >= 0 && place.y < headerHeight; ++column) {
        if (columns[column].widest > std::max(0, columns[column].width) &&
            std::abs(place.x - lefts[column + 1]) <= ToPixels(4))
            return column;
    }
    return -1;
}

void RegionGrid::Hover(const wxPoint& place)
{
    if (press && (press->dragging || press->resizedColumn >= 0))
        return;
    const std::optional<CellClickRegion> region = FindRegionAt(place);
    SetCursor(region                           ? wxCursor(wxCURSOR_HAND)
              : FindColumnBorderAt(place) >= 0 ? wxCursor(wxCURSOR_SIZEWE)
                                               : wxNullCursor);
    if (region != hoveredRegion)
        RequestRefresh();
    hoveredRegion = region;
}

void RegionGrid::OnLeftDown(wxMouseEvent& event)
{
    EndPress();
    const wxPoint place = event.GetPosition();
    press = Press{place}; // an editor that loses the focus may bring other rows
    SetFocus();
    if (IsDoubleClickOnSomethingElse(*this, event)) {
        EndPress();
        return;
    }
    const int row = place.y < headerHeight ? -1 : GetRowAt(place.y);
    focusedRegion.reset();
    hoveredRegion = FindRegionAt(place);
    press = Press{place, row, GetColumnAt(place.x), hoveredRegion, FindColumnBorderAt(place)};
    CaptureMouse();
    RequestRefresh();
    if (!options.selectable || row < 0)
        return;
    press->onSelection = selected[row] && !event.ShiftDown() && !event.ControlDown();
    if (!press->onSelection)
        SelectRowWithModifiers(row, event.ShiftDown(), event.ControlDown());
}

void RegionGrid::OnDoubleClick(wxMouseEvent& event)
{
    EndPress();
    const wxPoint place = event.GetPosition();
    const int row = GetRowAt(place.y), column = GetColumnAt(place.x);
    if (place.y < headerHeight || event.HasAnyModifiers()) {
        OnLeftDown(event);
        return;
    }
    // A double click on a button presses it once.
    if (row < 0 || column < 0 || FindRegionAt(place))
        return;
    if (options.selectable)
        SelectRowWithModifiers(row, false, false);
    OnCellDoubleClick(row, column);
}

void RegionGrid::OnMotion(wxMouseEvent& event)
{
    const wxPoint place = event.GetPosition();
    Hover(place);
    if (!press)
        return;
    if (const int column = press->resizedColumn; column >= 0) {
        draggedWidths[column] =
            std::clamp(FromPixels(place.x - lefts[column]), columns[column].width, columns[column].widest);
        Arrange();
        return;
    }
    const wxPoint way = place - press->place;
    if (!press->dragging && IsRowSelected(press->row) &&
        std::max(std::abs(way.x), std::abs(way.y)) >= ToPixels(dragThreshold) && CanDragRows()) {
        press->dragging = true;
        SetCursor(dragCursor);
        dragTimer.Start(40);
    }
    FollowDrag();
}

/// Rows land before a row above the one that they were taken by, and after a row below it.
int RegionGrid::GetDropRow(const wxPoint& place) const
{
    if (GetColumnAt(place.x) < 0)
        return -1;
    const int row = GetRowAt(place.y);
    if (row < 0)
        return place.y < headerHeight ? 0 : GetRowCount();
    if (selected[row])
        return -1;
    return row < press->row ? row : row + 1;
}

void RegionGrid::FollowDrag()
{
    if (!press || !press->dragging)
        return;
    const wxPoint onScreen = wxGetMousePosition();
    const int dropRow = GetDropRow(ScreenToClient(onScreen));
    if (dropRow != press->dropRow)
        RequestRefresh();
    press->dropRow = dropRow;
    OnRowsDragged(onScreen);
}

void RegionGrid::EndPress()
{
    if (!press)
        return;
    const bool wasDragging = press->dragging;
    press.reset();
    dragTimer.Stop();
    if (HasCapture())
        ReleaseMouse();
    SetCursor(wxNullCursor);
    RequestRefresh();
    if (wasDragging)
        OnRowsDragged(wxDefaultPosition);
}

void RegionGrid::OnLeftUp(wxMouseEvent& event)
{
    if (!press)
        return;
    const wxPoint place = event.GetPosition();
    const Press ended = *press;
    const int dropRow = GetDropRow(place), column = GetColumnAt(place.x);
    EndPress();
    if (ended.dragging) {
        const std::vector<int> rows = GetSelectedRows();
        if (!rows.empty() && column < 0)
            OnRowsDroppedBeside(rows, ClientToScreen(place));
        else if (!rows.empty() && dropRow >= 0)
            OnRowsDropped(rows, dropRow);
        return;
    }
    if (ended.resizedColumn >= 0 || column < 0 || column != ended.column)
        return;
    if (ended.place.y < headerHeight && place.y >= 0 && place.y < headerHeight)
        OnColumnLabelClick(column);
    if (ended.row < 0 || GetRowAt(place.y) != ended.row)
        return;

    const std::optional<CellClickRegion> region = FindRegionAt(place);
    const int64_t key = keys[ended.row];
    if (ended.onSelection) {
        const bool deselects = lastStep == Step::Plain && GetSelectedRows().size() == 1 && !region;
        SelectRows({ended.row});
        selected[ended.row] = !deselects;
        OnSelectionChanged();
    }
    if (FindRow(key) != ended.row)
        return;
    if (region && ended.region && region->id == ended.region->id && region->tag == ended.region->tag)
        OnRegionClick(*region);
    else if (!region && !ended.region)
        OnCellClick(ended.row, column);
}

// -- The selection

/// A range and rows picked one by one do not mix: a change from one kind to the other starts anew.
void RegionGrid::SelectRowWithModifiers(int row, bool shift, bool control)
{
    const Step step = shift ? Step::Range : control ? Step::Toggle : Step::Plain;
    if (step != Step::Range || lastStep == Step::Toggle || anchorRow < 0 || GetSelectedRows().empty())
        anchorRow = row;
    if (step != Step::Toggle || lastStep == Step::Range)
        selected.assign(keys.size(), false);
    for (int each = std::min(row, anchorRow); each <= std::max(row, anchorRow); ++each)
        selected[each] = !selected[each];
    lastStep = step;
    currentRow = row;
    // What is pressed must stay under the pointer.
    if (!press || !press->region)
        ScrollRowIntoView(row);
    RequestRefresh();
    OnSelectionChanged();
}

void RegionGrid::SelectAllRows()
{
    selected.assign(keys.size(), true);
    lastStep = Step::Toggle; // single rows can be taken out again
    RequestRefresh();
    OnSelectionChanged();
}

// -- Keys

bool RegionGrid::Navigate(int key, bool shift)
{
    const int direction = key == WXK_UP || key == WXK_PAGEUP || key == WXK_HOME      ? -1
                          : key == WXK_DOWN || key == WXK_PAGEDOWN || key == WXK_END ? 1
                                                                                     : 0;
    if (direction == 0)
        return false;
    focusedRegion.reset();
    const bool oneStep = key == WXK_UP || key == WXK_DOWN, toTheEdge = key == WXK_HOME || key == WXK_END;
    if (!options.selectable) {
        ScrollBy(direction * (oneStep     ? ToPixels(2 * scrollStep)
                              : toTheEdge ? tops.back()
                                          : GetRowsArea().height));
        return true;
    }
    const int row = oneStep ? currentRow + direction : direction < 0 ? 0 : GetRowCount() - 1;
    const bool begins = toTheEdge || key == WXK_DOWN; // also while there is no current row
    if ((currentRow >= 0 || begins) && row >= 0 && row < GetRowCount())
        SelectRowWithModifiers(row, shift, false);
    return true;
}

void RegionGrid::FocusNextRegion(int direction)
{
    // One row more on each side, so that the keys lead on through the whole list.
    const int first = std::max(0, GetRowAt(headerHeight) - (focusedRegion ? 1 : 0));
    const int lastInSight = GetRowAt(GetClientSize().y - 1);
    const int last = lastInSight < 0 ? GetRowCount() - 1 : lastInSight + 1;
    std::vector<CellClickRegion> regions;
    for (int row = first; row <= last && row < GetRowCount(); ++row) {
        MeasureRow(row);
        std::ranges::copy(GetClickRegions(row), std::back_inserter(regions));
    }
    if (regions.empty())
        return;
    const auto found = std::ranges::find_if(regions, [&](const auto& each) { return each == focusedRegion; });
    const auto next = found == regions.end() ? 0 : found - regions.begin() + direction;
    focusedRegion = regions[std::clamp<ptrdiff_t>(next, 0, std::ssize(regions) - 1)];
    ScrollRowIntoView(focusedRegion->row);
}

void RegionGrid::OnKeyDown(wxKeyEvent& event)
{
    const int key = event.GetKeyCode();
    const bool presses = key == WXK_SPACE || key == WXK_RETURN || key == WXK_NUMPAD_ENTER;
    if (key == WXK_ESCAPE && press) {
        EndPress();
    } else if (options.selectable && event.GetModifiers() == wxMOD_CONTROL && GetLatinKey(event) == 'A') {
        SelectAllRows();
    } else if (event.HasModifiers()) {
        event.Skip();
    } else if (key == WXK_TAB) {
        HandleAsNavigationKey(event);
    } else if (key == WXK_LEFT || key == WXK_RIGHT) {
        FocusNextRegion(key == WXK_LEFT ? -1 : 1);
    } else if (presses && focusedRegion) {
        const CellClickRegion region = *focusedRegion;
        if (std::ranges::count(GetClickRegions(region.row), region) > 0)
            OnRegionClick(region);
    } else if (key == WXK_MENU || key == WXK_WINDOWS_MENU) {
        OnRowMenu(currentRow);
    } else if (!Navigate(key, event.ShiftDown())) {
        event.Skip();
    }
}
