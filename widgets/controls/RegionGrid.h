#pragma once

#include "widgets/controls/CellRendererCommon.h"
#include "widgets/controls/ScaledPictures.h"

#include <wx/cursor.h>
#include <wx/timer.h>
#include <wx/window.h>

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

class wxScrollBar;

/// The base of all lists that the program draws itself. A grid says what its columns are, how many rows it
/// has, and what one cell looks like:
///
///     class VersionGrid : public RegionGrid
///     {
///     public:
///         explicit VersionGrid(wxWindow* parent) : RegionGrid(parent, wxID_ANY, {.separators = true})
///         {
///             SetColumns({{.width = 149}, {.width = GridColumn::rest}, {.width = 100}});
///             SetRowHeight(90, RowHeights::Growing);
///         }
///         void ShowVersions(std::vector<Version> changed)
///         {
///             versions = std::move(changed);
///             SetRowCount(versions.size());
///         }
///
///     private:
///         enum Region { Add };
///         void DrawCell(CellRendererCommon& cell) override
///         {
///             const Version& version = versions[cell.row];
///             if (cell.column == 0)
///                 cell.DrawPicture(FindThumbnail(version), {4, 4, 141, 81}, "../Images/Cell.png");
///             else if (cell.column == 1)
///                 cell.DrawWrappedText(version.comment, 8, 2);
///             else
///                 cell.DrawButton("Add", {5, 34, 90, 22}, Add);
///         }
///         void OnRegionClick(const CellClickRegion& region) override { AddToSession(versions[region.row]); }
///
///         std::vector<Version> versions;
///     };
///
/// `DrawCell` is also run, without painting, to measure a row and to find what is under the pointer. So
/// heights and click regions always agree with the drawing, and only rows in sight cost anything.
///
/// Keys: Up, Down, Page Up, Page Down, Home and End move the selection, or scroll where there is none. Ctrl+A
/// selects all rows. Left and Right go through the click regions in sight, and Enter or Space presses the one
/// reached. For more keys, bind wxEVT_KEY_DOWN and skip the others.
class RegionGrid : public wxWindow
{
public:
    struct Options {
        /// The user can select rows: by a click, a range with Shift, single ones with Ctrl.
        bool selectable = false;
        bool striped = false;    ///< every second row is shaded
        bool separators = false; ///< a line below each row; see HasSeparatorBelow
    };
    RegionGrid(wxWindow* parent, int id, const Options& options, const wxSize& size = wxDefaultSize);
    ~RegionGrid() override;

    // -- Columns and rows. Lengths are those for 96 dots per inch.

    struct GridColumn {
        static constexpr int rest = -1;
        std::string label; ///< shown translated; without any labels the grid has no header
        int width = rest;  ///< one column may take the rest
        int widest = 0;    ///< when larger than `width`, the user can drag the column to between the two
    };
    void SetColumns(std::vector<GridColumn> columns);

    enum class RowHeights {
        Fixed,
        Growing, ///< at least that high, and as high as wrapped texts, tiles and NeedHeight demand
    };
    void SetRowHeight(int height, RowHeights kind = RowHeights::Fixed);

    /// To be called whenever the rows or their texts have changed. Each row has a key of its own, such as its
    /// item's number; the selection and a drag in progress stay with their keys.
    void SetRows(std::vector<int64_t> keys);
    void SetRowCount(size_t count); ///< the same, with the keys 0, 1, 2...
    int GetRowCount() const { return static_cast<int>(keys.size()); }
    int FindRow(int64_t key) const; ///< -1 when there is none

    /// Repaints soon, once for any number of calls: a picture has come, a progress has moved.
    void RequestRefresh() { Refresh(false); }
    void ScrollRowIntoView(int row);

    // -- The selection. Changes made through these functions do not call OnSelectionChanged.

    bool IsRowSelected(int row) const { return row >= 0 && row < GetRowCount() && selected[row]; }
    std::vector<int> GetSelectedRows() const;
    int GetCurrentRow() const { return currentRow; } ///< where the keys go on; -1 for none
    void SelectRows(const std::vector<int>& rows);   ///< only these; the last becomes the current one
    void ClearSelection() { SelectRows({}); }

    // -- Places, in the window's own coordinates

    wxRect GetCellRect(int row, int column) const;
    wxRect GetRowsArea() const; ///< without header and scroll bar
    /// For a menu at a button: `PopupMenu(&menu, GetRegionRect(region).GetBottomLeft())`.
    wxRect GetRegionRect(const CellClickRegion& region) const;
    std::vector<CellClickRegion> GetClickRegions(int row); ///< from the first column to the last

