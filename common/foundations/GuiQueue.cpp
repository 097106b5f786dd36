#include "common/foundations/GuiQueue.h"

#include "common/foundations/Log.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <exception>
#include <mutex>
#include <thread>

namespace
{

/// A caller of RunAndWait. It lives on that caller's stack; the queue's lock guards it.
struct Waiter {
    enum { Waiting, Running, Done, Dropped } state = Waiting;
    std::exception_ptr exception;
};

struct Piece {
    Invocation work;
    Waiter* waiter = nullptr;
};

struct Queue {
    std::mutex mutex;
    std::condition_variable changed;
    std::deque<Piece> pieces;
    std::shared_ptr<const std::function<void()>> wake;
    bool stopped = false;
};

/// Never destroyed: threads may post until the process ends.
Queue& GetQueue()
{
    static Queue& queue = *new Queue;
    return queue;
}

/// Until Start says otherwise, the thread that the program began on.
std::atomic<std::thread::id> guiThread = std::this_thread::get_id();

/// False when the program is quitting.
bool Post(Piece piece)
{
    Queue& queue = GetQueue();
    std::shared_ptr<const std::function<void()>> wake;
    {
        const std::lock_guard lock(queue.mutex);
        if (queue.stopped)
            return false;
        queue.pieces.push_back(std::move(piece));
        wake = queue.wake;
        queue.changed.notify_all();
    }
    if (wake && *wake)
        (*wake)();
    return true;
}

void RunForWaiter(Queue& queue, const Invocation& work, Waiter& waiter)
{
    std::exception_ptr exception;
    try {
        work();
    } catch (...) {
        exception = std::current_exception();
    }
    const std::lock_guard lock(queue.mutex);
    waiter.exception = std::move(exception);
    waiter.state = Waiter::Done;
    queue.changed.notify_all();
}

} // namespace

void RunLater(Invocation work)
{
    Post({std::move(work), nullptr});
}

bool RunAndWait(const Invocation& work)
{
    if (IsGuiThread()) {
        work();
        return true;
    }
    Waiter waiter;
    if (!Post({[&work] { work(); }, &waiter}))
        return false;
    Queue& queue = GetQueue();
    std::unique_lock lock(queue.mutex);
    queue.changed.wait(lock, [&] { return waiter.state >= Waiter::Done; });
    if (waiter.exception)
        std::rethrow_exception(waiter.exception);
    return waiter.state == Waiter::Done;
}

bool IsGuiThread()
{
    return std::this_thread::get_id() == guiThread;
}

// -- PostedCall ---------------------------------------------------------------------------------------------

struct PostedCall::State {
    Invocation work;
    std::mutex mutex;
    std::weak_ptr<char> waiting; ///< the run in the queue; gone when the queue has dropped it

    /// True for the run that is still wanted.
    bool Take(const std::shared_ptr<char>& run)
    {
        const std::lock_guard lock(mutex);
        if (waiting.lock() != run)
            return false;
        waiting.reset();
        return true;
    }
};

PostedCall::PostedCall(Invocation work) : state(std::make_shared<State>())
{
    state->work = std::move(work);
}

PostedCall::~PostedCall()
{
    Cancel();
}

void PostedCall::Request()
{
    std::shared_ptr<char> run;
    {
        const std::lock_guard lock(state->mutex);
        if (!state->waiting.expired())
            return;
        run = std::make_shared<char>();
        state->waiting = run;
    }
    RunLater([state = state, run = std::move(run)] {
        if (state->Take(run))
            state->work();
    });
}

void PostedCall::Cancel()
{
    const std::lock_guard lock(state->mutex);
    state->waiting.reset();
}

// -- GuiQueue -----------------------------------------------------------------------------------------------

void GuiQueue::Start(std::function<void()> wake)
{
    Queue& queue = GetQueue();
    const auto shared = std::make_shared<const std::function<void()>>(std::move(wake));
    size_t waiting;
    {
        const std::lock_guard lock(queue.mutex);
        guiThread = std::this_thread::get_id();
        queue.stopped = false;
        queue.wake = shared;
        waiting = queue.pieces.size();
    }
    for (; waiting > 0 && *shared; --waiting) // posted before anybody could be woken
        (*shared)();
}

bool GuiQueue::RunNext()
{
    Queue& queue = GetQueue();
    Piece piece;
    {
        const std::lock_guard lock(queue.mutex);
        if (queue.pieces.empty())
            return false;
        piece = std::move(queue.pieces.front());
        queue.pieces.pop_front();
        if (piece.waiter)
            piece.waiter->state = Waiter::Running;
    }
    if (piece.waiter) {
        RunForWaiter(queue, piece.work, *piece.waiter);
        return true;
    }
    try {
        piece.work();
    } catch (...) {
        LogException("Work on the GUI thread");
    }
    return true;
}

bool GuiQueue::RunUntil(const std::function<bool()>& done, std::chrono::milliseconds limit)
{
    using Clock = std::chrono::steady_clock;
    const Clock::time_point begin = Clock::now();
    Queue& queue = GetQueue();
    while (!done()) {
        if (Clock::now() - begin >= limit)
            return done();
        if (IsGuiThread() && RunNext())
            continue;
        // Nobody tells when `done` changes, so look again soon.
        std::unique_lock lock(queue.mutex);
        if (queue.pieces.empty() || !IsGuiThread())
            queue.changed.wait_for(lock, std::chrono::milliseconds(2));
    }
    return true;
}

void GuiQueue::Stop()
{
    Queue& queue = GetQueue();
    std::deque<Piece> dropped; // what the work owns ends outside the lock
    const std::lock_guard lock(queue.mutex);
    queue.stopped = true;
    dropped.swap(queue.pieces);
    for (const Piece& piece : dropped)
        if (piece.waiter)
            piece.waiter->state = Waiter::Dropped;
    queue.changed.notify_all();
}
