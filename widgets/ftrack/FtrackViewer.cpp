/*
 * Runs the window for browsing ftrack and adding versions to the session. The level in place
 * decides whether the log-in panel, a list or a single version is on screen. UpdateView derives
 * visibility, labels and rows from place, the client's results, media and compareMovieIndex, so a
 * change to one of these has to be followed by it, or by UpdateSoon when changes come in quick
 * succession. The user's opening and AskForLogin share OpenWindow. GetListing turns the state of
 * the search controls into the query that filters the rows.
 */
#include "widgets/ftrack/FtrackViewer.h"

#include "common/ftrack/FtrackLogin.h"
#include "common/ftrack/FtrackSessionMedia.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionController.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/ftrack/FtrackLoginPanel.h"
#include "widgets/ftrack/FtrackPictures.h"
#include "widgets/ftrack/FtrackVersionPanel.h"
#include "widgets/trackers/BrowserListGrid.h"
#include "widgets/trackers/Pager.h"

#include <wx/bmpbuttn.h>
#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/srchctrl.h>
#include <wx/stattext.h>

#include <utility>

FtrackViewer::FtrackViewer(wxWindow* parent, SessionController& controller, FtrackSessionMedia& media,
                           std::function<void()> onLoggedIn)
    : QuorvaneDialog(parent, 10394, "Ftrack Viewer", Leave::Freely, wxRESIZE_BORDER), controller(controller),
      media(media), onLoggedIn(std::move(onLoggedIn))
{
    topSizer = CreateSearchRow();
    loginPanel = new FtrackLoginPanel(this, client, "Hostname:");
    reviewListGrid = new BrowserListGrid(
        this, 10402, [this](const std::string& id) { Open(id); },
        [this](const std::string& id) { AddToSession(id); });
    detailsPanel = new FtrackVersionPanel(this, client);
    bottomSizer = CreateBottomRow();
    column->Add(topSizer, wxSizerFlags().Expand().Border(wxBOTTOM));
    // The three share the same space: UpdateView shows exactly one of them at a time, and that one
    // takes all the spare height.
    for (wxWindow* const panel : std::initializer_list<wxWindow*>{loginPanel, reviewListGrid, detailsPanel})
        column->Add(panel, wxSizerFlags(1).Expand());
    column->Add(bottomSizer, wxSizerFlags().Expand().Border(wxTOP));
    FitTextFields(*this);

    searchTimer.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { ApplySearch(); });
    updateTimer.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { UpdateView(); });
    // Forgets what belongs to one visit, so that the next opening does not compare with an old
    // movie. The place is kept, and Skip lets the closing itself go on.
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent& event) {
        compareMovieIndex = MovieIndex_Invalid;
        closeAfterLogin = false;
        addedIds.clear();
        event.Skip();
    });

    // Hides what the present level does not need, so that the minimum size measured below counts
    // the visible controls alone.
    UpdateView();
    wxSize size(ScaledForText(500), ScaledForText(340));
    // Takes the larger value in each direction: a wish of 500 by 340 and a minimum of 520 by 300
    // give 520 by 340.
    size.IncTo(GetSizer()->GetMinSize());
    SetClientSize(size);
    SetMinClientSize(size);
    SetMaxClientSize(size); // until there is a list to make room for
    Centre();
}

wxSizer* FtrackViewer::CreateSearchRow()
{
    projectChoice = new wxChoice(this, 10410, wxDefaultPosition, {ScaledForText(160), -1});
    projectChoice->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { ApplySearch(); });
    filterButton =
        new wxBitmapButton(this, 10517, ResourceBase::BitmapFromResource("../Images/Selector.png"));
    filterButton->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { OnFilterButton(); });
    searchControl = new wxSearchCtrl(this, 10409, wxString(), wxDefaultPosition, {ScaledForText(180), -1});
    searchControl->Bind(wxEVT_TEXT, [this](wxCommandEvent&) {
        if (FromWx(searchControl->GetValue()) != place.searchText)
            searchTimer.StartOnce(1000);
    });

    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(projectChoice, wxSizerFlags().CentreVertical());
    row->AddStretchSpacer();
    row->Add(filterButton, wxSizerFlags().Expand().Border(wxRIGHT, 2));
    row->Add(searchControl, wxSizerFlags().CentreVertical());
    return row;
}

