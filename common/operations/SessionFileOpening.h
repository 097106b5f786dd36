#pragma once

#include "common/documents/SessionFileContent.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"
#include "common/media/NewItem.h"
#include "common/session/OrderedMovieList.h"

#include <deque>
#include <functional>
#include <future>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

class KnownMedia;
class SessionController;
class SessionState;

/// Adds the contents of session files to the session. Of a large file only the first items are there at once;
/// the main loop adds the others, while the window goes on. They get their numbers many at a time: for
/// everybody in the session each announcement brings the whole order. While a room is being entered nothing
/// is added. GUI thread.
class SessionFileOpening
{
public:
    explicit SessionFileOpening(SessionController& controller);

    SessionFileResult Open(const std::string& path);
    bool Finish();         ///< adds those now that are still to come; false: the user does not want to wait
    void AddAllButFilms(); ///< the same, but does not wait until films were compared
    void GoOn() { next.Request(); } ///< the room has been entered, or it came to nothing
    void Forget();                  ///< they stay out of the session
    bool IsOver() const { return items.empty() && films.empty(); }
    /// Films that were compared for a while, and sequences that stand before their films, got their numbers
    /// after those that follow them in the file. They go before them. False when nothing changes.
    bool PlaceLateItems(std::vector<MovieIndex>& order);
    /// The same for everybody, if need be. What has arrived from the others is applied before: an order that
    /// lacks an item may take it out of the session.
    void SendOrderSoon() { orderRequest.Request(); }
    /// New sequences have their numbers, and so have their films: they name them as the session does.
    void NameSequences();
    void SettleItems(); ///< once all have their numbers
    /// As the file describes them: for a copy of the session that cannot wait until their media was read.
    std::vector<OrderedMovieList::PendingEntry> DescribeAwaited() const;

private:
    struct Item : SessionFileContent::Item {
        std::shared_future<NewItem> readAhead; ///< not valid when its file is read only as it is added
        int place;                             ///< in the order of the opened files
        std::vector<int> films;                ///< of a sequence: their places, -1 for one that had left
    };
    static void FindFilms(std::vector<Item>& items);
    void TakeItems(std::vector<SessionFileContent::Item> read, const KnownMedia& known);
    void ReadAhead(const KnownMedia& known, const std::string& sessionFile);
    void ReadSoon(JobQueue& queue, Item& item, std::function<NewItem()> read);
    void TakeFirst(std::deque<Item>& queue);
    bool CompareFirst(std::deque<Item>& queue, const NewItem& read);
    void AddItems(double milliseconds, bool withFilms = true);
    void TellOfAwaited();
    void AddItem(Item& item, const NewItem* readAhead);
    void RequestNumbers();
    void SendOrder();

    SessionController& controller;
    SessionState& state;
    std::deque<Item> items; ///< still to be added
    /// Those that may be copies of films that the session had before. Comparing them can take minutes, which
    /// neither the user nor the other items wait for.
    std::deque<Item> films;
    // New ones are known by their registration serials until they have numbers.
    std::vector<int> serials;                     ///< of all items by their places, -1 for what is not there
    std::map<int, int> newItems;                  ///< serials of what the session had not, by their places
    std::map<int, std::vector<int>> newSequences; ///< without a number; the serials of their films
    std::set<int> lateItems;                      ///< until they have their place in the order
    bool isSaved = false;                         ///< what the file brings is in the session's own file
    std::set<int> unnumbered;                     ///< serials of new items that no number was asked for yet
    std::set<int> missing;                        ///< of new items without a file
    double lastRequest = 0;                       ///< for numbers
    JobQueue reading{1}, comparing{1}, comparingFilms{1};
    PostedCall next, orderRequest;
};
