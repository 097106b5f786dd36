#include "widgets/playlist/ThumbnailList.h"

#include "common/session/ItemName.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Fonts.h"
#include "widgets/session/SessionFrame.h"

ThumbnailList::ThumbnailList(wxWindow* parent, int id, SessionFrame& frame, const wxSize& pictureSize,
                             const wxSize& size)
    : MovieGrid(parent, id, frame, wxSize(ScaledForText(size.x), ScaledForText(size.y))),
      pictureSize(pictureSize)
{
    SetColumns({{.width = pictureSize.x}, {.width = GridColumn::rest}});
    SetRowHeight(pictureSize.y > 0 ? pictureSize.y : 24);
}

void ThumbnailList::DrawItem(CellRendererCommon& cell, const MovieListEntry& item)
{
    const std::string name =
        item.GetDisplayName() + GetFolderToTellApart(frame.GetSessionState()->playList, item);
    if (cell.column == 1)
        cell.DrawName(name, 6, (cell.GetHeight() - cell.Measure(name).y) / 2);
    else if (pictureSize.x > 0)
        DrawThumbnail(cell, item, pictureSize);
}