wxSizer* FtrackViewer::CreateBottomRow()
{
    backButton = new wxButton(this, 10403, Translated("Back"));
    backButton->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { OnBack(); });
    updatingText = new wxStaticText(this, wxID_STATIC, wxString(), wxDefaultPosition, wxDefaultSize,
                                    wxALIGN_CENTRE_HORIZONTAL | wxST_NO_AUTORESIZE | wxST_ELLIPSIZE_END);
    addButton = new wxButton(this, 10406, Translated("Add to Session"));
    addButton->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { AddToSession(currentVersion.id); });
    pager = new Pager(this, [this](int step) { TurnPage(step); });

    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(backButton, wxSizerFlags().CentreVertical());
    row->Add(updatingText, wxSizerFlags(1).CentreVertical().Border(wxLEFT | wxRIGHT));
    row->Add(addButton, wxSizerFlags().CentreVertical());
    row->Add(pager, wxSizerFlags().CentreVertical());
    return row;
}

void FtrackViewer::ShowInstance(MovieIndex compareMovie)
{
    // Set before the window opens, since UpdateView chooses the button labels by it.
    // MovieIndex_Invalid means plain adding without a comparison.
    compareMovieIndex = compareMovie;
    OpenWindow(Keyboard::GoesThere);
}

void FtrackViewer::OpenWindow(Keyboard keyboard)
{
    closeAfterLogin = false;
    // The log-in is shared, so it may have been made in another window; this one then catches up
    // without asking. At the project level the projects are requested afresh, while deeper levels
    // show what they had.
    if (place.level == Level::LoggedOut && FtrackLogin::GetInstance().loggedIn)
        OnLoginSucceeded();
    else if (place.level == Level::Projects)
        client.RequestProjects();
    UpdateView();
    ShowWhenUsable(*this, keyboard);
    // Done once the window is shown, because Prepare sets the focus and may start a log-in that
    // puts up a message box.
    if (place.level == Level::LoggedOut)
        loginPanel->Prepare();
}

// A window opened just for the log-in is marked to close after it; one that was already open
// stays. If a second request comes while such a window is still up, wasShown is true but the
// earlier mark is kept. A request that is not the user's neither takes the keyboard nor raises an
// open window.
void FtrackViewer::AskForLogin(AskedBy who)
{
    const bool wasShown = IsShown();
    if (!wasShown)
        OpenWindow(who == AskedBy::User ? Keyboard::GoesThere : Keyboard::Stays);
    else if (who == AskedBy::User)
        ShowWhenUsable(*this);
    // Has to follow OpenWindow, which resets the mark. The message comes after it for the same
    // reason, as Prepare clears it.
    closeAfterLogin = closeAfterLogin || !wasShown;
    loginPanel->ShowMessage("You need to login so that your files can be added to this Quorvane session.");
}

void FtrackViewer::ShowNotAdded(const std::string& name)
{
    failure = "Could not add " + name;
    addedIds.clear(); // the list can be added again, for what is missing
    UpdateView();
}

void FtrackViewer::UpdateSoon()
{
    // A running timer is not restarted, unlike the one for searching: a burst of calls leads to
    // one update 100 ms after the first, and a steady stream cannot put it off forever.
    if (!updateTimer.IsRunning())
        updateTimer.StartOnce(100);
}

void FtrackViewer::UpdateView()
{
    // Checked first, because GetAddLabel looks up the playlist entry at this index.
    if (!controller.GetState()->playList.IsMovieIndexValid(compareMovieIndex)) // somebody has removed it
        compareMovieIndex = MovieIndex_Invalid;
    const Level level = place.level;
    const bool isList = level != Level::LoggedOut && level != Level::Version;
    // Showing a sizer shows everything in it, so these two calls must come before the buttons, the
    // filter and the pager are shown or hidden one by one.
    column->Show(topSizer, isList && level != Level::Categories);
    // Relies on the order of the levels: a new one must be put on the right side of Projects. At
    // Projects itself the row appears just to report a failed request.
    column->Show(bottomSizer, level > Level::Projects || (isList && client.HasFailed()));
    backButton->Show(level > Level::Projects);
    loginPanel->Show(level == Level::LoggedOut);
    reviewListGrid->Show(isList);
    detailsPanel->Show(level == Level::Version);

    filterButton->Show(place.ListsVersions());
    searchControl->SetDescriptiveText(Translated(!place.ListsVersions() ? "Search"
                                                 : filterByName         ? "Search name"
                                                                        : "Search status"));
    const bool isUpdating = client.IsUpdating() || media.IsAdding();
    // The first match wins: work in progress hides an earlier failure, and a failed adding goes
    // before a failed request.
    updatingText->SetLabelText(isUpdating           ? Translated("Updating...")
                               : !failure.empty()   ? ToWx(failure)
                               : client.HasFailed() ? Translated("Error updating page")
                                                    : wxString());
    pager->Show(place.IsPaged());
    // pageIndex counts from 0 and the pager from 1. The second value tells whether the offset of
    // the following page is known: at index 0, whether there is one for index 1.
    pager->SetPage(place.pageIndex + 1, place.pageOffsets.contains(place.pageIndex + 1));
    const std::string addLabel = level == Level::Version ? GetAddLabel(currentVersion) : "";
    addButton->Show(!addLabel.empty());
    if (!addLabel.empty())
        addButton->SetLabel(Translated(addLabel));

    if (level == Level::Version)
        detailsPanel->ShowVersion(currentVersion);
    ShowRows();
    Layout();
}

