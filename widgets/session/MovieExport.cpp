#include "widgets/session/MovieExport.h"

#include "common/application/ApplicationInterface.h"
#include "common/documents/ExportNames.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/LastCatch.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/operations/Transfers.h"
#include "common/session/SessionState.h"
#include "common/transfer/IDataStream.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/movie/MovieWindowSaveFrame.h"
#include "widgets/movie/RenderScene.h"
#include "widgets/session/SessionFrame.h"

#include <algorithm>
#include <chrono>
#include <thread>

struct MovieExport::Film {
    MovieListEntry entry;
    RenderScene scene;
    std::string newName;
};

struct MovieExport::Job {
    std::vector<Film> films;
    DisplayStore drawings;
    EncryptionKeys keys;
    PixelSize screenSize;
    std::string folder;
    std::vector<std::string> failures; ///< a line for each film that was not exported
    bool lacksColours = false;         ///< a file for the chosen ones could not be read
};

static bool ConfirmGoingOffline(SessionFrame& frame)
{
    const SessionState& state = *frame.GetSessionState();
    std::string question = "To export movies you must leave this session and go offline. You will have to "
                           "rejoin the session yourself afterwards.";
    if (!state.IsGuest())
        question += " As you created the session, leaving closes it for all participants.";
    question += "\n\nWhole movies are exported, not only the selection, and without sound.";
    if (state.playList.ContainsEncryptedMedia())
        question +=
            "\n\nThe encrypted files in this session will become unavailable 30 minutes after the export.";
    if (std::ranges::any_of(frame.GetSessionController()->GetTransfers().GetDataStreams(true),
                            [](const std::shared_ptr<IDataStream>& stream) { return stream->IsSend(); }))
        question += "\n\nThe other participants will not get the media that is still being uploaded.";
    return QuorvaneQuestionBox(question + "\n\nDo you want to continue?", "Exporting movies.", &frame, "Yes",
                               "No")
               .answer == QuorvaneQuestionBox::First;
}

MovieExport::MovieExport(SessionFrame& frame)
    : frame(frame), showProgress([this] {
          this->frame.GetSessionController()->GetStatusText().SetStatusText(progress.Copy(), {0, 128, 0},
                                                                            true);
      }),
      ended([this] { OnEnded(); })
{
}

MovieExport::~MovieExport()
{
    isGivenUp = true;
}

/// Bound while films are made, and so heard before the window itself.
void MovieExport::OnWindowClosing(wxCloseEvent& event)
{
    const auto mayQuit = [this] {
        return QuorvaneQuestionBox(
                   "Quitting now breaks off the export, and the movie that is being made is lost.",
                   "Movies are still being exported.", &frame, "Don't Quit", "Quit")
                   .answer == QuorvaneQuestionBox::Second;
    };
    if (!event.CanVeto() || mayQuit())
        event.Skip();
    else
        event.Veto();
}

std::unique_ptr<MovieExport::Job> MovieExport::Prepare(const std::vector<MovieIndex>& movies) const
{
    SessionState& state = *frame.GetSessionState();
    auto prepared = std::make_unique<Job>();
    for (const MovieIndex movie : movies) {
        if (!state.playList.IsMovieIndexValid(movie))
            continue;
        const MovieListEntry entry = state.playList.GetEntry(movie);
        if (entry.IsRefFile() || (!entry.fullPathFileName.empty() && !entry.IsMovieOrSequence()))
            continue;
        if (entry.fullPathFileName.empty())
            prepared->failures.push_back(entry.fileName + ": the file is missing.");
        else if (!MayExport(state, movie))
            prepared->failures.push_back(entry.fileName + ": guests may not export encrypted media.");
        else
            prepared->films.push_back(
                {entry, TakeSceneForFile(state, entry, DrawingCamera()), GetMovieExportName(state, entry)});
    }
    prepared->keys = state.encryptionKeys.Copy();
    prepared->screenSize = frame.GetMovieWindow().GetViewSize();
    return prepared;
}

static void TellFailures(SessionFrame& frame, const std::vector<std::string>& failures)
{
    constexpr size_t mostLines = 12;
    std::string text = failures.empty() ? "Only movies and image sequences can be exported as new movies."
                                        : "These movies were not exported:\n";
    for (size_t line = 0; line < std::min(failures.size(), mostLines); ++line)
        text += "\n" + failures[line];
    if (failures.size() > mostLines)
        text += FormatText("\nand %zu more.", failures.size() - mostLines);
    QuorvaneMessageBox(text, "Error exporting movies.", &frame);
}

