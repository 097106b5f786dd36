#include "widgets/shotgrid/ShotgunWindows.h"

#include "common/foundations/GuiQueue.h"
#include "common/foundations/IBusyBox.h"
#include "common/foundations/Text.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "common/shotgrid/ShotgunSession.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/shotgrid/ShotgunCreateVersion.h"
#include "widgets/shotgrid/ShotgunPreferences.h"
#include "widgets/shotgrid/ShotgunPublish.h"
#include "widgets/shotgrid/ShotgunViewer.h"
#include "widgets/trackers/FrameViewer.h"
#include "widgets/trackers/TrackerCommands.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

namespace
{

bool IsLoggedIn()
{
    return ShotgunSession::GetInstance().loggedIn;
}

} // namespace

ShotgunWindows::ShotgunWindows(wxWindow* parent, SessionController& controller)
    : parent(parent), controller(controller), media(controller)
{
    media.onChanged = [this] { OnPlaylistChanged(); };
    const auto tell = [this](const char* text) {
        failure = text;
        if (viewer && viewer->IsShown())
            viewer->ShowStatus(text);
        TellFailure();
    };
    media.onNotAdded = [=] { tell("Some media could not be added from ShotGrid"); };
    media.onNotFetched = [=] { tell("Some media could not be fetched from ShotGrid"); };
    site.onChanged = [this] {
        if (viewer && viewer->IsShown())
            viewer->RefreshPanels();
        if (publish && publish->IsShown())
            publish->UpdateSummary();
    };
    ShotgunSession::GetInstance().onTokenExpired = [this] { OnTokenExpired(); };
}

ShotgunWindows::~ShotgunWindows()
{
    ShotgunSession::GetInstance().onTokenExpired = nullptr;
}

ShotgunViewer& ShotgunWindows::GetViewer()
{
    if (!viewer)
        viewer = new ShotgunViewer(parent, controller, site, media,
                                   {.loggedIn = [this] { RunPendingOperations(); },
                                    .closed = [this] { pendingOperations.clear(); },
                                    .logOut = [this] { LogoutByUser(); },
                                    .showPreferences = [this] { ShowPreferences(); }});
    return *viewer;
}

void ShotgunWindows::OnPlaylistChanged()
{
    media.AddPendingVersionsToSession();
    if (viewer && viewer->IsShown())
        viewer->OnSessionChanged();
    TellFailure();
}

/// Every item that joins puts a text of its own into the status line, also those of a session that is
/// entered.
void ShotgunWindows::TellFailure()
{
    const SessionState& state = *controller.GetState();
    if (failure.empty() || media.IsAdding() || state.playList.HasPendingEntries() || !state.IsSessionActive())
        return;
    controller.GetStatusText().SetStatusText(std::exchange(failure, {}), {255, 0, 0});
}

void ShotgunWindows::HideAll()
{
    for (wxWindow* const window :
         std::initializer_list<wxWindow*>{viewer, publish, createVersion, preferences})
        if (window && window->IsShown())
            window->Close();
}

// -- Logging in and out -------------------------------------------------------------------------------------

void ShotgunWindows::WhenLoggedIn(AskedBy who, std::function<void()> operation)
{
    if (IsLoggedIn())
        return operation();
    const bool isAsking = GetViewer().IsShown();
    if (who == AskedBy::Program && std::exchange(hasAskedForLogin, true) && !isAsking)
        return; // what is missing is fetched after any log-in
    pendingOperations.push_back(std::move(operation));
    viewer->AskForLogin(who);
}

void ShotgunWindows::RunPendingOperations()
{
    hasAskedForLogin = false;
    media.RefetchMissingSessionMedia();
    const std::vector<std::function<void()>> operations = std::exchange(pendingOperations, {});
    if (!operations.empty())
        viewer->Close();
    for (const std::function<void()>& operation : operations)
        if (IsLoggedIn())
            operation();
}

