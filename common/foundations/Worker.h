#pragma once

#include <atomic>
#include <functional>
#include <memory>

/// One long task of one owner: adding, locating, saving, pinging, receiving. The destructor stops and joins.
/// All operations belong to the owner's thread.
class Worker
{
public:
    using Task = std::function<void(const std::atomic<bool>& stop)>;

    Worker();
    ~Worker();
    Worker(const Worker&) = delete;
    Worker& operator=(const Worker&) = delete;

    void Start(Task task); ///< joins a task that has ended; one that still runs is stopped first
    void RequestStop();
    /// On the GUI thread this goes on serving the GUI queue, so a worker that waits there ends.
    void Join();
    bool IsRunning() const;

private:
    struct State;
    std::shared_ptr<State> state;
};
