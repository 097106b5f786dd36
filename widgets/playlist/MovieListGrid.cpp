#include "widgets/playlist/MovieListGrid.h"

#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "common/transfer/IDataStream.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/playlist/RowTexts.h"
#include "widgets/playlist/TransferPlans.h"
#include "widgets/session/SessionFrame.h"

#include <algorithm>

namespace
{

constexpr int margin = 4;

wxColour GetGrey(const CellRendererCommon& cell)
{
    return cell.IsSelected() ? *wxBLACK : wxColour(100, 100, 100);
}

/// The line of a transfer is long, and ends with what the user most wants to know.
void ShrinkFontToFit(CellRendererCommon& cell, const std::string& text, int width)
{
    for (int points = 8; points >= 7 && cell.Measure(text).x > width; --points)
        cell.SetFont(points);
}

} // namespace

MovieListGrid::MovieListGrid(wxWindow* parent, SessionFrame& frame)
    : MovieGrid(parent, 10104, frame), eye(ResourceBase::BitmapFromResource("../Images/eye-black.png")),
      cross(ResourceBase::BitmapFromResource("../Images/CloseWindowIconPressedSmall.png")),
      repaint({.quietMs = 1000}, [this] {
          progressTexts.clear();
          RequestRefresh();
      })
{
    FitColumns();
}

void MovieListGrid::FitColumns()
{
    const float stored = Preferences::GetInstance()->PlayListThumbnailWidth;
    const int width = static_cast<int>(std::clamp<float>(stored, narrowestThumbnail, widestThumbnail));
    thumbnailSize = wxSize(width, width * 9 / 16);
    Preferences::GetInstance()->PlayListThumbnailWidth = static_cast<float>(thumbnailSize.x);
    Preferences::GetInstance()->PlayListThumbnailHeight = static_cast<float>(thumbnailSize.y);

    std::vector<GridColumn> wanted{{"File"}, {"Status", 124}};
    nameColumn = Preferences::GetInstance()->DisplayThumbnails ? 1 : 0;
    if (nameColumn == 1)
        wanted.insert(wanted.begin(), {"Preview", width + 7});
    SetColumns(std::move(wanted));
    SetRowHeight(thumbnailSize.y);
}

void MovieListGrid::DrawItem(CellRendererCommon& cell, const MovieListEntry& item)
{
    if (item.movieIndex == MovieIndex_Invalid)
        return;
    cell.SetFont(9);
    if (cell.column == nameColumn)
        DrawName(cell, item);
    else if (IsStatusColumn(cell.column))
        DrawStatus(cell, item);
    else
        DrawThumbnail(cell, item, thumbnailSize);
}

void MovieListGrid::DrawName(CellRendererCommon& cell, const MovieListEntry& item)
{
    const RowTexts texts = GetRowTexts(*frame.GetSessionState(), item, thumbnailSize.y);
    const std::string second = texts.comparedWith.empty() ? "" : ", " + texts.comparedWith;
    const int forSecond = second.empty() ? 0 : std::min(cell.Measure(second).x, cell.GetWidth() / 2);
    const wxRect name = cell.DrawName(texts.name, margin, 2, *wxBLACK, forSecond);
    cell.DrawName(second, name.x + name.width, 2);
    if (!texts.whoLacksIt.empty())
        cell.DrawClippedText(texts.whoLacksIt, margin, name.y + name.height + 8, GetGrey(cell));
    DrawBottomLine(cell, item, texts);
}

void MovieListGrid::DrawBottomLine(CellRendererCommon& cell, const MovieListEntry& item,
                                   const RowTexts& texts)
{
    using Bottom = RowTexts::Bottom;
    const int y = cell.GetHeight() - cell.Measure(texts.name).y - 2;
    int x = margin;
    const auto write = [&](const std::string& text) {
        x += cell.DrawClippedText(text, x, y, GetGrey(cell)).width;
    };
    const auto link = [&](const std::string& text, Link id) {
        x += cell.DrawLinkText(text, x, y, *wxBLACK, id).width;
    };

    switch (texts.bottom) {
    case Bottom::Text:
        write(texts.text);
        break;
    case Bottom::Path: // with the end, where versions of one name have folders of their own
        cell.DrawName(texts.text, x, y, GetGrey(cell));
        break;
    case Bottom::Transfer: {
        const std::string text = texts.text + GetProgressText(item);
        const int forCross = IsTransferIdle(item) ? 32 : 0;
        ShrinkFontToFit(cell, text, cell.GetWidth() - forCross - margin);
        cell.DrawClippedText(text, x, y, GetGrey(cell), forCross);
        if (forCross > 0)
            cell.DrawClickableBitmap(cross, cell.GetWidth() - forCross, y - 2, CloseTransfer);
        break;
    }
    case Bottom::Download:
        link("Download", Download);
        break;
    case Bottom::Locate:
        link("Locate", Locate);
        break;
    case Bottom::LocateOrDownload:
        link("Locate", Locate);
        write(" or ");
        link("Download", Download);
        break;
    case Bottom::LocateOrAwaitUpload:
        link("Locate", Locate);
        write(" or Download");
        break;
    }
}

void MovieListGrid::DrawStatus(CellRendererCommon& cell, const MovieListEntry& item)
{
    const SessionState& state = *frame.GetSessionState();
    const wxRect text = cell.DrawCentredText(GetViewingStatusText(state, item), 2);
    if (item.movieIndex == state.currentMovieIndex && thumbnailSize.y >= 48)
        cell.DrawBitmap(eye, (cell.GetWidth() - 32) / 2, text.y + text.height + 2);
}

const std::string& MovieListGrid::GetProgressText(const MovieListEntry& item)
{
    const DataStreamStatus status = item.transferStream->GetStatus(item.transferFileIndex);
    std::string& text = progressTexts[{item.movieIndex, status}];
    if (text.empty())
        frame.GetSessionState()->playList.ChangeEntry(
            item.movieIndex, [&](MovieListEntry& stored) { text = stored.GetTransferStatusText(); },
            EntryChange::Incidental);
    return text;
}

void MovieListGrid::OnRegionClick(const CellClickRegion& region)
{
    linkClicked(static_cast<Link>(region.id), GetMovies()[region.row]);
}
