#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/ftrack/FtrackClient.h"
#include "common/ftrack/IFtrackOwner.h"
#include "common/operations/ITrackerMedia.h"
#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/boxes/ShowWhenUsable.h"

#include <wx/timer.h>

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

class FtrackLoginPanel;
class BrowserListGrid;
class FtrackSessionMedia;
class FtrackVersionPanel;
class Pager;
class SessionController;
class wxChoice;
class wxSearchCtrl;

/// The browser: from the projects down to one version with its notes, and from there into the session.
/// FtrackViewer.cpp shows the place where the user is, FtrackViewerCommands.cpp moves them.
class FtrackViewer : public QuorvaneDialog, private IFtrackOwner
{
public:
    FtrackViewer(wxWindow* parent, SessionController& controller, FtrackSessionMedia& media,
                 std::function<void()> onLoggedIn);

    /// Where it was left. With `compareMovie` the next version that is added is shown beside that item.
    void ShowInstance(MovieIndex compareMovie = MovieIndex_Invalid);
    void AskForLogin(AskedBy who); ///< shows it for that alone
    void UpdateView();
    void UpdateSoon(); ///< once for many changes of the session
    void RequestFirstPage();
    void ShowNotAdded(const std::string& name);

    void OnLoginSucceeded(); ///< in whichever window
    void OnLoggedOut();      ///< since another connection was saved
    void OnLoginRefused();   ///< one that has worked so far
    void ForgetSession();
    void OnNoteCreated(const std::string& noteId, const std::string& versionId);
    void OnNotesExported();

private:
    enum class Level {
        LoggedOut,
        Projects,
        Categories,
        ReviewSessions,
        Lists,
        ReviewSessionVersions,
        ProjectVersions,
        ListVersions,
        Version
    };
    /// All that "Back" brings back.
    struct Place {
        Level level = Level::LoggedOut;
        std::string id; ///< of the project, list or review session whose content is listed
        int choice = 0;
        std::string searchText;
        int pageSize = -1; ///< as it was when the list was asked for
        int pageIndex = 0;
        std::map<int, int> pageOffsets = {{0, 0}};
        std::string openedRow; ///< by which the user went further down

        bool ListsVersions() const
        {
            return level >= Level::ReviewSessionVersions && level != Level::Version;
        }
        bool IsPaged() const { return pageSize != -1; }
    };

    // -- IFtrackOwner
    void LoginDone(LoginResult result) override;
    void ListsChanged() override { UpdateView(); }
    void NextPageStartsAt(int offset) override { place.pageOffsets[place.pageIndex + 1] = offset; }

    // -- Showing
    void OpenWindow(Keyboard keyboard);
    void ShowLoggedOut();
    wxSizer* CreateSearchRow();
    wxSizer* CreateBottomRow();
    void RebuildFilterChoices();
    void ShowRows();
    FtrackListing GetListing() const;
    std::vector<FtrackReviewList> GetShownLists() const;
    bool MayAdd() const;
    std::string GetAddLabel(const FtrackVersion& version) const; ///< empty: it cannot be added

    // -- Commands
    void Open(const std::string& rowId);
    void GoTo(Level level, const std::string& id);
    void OnBack();
    void ApplySearch();
    void OnFilterButton();
    void TurnPage(int step);
    void RequestCurrentPage();
    void AddToSession(const std::string& id);

    SessionController& controller;
    FtrackSessionMedia& media;
    const std::function<void()> onLoggedIn;
    FtrackClient client{*this};

    Place place;
    std::vector<Place> history;
    std::string currentProjectId;
    FtrackVersion currentVersion;
    std::set<std::string> addedIds; ///< of lists and review sessions, while they are listed
    bool filterByName = true;
    bool closeAfterLogin = false;
    MovieIndex compareMovieIndex;
    std::string failure; ///< of the last thing that the user wanted to add
    wxTimer searchTimer, updateTimer;

    wxSizer *topSizer, *bottomSizer;
    wxChoice* projectChoice;
    wxButton *filterButton, *backButton, *addButton;
    wxSearchCtrl* searchControl;
    FtrackLoginPanel* loginPanel;
    BrowserListGrid* reviewListGrid;
    FtrackVersionPanel* detailsPanel;
    wxStaticText* updatingText;
    Pager* pager;
};
