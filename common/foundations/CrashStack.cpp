/*
 * Gives the calling thread a signal stack of 64 KiB and restores the former one before the memory
 * is freed.
 */
#include "common/foundations/CrashStack.h"

static constexpr size_t roomSize = 64 << 10;

CrashStack::CrashStack() : room(new char[roomSize])
{
    stack_t stack{};
    stack.ss_sp = room.get();
    stack.ss_size = roomSize;
    sigaltstack(&stack, &before);
}

CrashStack::~CrashStack()
{
    sigaltstack(&before, nullptr);
}
