#pragma once

#include "widgets/controls/RegionGrid.h"
#include "widgets/playlist/PlaylistRows.h"

#include <functional>
#include <vector>

class SessionFrame;
struct MovieListEntry;

/// The base of the lists that have a row for each of some items. The selection stays with its items when the
/// rows change. What the user does goes to the functions below, which the list's window sets as it needs
/// them.
class MovieGrid : public RegionGrid
{
public:
    void ShowMovies(std::vector<MovieIndex> changed);
    const std::vector<MovieIndex>& GetMovies() const { return movies; }
    PlaylistRows GetRows() const;

    std::function<void()> selectionChanged = [] {};
    /// A double click, Enter or Space.
    std::function<void(MovieIndex)> activated = [](MovieIndex) {};
    std::function<void()> deletePressed = [] {};
    std::function<void(int row)> menuWanted = [](int) {};
    std::function<void(int column)> labelClicked = [](int) {};

    std::function<bool()> mayDrag = [] { return false; };
    /// The order that a drag of rows asks for. The list does not change by itself.
    std::function<void(const std::vector<MovieIndex>&)> reordered;

protected:
    MovieGrid(wxWindow* parent, int id, SessionFrame& frame, const wxSize& size = wxDefaultSize);

    /// The playlist is locked meanwhile. An item that has left the session comes as an empty entry.
    virtual void DrawItem(CellRendererCommon& cell, const MovieListEntry& item) = 0;
    /// In the middle of the cell, on black.
    void DrawThumbnail(CellRendererCommon& cell, const MovieListEntry& item, const wxSize& size);

    SessionFrame& frame;

private:
    void DrawCell(CellRendererCommon& cell) override;
    void OnCellDoubleClick(int row, int) override { activated(movies[row]); }
    void OnColumnLabelClick(int column) override { labelClicked(column); }
    void OnRowMenu(int row) override { menuWanted(row); }
    void OnSelectionChanged() override { selectionChanged(); }
    bool CanDragRows() override { return mayDrag(); }
    void OnRowsDropped(const std::vector<int>& rows, int before) override;
    void OnChar(wxKeyEvent& event);

    std::vector<MovieIndex> movies;
};
