/*
 * Runs one task at a time on a thread of its own. Worker and thread share the State, so either may
 * end first. RequestStop merely raises a flag that the task has to look at; Join waits for the
 * end, and Start does both before it begins anew.
 */
#include "common/foundations/Worker.h"

#include "common/foundations/CrashStack.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"

#include <chrono>
#include <system_error>
#include <thread>

struct Worker::State {
    std::atomic<bool> stop = false;
    std::atomic<bool> running = true;
    std::thread thread;
};

// Null on threads without a StoppableWork, where IsCallerStopped is therefore false.
static thread_local const std::atomic<bool>* stopOfThisThread = nullptr;

Worker::Worker() = default;

Worker::~Worker()
{
    RequestStop();
    Join();
}

bool Worker::Start(Task task)
{
    do {
        RequestStop();
        Join(); // may serve work that starts this worker again
    } while (state && state->thread.joinable());
    state = std::make_shared<State>();
    auto run = [state = state, task = std::move(task)]() mutable {
        const CrashStack reserve;
        try {
            const StoppableWork work(state->stop);
            task(state->stop);
        } catch (...) {
            LogException("Worker");
        }
        task = nullptr; // what it owned is released before it counts as ended
        state->running = false;
    };
    try {
        state->thread = std::thread(std::move(run));
    } catch (const std::system_error&) {
        LogException("Starting a thread");
        // Without a thread nobody would ever clear `running`, and a later Join could wait for it.
        state.reset();
    }
    return state != nullptr;
}

void Worker::RequestStop()
{
    if (state)
        state->stop = true;
}

void Worker::Join()
{
    // Work that is served meanwhile may join as well, or end this object.
    const std::shared_ptr<State> joined = state;
    if (!joined || !joined->thread.joinable())
        return;
    if (joined->thread.get_id() == std::this_thread::get_id()) {
        joined->thread.detach(); // the task itself has ended its owner
        return;
    }
    // The task may itself be waiting for work on the GUI thread, so that is served meanwhile. The
    // hour merely limits one round.
    while (IsGuiThread() && joined->running)
        GuiQueue::RunUntil([&] { return !joined->running; }, std::chrono::hours(1));
    // Asked again, because served work may have joined the thread already.
    if (joined->thread.joinable())
        joined->thread.join();
}

bool Worker::JoinWithin(std::chrono::milliseconds limit)
{
    const std::shared_ptr<State> joined = state;
    // When the time runs out, the task goes on and can be joined later.
    if (joined && !GuiQueue::RunUntil([&] { return !joined->running; }, limit))
        return false;
    Join();
    return true;
}

bool Worker::IsRunning() const
{
    return state && state->running;
}

bool Worker::IsCallerStopped()
{
    return stopOfThisThread && *stopOfThisThread;
}

StoppableWork::StoppableWork(const std::atomic<bool>& stop)
{
    stopOfThisThread = &stop;
}

StoppableWork::~StoppableWork()
{
    stopOfThisThread = nullptr;
}
