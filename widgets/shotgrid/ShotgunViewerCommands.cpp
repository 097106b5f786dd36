// What the user does in the browser.
#include "common/operations/SessionController.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "common/shotgrid/ShotgunSession.h"
#include "common/shotgrid/ShotgunSessionMedia.h"
#include "common/shotgrid/ShotgunSite.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/controls/Texts.h"
#include "widgets/shotgrid/ShotgunLoginPanel.h"
#include "widgets/shotgrid/ShotgunViewer.h"
#include "widgets/trackers/BrowserListGrid.h"
#include "widgets/trackers/TrackerCommands.h"

#include <wx/button.h>
#include <wx/menu.h>
#include <wx/textctrl.h>

#include <utility>

// -- From place to place ------------------------------------------------------------------------------------

void ShotgunViewer::GoTo(Mode mode, ShotgunListing listing, int versionId)
{
    history.push_back(place);
    Enter({mode, std::move(listing), versionId});
}

void ShotgunViewer::Enter(Place next)
{
    place = std::move(next);
    if (place.mode == Mode::Versions)
        searchByStatus = place.listing.searchByStatus && !place.listing.searchText.empty();
    searchField->ChangeValue(ToWx(place.listing.searchText));
    searchTimer.Stop();
    RequestCurrentView();
}

void ShotgunViewer::RequestCurrentView()
{
    status.clear();
    ShotgunListing& listing = place.listing;
    listing.pageSize = Preferences::GetInstance()->ShotgunEntitiesPerPage;
    listing.searchByStatus = searchByStatus;
    listing.sortPlaylistsByDate = sortPlaylistsByDate;
    client.CancelPendingRequests();
    if (place.mode == Mode::Projects)
        client.FindProjects();
    else if (place.mode == Mode::Playlists)
        client.FindPlaylists(listing);
    else if (place.mode == Mode::Versions)
        client.FindVersions(listing);
    else if (place.mode == Mode::VersionDetails)
        client.FindVersionsById({place.versionId});
    grid->SetRows({}, "");
    RefreshPanels();
}

void ShotgunViewer::OnRowOpened(const std::string& rowId)
{
    place.openedRow = rowId;
    const int projectId = place.listing.projectId;
    if (place.mode == Mode::Projects) {
        site.Load();
        site.ReadStatusSchema(std::stoi(rowId));
        GoTo(Mode::ProjectChoice, {.projectId = std::stoi(rowId)});
    } else if (place.mode == Mode::ProjectChoice) {
        GoTo(rowId == "Versions" ? Mode::Versions : Mode::Playlists, {.projectId = projectId});
    } else if (place.mode == Mode::Playlists) {
        GoTo(Mode::Versions, {.projectId = projectId, .playlistId = std::stoi(rowId)});
    } else if (place.mode == Mode::Versions) {
        GoTo(Mode::VersionDetails, {.projectId = projectId}, std::stoi(rowId));
    }
}

void ShotgunViewer::OnEntityButton()
{
    GoTo(Mode::Versions, {.projectId = place.listing.projectId,
                          .linkedEntity = client.FindVersion(place.versionId).linkedEntity,
                          .excludedVersionId = place.versionId});
}

void ShotgunViewer::OnBack()
{
    if (history.empty())
        return;
    Place previous = std::move(history.back());
    history.pop_back();
    Enter(std::move(previous));
}

void ShotgunViewer::ViewCurrentMovie()
{
    const SessionState& state = *controller.GetState();
    const MovieIndex movie = state.currentMovieIndex;
    const int versionId = state.playList.GetLockedEntry(movie)->trackerIds.shotgunVersionId;
    const ShotgunListing project{.projectId =
                                     state.playList.GetLockedEntry(movie)->trackerIds.shotgunProjectId};
    if (versionId <= 0 || place.mode == Mode::LoggedOut)
        return;
    if (history.empty())
        history = {{Mode::Projects}, {Mode::ProjectChoice, project}, {Mode::Versions, project}};
    site.ReadStatusSchema(project.projectId);
    Enter({Mode::VersionDetails, project, versionId});
}

void ShotgunViewer::RefreshVersionDetails()
{
    if (IsShown() && place.mode == Mode::VersionDetails)
        RequestCurrentView();
}

void ShotgunViewer::OnPreferencesSaved()
{
    for (Place& earlier : history)
        earlier.listing.page = 1;
    place.listing.page = 1;
    if (!IsShown())
        return;
    if (place.mode == Mode::LoggedOut)
        loginPanel->FillLoginPanel();
    RequestCurrentView();
}

// -- Searching and sorting ----------------------------------------------------------------------------------

void ShotgunViewer::ApplySearch()
{
    place.listing.searchText = FromWx(searchField->GetValue());
    place.listing.searchByStatus = searchByStatus;
    place.listing.sortPlaylistsByDate = sortPlaylistsByDate;
    place.listing.page = 1;
    place.openedRow.clear();
    if (place.HasPages())
        return RequestCurrentView();
    RefreshPanels();
    grid->ScrollTo("");
}

