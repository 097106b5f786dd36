/*
 * Blocks SIGPIPE for the calling thread while the object lives; the destructor takes back one
 * raised meanwhile before it restores the old mask. Both have to run on the same thread.
 */
#include "common/foundations/BrokenPipeGuard.h"

#include <cerrno>
#include <ctime>

namespace
{

sigset_t PipeSignal()
{
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGPIPE);
    return signals;
}

} // namespace

BrokenPipeGuard::BrokenPipeGuard()
{
    sigset_t pending;
    sigpending(&pending);
    wasPending = sigismember(&pending, SIGPIPE) == 1;
    const sigset_t signals = PipeSignal();
    pthread_sigmask(SIG_BLOCK, &signals, &previous);
}

BrokenPipeGuard::~BrokenPipeGuard()
{
    const int error = errno; // belongs to the call that was guarded
    const sigset_t signals = PipeSignal();
    const timespec atOnce{};
    // Unblocking would deliver a signal still pending. One that was pending before the guard is
    // left alone.
    while (!wasPending && sigtimedwait(&signals, nullptr, &atOnce) < 0 && errno == EINTR) {
    }
    pthread_sigmask(SIG_SETMASK, &previous, nullptr);
    errno = error;
}
