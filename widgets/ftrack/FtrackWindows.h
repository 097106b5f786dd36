#pragma once

#include "common/ftrack/FtrackSessionMedia.h"
#include "common/operations/ITrackerMedia.h"

class FtrackExport;
class FtrackPreferences;
class FtrackViewer;
class SessionController;
class wxWindow;

/// ftrack as the rest of the program sees it: the commands of its menu, and the tracker of some of the
/// session's items. It makes each window when that is first needed, and tells one what the other has done.
/// Closing a window only hides it.
class FtrackWindows : public ITrackerMedia
{
public:
    /// `parent`: the session window, which must not outlive this object.
    FtrackWindows(wxWindow* parent, SessionController& controller);
    ~FtrackWindows() override;

    void ShowBrowser();
    void ExportNotes();
    void ShowPreferences();
    void OnPlaylistChanged(); ///< or the user's right to change it
    void HideAll();

    // -- ITrackerMedia
    Tracker GetTracker() const override { return Tracker::Ftrack; }
    bool Owns(const MovieListEntry& entry) const override;
    void Fetch(MovieIndex movie, AskedBy who) override;
    void RefreshSession(bool askForLogin) override;
    void Open(const std::string& kind, const std::vector<std::string>& ids) override; ///< versions only
    void ChooseForCompare(MovieIndex movie) override;
    void ForgetSession() override;

private:
    FtrackViewer& GetViewer();
    FtrackExport& GetExport();
    void OnLoggedIn();
    void OnLoginRefused(); ///< one that has worked so far
    void AddLinkedVersions();
    void OnPreferencesSaved(bool isNewConnection);
    std::string DescribeNotAdded() const;
    void TellFailure();

    wxWindow* const parent;
    SessionController& controller;
    FtrackSessionMedia media;
    FtrackViewer* viewer = nullptr;
    FtrackExport* exportDialog = nullptr;
    FtrackPreferences* preferences = nullptr;
    /// That wait for a log-in, unless the user closes the browser instead.
    std::vector<std::string> linkedVersions;
    /// By itself. It does so again after a log-in, after the user's own wish for one, and in another session.
    bool hasAskedForLogin = false;
    std::vector<std::string> notAdded; ///< is told when nothing is on its way any more
};