void MovieExport::Start(const std::vector<MovieIndex>& movies)
{
    const std::shared_ptr<SessionController> controller = frame.GetSessionController();
    SessionState& state = *controller->GetState();
    bool mayAsk = true; // until the user gives up
    for (const MovieIndex movie : movies) {
        if (state.playList.IsMovieIndexValid(movie) && !state.playList.GetEntry(movie).IsRefFile())
            mayAsk = controller->GetLocator().LocateMovie(movie, mayAsk) && mayAsk;
    }
    // Before going off line: there the session has another key, and nobody is its owner.
    std::unique_ptr<Job> prepared = Prepare(movies);
    if (!prepared->films.empty() && state.IsInRoom()) {
        if (!ConfirmGoingOffline(frame))
            return;
        prepared = Prepare(movies); // the others may have removed some meanwhile
    }
    if (IsRunning())
        return;
    if (prepared->films.empty())
        return TellFailures(frame, prepared->failures); // no reason to leave the session

    job = std::move(prepared);
    job->drawings.CopyFrom(*state.GetDisplayStore());
    job->folder = WaitForDisk([&] { return GetExportFolder(state, true); }, "Exporting movies.");
    if (state.IsInRoom() && !job->folder.empty()) {
        frame.OfferToReturn();
        App().session.LeaveSession(false);
    }
    controller->GetOperations().ApplyPlayState(0, controller->GetOperations().HoldFrame(0));
    controller->GetStatusText().SetStatusText("Exporting movies.", {0, 128, 0}, true);
    frame.Bind(wxEVT_CLOSE_WINDOW, &MovieExport::OnWindowClosing, this);
    work.Add([this] { Work(); });
}

void MovieExport::Work()
{
    constexpr double patience = 60'000; // milliseconds: a server with many disks takes long to wake up
    std::vector<const Film*> silent;
    for (const Film& film : job->films)
        if (GoesOn() && !Export(film))
            silent.push_back(&film); // the others must not wait for it
    if (!silent.empty()) {
        progress.Set("Exporting movies. Waiting for the drive of " + silent.front()->entry.fileName + "...");
        showProgress.Request();
    }
    for (const Stopwatch watch; !silent.empty() && GoesOn() && watch.GetElapsedMs() < patience;) {
        std::this_thread::sleep_for(std::chrono::milliseconds(500));
        std::erase_if(silent, [this](const Film* film) { return GoesOn() && Export(*film); });
    }
    for (const Film* const film : silent)
        job->failures.push_back(film->entry.fileName + ": its drive does not answer.");
    ended.Request();
}

bool MovieExport::GoesOn() const
{
    return !isGivenUp && !JobQueue::AreStopping();
}

bool MovieExport::Export(const Film& film)
{
    const std::string& name = film.entry.fileName;
    const size_t count = job->films.size(), number = &film - job->films.data() + 1;
    const std::string place = count > 1 ? FormatText(" (%zu of %zu)", number, count) : "";
    const auto tell = [&](int done, int all) {
        progress.Set(FormatText("Exporting movies. %s%s: %d%%", name.c_str(), place.c_str(),
                                static_cast<int>(100LL * done / all)));
        showProgress.Request();
        return GoesOn();
    };
    std::string failure = ": the new movie could not be rendered or written.";
    bool isSilent = false;
    TryAndLog("Exporting a movie", [&] {
        MovieWindowSaveFrame saver(film.entry, job->keys, job->screenSize);
        const auto makeName = [folder = job->folder, name = film.newName] {
            return MakeMovieExportFileName(folder, name);
        };
        const std::string path =
            saver.IsMediaOpen() ? ReadUnlessSilent({job->folder}, makeName).value_or("") : "";
        if (!saver.IsMediaOpen())
            failure = ": the file could not be opened.";
        else if (!path.empty() && saver.ExportAnnotatedMovie(film.scene, job->drawings, path, tell))
            failure.clear();
        isSilent = saver.IsDiskSilent();
        job->lacksColours = job->lacksColours || saver.LacksColours();
    });
    if (!isSilent && !failure.empty())
        job->failures.push_back(name + failure);
    return !isSilent;
}

void MovieExport::OnEnded()
{
    if (isGivenUp)
        return;
    frame.Unbind(wxEVT_CLOSE_WINDOW, &MovieExport::OnWindowClosing, this);
    showProgress.Cancel();
    const std::vector<std::string> failures = std::move(job->failures);
    const std::string place =
        job->folder + (job->lacksColours ? " (some movies lack the chosen colours)" : "");
    job.reset();
    const SessionState& state = *frame.GetSessionState();
    if (state.IsOffline() && state.playList.ContainsEncryptedMedia())
        frame.StartEncryptedMediaExpiry();
    StatusTextOperations& status = frame.GetSessionController()->GetStatusText();
    status.SetStatusText("", {0, 0, 0}, true);
    if (failures.empty())
        status.SetStatusText("Export complete... Saved to: " + place, {0, 0, 0});
    else
        TellFailures(frame, failures);
}