void ShotgunViewer::ChooseSort()
{
    enum { ByName = 1, ByDate };
    auto* const choices = new wxMenu;
    choices->AppendCheckItem(ByName, Translated("Sort by name"))->Check(!sortPlaylistsByDate);
    choices->AppendCheckItem(ByDate, Translated("Sort by date"))->Check(sortPlaylistsByDate);
    wxMenu menu;
    menu.AppendSubMenu(choices, choices->GetLabel(sortPlaylistsByDate ? ByDate : ByName));
    const int chosen = GetPopupMenuSelectionFromUser(menu, selectorButton->GetRect().GetBottomLeft());
    if (chosen < ByName)
        return;
    sortPlaylistsByDate = chosen == ByDate;
    ApplySearch();
}

void ShotgunViewer::ChooseSearchMode()
{
    enum { ByName = 1, CustomStatus, FirstStatus };
    const std::vector<StatusValue> statuses = site.GetStatuses(place.listing.projectId);
    const std::string text = FromWx(searchField->GetValue());
    int current = searchByStatus ? CustomStatus : ByName;
    auto* const byStatus = new wxMenu;
    for (int id = FirstStatus; const StatusValue& one : statuses) {
        if (searchByStatus && one.name == text)
            current = id;
        byStatus->AppendCheckItem(id++, wxControl::EscapeMnemonics(ToWx(one.name)));
    }
    byStatus->AppendCheckItem(CustomStatus, Translated("Custom Status"));
    wxMenu menu;
    menu.AppendCheckItem(ByName, Translated("Filter by name"));
    menu.AppendSubMenu(byStatus, Translated("Search by Status"));
    menu.Check(current, true);

    const int chosen = GetPopupMenuSelectionFromUser(menu, selectorButton->GetRect().GetBottomLeft());
    if (chosen < ByName || place.mode != Mode::Versions)
        return;
    searchByStatus = chosen != ByName;
    if (chosen == CustomStatus)
        searchField->SetFocus();
    else
        searchField->ChangeValue(searchByStatus ? ToWx(statuses.at(chosen - FirstStatus).name) : wxString());
    searchTimer.StartOnce(1000);
}

// -- The session --------------------------------------------------------------------------------------------

void ShotgunViewer::AddToSession(int id)
{
    // Replies may replace the lists while the notice is up.
    const Place from = place;
    const std::string playlistName = client.FindPlaylistName(id);
    const bool wantsEncryption = Preferences::GetInstance()->ShotgunEncryptAtRest;
    WarnOfflineEncryption(this, *controller.GetState(), wantsEncryption);
    status.clear();
    if (from.mode != Mode::Playlists && compareTarget == MovieIndex_Invalid && media.IsVersionInSession(id))
        status = "The session has this version already";
    if (from.mode == Mode::Playlists)
        media.AddPlaylistToSession(from.listing.projectId, id, playlistName);
    else
        media.AddVersionToSession(id, compareTarget);
    if (std::exchange(compareTarget, MovieIndex_Invalid) != MovieIndex_Invalid)
        ShowRows();
    OnSessionChanged();
}

void ShotgunViewer::OnGearButton()
{
    enum { ViewCurrent = 1, Link, ShowPreferences, Logout };
    const SessionState& state = *controller.GetState();
    const MovieIndex movie = state.currentMovieIndex;
    const bool isLinked = state.playList.GetLockedEntry(movie)->trackerIds.shotgunVersionId > 0 &&
                          ShotgunSession::GetInstance().IsOnSite(
                              state.playList.GetLockedEntry(movie)->trackerIds.shotgunSource);
    const bool canLink = state.playList.IsMovieIndexValid(movie) &&
                         !state.playList.GetEntry(movie).IsRefFile() && place.mode == Mode::VersionDetails &&
                         !media.IsVersionInSession(place.versionId);
    wxMenu menu;
    menu.Append(ViewCurrent, Translated("View current Quorvane movie"))->Enable(isLinked);
    menu.Append(Link, Translated("Link this version with current Quorvane movie"))->Enable(canLink);
    menu.Append(ShowPreferences, Translated("Preferences"));
    menu.Append(Logout, Translated("Logout"));
    switch (GetPopupMenuSelectionFromUser(menu, gearButton->GetRect().GetBottomLeft())) {
    case ViewCurrent:
        return ViewCurrentMovie();
    case Link:
        return LinkVersion(movie);
    case ShowPreferences:
        return events.showPreferences();
    case Logout:
        return events.logOut();
    }
}

void ShotgunViewer::LinkVersion(MovieIndex movie)
{
    const Place shown = place;
    if (QuorvaneQuestionBox(
            "Are you sure you want to link this ShotGrid version to the current Quorvane movie?",
            "Link Version", this, "Yes", "No")
            .answer != QuorvaneQuestionBox::First)
        return;
    const bool isLinked = ShotgunSession::GetInstance().loggedIn &&
                          media.LinkMovie(movie, shown.listing.projectId, shown.versionId);
    OnSessionChanged();
    QuorvaneMessageBox(isLinked ? "The current Quorvane movie is now linked to this ShotGrid version"
                                : "Error linking current movie to this ShotGrid version",
                       "Link Version", IsShown() ? this : nullptr);
}
