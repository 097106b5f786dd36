// What the user does in the browser.
#include "common/ftrack/FtrackSessionMedia.h"
#include "common/operations/SessionController.h"
#include "common/preferences/Preferences.h"
#include "widgets/controls/Texts.h"
#include "widgets/ftrack/FtrackLoginPanel.h"
#include "widgets/ftrack/FtrackViewer.h"
#include "widgets/trackers/BrowserListGrid.h"
#include "widgets/trackers/TrackerCommands.h"

#include <wx/button.h>
#include <wx/choice.h>
#include <wx/menu.h>
#include <wx/srchctrl.h>

#include <algorithm>
#include <utility>

void FtrackViewer::LoginDone(LoginResult result)
{
    if (result == LoginResult::Succeeded)
        onLoggedIn();
    else
        loginPanel->ShowFailure(result);
}

void FtrackViewer::OnLoginRefused()
{
    ShowLoggedOut();
    loginPanel->ShowFailure(LoginResult::Refused);
}

/// What the buttons do depends on the session.
void FtrackViewer::ForgetSession()
{
    compareMovieIndex = MovieIndex_Invalid;
    addedIds.clear();
    failure.clear();
    if (closeAfterLogin) // it was asked for by what is gone now
        Close();
    UpdateView();
}

void FtrackViewer::ShowLoggedOut()
{
    if (place.level == Level::LoggedOut)
        return;
    history.clear();
    place = {};
    UpdateView();
}

void FtrackViewer::OnLoggedOut()
{
    client.CancelPendingRequests();
    ShowLoggedOut();
    loginPanel->StartOver();
}

void FtrackViewer::OnLoginSucceeded()
{
    history.clear();
    place = {Level::Projects};
    SetMaxSize(FromDIP(wxSize(1920, 2048)));
    client.RequestProjects();
    RebuildFilterChoices();
    UpdateView();
    if (closeAfterLogin)
        Close();
}

void FtrackViewer::Open(const std::string& rowId)
{
    place.openedRow = rowId;
    switch (place.level) {
    case Level::Projects:
        currentProjectId = rowId;
        return GoTo(Level::Categories, rowId);
    case Level::Categories:
        return GoTo(rowId == "Versions"  ? Level::ProjectVersions
                    : rowId == "Reviews" ? Level::ReviewSessions
                                         : Level::Lists,
                    currentProjectId);
    case Level::ReviewSessions:
        return GoTo(Level::ReviewSessionVersions, rowId);
    case Level::Lists:
        return GoTo(Level::ListVersions, rowId);
    default:
        currentVersion = client.FindVersion(rowId);
        client.CancelPendingRequests();
        client.RequestNotes(currentVersion.noteIds);
        return GoTo(Level::Version, rowId);
    }
}

void FtrackViewer::GoTo(Level level, const std::string& id)
{
    history.push_back(std::exchange(place, Place{level, id}));
    addedIds.clear();
    failure.clear();
    RebuildFilterChoices();
    RequestFirstPage();
}

/// Nothing is asked for: the client still holds the lists of the levels above.
void FtrackViewer::OnBack()
{
    if (history.empty())
        return;
    client.CancelPendingRequests();
    place = history.back();
    history.pop_back();
    addedIds.clear();
    failure.clear();
    RebuildFilterChoices();
    UpdateView();
    reviewListGrid->ScrollTo(place.openedRow);
}

void FtrackViewer::ApplySearch()
{
    searchTimer.Stop();
    place.choice = std::max(projectChoice->GetSelection(), 0);
    place.searchText = FromWx(searchControl->GetValue());
    if (place.IsPaged())
        return RequestFirstPage();
    UpdateView();
    reviewListGrid->ScrollTo("");
}

