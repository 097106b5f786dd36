#pragma once

#include "common/foundations/GuiQueue.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>

/// Carries what the connection receives to the GUI thread, in its order. There it is worked off in slices,
/// with input and painting between them. While much waits, the thread that receives waits too, so a flood
/// stays in the network.
class ReceivedWork
{
public:
    ReceivedWork();

    void Add(Invocation work); ///< any thread
    bool IsWaiting();          ///< for a piece of work: whether others follow it already
    /// While the connection is being closed nobody waits in Add: the GUI thread may be waiting for its end.
    void SetClosing(bool closing);

private:
    void RunSlice();

    std::mutex mutex;
    std::condition_variable hasRoom;
    std::deque<Invocation> waiting;
    bool isClosing = false;
    PostedCall nextSlice;
};
