#pragma once

#include "common/operations/ITrackerMedia.h"
#include "common/shotgrid/ShotgunSessionMedia.h"
#include "common/shotgrid/ShotgunSite.h"

#include <functional>
#include <string>
#include <vector>

class SessionController;
class ShotgunCreateVersion;
class ShotgunPreferences;
class ShotgunPublish;
class ShotgunViewer;
class wxWindow;
struct ShotgunExportNote;

/// ShotGrid as the rest of the program sees it: the commands of its menu, and the tracker of some of the
/// session's items. It makes each window when that is first needed, and keeps what waits for a log-in.
/// Closing a window only hides it.
class ShotgunWindows : public ITrackerMedia
{
public:
    /// `parent`: the session window, which must not outlive this object.
    ShotgunWindows(wxWindow* parent, SessionController& controller);
    ~ShotgunWindows() override;

    void ShowBrowser();
    void PublishNotes();
    void AddCurrentMovie();
    void ViewCurrentMovie();
    void ShowPreferences();
    bool CanPublishNotes() const;
    bool CanAddCurrentMovie() const;
    bool CanViewCurrentMovie() const;

    void OnPlaylistChanged(); ///< or the user's right to change it
    void HideAll();

    // -- ITrackerMedia
    Tracker GetTracker() const override { return Tracker::ShotGrid; }
    bool Owns(const MovieListEntry& entry) const override;
    void Fetch(MovieIndex movie, AskedBy who) override;
    void RefreshSession(bool askForLogin) override;
    /// "Playlist" with the ids of its project and of itself, or "Version" with any number of ids.
    void Open(const std::string& kind, const std::vector<std::string>& ids) override;
    void ChooseForCompare(MovieIndex movie) override;
    void ForgetSession() override;

private:
    ShotgunViewer& GetViewer();
    /// Now, or when the user has logged in. It is dropped when they close the browser instead.
    void WhenLoggedIn(AskedBy who, std::function<void()> operation);
    void RunPendingOperations();
    void TellFailure();
    void Logout();
    void LogoutByUser();
    /// The user types into a window that a log-out hides, or waits for a publish behind the busy box.
    bool HaveKeyboard() const;
    void OnTokenExpired(); ///< the user can log in anew, and go on where they were
    bool RequireLogin() const;

    void ShowPublishPreview(std::vector<ShotgunExportNote> notes);
    bool CheckSameSite(MovieIndex movie);
    void UpdateHostedUrls();
    void WarnOfflineEncryption();

    wxWindow* const parent;
    SessionController& controller;
    ShotgunSite site;
    ShotgunSessionMedia media;
    std::vector<std::function<void()>> pendingOperations;
    bool isTellingOfOtherSite = false;
    /// By itself. It does so again after a log-in, after the user's own wish for one, and in another session.
    bool hasAskedForLogin = false;
    std::string failure; ///< to be told when nothing is on its way any more

    ShotgunViewer* viewer = nullptr;
    ShotgunPublish* publish = nullptr;
    ShotgunCreateVersion* createVersion = nullptr;
    ShotgunPreferences* preferences = nullptr;
};
