#include "widgets/shotgrid/ShotgunViewer.h"

#include "common/operations/ISessionView.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionController.h"
#include "common/session/SessionState.h"
#include "common/shotgrid/ShotgunSessionMedia.h"
#include "common/shotgrid/ShotgunSite.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/shotgrid/ShotgunLoginPanel.h"
#include "widgets/shotgrid/ShotgunPictures.h"
#include "widgets/shotgrid/ShotgunVersionPanel.h"
#include "widgets/trackers/BrowserListGrid.h"
#include "widgets/trackers/Pager.h"

#include <wx/bmpbuttn.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <utility>

ShotgunViewer::ShotgunViewer(wxWindow* parent, SessionController& controller, ShotgunSite& site,
                             ShotgunSessionMedia& media, Events events)
    : QuorvaneDialog(parent, 10346, "ShotGrid Viewer", Leave::Freely, wxRESIZE_BORDER),
      controller(controller), site(site), media(media), events(std::move(events)),
      client(site, ShotgunPriority::Browser, [this] { RefreshPanels(); })
{
    topBar = CreateTopBar();
    loginPanel = new ShotgunLoginPanel(
        this, {[this] { OnLoggedIn(); }, [this](const char* text) { ShowStatus(text); }});
    grid = new BrowserListGrid(
        this, 10353, [this](const std::string& id) { OnRowOpened(id); },
        [this](const std::string& id) { AddToSession(std::stoi(id)); });
    versionPanel = new ShotgunVersionPanel(
        this, client, site, [this] { OnEntityButton(); }, [this] { AddToSession(place.versionId); });
    pager = new Pager(this, [this](int step) {
        place.listing.page += step;
        place.openedRow.clear();
        RequestCurrentView();
    });
    statusLine = new wxStaticText(this, wxID_STATIC, L" ", wxDefaultPosition, wxDefaultSize,
                                  wxALIGN_RIGHT | wxST_NO_AUTORESIZE);

    auto* const bottomBar = new wxBoxSizer(wxHORIZONTAL);
    bottomBar->Add(pager, wxSizerFlags().ReserveSpaceEvenIfHidden());
    bottomBar->Add(statusLine, wxSizerFlags(1).CentreVertical().Border(wxRIGHT));
    column->Add(topBar, wxSizerFlags().Expand().Border(wxBOTTOM));
    column->Add(loginPanel, wxSizerFlags(1).Expand());
    column->Add(grid, wxSizerFlags(1).Expand());
    column->Add(versionPanel, wxSizerFlags(1).Expand());
    column->Add(bottomBar, wxSizerFlags().Expand().Border(wxTOP));
    FitTextFields(*this);

    searchTimer.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { ApplySearch(); });
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent& event) {
        searchTimer.Stop();
        client.CancelPendingRequests();
        compareTarget = MovieIndex_Invalid;
        loginPanel->ShowLoginNeeded(false);
        this->events.closed();
        event.Skip();
    });

    RefreshPanels();
    wxSize loggedOutSize(ScaledForText(600), ScaledForText(440));
    loggedOutSize.IncTo(GetSizer()->GetMinSize());
    SetClientSize(loggedOutSize);
    SetMinClientSize(loggedOutSize);
    SetMaxClientSize(loggedOutSize);
    Centre();
}

wxSizer* ShotgunViewer::CreateTopBar()
{
    const auto makeButton = [this](int id, const char* image, const char* name,
                                   std::function<void()> action) {
        auto* const button = new wxBitmapButton(this, id, ResourceBase::BitmapFromResource(image));
        button->SetToolTip(Translated(name));
        button->Bind(wxEVT_BUTTON, [action](wxCommandEvent&) { action(); });
        return button;
    };
    backButton = makeButton(10354, "../Images/sgr_win_arrow_back.png", "Back", [this] { OnBack(); });
    selectorButton = makeButton(10518, "../Images/Selector.png", "Search and sort", [this] {
        place.mode == Mode::Playlists ? ChooseSort() : ChooseSearchMode();
    });
    searchField = new wxTextCtrl(this, 10364, wxString(), wxDefaultPosition, {ScaledForText(300), -1},
                                 wxTE_PROCESS_ENTER);
    for (const auto& type : {wxEVT_TEXT, wxEVT_TEXT_ENTER})
        searchField->Bind(type, [this](wxCommandEvent&) { searchTimer.StartOnce(1000); });
    gearButton = makeButton(10377, "../Images/GearIcon.png", "Menu", [this] { OnGearButton(); });

    const wxSizerFlags staysInPlace = wxSizerFlags().Expand().ReserveSpaceEvenIfHidden();
    auto* const bar = new wxBoxSizer(wxHORIZONTAL);
    bar->Add(backButton, staysInPlace);
    bar->AddStretchSpacer();
    bar->Add(selectorButton, wxSizerFlags(staysInPlace).Border(wxRIGHT, 2));
    bar->Add(searchField, staysInPlace);
    bar->AddStretchSpacer();
    bar->Add(gearButton, staysInPlace);
    return bar;
}

void ShotgunViewer::ShowInstance(MovieIndex compareMovie)
{
    compareTarget = compareMovie;
    OpenWindow(Keyboard::GoesThere);
}

void ShotgunViewer::OpenWindow(Keyboard keyboard)
{
    const bool wasHidden = !IsShown();
    if (wasHidden && place.mode == Mode::LoggedOut)
        loginPanel->FillLoginPanel();
    ShowWhenUsable(*this, keyboard);
    if (!wasHidden)
        return RefreshPanels();
    Place again = place;
    again.listing.searchText.clear();
    again.listing.page = 1;
    Enter(again);
}

