#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/foundations/JobQueue.h"
#include "common/session/MovieListEntry.h"

#include <functional>
#include <map>
#include <memory>
#include <vector>

class MediaLocator;
class SessionController;

/// Searches for files that the window does not wait for. A worker looks, and the items take what it has
/// found; where everybody's media has changed meanwhile, it looks again. GUI thread.
class RunningSearches
{
public:
    RunningSearches(SessionController& controller, MediaLocator& locator)
        : controller(controller), locator(locator)
    {
    }

    enum class State { Found, Missing, Running };
    /// Waits only a moment. When the search is still running then, `ended` is called later, if the item is
    /// still in the session.
    State Locate(
        MovieIndex movie, std::function<void(bool isFound)> ended = [](bool) {});
    /// For the films of a sequence, which plays once it has all: true when they are here. Otherwise they get
    /// their files together.
    bool LocateTogether(const std::vector<MovieIndex>& movies);
    /// False also when more is known of the item than when the search began.
    bool IsLookingFor(const MovieListEntry& item) const;

private:
    struct Work;
    struct Running {
        std::shared_ptr<Work> work; ///< an earlier one for the item may have ended a moment ago
        MovieListEntry item;        ///< as it was then
        bool isAskedAgain = false;
        std::vector<std::function<void(bool)>> waiting;
    };
    bool LookFor(const std::vector<MovieListEntry>& items);
    void End(const std::shared_ptr<Work>& work);

    SessionController& controller;
    MediaLocator& locator;
    std::map<int, Running> searches; ///< by the item's serial
    JobQueue single{2}, together{2}; ///< they end first
};
