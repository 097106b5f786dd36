#include "common/operations/ReturnedFiles.h"

#include "common/foundations/FilmsFirst.h"
#include "common/foundations/Log.h"
#include "common/media/MediaOnDisk.h"
#include "common/operations/MediaAvailability.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/MediaEndings.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <set>
#include <utility>

ReturnedFiles::ReturnedFiles(SessionController& controller, MediaLocator& locator)
    : controller(controller), locator(locator),
      take([this] { this->locator.TakeFiles(std::exchange(*found.Lock(), {})); })
{
}

/// Boards and scans are read whole to be told apart. Whoever joins a session would fetch gigabytes of them
/// over the network.
static bool WaitsUntilShown(const MovieListEntry& item)
{
    return item.missingFilePath.empty() && MayBeUncompressedPicture(item.fileName);
}

void ReturnedFiles::Take(const std::vector<MovieIndex>& movies, bool areShown)
{
    const bool areTold = !Preferences::GetInstance()->IgnoreFileOwnerLocation;
    const OrderedMovieList& playList = controller.GetState()->playList;
    std::vector<MovieIndex> missing;
    for (const MovieIndex movie : movies)
        if (const LockedEntry item = playList.GetLockedEntry(movie);
            item->fullPathFileName.empty() && !SessionOperations::IsTransferRunning(*item) &&
            !locator.GetSearches().IsLookingFor(*item) &&
            !(item->missingFilePath.empty() && (!areTold || item->remoteInfo.fullPathFileName.empty()))) {
            if (areShown || !WaitsUntilShown(*item))
                missing.push_back(movie);
            else
                looking.Add([this, movie] { LookFromAfar(movie); });
        }
    // Those that were asked for last come first: they may be shown.
    auto waiting = awaited.Lock();
    const size_t before = waiting->size();
    std::erase_if(*waiting, [asked = std::set(missing.begin(), missing.end())](MovieIndex movie) {
        return asked.contains(movie);
    });
    waiting->insert(waiting->begin(), missing.begin(), missing.end());
    for (size_t each = before; each < waiting->size(); ++each) // the others have theirs
        looking.Add([this] { LookAtKnownPlace(); });
}

void ReturnedFiles::TakeBeside(const std::string& knownPlace, const std::string& path)
{
    const std::optional<std::string> folder = locator.GetSearch().foldersHere.Learn(knownPlace, path);
    if (!folder)
        return;
    const OrderedMovieList& playList = controller.GetState()->playList;
    std::vector<MovieIndex> movies = playList.GetPlayList();
    std::erase_if(movies, [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return !item || !GetKnownPlace(*item).starts_with(*folder);
    });
    Take(movies);
}

/// On a worker.
void ReturnedFiles::LookFromAfar(MovieIndex movie)
{
    const SessionState& state = *controller.GetState();
    const std::optional<MovieListEntry> item = locator.FindItem(movie);
    if (!item || !item->searchForFile || HasUserLocatedMovie(state, state.ownUserId.Copy(), movie) ||
        !locator.GetSearch().LiesWhereTold(*item))
        return;
    RunLater([movie, session = controller.weak_from_this()] {
        const std::shared_ptr<SessionController> open = session.lock();
        if (open && open->GetLocator().FindItem(movie))
            TellThatSeen(*open, movie);
    });
}

/// On a worker. Everybody is told of many files at once: a playlist may have thousands.
void ReturnedFiles::LookAtKnownPlace()
{
    constexpr double pause = 500;
    MovieIndex movie = MovieIndex_Invalid;
    if (auto waiting = awaited.Lock(); !waiting->empty()) {
        movie = waiting->front();
        waiting->pop_front();
    } else {
        return; // it was asked for twice
    }
    const Stopwatch watch;
    try {
        const std::optional<MovieListEntry> item = locator.FindItem(movie);
        if (item && item->fullPathFileName.empty()) {
            std::vector<MovieListEntry> files = locator.GetSearch().Find(*item, {});
            std::ranges::move(files, std::back_inserter(*found.Lock()));
        }
    } catch (...) {
        LogException("Looking for a file");
    }
    if (sinceLast.GetElapsedMs() >= pause || awaited->empty()) {
        sinceLast = {};
        take.Request();
    }
    GiveWayToFilm(watch.GetElapsedMs());
}
