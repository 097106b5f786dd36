#pragma once

#include "widgets/playlist/MovieGrid.h"

/// A picture and a name in each row.
class ThumbnailList : public MovieGrid
{
public:
    /// With an empty picture size it shows the names alone.
    ThumbnailList(wxWindow* parent, int id, SessionFrame& frame, const wxSize& pictureSize,
                  const wxSize& size);

private:
    void DrawItem(CellRendererCommon& cell, const MovieListEntry& item) override;

    const wxSize pictureSize;
};
