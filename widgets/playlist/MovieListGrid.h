#pragma once

#include "widgets/playlist/MovieGrid.h"
#include "widgets/playlist/RefreshThrottle.h"

#include <functional>
#include <map>
#include <string>

enum class DataStreamStatus;
struct RowTexts;

/// The media manager's list: a preview, the name with where the file is or how to get it, and whether the
/// item was viewed.
class MovieListGrid : public MovieGrid
{
public:
    MovieListGrid(wxWindow* parent, SessionFrame& frame);

    static constexpr int narrowestThumbnail = 58, widestThumbnail = 192;
    /// Columns and row height as the preferences say. A thumbnail width beyond the limits is corrected there.
    void FitColumns();
    bool IsStatusColumn(int column) const { return column == nameColumn + 1; }
    /// For the progress of transfers: at most once a second.
    void RequestRepaint() { repaint.Request(); }

    enum Link { Locate, Download, CloseTransfer };
    std::function<void(Link, MovieIndex)> linkClicked;
    /// Where the pointer is on the screen while rows are dragged; wxDefaultPosition afterwards.
    std::function<void(const wxPoint&)> dragged;
    std::function<void(const wxPoint&)> droppedBeside;

private:
    void DrawItem(CellRendererCommon& cell, const MovieListEntry& item) override;
    void DrawName(CellRendererCommon& cell, const MovieListEntry& item);
    void DrawBottomLine(CellRendererCommon& cell, const MovieListEntry& item, const RowTexts& texts);
    void DrawStatus(CellRendererCommon& cell, const MovieListEntry& item);
    const std::string& GetProgressText(const MovieListEntry& item);

    void OnRegionClick(const CellClickRegion& region) override;
    void OnRowsDragged(const wxPoint& onScreen) override { dragged(onScreen); }
    void OnRowsDroppedBeside(const std::vector<int>&, const wxPoint& onScreen) override
    {
        droppedBeside(onScreen);
    }

    const wxBitmap eye, cross;
    int nameColumn = 1;
    wxSize thumbnailSize;
    /// Each reading of a transfer's text is a sample for its speed, so it is read once for each repaint that
    /// progress has asked for.
    std::map<std::pair<MovieIndex, DataStreamStatus>, std::string> progressTexts;
    RefreshThrottle repaint;
};