void ShotgunWindows::Logout()
{
    media.Cancel();
    site.Forget();
    GetViewer().ResetToLoggedOut();
    viewer->Close();
    if (publish)
        publish->OnLoggedOut();
    if (createVersion)
        createVersion->OnLoggedOut();
    media.TakeItemsThatNeedLogin(); // the items that are here now do not ask for a new one
}

void ShotgunWindows::LogoutByUser()
{
    const bool wasPublishing = publish && publish->IsPublishing();
    Logout();
    if (wasPublishing)
        publish->TellFailure();
}

bool ShotgunWindows::HaveKeyboard() const
{
    const wxWindow* window = wxWindow::FindFocus();
    while (window && window != viewer && window != publish && window != createVersion)
        window = window->GetParent();
    return window || (publish && publish->IsPublishing() && controller.GetView().BusyBox().IsShowing());
}

void ShotgunWindows::OnTokenExpired()
{
    const ShotgunSession& session = ShotgunSession::GetInstance();
    const bool isDesktopAppToken = session.isDesktopAppToken;
    const bool wasBrowsing = viewer && viewer->IsShown();
    const bool wasPublishing = publish && (publish->IsShown() || publish->IsPublishing());
    const bool wasAdding = media.IsAddingForUser();
    // The log-in takes the keyboard over from them: what is typed next would run shortcuts of the session.
    const AskedBy who = HaveKeyboard() ? AskedBy::User : AskedBy::Program;
    Logout();
    if (wasAdding)
        media.onNotAdded();
    if (FrameViewer::instance)
        FrameViewer::instance->Hide();
    RunLater([=, this, host = session.host] {
        if (isDesktopAppToken)
            QuorvaneMessageBox(
                "There was a problem connecting to ShotGrid, please ensure you are still logged in via "
                "the ShotGrid desktop app",
                "Error connecting to ShotGrid");
        if (wasPublishing) // the notes stay as they were edited
            WhenLoggedIn(who, [this, host] {
                if (ShotgunSession::GetInstance().IsOnSite(host))
                    publish->ShowAgain();
            });
        else if (isDesktopAppToken)
            return;
        else if (wasBrowsing)
            GetViewer().AskForLogin(who);
        else
            WhenLoggedIn(who, [this] { media.RefreshSessionMedia(); });
    });
}

bool ShotgunWindows::RequireLogin() const
{
    if (IsLoggedIn())
        return true;
    QuorvaneMessageBox("You are not logged into ShotGrid", "ShotGrid Error");
    return false;
}

// -- The menu -----------------------------------------------------------------------------------------------

void ShotgunWindows::ShowBrowser()
{
    hasAskedForLogin = false;
    GetViewer().ShowInstance();
}

bool ShotgunWindows::CanPublishNotes() const
{
    SessionState& state = *controller.GetState();
    return std::ranges::any_of(state.playList.GetPlayList(), [&](MovieIndex movie) {
        const LockedEntry item = state.playList.GetLockedEntry(movie);
        return item->IsOnShotGrid() && !item->IsRefFile() &&
               state.GetDisplayStore()->HasContentForMovie(movie);
    });
}

void ShotgunWindows::PublishNotes()
{
    std::vector<ShotgunExportNote> notes;
    for (const ExportNote& collected :
         PrepareExportNotes(controller, &MovieListEntry::IsOnShotGrid,
                            "There is nothing to export back to ShotGrid", "ShotGrid")) {
        const LockedEntry item = controller.GetState()->playList.GetLockedEntry(collected.movieIndex);
        notes.push_back({.movieIndex = collected.movieIndex,
                         .projectId = item->trackerIds.shotgunProjectId,
                         .versionId = item->trackerIds.shotgunVersionId,
                         .playlistId = item->trackerIds.shotgunPlayListId,
                         .subject = collected.sessionLabel,
                         .content = collected.content,
                         .hashes = collected.parts});
        for (const ExportFrame& frame : collected.frames)
            notes.back().attachments.push_back({frame.imagePath, {}, frame.frameNumber});
    }
    if (!notes.empty())
        WhenLoggedIn(AskedBy::User, [this, notes] { ShowPublishPreview(notes); });
}

