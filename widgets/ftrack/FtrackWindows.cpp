#include "widgets/ftrack/FtrackWindows.h"

#include "common/foundations/GuiQueue.h"
#include "common/ftrack/FtrackLogin.h"
#include "common/operations/SessionController.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "common/trackers/HostedMedia.h"
#include "widgets/ftrack/FtrackExport.h"
#include "widgets/ftrack/FtrackPreferences.h"
#include "widgets/ftrack/FtrackViewer.h"
#include "widgets/trackers/TrackerCommands.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

namespace
{

bool IsOfFtrack(const MovieListEntry& item)
{
    return !item.trackerIds.ftrackAssetVersionId.empty();
}

/// Also those from a link or a session file, whose accounts do not yet say what the preferences want.
bool HasItemsToDownload(const OrderedMovieList& playList)
{
    return std::ranges::any_of(playList.GetPlayList(), [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return IsOfFtrack(*item) && item->fullPathFileName.empty() && HasRenewableAddress(*item);
    });
}

} // namespace

FtrackWindows::FtrackWindows(wxWindow* parent, SessionController& controller)
    : parent(parent), controller(controller), media(controller)
{
    media.onChanged = [this] { OnPlaylistChanged(); };
    media.onNotAdded = [this](const std::string& name) {
        notAdded.push_back(name);
        GetViewer().ShowNotAdded(DescribeNotAdded());
        TellFailure(); // the user may have closed the browser after asking
    };
    FtrackLogin::GetInstance().onRefused = [this] { OnLoginRefused(); };
}

FtrackWindows::~FtrackWindows()
{
    FtrackLogin::GetInstance().onRefused = [] {};
}

std::string FtrackWindows::DescribeNotAdded() const
{
    const size_t others = notAdded.size() - 1;
    return notAdded.front() + (others == 0 ? "" : " and " + std::to_string(others) + " more");
}

/// Every item that joins puts a text of its own into the status line, also those of a session that is
/// entered.
void FtrackWindows::TellFailure()
{
    const SessionState& state = *controller.GetState();
    if (notAdded.empty() || media.IsAdding() || state.playList.HasPendingEntries() ||
        !state.IsSessionActive())
        return;
    controller.GetStatusText().SetStatusText("Could not add " + DescribeNotAdded(), {128, 0, 0});
    notAdded.clear();
}

FtrackViewer& FtrackWindows::GetViewer()
{
    if (viewer)
        return *viewer;
    viewer = new FtrackViewer(parent, controller, media, [this] { OnLoggedIn(); });
    viewer->Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent& event) {
        const FtrackLogin& login = FtrackLogin::GetInstance();
        if (!login.loggedIn && !login.loginRunning)
            linkedVersions.clear();
        event.Skip();
    });
    return *viewer;
}

FtrackExport& FtrackWindows::GetExport()
{
    if (!exportDialog) {
        FtrackExport::Events events;
        events.loggedIn = [this] { OnLoggedIn(); };
        events.noteCreated = [this](const std::string& noteId, const std::string& versionId) {
            if (viewer)
                viewer->OnNoteCreated(noteId, versionId);
        };
        events.notesExported = [this] {
            if (viewer)
                viewer->OnNotesExported();
        };
        exportDialog = new FtrackExport(parent, controller, std::move(events));
    }
    return *exportDialog;
}

void FtrackWindows::OnLoggedIn()
{
    hasAskedForLogin = false;
    if (viewer)
        viewer->OnLoginSucceeded();
    if (exportDialog)
        exportDialog->OnLoginSucceeded();
    SessionState& state = *controller.GetState();
    const bool wantsEncryption = Preferences::GetInstance()->ftrackEncryptAtRest;
    if (wantsEncryption && HasItemsToDownload(state.playList))
        WarnOfflineEncryption(parent, state, wantsEncryption);
    else
        WarnOfEncryptedHostedMedia(parent, state, IsOfFtrack);
    media.RefreshSessionMedia(false);
    AddLinkedVersions();
}

void FtrackWindows::OnLoginRefused()
{
    if (viewer)
        viewer->OnLoginRefused();
    if (exportDialog)
        exportDialog->OnLoginRefused();
    const bool isTold = (viewer && viewer->IsShown()) || (exportDialog && exportDialog->IsShown());
    if (isTold || !HasItemsToDownload(controller.GetState()->playList))
        return;
    hasAskedForLogin = true;
    GetViewer().AskForLogin(AskedBy::Program);
}

