#pragma once

#include <mutex>

/// A copy of the program from the time when it had no threads, which makes further copies of itself.
///
/// A copy that a program with threads makes of itself keeps the locks that they hold at that moment. Nobody
/// in the copy opens them again, and it stands still at the first one that it needs, be it only for the time
/// of day.
class EarlyCopy
{
public:
    /// What a further copy does before it ends, with the two files that it was sent.
    using Task = void (*)(int connection, int memory);

    explicit EarlyCopy(Task task);
    /// Lets a further copy do the task. The files stay open here, too. Nothing is done when somebody ends the
    /// copy that makes them at this moment: only the task's own answer tells that it has begun. Any thread.
    void Start(int connection, int memory);

private:
    void Make();

    const Task task;
    std::mutex lock; ///< guards `orders`
    int orders = -1;
};
