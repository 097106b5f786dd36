#include "widgets/playlist/MovieGrid.h"

#include "common/operations/SequenceMembers.h"
#include "common/session/Reorder.h"
#include "common/session/SessionState.h"
#include "widgets/controls/PictureCache.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/session/SessionFrame.h"

#include <wx/image.h>

#include <utility>

MovieGrid::MovieGrid(wxWindow* parent, int id, SessionFrame& frame, const wxSize& size)
    : RegionGrid(parent, id, {.selectable = true, .striped = true}, size), frame(frame)
{
    wxImage pointer = ResourceBase::NewImageFromResource("../Images/DragIcon.png");
    pointer.SetOption(wxIMAGE_OPTION_CUR_HOTSPOT_X, 2);
    pointer.SetOption(wxIMAGE_OPTION_CUR_HOTSPOT_Y, 4);
    dragCursor = wxCursor(pointer);
    Bind(wxEVT_CHAR, &MovieGrid::OnChar, this);
}

void MovieGrid::ShowMovies(std::vector<MovieIndex> changed)
{
    movies = std::move(changed);
    std::vector<int64_t> numbers;
    numbers.reserve(movies.size());
    for (const MovieIndex movie : movies)
        numbers.push_back(movie.ToNumber());
    SetRows(std::move(numbers));
}

PlaylistRows MovieGrid::GetRows() const
{
    PlaylistRows rows{movies, {}};
    for (const int row : GetSelectedRows())
        rows.selected.push_back(movies[row]);
    return rows;
}

void MovieGrid::DrawCell(CellRendererCommon& cell)
{
    const LockedEntry item = frame.GetSessionState()->playList.GetLockedEntry(movies[cell.row]);
    DrawItem(cell, *item);
}

void MovieGrid::DrawThumbnail(CellRendererCommon& cell, const MovieListEntry& item, const wxSize& size)
{
    const wxRect whole(0, 0, cell.GetWidth(), cell.GetHeight());
    const wxRect box = wxRect(size).CentreIn(whole).Deflate(1); // the pictures of two rows do not touch
    const std::string path =
        item.fullPathFileName.empty() ? "" : GetThumbnailPath(frame.GetSessionState()->playList, item);
    cell.DrawFilledRectangle(whole, *wxBLACK);
    cell.DrawPicture(frame.GetThumbnails().GetOrPlaceholder(path, cell.GetPixelSize(box.GetSize())), box);
}

void MovieGrid::OnRowsDropped(const std::vector<int>&, int before)
{
    const std::vector<MovieIndex> order = MoveTogether(movies, GetRows().selected, before);
    if (order != movies)
        reordered(order);
}

void MovieGrid::OnChar(wxKeyEvent& event)
{
    const int key = event.GetKeyCode();
    const bool activates = key == WXK_SPACE || key == WXK_RETURN || key == WXK_NUMPAD_ENTER;
    if (event.HasModifiers() || GetSelectedRows().empty())
        event.Skip();
    else if (activates && GetCurrentRow() >= 0)
        activated(movies[GetCurrentRow()]);
    else if (key == WXK_DELETE || key == WXK_NUMPAD_DELETE)
        deletePressed();
    else
        event.Skip();
}
