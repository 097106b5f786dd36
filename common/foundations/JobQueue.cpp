/*
 * Hands jobs to detached threads, which sleep on a condition variable and take the oldest job when
 * woken. The queue and its threads share one State, whose mutex covers the deque and the counts
 * but is not held while a job runs. Stopping marks the State, empties the deque and wakes the
 * threads, which then return. Through a registry of the queues StopAll can stop them together and
 * wait once for all.
 */
#include "common/foundations/JobQueue.h"

#include "common/foundations/CrashStack.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

/// Shared with the threads, which may outlast the queue.
struct JobQueue::State {
    // With a limit of 0 or less Add would never start a thread, so one is the least.
    explicit State(int limit) : limit(std::max(limit, 1)) {}

    const int limit;
    mutable std::mutex mutex;
    std::condition_variable changed;
    std::deque<std::function<void()>> waiting;
    int threads = 0;
    int running = 0;
    bool stopped = false;

    void StartThread(const std::shared_ptr<State>& self);
    void Serve();
    void Stop();
    // Waiting jobs are not looked at, so this means that all work is done only after Stop has
    // emptied the deque.
    bool IsIdle() const
    {
        const std::lock_guard lock(mutex);
        return running == 0;
    }

    struct Registry {
        std::mutex mutex;
        std::vector<std::shared_ptr<State>> queues;
        bool stopping = false;
    };
    /// All queues that live. Never destroyed, as most of them.
    static Registry& All()
    {
        static Registry& registry = *new Registry;
        return registry;
    }
};

namespace
{
/// The queue whose job this thread runs.
thread_local const void* servedQueue = nullptr;
} // namespace

/// With the lock held.
void JobQueue::State::StartThread(const std::shared_ptr<State>& self)
{
    try {
        // The copied pointer keeps the State alive until Serve returns, even when the JobQueue is
        // gone.
        std::thread([self] { self->Serve(); }).detach();
        ++threads;
    } catch (...) {
        LogException("Starting a thread"); // the threads there are, or the next Add, take the job
    }
}

void JobQueue::State::Serve()
{
    const CrashStack reserve;
    servedQueue = this;
    std::unique_lock lock(mutex);
    while (true) {
        changed.wait(lock, [this] { return stopped || !waiting.empty(); });
        if (waiting.empty())
            return;
        std::function<void()> job = std::move(waiting.front());
        waiting.pop_front();
        ++running;
        lock.unlock();
        try {
            job();
        } catch (...) {
            LogException("Job");
        }
        job = nullptr; // what it owned is released before it counts as finished
        lock.lock();
        --running;
    }
}

void JobQueue::State::Stop()
{
    std::deque<std::function<void()>> dropped; // what the jobs own ends outside the lock
    const std::lock_guard lock(mutex);
    stopped = true;
    dropped.swap(waiting);
    changed.notify_all();
}

JobQueue::JobQueue(int limit) : state(std::make_shared<State>(limit))
{
    State::Registry& all = State::All();
    const std::lock_guard lock(all.mutex);
    all.queues.push_back(state);
}

JobQueue::~JobQueue()
{
    {
        State::Registry& all = State::All();
        const std::scoped_lock lock(all.mutex, state->mutex);
        std::erase(all.queues, state);
        if (state->stopped)
            return; // StopAll has waited long enough
    }
    state->Stop();
    // The job that runs this destructor counts in `running` itself, so waiting for idle here would
    // never end.
    if (servedQueue == state.get())
        return; // the queue's owner ends with the job itself
    while (!GuiQueue::RunUntil([this] { return state->IsIdle(); }, std::chrono::hours(1))) {
    }
}

void JobQueue::Add(std::function<void()> job)
{
    const std::lock_guard lock(state->mutex);
    if (state->stopped)
        return;
    state->waiting.push_back(std::move(job));
    // A new thread counts as idle until it takes a job. With 2 threads and 1 running, idle is 1:
    // one waiting job starts nothing, a second one starts a third thread if the limit allows it.
    const int idle = state->threads - state->running;
    if (static_cast<int>(state->waiting.size()) > idle && state->threads < state->limit)
        state->StartThread(state);
    state->changed.notify_one();
}

void JobQueue::ClearPending()
{
    // Declared before the lock and so destroyed after it: a dropped job whose destructor calls Add
    // would otherwise lock the same mutex twice.
    std::deque<std::function<void()>> dropped;
    const std::lock_guard lock(state->mutex);
    dropped.swap(state->waiting);
}

bool JobQueue::StopAll(std::chrono::milliseconds limit)
{
    std::vector<std::shared_ptr<State>> queues;
    {
        State::Registry& all = State::All();
        const std::lock_guard lock(all.mutex);
        // A copy, so that the registry is unlocked during the wait and running jobs can still call
        // AreStopping.
        queues = all.queues;
        all.stopping = true;
    }
    for (const std::shared_ptr<State>& queue : queues)
        queue->Stop();
    return GuiQueue::RunUntil(
        [&] {
            return std::all_of(queues.begin(), queues.end(),
                               [](const auto& queue) { return queue->IsIdle(); });
        },
        limit);
}

bool JobQueue::AreStopping()
{
    State::Registry& all = State::All();
    const std::lock_guard lock(all.mutex);
    return all.stopping;
}