void ShotgunViewer::AskForLogin(AskedBy who)
{
    if (!IsShown()) {
        loginPanel->ShowLoginNeeded(true);
        OpenWindow(who == AskedBy::User ? Keyboard::GoesThere : Keyboard::Stays);
    } else if (who == AskedBy::User) {
        ShowWhenUsable(*this);
    }
}

void ShotgunViewer::OnLoggedIn()
{
    SetMaxSize(FromDIP(wxSize(1920, 2048)));
    site.Load();
    Enter({Mode::Projects});
    events.loggedIn();
}

void ShotgunViewer::ResetToLoggedOut()
{
    loginPanel->Logout();
    client.Forget();
    history.clear();
    Enter({});
    SetSize(GetMinSize());
    SetMaxSize(GetMinSize());
}

const char* ShotgunViewer::GetAddLabel() const
{
    return compareTarget == MovieIndex_Invalid ? "Add to Session" : "Add and Compare";
}

bool ShotgunViewer::IsCompareTarget(int versionId) const
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    return playList.IsMovieIndexValid(compareTarget) &&
           playList.GetLockedEntry(compareTarget)->trackerIds.shotgunVersionId == versionId;
}

void ShotgunViewer::RefreshPanels()
{
    const Mode mode = place.mode;
    const bool isSortable = mode == Mode::Playlists || mode == Mode::Versions;
    backButton->Show(!history.empty());
    selectorButton->Show(isSortable);
    searchField->Show(isSortable || mode == Mode::Projects);
    searchField->SetHint(Translated(mode == Mode::Versions && searchByStatus ? "Status" : "Filter"));
    gearButton->Show(mode != Mode::LoggedOut);
    loginPanel->Show(mode == Mode::LoggedOut);
    grid->Show(mode != Mode::LoggedOut && mode != Mode::VersionDetails);
    versionPanel->Show(mode == Mode::VersionDetails);

    ShowRows();
    if (mode == Mode::VersionDetails)
        versionPanel->ShowVersion(client.FindVersion(place.versionId));
    // Beyond the first page it stays without rows too, as the way back.
    pager->Show(place.HasPages() && (grid->GetRowCount() > 0 || place.listing.page > 1));
    pager->SetPageOf(place.listing.page, std::max(client.GetPageCount(), place.listing.page));
    OnSessionChanged();
    Layout();
}

void ShotgunViewer::OnSessionChanged()
{
    const SessionState& state = *controller.GetState();
    const bool mayAdd = MayChangePlaylist(state);
    const bool isTargetGone =
        compareTarget != MovieIndex_Invalid && !state.playList.IsMovieIndexValid(compareTarget);
    if (isTargetGone)
        compareTarget = MovieIndex_Invalid;
    if (isTargetGone || mayAdd != showsAddButtons)
        ShowRows();
    if (place.mode == Mode::VersionDetails) {
        const bool isThere = controller.GetView().IsMediaOpen() && media.IsVersionInSession(place.versionId);
        const bool isToBeCompared = compareTarget != MovieIndex_Invalid;
        versionPanel->SetAddButton(GetAddLabel(),
                                   mayAdd && (isToBeCompared ? !IsCompareTarget(place.versionId) : !isThere));
    }
    UpdateStatus();
}

void ShotgunViewer::ShowStatus(const char* text)
{
    status = text;
    UpdateStatus();
}

void ShotgunViewer::UpdateStatus()
{
    const std::string text = media.IsAdding()      ? "Adding to Quorvane..."
                             : client.IsUpdating() ? "Updating..."
                             : !status.empty()     ? status
                             : client.HasFailed()  ? "Error updating page"
                                                   : "";
    statusLine->SetLabelText(text.empty() ? wxString() : Translated(text));
}

void ShotgunViewer::ShowRows()
{
    showsAddButtons = MayChangePlaylist(*controller.GetState());
    std::vector<BrowserListGrid::Row> rows;
    if (place.mode == Mode::Projects) {
        for (const ShotgunProject& project : client.GetProjects(place.listing.searchText))
            rows.push_back(
                {std::to_string(project.id), project.name, 14, GetThumbnail(client, project.image)});
    } else if (place.mode == Mode::ProjectChoice) {
        rows = {{"Versions", "Versions", 14}, {"Playlists", "Playlists", 14}};
    } else if (place.mode == Mode::Playlists) {
        const char* const label = showsAddButtons && compareTarget == MovieIndex_Invalid ? GetAddLabel() : "";
        for (const ShotgunPlaylist& list : client.GetPlaylists(place.listing))
            rows.push_back(
                {std::to_string(list.id), list.name, 12, {}, label, {list.updatedBy, list.updatedAt}});
    } else if (place.mode == Mode::Versions) {
        for (const ShotgunVersion& version : client.GetVersions(place.listing))
            rows.push_back(
                {std::to_string(version.id),
                 version.name,
                 12,
                 GetThumbnail(client, version.image),
                 showsAddButtons && !IsCompareTarget(version.id) ? GetAddLabel() : "",
                 {version.userName, version.createdAt, site.StatusNameFromCode(version.statusCode)}});
    }
    const bool haveJustArrived = grid->GetRows().empty();
    grid->SetRows(std::move(rows), place.mode == Mode::Versions
                                       ? shotgunLook.missingPicture
                                       : "../Images/sgr_win_default_Project_thumb.png");
    if (haveJustArrived)
        grid->ScrollTo(place.openedRow);
}
