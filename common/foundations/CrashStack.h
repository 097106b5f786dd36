#pragma once

#include <csignal>
#include <memory>

/// Room for the crash handler on the thread that makes it: a stack that has overflowed has none left. For
/// threads that read what others have written.
class CrashStack
{
public:
    CrashStack();
    ~CrashStack();
    CrashStack(const CrashStack&) = delete;
    CrashStack& operator=(const CrashStack&) = delete;

private:
    const std::unique_ptr<char[]> room;
    stack_t before{};
};