void ShotgunWindows::ShowPublishPreview(std::vector<ShotgunExportNote> notes)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    std::erase_if(notes, [&](const ShotgunExportNote& note) { // removed while the user logged in
        return playList.GetLockedEntry(note.movieIndex)->trackerIds.shotgunVersionId != note.versionId;
    });
    const size_t ofOtherSites = std::erase_if(notes, [&](const ShotgunExportNote& note) {
        return !ShotgunSession::GetInstance().IsOnSite(
            playList.GetLockedEntry(note.movieIndex)->trackerIds.shotgunSource);
    });
    if (ofOtherSites > 0)
        QuorvaneMessageBox("Some of your files cannot be published as they do not exist within the ShotGrid "
                           "instance you are currently logged into.",
                           "ShotGrid cross domain error.");
    if (!publish)
        publish =
            new ShotgunPublish(parent, controller, site, [this] { GetViewer().RefreshVersionDetails(); });
    if (IsLoggedIn())
        publish->ShowInstance(std::move(notes));
}

bool ShotgunWindows::CanAddCurrentMovie() const
{
    const SessionState& state = *controller.GetState();
    const LockedEntry item = state.playList.GetLockedEntry(state.currentMovieIndex);
    return IsLoggedIn() && item && item->trackerIds.shotgunVersionId <= 0 && !item->IsRefFile();
}

void ShotgunWindows::AddCurrentMovie()
{
    if (!RequireLogin())
        return;
    const SessionState& state = *controller.GetState();
    if (!controller.GetView().IsMediaOpen() || !state.playList.IsMovieIndexValid(state.currentMovieIndex)) {
        QuorvaneMessageBox("No valid files", "ShotGrid Error");
        return;
    }
    if (!createVersion)
        createVersion = new ShotgunCreateVersion(parent, state, media);
    createVersion->ShowInstance(state.playList.GetEntry(state.currentMovieIndex),
                                GetViewer().GetClient().GetProjects());
}

bool ShotgunWindows::CanViewCurrentMovie() const
{
    const SessionState& state = *controller.GetState();
    const LockedEntry item = state.playList.GetLockedEntry(state.currentMovieIndex);
    return item->trackerIds.shotgunVersionId > 0 && !item->IsRefFile() && IsLoggedIn() &&
           ShotgunSession::GetInstance().IsOnSite(item->trackerIds.shotgunSource);
}

void ShotgunWindows::ViewCurrentMovie()
{
    if (!RequireLogin() || !CanViewCurrentMovie())
        return;
    ShowBrowser();
    viewer->ViewCurrentMovie();
}

void ShotgunWindows::ShowPreferences()
{
    const auto saved = [this] {
        if (viewer)
            viewer->OnPreferencesSaved();
    };
    if (!preferences)
        preferences =
            new ShotgunPreferences(parent, {.saved = saved,
                                            .proxyTurnedOn = [this] { media.RetryShotgunDownloads(); },
                                            .updateHostedUrls = [this] { UpdateHostedUrls(); }});
    preferences->ShowInstance();
}

void ShotgunWindows::UpdateHostedUrls()
{
    if (!media.MarkHostedUrlsAsExpired()) {
        QuorvaneMessageBox("There are no urls for hosted files in the playlist.", "Url update not required.",
                           preferences);
        return;
    }
    if (!IsLoggedIn()) {
        hasAskedForLogin = false;
        RefreshSession(true);
        return;
    }
    preferences->AllowUpdating(false);
    media.RefreshSessionMedia([window = wxWeakRef<ShotgunPreferences>(preferences)](bool allRenewed) {
        if (!window || window->IsBeingDeleted())
            return;
        window->AllowUpdating(true);
        if (allRenewed)
            QuorvaneMessageBox("All the Urls for hosted files have been updated.", "Hosted Urls updated.",
                               window.get());
        else
            QuorvaneMessageBox("Not all the Urls for hosted files could be updated.", "ShotGrid Error",
                               window.get());
    });
}

