#pragma once

#include <csignal>

/// Keeps the signal of a broken pipe from ending the program while a library writes to a socket on this
/// thread. The signal stays as it is for everybody else, the programs that we start included.
class BrokenPipeGuard
{
public:
    BrokenPipeGuard();
    ~BrokenPipeGuard();
    BrokenPipeGuard(const BrokenPipeGuard&) = delete;
    BrokenPipeGuard& operator=(const BrokenPipeGuard&) = delete;

private:
    sigset_t previous;
    bool wasPending;
};