    bool AcceptsFocus() const override { return true; }

protected:
    /// Draws onto the row's ground. It must not change the grid or show a dialog.
    virtual void DrawCell(CellRendererCommon& cell) = 0;
    virtual bool HasSeparatorBelow(int row) const { return options.separators; }

    // -- What the user does. These may change the rows, open menus and show dialogs.

    virtual void OnRegionClick(const CellClickRegion& region) {}
    virtual void OnCellClick(int row, int column) {}       ///< outside every region
    virtual void OnCellDoubleClick(int row, int column) {} ///< outside every region
    virtual void OnColumnLabelClick(int column) {}
    /// The right button or the menu key; `row` is -1 below the last row. The selection is left as it is.
    virtual void OnRowMenu(int row) {}
    virtual void OnSelectionChanged() {}
    /// Cells have changed their places or sizes: for a grid that keeps a control, such as an editor, on a
    /// cell.
    virtual void OnCellsMoved() {}

    void ScrollBy(int pixels);                           ///< down, or up when negative; not beyond the ends
    bool IsPressed() const { return press.has_value(); } ///< the left button is down on the grid

    // -- Dragging the selected rows. The grid shows where they would land and scrolls at its edges; Escape
    // gives up.

    virtual bool CanDragRows() { return false; }
    /// At each move, and with wxDefaultPosition when the drag has ended in any way.
    virtual void OnRowsDragged(const wxPoint& onScreen) {}
    /// They are to stand before the row that is now `before`; that is the row count for the end.
    virtual void OnRowsDropped(const std::vector<int>& rows, int before) {}
    virtual void OnRowsDroppedBeside(const std::vector<int>& rows, const wxPoint& onScreen) {}
    wxCursor dragCursor{wxCURSOR_HAND};

    void DoEnable(bool enable) override;

private:
    friend class CellRendererCommon;

    // RegionGrid.cpp: layout and painting
    int ToPixels(int length) const;
    int FromPixels(int pixels) const;
    int GetWordWidth(const std::string& word, const wxFont& font);
    int GetRowAt(int y) const;    ///< -1 above the first row and below the last
    int GetColumnAt(int x) const; ///< -1 beside the columns
    void Arrange();
    void FitColumns();
    void MeasureRow(int row);
    void MeasureRowsInSight();
    wxColour GetRowGround(int row) const;
    void OnPaint(wxPaintEvent& event);
    void PaintRow(wxDC& dc, int row);
    void PaintHeader(wxDC& dc);

    // RegionGridInput.cpp: pointer and keys
    void BindInput();
    std::optional<CellClickRegion> FindRegionAt(const wxPoint& place);
    int FindColumnBorderAt(const wxPoint& place) const;
    void OnLeftDown(wxMouseEvent& event);
    void OnDoubleClick(wxMouseEvent& event);
    void OnMotion(wxMouseEvent& event);
    void OnLeftUp(wxMouseEvent& event);
    void OnKeyDown(wxKeyEvent& event);
    void Hover(const wxPoint& place);
    void FollowDrag();
    int GetDropRow(const wxPoint& place) const;
    void EndPress();
    void SelectRowWithModifiers(int row, bool shift, bool control);
    void SelectAllRows();
    bool Navigate(int key, bool shift);
    void FocusNextRegion(int direction);

    const Options options;
    const double scale;
    wxScrollBar* const scrollBar;
    ScaledPictures pictures;
    std::map<std::pair<int, int>, std::unordered_map<std::string, int>> wordWidths; ///< by size and weight

    std::vector<GridColumn> columns;
    std::vector<int> draggedWidths; ///< for each column; 0 unless the user has dragged it
    std::vector<int> lefts{0};      ///< of each column, and the right edge of the last
    int headerHeight = 0;

    std::vector<int64_t> keys;
    int rowHeight = 25;
    RowHeights rowHeights = RowHeights::Fixed;
    /// Of each row, and the lower edge of the last. Growing rows that were not in sight yet are estimated.
    std::vector<int> tops{0};
    std::vector<bool> measured;
    int scrolled = 0;

    enum class Step { Plain, Range, Toggle };
    std::vector<bool> selected;
    int currentRow = -1;
    int anchorRow = -1; ///< where a range begins
    Step lastStep = Step::Plain;

    /// The left button, while it is down.
    struct Press {
        wxPoint place;
        int row = -1;
        int column = -1;
        std::optional<CellClickRegion> region;
        int resizedColumn = -1;
        bool onSelection = false; ///< without a modifier: the selection changes only if no drag follows
        bool dragging = false;
        int dropRow = -1;
    };
    std::optional<Press> press;
    std::optional<CellClickRegion> hoveredRegion, focusedRegion;
    wxTimer dragTimer;
};
