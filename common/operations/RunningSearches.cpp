#include "common/operations/RunningSearches.h"

#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/operations/MediaAvailability.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionController.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <chrono>
#include <future>
#include <iterator>
#include <utility>

struct RunningSearches::Work {
    bool isForSeveral = false;
    std::vector<MovieListEntry> found; ///< when it has ended
    std::promise<void> ended;
};

RunningSearches::State RunningSearches::Locate(MovieIndex movie, std::function<void(bool)> ended)
{
    locator.ForgetLostFiles({movie});
    const auto tell = [&] { return locator.HasFile(movie) ? State::Found : State::Missing; };
    const std::optional<MovieListEntry> item = locator.FindItem(movie);
    if (!item || item->hash.empty())
        return item && locator.LocateMovie(movie, false) ? State::Found : State::Missing;
    if (!item->fullPathFileName.empty())
        return State::Found;
    if (IsLookingFor(*item) && !searches[item->registrationSerial].work->isForSeveral)
        searches[item->registrationSerial].isAskedAgain = true;
    else if (LookFor({*item})) // at once, also while it is looked for with a whole reel
        return tell();
    searches[item->registrationSerial].waiting.push_back(std::move(ended));
    return State::Running;
}

bool RunningSearches::LocateTogether(const std::vector<MovieIndex>& movies)
{
    const auto getMissing = [&] {
        std::vector<MovieListEntry> missing;
        for (const MovieIndex movie : movies)
            if (!locator.HasFile(movie))
                missing.push_back(controller.GetState()->playList.GetEntry(movie));
        return missing;
    };
    const auto isLookedFor = [&](const MovieListEntry& item) {
        return searches.contains(item.registrationSerial);
    };
    if (std::ranges::any_of(getMissing(), isLookedFor))
        return false;
    locator.ForgetLostFiles(movies);
    const std::vector<MovieListEntry> missing = getMissing();
    return missing.empty() || (LookFor(missing) && getMissing().empty());
}

bool RunningSearches::IsLookingFor(const MovieListEntry& item) const
{
    const auto running = searches.find(item.registrationSerial);
    if (running == searches.end())
        return false;
    const MovieListEntry& before = running->second.item;
    return before.hash == item.hash && before.fullHash == item.fullHash &&
           before.GetLastPath() == item.GetLastPath() &&
           before.remoteInfo.fullPathFileName == item.remoteInfo.fullPathFileName;
}

/// True when a moment was enough.
bool RunningSearches::LookFor(const std::vector<MovieListEntry>& items)
{
    constexpr std::chrono::milliseconds patience(30);
    const bool isAlone = searches.empty();
    const auto work = std::make_shared<Work>();
    work->isForSeveral = items.size() > 1;
    for (const MovieListEntry& item : items) {
        Running& search = searches[item.registrationSerial]; // who waits for an earlier one goes on
        search.work = work;
        search.item = item;
        search.isAskedAgain = false;
    }
    MediaSearch& search = locator.GetSearch();
    JobQueue& queue = items.size() > 1 ? together : single;
    queue.Add([=, this, &search, folders = search.GetUsualFolders(), session = controller.weak_from_this()] {
        for (const MovieListEntry& item : items)
            try {
                if (!session.expired())
                    std::ranges::move(search.Find(item, folders), std::back_inserter(work->found));
            } catch (...) {
                LogException("Looking for a file");
            }
        work->ended.set_value();
        RunLater([this, session, work] {
            if (const std::shared_ptr<SessionController> open = session.lock())
                End(work);
        });
    });
    if (!isAlone || work->ended.get_future().wait_for(patience) != std::future_status::ready)
        return false;
    End(work);
    return true;
}

/// The former pictures will not do for what was rendered again meanwhile. And a file may have come when the
/// search had passed its place.
void RunningSearches::End(const std::shared_ptr<Work>& work)
{
    locator.TakeFiles(std::exchange(work->found, {}));
    std::vector<MovieListEntry> again;
    std::vector<Running> ended;
    for (auto next = searches.begin(); next != searches.end();) {
        const auto each = next++;
        const Running& search = each->second;
        if (search.work != work)
            continue;
        const std::optional<MovieListEntry> now = locator.FindItem(search.item.movieIndex);
        const bool isThere = now && now->registrationSerial == each->first;
        if (isThere && now->fullPathFileName.empty() && (!IsLookingFor(*now) || search.isAskedAgain)) {
            again.push_back(*now);
            continue;
        }
        if (isThere)
            ended.push_back(search);
        searches.erase(each);
    }
    if (!again.empty())
        LookFor(again);
    for (const Running& search : ended) {
        TellWhetherHere(controller, search.item.movieIndex); // it seemed to lie where the others have theirs
        for (const auto& tell : search.waiting)
            tell(locator.HasFile(search.item.movieIndex));
    }
}
