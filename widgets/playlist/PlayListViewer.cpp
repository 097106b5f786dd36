#include "widgets/playlist/PlayListViewer.h"

#include "common/foundations/Text.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Texts.h"
#include "widgets/playlist/GroupList.h"
#include "widgets/playlist/PlaylistCommands.h"
#include "widgets/playlist/PlaylistWindow.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/SessionFrame.h"

#include <wx/gauge.h>
#include <wx/menu.h>
#include <wx/slider.h>
#include <wx/srchctrl.h>
#include <wx/stattext.h>

#include <utility>

PlayListViewer::PlayListViewer(SessionFrame& frame)
    : wxFrame(&frame, 10103, Translated("Playlist Viewer"), wxDefaultPosition, wxDefaultSize,
              wxCAPTION | wxSYSTEM_MENU | wxCLOSE_BOX | wxRESIZE_BORDER),
      frame(frame), rebuild({.quietMs = 500, .delayMs = 1000}, [this] { RebuildGrid(); }),
      shownRoom(frame.SessionAddress()), transfersChanged([this] {
          UpdateTransferStatus();
          grid->RequestRepaint();
      })
{
    SetExtraStyle(wxWS_EX_BLOCK_EVENTS);
    CreateControls();
    Bind(wxEVT_CHAR_HOOK, &PlayListViewer::OnKeyDown, this);
    BindPlaylistShortcuts(*this, frame);
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) {
        Hide();
        this->frame.FocusPicture();
    });

    const auto onTransfer = [this](const auto&) {
        if (IsShown())
            transfersChanged.Request();
    };
    connections = {SignalCentre::GetInstance().DataStreamStatus.Connect(onTransfer),
                   SignalCentre::GetInstance().DataTransferred.Connect(onTransfer)};
    frame.Attach(*this);
}

void PlayListViewer::BeginShowing()
{
    searchCtrl->ChangeValue(wxString());
    rebuild.RunNow();
    grid->SetFocus();
}

// -- Following the session ----------------------------------------------------------------------------------

void PlayListViewer::OnSessionChange(SessionChange change)
{
    // In another session the same numbers name other items.
    if (shownRoom != frame.SessionAddress()) {
        shownRoom = frame.SessionAddress();
        grid->ShowMovies({});
        shownPlaylistSize = -1;
    }
    if (!IsShown())
        return;

    if (change == SessionChange::Playlist && std::exchange(awaitsOwnOrder, false))
        rebuild.RunNow();
    else if (change == SessionChange::Playlist || change == SessionChange::Everything)
        RequestRefresh();
    if (change == SessionChange::Everything)
        UpdateControls();
    if (change == SessionChange::Everything || change == SessionChange::Participants)
        grid->RequestRefresh();
}

void PlayListViewer::RequestRefresh()
{
    const OrderedMovieList& playList = frame.GetSessionState()->playList;
    const auto hasOtherRowCount = [&] {
        return GetFilteredMovieIndexes(playList, FromWx(searchCtrl->GetValue())).size() !=
               grid->GetMovies().size();
    };
    if (playList.GetPlayListSize() != shownPlaylistSize || playList.GetCurrentGroupName() != shownGroup ||
        playList.GetGroupCount() + 1 != groupsList->GetRowCount() ||
        (!shownGroup.empty() && hasOtherRowCount()))
        rebuild.RunNow();
    else
        rebuild.Request();
}

void PlayListViewer::RebuildGrid()
{
    const OrderedMovieList& playList = frame.GetSessionState()->playList;
    shownPlaylistSize = playList.GetPlayListSize();
    shownGroup = playList.GetCurrentGroupName();
    groupsList->ShowGroups(playList);
    grid->FitColumns();
    grid->ShowMovies(GetFilteredMovieIndexes(playList, FromWx(searchCtrl->GetValue())));
    const float width = Preferences::GetInstance()->PlayListThumbnailWidth;
    thumbnailSlider->SetValue(static_cast<int>(width));
    UpdateControls();
    UpdateTransferStatus();
}

void PlayListViewer::UpdateControls()
{
    const bool may = MayChangePlaylist(*frame.GetSessionState());
    addGroupButton->Enable(may);
    removeGroupButton->Enable(may && !groupsList->GetSelectedGroup().empty());
}

