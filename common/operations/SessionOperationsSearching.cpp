// Looking for the files of all items that have none on this computer.
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Worker.h"
#include "common/media/FolderWalk.h"
#include "common/media/MediaFiles.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"

#include <algorithm>

static std::vector<MovieIndex> CollectMissingMovies(const OrderedMovieList& playList)
{
    std::vector<MovieIndex> movies = playList.GetPlayList();
    std::erase_if(movies, [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return !item || !item->LacksMedia() || item->IsRefFile();
    });
    return movies;
}

void SessionOperations::LocateMissingMedia()
{
    const LocateBehaviour behaviour = View().Prompts().AskLocateBehaviour();
    if (behaviour == LocateBehaviour::SearchFolder)
        LocateMissingMediaInFolder();
    else if (behaviour == LocateBehaviour::AskForEachFile)
        LocateEachMissingFile();
}

void SessionOperations::LocateMissingMediaInFolder()
{
    std::string folder = Preferences::GetInstance()->LastDirectory;
    if (!View().Prompts().ChooseSearchFolder(folder))
        return;
    Preferences::GetInstance().Set(&ApplicationPreferences::LastDirectory, folder);
    View().StartLocateMoviesThread(folder, true);
}

void SessionOperations::LocateEachMissingFile()
{
    controller.GetLocator().LocateAllMovies(true);
    Preferences::GetInstance().Save();
}

void SessionOperations::LocateMoviesInFolder(const std::string& folder, bool showResult)
{
    StatusTextOperations& statusText = controller.GetStatusText();
    stopLocating = false;
    FolderWalk walk;
    const auto isStopped = [&] { return stopLocating || Worker::IsCallerStopped(); };
    walk.isStopped = [&] { return isStopped() || State().AllMoviesLocated(); };
    walk.enterFolder = [&](const std::string& path) {
        statusText.SetStatusText("Searching for missing media in " + path + "...");
        return true;
    };
    MediaLocator& locator = controller.GetLocator();
    std::vector<std::string> visited;
    const auto tell = [&](const std::vector<std::string>& located) {
        for (const std::string& name : located)
            statusText.SetStatusText("Located " + name + ".");
    };
    walk.visitFile = [&](const std::string& path) {
        if (!HasMediaExtension(path) || (HasPictureExtension(path) && !locator.IsNamedLikeMissing(path)))
            return; // a folder can hold very many pictures
        visited.push_back(path);
        const std::optional<std::string> fingerprint = ReadUnlessSilent(
            {path}, [path] { return IsReadable(path) ? ComputeFileFingerprint(path) : ""; }, walk.isStopped);
        tell(locator.OfferFile(path, fingerprint.value_or("")));
    };
    locator.NoticeLostFiles(isStopped);
    const std::vector<MovieIndex> missing = CollectMissingMovies(State().playList);
    walk.Run({folder});
    const bool goesByNames = Preferences::GetInstance()->UseFileNameForSearching;
    if (goesByNames)
        tell(locator.OfferSmallerCopies(visited, isStopped));
    stopLocating = false;
    statusText.SetStatusText("", {}, true);
    // Once one is found, the locator looks for those beside it, too, and may be faster.
    const auto count = std::ranges::count_if(missing, [&](MovieIndex movie) {
        const LockedEntry item = State().playList.GetLockedEntry(movie);
        return item && !item->LacksMedia();
    });
    const bool mayHelp = count == 0 && !missing.empty() && !goesByNames;
    const std::string hint = // short enough for a small window
        mayHelp ? " For smaller copies, tick \"Search using filename and metadata\"." : "";
    if (showResult)
        statusText.SetStatusText(count == 1 ? "Located one media file."
                                            : "Located " + std::to_string(count) + " media files." + hint);
}
