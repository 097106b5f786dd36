#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/operations/ITrackerMedia.h"
#include "common/shotgrid/ShotgunClient.h"
#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/boxes/ShowWhenUsable.h"

#include <wx/timer.h>

#include <functional>
#include <string>
#include <vector>

class BrowserListGrid;
class Pager;
class SessionController;
class ShotgunLoginPanel;
class ShotgunSessionMedia;
class ShotgunVersionPanel;
class wxTextCtrl;

/// The browser: the user logs in, goes from a project to its playlists and Versions, and adds them to the
/// session. What it shows is in ShotgunViewer.cpp, what the user does in ShotgunViewerCommands.cpp.
class ShotgunViewer : public QuorvaneDialog
{
public:
    struct Events {
        std::function<void()> loggedIn, closed;
        std::function<void()> logOut, showPreferences; ///< the user asks for it
    };
    ShotgunViewer(wxWindow* parent, SessionController& controller, ShotgunSite& site,
                  ShotgunSessionMedia& media, Events events);

    /// `compareMovie`: the item beside which the next added Version is to be shown.
    void ShowInstance(MovieIndex compareMovie = MovieIndex_Invalid);
    void AskForLogin(AskedBy who); ///< for something that waits for it
    void ResetToLoggedOut();       ///< and logs out

    void ViewCurrentMovie(); ///< the page of its Version, when it has one
    void RefreshVersionDetails();
    void OnPreferencesSaved();
    void OnSessionChanged();
    void ShowStatus(const char* text); ///< until the user goes on
    void RefreshPanels();

    const ShotgunClient& GetClient() const { return client; }

private:
    enum class Mode { LoggedOut, Projects, ProjectChoice, Playlists, Versions, VersionDetails };
    /// Where the user is, with all that "back" brings back.
    struct Place {
        Mode mode = Mode::LoggedOut;
        ShotgunListing listing;
        int versionId = -1;
        std::string openedRow;

        bool HasPages() const
        {
            return (mode == Mode::Playlists || mode == Mode::Versions) && listing.IsPaged();
        }
    };

    void OpenWindow(Keyboard keyboard);
    wxSizer* CreateTopBar();
    void ShowRows();
    const char* GetAddLabel() const;
    bool IsCompareTarget(int versionId) const; ///< a Version is not compared with itself
    void UpdateStatus();

    void OnLoggedIn();
    void GoTo(Mode mode, ShotgunListing listing, int versionId = -1);
    void Enter(Place next);
    void RequestCurrentView();
    void OnRowOpened(const std::string& rowId);
    void OnEntityButton();
    void OnBack();
    void ApplySearch();
    void ChooseSort();
    void ChooseSearchMode();
    void OnGearButton();
    void LinkVersion(MovieIndex movie);
    void AddToSession(int id);

    SessionController& controller;
    ShotgunSite& site;
    ShotgunSessionMedia& media;
    const Events events;
    ShotgunClient client;

    Place place;
    std::vector<Place> history;
    bool searchByStatus = false, sortPlaylistsByDate = false;
    bool showsAddButtons = false;
    MovieIndex compareTarget = MovieIndex_Invalid;
    std::string status;
    wxTimer searchTimer;

    wxSizer* topBar;
    wxButton *backButton, *selectorButton, *gearButton;
    wxTextCtrl* searchField;
    ShotgunLoginPanel* loginPanel;
    BrowserListGrid* grid;
    ShotgunVersionPanel* versionPanel;
    Pager* pager;
    wxStaticText* statusLine;
};