void PlayListViewer::UpdateTransferStatus()
{
    Transfers& transfers = frame.GetSessionController()->GetTransfers();
    const int count = transfers.CountActiveTransfers();
    const wxString text = ToWx(count == 0   ? ""
                               : count == 1 ? "1 Transfer in Progress"
                                            : FormatText("%d Transfers in Progress", count));
    transfersGauge->SetValue(transfers.GetTransferProgress());
    if (text == transfersText->GetLabel())
        return;
    transfersText->SetLabel(text);
    transfersGauge->Show(count > 0);
    transfersGauge->GetParent()->Layout();
}

// -- What the user does -------------------------------------------------------------------------------------

CommandTarget PlayListViewer::GetTarget()
{
    return {frame, this, grid->GetRows()};
}

void PlayListViewer::PopupMediaMenu(MediaMenu kind, wxWindow& at, const wxPoint& place)
{
    wxMenu menu;
    FillMediaMenu(menu, kind, GetTarget());
    const bool isAboutSelection = !grid->GetSelectedRows().empty();
    const int id = at.GetPopupMenuSelectionFromUser(menu, place);
    CommandTarget target = GetTarget();
    if (isAboutSelection && target.rows.selected.empty())
        target.rows.shown.clear(); // somebody has removed them: "Upload Selected" must not take all others
    RunMediaCommand(id, target);
    if (kind == MediaMenu::Rows || id == Media_CompareSelected || id == Media_CompareWithPlaylistFile ||
        id == Media_StopCompare || id == Media_RemoveFromPlaylist)
        grid->ClearSelection();
    rebuild.RunNow();
}

void PlayListViewer::OnLinkClick(MovieListGrid::Link link, MovieIndex movie)
{
    if (link == MovieListGrid::Locate)
        frame.GetSessionController()->GetOperations().LocateMovie(movie, true);
    else if (link == MovieListGrid::Download)
        DownloadMovie(GetTarget(), movie);
    else
        CancelOrClearTransfer(GetTarget(), movie);
    rebuild.RunNow();
}

void PlayListViewer::OnGridLabelClick(int column)
{
    SortPlaylist(GetTarget(), grid->IsStatusColumn(column) ? SortKey::Status : SortKey::Name, sortAscending);
    sortAscending = !sortAscending;
    if (rebuild.IsPending())
        rebuild.RunNow();
}

void PlayListViewer::OnGroupActivated(const std::string& group)
{
    searchCtrl->ChangeValue(wxString());
    frame.GetSessionState()->playList.SetCurrentGroupName(group);
    grid->ClearSelection();
    rebuild.RunNow();
    grid->ScrollRowIntoView(0);
    frame.UpdateUserInterface();
}

void PlayListViewer::DropOnGroup(const wxPoint& onScreen)
{
    const std::string group = groupsList->GetGroupAt(groupsList->ScreenToClient(onScreen));
    if (!group.empty() && MayChangePlaylist(*frame.GetSessionState()))
        frame.GetSessionController()->GetOperations().AddMoviesToGroup(group, grid->GetRows().selected);
    grid->ClearSelection();
}

void PlayListViewer::OnDropOnGroups(const std::vector<std::string>& paths, const wxPoint& place)
{
    frame.GetMediaWork().OnDropFiles(paths, groupsList->GetGroupAt(place));
}

void PlayListViewer::SetThumbnailWidth(int width)
{
    Preferences::GetInstance().Set(&ApplicationPreferences::PlayListThumbnailWidth,
                                   static_cast<float>(width));
    thumbnailSlider->SetValue(width);
    grid->FitColumns();
    grid->ScrollRowIntoView(grid->GetCurrentRow());
}

/// While a button has the focus, the keys of the list go on working.
void PlayListViewer::OnKeyDown(wxKeyEvent& event)
{
    const int key = event.GetKeyCode();
    const bool isOfList = key == WXK_UP || key == WXK_DOWN || key == WXK_PAGEUP || key == WXK_PAGEDOWN ||
                          key == WXK_HOME || key == WXK_END || key == WXK_DELETE;
    const wxWindow* const focus = FindFocus();
    if (!isOfList || focus == grid || focus == groupsList || focus == searchCtrl ||
        focus == thumbnailSlider) {
        event.Skip();
        return;
    }
    grid->SetFocus();
    wxKeyEvent passed(key == WXK_DELETE ? wxEVT_CHAR : wxEVT_KEY_DOWN, event);
    grid->ProcessWindowEvent(passed);
}
