#include "widgets/playlist/MinimalPlayListView.h"

#include "common/session/ItemName.h"
#include "common/session/SessionState.h"
#include "widgets/controls/DroppedFiles.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/playlist/MovieGrid.h"
#include "widgets/playlist/PlaylistCommands.h"
#include "widgets/playlist/PlaylistWindow.h"
#include "widgets/playlist/RowTexts.h"
#include "widgets/session/GroupChoice.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/SessionFrame.h"

#include <wx/bmpbuttn.h>
#include <wx/sizer.h>

namespace
{

class CompactList : public MovieGrid
{
public:
    CompactList(wxWindow* parent, SessionFrame& frame)
        : MovieGrid(parent, 10210, frame, wxSize(ScaledForText(320), ScaledForText(200)))
    {
        SetColumns({{"Movie"}, {"Status", 85}});
        SetRowHeight(22);
    }

private:
    void DrawItem(CellRendererCommon& cell, const MovieListEntry& item) override
    {
        if (item.movieIndex == MovieIndex_Invalid)
            return;
        const SessionState& state = *frame.GetSessionState();
        const std::string text = cell.column == 0
                                     ? item.GetDisplayName() + GetFolderToTellApart(state.playList, item)
                                     : GetCompactStatusText(state, item);
        cell.DrawName(text, 4, (cell.GetHeight() - cell.Measure(text).y) / 2);
    }
};

} // namespace

MinimalPlayListView::MinimalPlayListView(SessionFrame& frame)
    : QuorvaneDialog(&frame, 10204, "Playlist", Leave::Freely, wxRESIZE_BORDER), frame(frame),
      refresh({.quietMs = 200}, [this] { RefreshList(); }), shownRoom(frame.SessionAddress())
{
    groupChoice = new GroupChoice(this, 10303, frame, wxSize(ScaledForText(200), -1));
    auto* enlarge =
        new wxBitmapButton(this, 10302, ResourceBase::BitmapFromResource("../Images/goMaxPlaylist.png"));
    enlarge->SetToolTip(Translated("View Playlist"));
    enlarge->Bind(wxEVT_BUTTON, [&frame](wxCommandEvent&) { frame.RunCommand(Command_ViewPlaylist); });
    MakeList();

    auto* top = new wxBoxSizer(wxHORIZONTAL);
    top->Add(groupChoice, wxSizerFlags(1).Expand());
    top->Add(enlarge, wxSizerFlags().Expand().Border(wxLEFT, 4));
    column->Add(top, wxSizerFlags().Expand());
    column->Add(list, wxSizerFlags(1).Expand().Border(wxTOP, 5));
    FitAndCentre();

    BindPlaylistShortcuts(*this, frame);
    frame.Attach(*this);
}

void MinimalPlayListView::MakeList()
{
    list = new CompactList(this, frame);
    list->activated = [this](MovieIndex movie) {
        frame.GetMediaWork().OpenMovie(movie);
        if (IsShown() && movie == frame.GetSessionState()->currentMovieIndex)
            frame.FocusPicture();
    };
    list->deletePressed = [this] { RemoveSelected(GetTarget()); };
    list->labelClicked = [this](int clicked) {
        SortPlaylist(GetTarget(), clicked == 1 ? SortKey::Status : SortKey::Name, sortAscending);
        sortAscending = !sortAscending;
    };
    list->mayDrag = [this] { return MayReorder(*frame.GetSessionState()); };
    list->reordered = [this](const auto& order) { ApplyPlaylistOrder(GetTarget(), order); };
    AcceptDroppedFiles(
        *list, [this](const auto& paths, const wxPoint&) { frame.GetMediaWork().OnDropFiles(paths); });
}

void MinimalPlayListView::BeginShowing()
{
    refresh.RunNow();
    list->SetFocus();
}

CommandTarget MinimalPlayListView::GetTarget()
{
    return {frame, this, list->GetRows()};
}

void MinimalPlayListView::OnSessionChange(SessionChange change)
{
    // In another session the same numbers name other items.
    if (shownRoom != frame.SessionAddress()) {
        shownRoom = frame.SessionAddress();
        list->ClearSelection();
    }
    if (IsShown() && (change == SessionChange::Everything || change == SessionChange::Playlist ||
                      change == SessionChange::Participants))
        refresh.Request();
}

void MinimalPlayListView::RefreshList()
{
    groupChoice->FollowPlaylist();
    list->ShowMovies(GetFilteredMovieIndexes(frame.GetSessionState()->playList));
}
