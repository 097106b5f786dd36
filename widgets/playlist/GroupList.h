#pragma once

#include "widgets/controls/RegionGrid.h"

#include <functional>
#include <string>
#include <vector>

class OrderedMovieList;

/// "All Files" and the playlist's groups, each with a folder that is open for the current one. Wherever a
/// name is given, the empty one stands for "All Files" and for no row at all.
class GroupList : public RegionGrid
{
public:
    explicit GroupList(wxWindow* parent);

    void ShowGroups(const OrderedMovieList& playList);
    std::string GetSelectedGroup() const;
    std::string GetGroupAt(const wxPoint& place) const;
    /// Marks the group that dragged items would join, and scrolls at the edges. wxDefaultPosition ends that.
    void TrackDropTarget(const wxPoint& onScreen);

    std::function<void()> selectionChanged;
    std::function<void(std::string group)> activated; ///< a double click, Enter or Space

private:
    int FindRowAt(const wxPoint& place) const;
    void DrawCell(CellRendererCommon& cell) override;
    void OnCellDoubleClick(int row, int) override { activated(names[row]); }
    void OnSelectionChanged() override;

    const wxBitmap closedFolder, openFolder;
    std::vector<std::string> names;
    std::string current;
    int dropTarget = -1;
};