void FtrackViewer::OnFilterButton()
{
    enum { ByName = 1, CustomStatus, FirstStatus };
    const std::vector<FtrackStatus> statuses = client.FindProject(currentProjectId).statuses;
    auto* const statusMenu = new wxMenu;
    bool isCustom = !filterByName;
    for (int id = FirstStatus; const FtrackStatus& status : statuses) {
        const bool isChosen = !filterByName && status.name == FromWx(searchControl->GetValue());
        statusMenu->AppendCheckItem(id++, wxControl::EscapeMnemonics(ToWx(status.name)))->Check(isChosen);
        isCustom = isCustom && !isChosen;
    }
    statusMenu->AppendCheckItem(CustomStatus, Translated("Custom Status"))->Check(isCustom);
    wxMenu filterMenu;
    filterMenu.AppendCheckItem(ByName, Translated("Filter by name"))->Check(filterByName);
    filterMenu.AppendSubMenu(statusMenu, Translated("Search by Status"));

    const int chosen = GetPopupMenuSelectionFromUser(filterMenu, filterButton->GetRect().GetBottomLeft());
    if (chosen < ByName || !place.ListsVersions())
        return;
    filterByName = chosen == ByName;
    if (chosen != CustomStatus)
        searchControl->ChangeValue(filterByName ? wxString() : ToWx(statuses.at(chosen - FirstStatus).name));
    searchTimer.StartOnce(1000);
}

void FtrackViewer::TurnPage(int step)
{
    if (!place.pageOffsets.contains(place.pageIndex + step))
        return;
    place.pageIndex += step;
    RequestCurrentPage();
}

void FtrackViewer::RequestFirstPage()
{
    const bool hasPages = place.level >= Level::ReviewSessions && place.level != Level::Version;
    place.pageSize = hasPages ? Preferences::GetInstance()->ftrackEntitiesPerPage : -1;
    place.pageIndex = 0;
    place.pageOffsets = {{0, 0}};
    RequestCurrentPage();
}

void FtrackViewer::RequestCurrentPage()
{
    const FtrackListing listing = GetListing();
    if (place.level == Level::ReviewSessions)
        client.RequestReviewSessions(place.id, listing);
    else if (place.level == Level::Lists)
        client.RequestLists(place.id, listing);
    else if (place.level == Level::ReviewSessionVersions)
        client.RequestVersions(FtrackQueries::ReviewSessionVersions(place.id, listing));
    else if (place.level == Level::ProjectVersions)
        client.RequestVersions(FtrackQueries::ProjectVersions(place.id, listing));
    else if (place.level == Level::ListVersions)
        client.RequestVersions(FtrackQueries::ListVersions(place.id, listing));
    UpdateView();
    reviewListGrid->ScrollTo("");
}

void FtrackViewer::AddToSession(const std::string& id)
{
    // Replies may replace the lists while the notice is up.
    const Level level = place.level;
    const FtrackVersion version = level == Level::Version ? currentVersion : client.FindVersion(id);
    const bool wantsEncryption = Preferences::GetInstance()->ftrackEncryptAtRest;
    WarnOfflineEncryption(this, *controller.GetState(), wantsEncryption);
    if (!MayAdd())
        return;

    failure.clear();
    const auto failed = [this] { ShowNotAdded("the list"); };
    addedIds.insert(id);
    if (level == Level::Lists)
        media.AddListToSession(id, failed);
    else if (level == Level::ReviewSessions)
        media.AddReviewSessionToSession(id, failed);
    else
        media.AddVersionToSession(version, std::exchange(compareMovieIndex, MovieIndex_Invalid));
    UpdateView();
}

void FtrackViewer::OnNoteCreated(const std::string& noteId, const std::string& versionId)
{
    client.AddNoteIdToVersion(noteId, versionId);
    if (currentVersion.id == versionId)
        currentVersion.noteIds.push_back(noteId);
}

void FtrackViewer::OnNotesExported()
{
    if (place.level != Level::Version)
        return;
    client.RequestNotes(currentVersion.noteIds);
    UpdateView();
}