// -- The session's tracker ----------------------------------------------------------------------------------

bool ShotgunWindows::Owns(const MovieListEntry& entry) const
{
    return entry.IsOnShotGrid();
}

void ShotgunWindows::WarnOfflineEncryption()
{
    const bool wantsEncryption = Preferences::GetInstance()->ShotgunEncryptAtRest;
    ::WarnOfflineEncryption(parent, *controller.GetState(), wantsEncryption);
}

/// False without a word for an item that is gone.
bool ShotgunWindows::CheckSameSite(MovieIndex movie)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    if (!playList.IsMovieIndexValid(movie))
        return false;
    if (ShotgunSession::GetInstance().IsOnSite(playList.GetEntry(movie).trackerIds.shotgunSource))
        return true;
    if (!std::exchange(isTellingOfOtherSite, true))
        RunLater([this] { // one box for all items of a playlist
            QuorvaneMessageBox(
                "Some files could not be downloaded as they are sourced from a different ShotGrid server.",
                "ShotGrid cross domain error.", parent);
            isTellingOfOtherSite = false;
        });
    return false;
}

void ShotgunWindows::Fetch(MovieIndex movie, AskedBy who)
{
    WhenLoggedIn(who, [this, movie] {
        if (!CheckSameSite(movie))
            return;
        WarnOfflineEncryption();
        media.RefreshMovieUrl(movie);
    });
}

void ShotgunWindows::RefreshSession(bool askForLogin)
{
    if (IsLoggedIn()) {
        media.RefreshSessionMedia();
        if (!askForLogin) // the regular round, not a change of the playlist
            media.SyncPlaylistVersions();
    } else if (askForLogin && media.TakeItemsThatNeedLogin() && !GetViewer().IsShown()) {
        WhenLoggedIn(AskedBy::Program, [this] {
            WarnOfEncryptedHostedMedia(parent, *controller.GetState(), [](const MovieListEntry& item) {
                return item.trackerIds.shotgunVersionId != -1 &&
                       ShotgunSession::GetInstance().IsOnSite(item.trackerIds.shotgunSource);
            });
            media.RefreshSessionMedia();
        });
    }
}

void ShotgunWindows::Open(const std::string& kind, const std::vector<std::string>& ids)
{
    const bool isPlaylist = kind == "Playlist";
    if (ids.size() < (isPlaylist ? 2u : 1u))
        return;
    WhenLoggedIn(AskedBy::User, [this, isPlaylist, ids] {
        WarnOfflineEncryption();
        std::vector<int> numbers;
        for (const std::string& id : ids)
            numbers.push_back(ParseInt(id));
        if (isPlaylist)
            for (size_t index = 1; index < numbers.size(); ++index)
                media.AddPlaylistToSession(numbers[0], numbers[index], "");
        else
            media.AddVersionsToSession(numbers);
        OnPlaylistChanged();
    });
}

void ShotgunWindows::ChooseForCompare(MovieIndex movie)
{
    GetViewer().ShowInstance(movie);
}

void ShotgunWindows::ForgetSession()
{
    const bool wasAdding = media.IsAddingForUser();
    media.Cancel();
    if (!pendingOperations.empty())
        viewer->Close(); // they have asked for the log-in, and are dropped with it
    failure.clear();
    hasAskedForLogin = false;
    if (publish)
        publish->ForgetSession();
    if (wasAdding) // the next session may be the same one, after a lost connection
        RunLater([this] { media.onNotAdded(); });
}