void FtrackWindows::AddLinkedVersions()
{
    if (linkedVersions.empty())
        return;
    const bool wantsEncryption = Preferences::GetInstance()->ftrackEncryptAtRest;
    WarnOfflineEncryption(parent, *controller.GetState(), wantsEncryption);
    media.AddVersionsToSession(std::exchange(linkedVersions, {}));
}

void FtrackWindows::ShowBrowser()
{
    hasAskedForLogin = false;
    GetViewer().ShowInstance();
}

void FtrackWindows::ExportNotes()
{
    std::vector<FtrackExportNote> notes;
    for (const ExportNote& collected :
         PrepareExportNotes(controller, IsOfFtrack, "There is nothing to export back to ftrack", "ftrack")) {
        FtrackExportNote& note = notes.emplace_back();
        note.versionId = controller.GetState()
                             ->playList.GetLockedEntry(collected.movieIndex)
                             ->trackerIds.ftrackAssetVersionId;
        note.content = collected.content;
        note.hashes = collected.parts;
        for (const ExportFrame& frame : collected.frames)
            note.frames.push_back({frame.imagePath});
    }
    if (!notes.empty())
        GetExport().ShowInstance(std::move(notes));
    else if (exportDialog)
        exportDialog->Hide(); // what it shows is no longer in the session
}

void FtrackWindows::ShowPreferences()
{
    if (!preferences)
        preferences = new FtrackPreferences(
            parent, [this](bool isNewConnection) { OnPreferencesSaved(isNewConnection); });
    preferences->UpdateControls();
    preferences->Show();
    preferences->Raise();
}

void FtrackWindows::OnPreferencesSaved(bool isNewConnection)
{
    if (viewer)
        isNewConnection ? viewer->OnLoggedOut() : viewer->RequestFirstPage();
    if (exportDialog && isNewConnection)
        exportDialog->OnLoggedOut();
}

void FtrackWindows::OnPlaylistChanged()
{
    media.AddAnsweredVersions();
    if (viewer && viewer->IsShown())
        viewer->UpdateSoon();
    TellFailure();
}

void FtrackWindows::HideAll()
{
    for (wxWindow* const window : std::initializer_list<wxWindow*>{viewer, exportDialog, preferences})
        if (window && window->IsShown())
            window->Close();
}

void FtrackWindows::ForgetSession()
{
    const bool wasAdding = media.IsAdding();
    media.ForgetSession();
    linkedVersions.clear();
    notAdded.clear();
    hasAskedForLogin = false;
    if (viewer)
        viewer->ForgetSession();
    if (exportDialog)
        exportDialog->ForgetSession();
    if (wasAdding) // the next session may be the same one, after a lost connection
        RunLater([this] { media.onNotAdded("what was on its way"); });
}

bool FtrackWindows::Owns(const MovieListEntry& entry) const
{
    return IsOfFtrack(entry);
}

void FtrackWindows::Fetch(MovieIndex movie, AskedBy who)
{
    hasAskedForLogin = hasAskedForLogin && who == AskedBy::Program;
    controller.GetState()->playList.ChangeEntry(
        movie,
        [](MovieListEntry& item) {
            item.urlTime = -1;
            item.shotgunRefreshCount = 0;
        },
        EntryChange::Incidental);
    RefreshSession(true);
}

void FtrackWindows::RefreshSession(bool askForLogin)
{
    if (media.RefreshSessionMedia(askForLogin) && !std::exchange(hasAskedForLogin, true))
        GetViewer().AskForLogin(AskedBy::Program);
}

void FtrackWindows::Open(const std::string& kind, const std::vector<std::string>& ids)
{
    linkedVersions.insert(linkedVersions.end(), ids.begin(), ids.end());
    if (FtrackLogin::GetInstance().loggedIn)
        AddLinkedVersions();
    else
        GetViewer().AskForLogin(AskedBy::User);
}

void FtrackWindows::ChooseForCompare(MovieIndex movie)
{
    GetViewer().ShowInstance(movie);
}