void FtrackViewer::RebuildFilterChoices()
{
    // GetListing uses the position of a choice, not its text, so the order matters: the second
    // entry means "all" in the two-entry lists, and the sort entries must follow the values of
    // FtrackSort.
    std::vector<const char*> choices = {"Sort by status", "Sort by name", "Sort by date"};
    if (place.level == Level::Projects)
        choices = {"Active Projects", "All Projects"};
    else if (place.level == Level::ReviewSessions)
        choices = {"Active Reviews", "All Reviews"};
    else if (place.level == Level::Lists)
        choices = {"Open Lists", "All Lists"};
    projectChoice->Clear();
    for (const char* const choice : choices)
        projectChoice->Append(Translated(choice));
    projectChoice->SetSelection(place.choice);
    searchControl->ChangeValue(ToWx(place.searchText));
    // A search still waiting was typed for the previous contents and must not be applied to these.
    searchTimer.Stop();
}

// Fills in both readings of the choice whatever the level: choice 1 gives all = true and also the
// sort with value 1. pageOffsets needs an entry for the current page even where nothing is paged,
// since at() throws without one.
FtrackListing FtrackViewer::GetListing() const
{
    return {.searchText = place.searchText,
            .all = place.choice == 1,
            .searchByStatus = !filterByName,
            .sort = static_cast<FtrackSort>(place.choice),
            .offset = place.pageOffsets.at(place.pageIndex),
            .pageSize = place.pageSize};
}

std::vector<FtrackReviewList> FtrackViewer::GetShownLists() const
{
    const std::vector<FtrackReviewList>& lists =
        place.level == Level::Lists ? client.lists : client.reviewSessions;
    // A page is shown as the client holds it; lists that are not paged are searched and filtered
    // here.
    return place.IsPaged() ? lists : FilterLists(lists, GetListing());
}

bool FtrackViewer::MayAdd() const
{
    return MayChangePlaylist(*controller.GetState());
}

// An empty label means no button. Without a movie to compare, a version already in the session or
// on its way there gets none. With one, just the compared version itself is left out, so a version
// that is already in the session can still be chosen.
std::string FtrackViewer::GetAddLabel(const FtrackVersion& version) const
{
    if (!MayAdd())
        return "";
    if (compareMovieIndex == MovieIndex_Invalid)
        return media.IsVersionInSessionOrPending(version.id) ? "" : "Add to Session";
    const OrderedMovieList& playList = controller.GetState()->playList;
    const bool isItself =
        playList.GetLockedEntry(compareMovieIndex)->trackerIds.ftrackAssetVersionId == version.id;
    return isItself ? "" : "Add and Compare";
}

void FtrackViewer::ShowRows()
{
    std::vector<BrowserListGrid::Row> rows;
    if (place.level == Level::Projects) {
        for (const FtrackProject& project : FilterProjects(client.projects, GetListing()))
            rows.push_back({project.id, project.name, 14, GetThumbnail(client, project.thumbnailId)});
    } else if (place.level == Level::Categories) {
        // The names double as ids, so these English words are what Open receives on a click.
        for (const char* const category : {"Versions", "Reviews", "Lists"})
            rows.push_back({category, category, 12});
    } else if (place.ListsVersions()) {
        for (const FtrackVersion& version :
             place.IsPaged() ? client.versions : FilterVersions(client.versions, GetListing()))
            rows.push_back({version.id,
                            version.name,
                            12,
                            GetThumbnail(client, version.thumbnailId),
                            GetAddLabel(version),
                            {version.statusName, "Created " + version.date,
                             "By " + (version.userName.empty() ? "Someone" : version.userName)}});
    } else if (place.level == Level::Lists || place.level == Level::ReviewSessions) {
        for (const FtrackReviewList& list : GetShownLists()) {
            // A whole list cannot be the other side of a comparison, so the button is absent then.
            // It is also absent for ids in addedIds, until closing the window or a failed adding
            // clears them.
            const bool hasButton =
                MayAdd() && compareMovieIndex == MovieIndex_Invalid && !addedIds.contains(list.id);
            rows.push_back({list.id,
                            list.name,
                            place.level == Level::Lists ? 14 : 12,
                            {},
                            hasButton ? "Add to Session" : ""});
        }
    }
    reviewListGrid->SetRows(std::move(rows), ftrackLook.missingPicture);
}
