// Work on the GUI thread. Whatever another thread wants done there goes into this one queue.
//
// Nobody holds a lock while it waits in RunAndWait. Posted work holds objects that may end in the meantime by
// weak pointers, windows through their `instance` pointer, looked up when it runs.
#pragma once

#include <chrono>
#include <functional>
#include <memory>

using Invocation = std::function<void()>;

/// Any thread: queues the work and returns. Run oldest first; dropped once the program is quitting. An
/// exception that leaves the work is logged.
void RunLater(Invocation work);

/// Any thread: waits until the work has run, then true; an exception reaches the caller. On the GUI thread it
/// runs at once. False, "not run", when the program is quitting or begins to while the work still waits.
bool RunAndWait(const Invocation& work);

bool IsGuiThread(); ///< before GuiQueue::Start: the thread that the program began on

/// Work of which at most one run is waiting: further requests before it has run add nothing. `Cancel` and the
/// destructor take a waiting run back; on the GUI thread nothing of it runs afterwards. Another thread may
/// still meet a run that has begun.
class PostedCall
{
public:
    explicit PostedCall(Invocation work);
    ~PostedCall();
    PostedCall(const PostedCall&) = delete;
    PostedCall& operator=(const PostedCall&) = delete;

    void Request();
    void Cancel();

private:
    struct State;
    std::shared_ptr<State> state;
};

/// Runs the queue: for the application object, for joins of workers and for tests.
class GuiQueue
{
public:
    /// On the GUI thread, at start-up. `wake` is called after each posting, from any thread, and must lead to
    /// one RunNext on the GUI thread. Makes the calling thread the GUI thread, and takes work again after a
    /// Stop.
    static void Start(std::function<void()> wake);

    /// Takes one piece out and runs it without any lock, so modal boxes inside the work go on serving the
    /// queue. False when nothing was waiting.
    static bool RunNext();

    /// Serves the queue without the toolkit until `done` or the limit; the last answer of `done`.
    static bool RunUntil(const std::function<bool()>& done, std::chrono::milliseconds limit);

    /// When the program quits: drops all waiting work and wakes every waiting caller with "not run".
    static void Stop();
};
