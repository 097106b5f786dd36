// Session files: opened into the session, saved from a snapshot of it.
#include "common/documents/SessionFile.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/IBusyBox.h"
#include "common/foundations/Worker.h"
#include "common/operations/ISessionView.h"
#include "common/operations/ITrackerMedia.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/OwnItems.h"
#include "common/operations/ScriptRunner.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionFileOpening.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"

#include <chrono>
#include <sys/stat.h>
#include <unistd.h>

/// Replacing a file needs only the right to write to its folder, so the file's own has to be asked for.
static bool IsWriteProtected(const std::string& path)
{
    struct stat status {
    };
    return stat(path.c_str(), &status) == 0 &&
           ((status.st_mode & 0222) == 0 || access(path.c_str(), W_OK) != 0);
}

SessionFileResult SessionOperations::OpenSessionFile(const std::string& path)
{
    return opening->Open(path);
}

bool SessionOperations::FinishOpening()
{
    return opening->Finish();
}

bool SessionOperations::AwaitItems()
{
    using namespace std::chrono_literals;
    const bool isOpened = FinishOpening();
    const SessionPhase phase = State().phase;
    if (phase == SessionPhase::Entering || phase == SessionPhase::Replaying ||
        (!isOpened && !State().IsSessionActive())) {
        controller.GetStatusText().SetStatusText("Please try again once the session has been entered.",
                                                 {128, 0, 0});
        return false;
    }
    if (!isOpened)
        return false;
    const OrderedMovieList& playList = State().playList;
    const auto areThere = [&] {
        return !playList.HasPendingEntries() && playList.GetUnorderedMovies().empty();
    };
    if (GuiQueue::RunUntil(areThere, 200ms))
        return true;
    Worker waiting;
    IBusyBox& box = View().BusyBox();
    waiting.Start([&](const std::atomic<bool>& stop) {
        GuiQueue::RunUntil([&] { return stop || areThere(); }, 3s);
        RunAndWait([&] {
            if (!stop)
                box.Close();
        });
    });
    box.Show(IBusyBox::GoOn, "Waiting for the server...");
    return true;
}

void SessionOperations::GoOnOpening()
{
    opening->GoOn();
}

void SessionOperations::AddOpenedItems()
{
    opening->AddAllButFilms();
}

bool SessionOperations::IsOpeningSessionFile() const
{
    return !opening->IsOver();
}

void SessionOperations::ForgetAwaitedItems()
{
    trackerRecords.clear();
    opening->Forget();
    for (ITrackerMedia* const tracker : controller.GetServices().trackers)
        tracker->ForgetSession();
}

void SessionOperations::RememberOwnItems()
{
    ownItems->Remember(Room(), State().playList);
    controller.GetLocator().GetSearch().filmsHere.Remember(State().playList.CopyMovies());
}

void SessionOperations::RecogniseOwnItems()
{
    ownItems->Recognise(Room(), State().playList);
    WaitForDisk([&] { controller.GetLocator().GetSearch().filmsHere.Refresh(); });
    controller.GetLocator().RecallPlaces(State().playList.GetPlayList());
}

SessionSnapshot SessionOperations::TakeSnapshot()
{
    AddOpenedItems();
    return TakeSnapshotAsItIs();
}

SessionSnapshot SessionOperations::TakeSnapshotAsItIs()
{
    Preferences& preferences = Preferences::GetInstance();
    const ViewState view = State().view.Copy();
    SessionSnapshot::Stereo stereo;
    stereo.enabled = view.stereoEnabled;
    stereo.outputLayout = preferences->StereoOutputType;
    stereo.inputLayout = preferences->StereoInputType;
    stereo.aspectRatio = preferences->StereoAspectRatio;
    stereo.settings = view.stereo;
    SessionSnapshot snapshot = State().TakeSnapshot(stereo, opening->DescribeAwaited());
    controller.GetLocator().GetSearch().filmsHere.Remember(snapshot.movies);
    return snapshot;
}

bool SessionOperations::SaveSession(const std::string& path)
{
    const SessionSnapshot snapshot = TakeSnapshot();
    const std::optional<FileVersion> saved =
        WaitForDisk([&] { return SaveSessionFromThread(path, snapshot); }, "Saving the session...");
    if (!saved)
        return false;
    State().knownSessionFiles[path] = *saved; // before the scripts, which may take minutes
    State().savedItems.clear();
    for (const MovieListEntry& movie : snapshot.movies)
        State().savedItems.insert(movie.registrationSerial);
    State().MarkSaved();
    const bool hasScripts = !Preferences::GetInstance().userScripts.empty();
    const std::string document = hasScripts ? WriteSessionXml(snapshot, false) : "";
    ScriptRunner(controller).RunUserScriptsForTriggerEvent(SavedSessionEvent, &document);
    return true;
}

std::optional<FileVersion> SessionOperations::SaveSessionFromThread(const std::string& path,
                                                                    const SessionSnapshot& snapshot)
{
    const bool isWritten = !IsWriteProtected(path) && WriteWholeFile(path, WriteSessionXml(snapshot));
    return isWritten ? std::optional(FileVersion(path)) : std::nullopt;
}
