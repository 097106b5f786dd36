#include "widgets/media/IsolatedDecoding.h"

#include "tests/support/ThreadSanitizer.h"

#include <FreeImage.h>
#include <gtest/gtest.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace
{

pid_t program = 0; ///< the one that wants the pictures
std::mutex lock;

/// A reader that does to its process what the file says. A picture is as wide as its file is long, and its
/// first pixel is the process that made it.
FIBITMAP* LoadAsTold(FreeImageIO* io, fi_handle handle, int, int, void*)
{
    static bool isSpoilt = false;
    char order = 0;
    io->read_proc(&order, 1, 1, handle);
    if (order == 'c' || isSpoilt)
        std::abort();
    if (order == 'r')
        return nullptr;
    if (order == 'i')
        std::raise(SIGIO);
    if (order == 'e') {
        kill(program, SIGKILL);
        while (true)
            pause();
    }
    if (order == 'o')
        kill(getppid(), SIGKILL);
    if (order == 'l')
        const std::lock_guard guard(lock);
    static void* volatile block = nullptr;
    for (int count = 0; order == 'm' && count < 1000; ++count) {
        block = std::malloc(64 << 20);
        if (!block)
            return nullptr;
    }
    isSpoilt = order == 's';
    io->seek_proc(handle, 0, SEEK_END);
    FIBITMAP* const picture = FreeImage_Allocate(static_cast<int>(io->tell_proc(handle)), 1, 24);
    const pid_t process = getpid();
    std::memcpy(FreeImage_GetBits(picture), &process, 3);
    return picture;
}

void InitReader(Plugin* plugin, int)
{
    plugin->format_proc = [] { return "TOLD"; };
    plugin->load_proc = LoadAsTold;
}

struct Result {
    pid_t process = 0; ///< none: there is no picture
    unsigned width = 0;
};

Result Decode(const std::string& file)
{
    static const FREE_IMAGE_FORMAT format = [] {
        program = getpid();
        return FreeImage_RegisterLocalPlugin(InitReader);
    }();
    const Image picture = DecodeInIsolation(file, format).bitmap;
    Result result;
    if (picture) {
        std::memcpy(&result.process, FreeImage_GetBits(picture.get()), 3);
        result.width = FreeImage_GetWidth(picture.get());
    }
    return result;
}

} // namespace

TEST(IsolatedDecoding, AProcessServesSeveralPicturesAndEndsWhenItRests)
{
    const pid_t process = Decode("good").process;
    ASSERT_GT(process, 0);
    EXPECT_NE(process, getpid());
    EXPECT_EQ(Decode("good").process, process);
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    while (kill(process, 0) == 0 && std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_NE(kill(process, 0), 0);
    EXPECT_GT(Decode("good").process, 0);
}

/// The connection's signal tells of that, and now and then of an order that has just been taken.
TEST(IsolatedDecoding, AProcessEndsWithItsProgramAndNotBefore)
{
    if (hasThreadSanitizer)
        GTEST_SKIP() << "the sanitizer holds back the signals of forked children";
    prctl(PR_SET_CHILD_SUBREAPER, 1); // who loses the parent comes here
    const pid_t other = fork();
    if (other == 0) {
        Decode("end the program");
        _exit(0);
    }
    int status = 0;
    ASSERT_EQ(waitpid(other, &status, 0), other);
    EXPECT_TRUE(WIFSIGNALED(status));
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    while (waitpid(-1, &status, WNOHANG) >= 0 && std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_LT(std::chrono::steady_clock::now(), limit);
    EXPECT_GT(Decode("interrupt").process, 0);
}

TEST(IsolatedDecoding, WhatAPictureDoesToItsProcessHarmsNoOther)
{
    for (const char* damaged : {"crash", "memory", "refuse"}) {
        EXPECT_GT(Decode("good").process, 0);
        EXPECT_EQ(Decode(damaged).process, 0) << damaged;
        EXPECT_GT(Decode("good").process, 0) << damaged;
    }
    EXPECT_GT(Decode("spoil what comes next").process, 0);
    EXPECT_GT(Decode("good").process, 0);
    ASSERT_EQ(kill(Decode("good").process, SIGKILL), 0);
    EXPECT_GT(Decode("good").process, 0);
    EXPECT_GT(Decode("origin of the processes").process, 0);
    EXPECT_EQ(Decode("crash").process, 0);
    EXPECT_GT(Decode("good").process, 0);
    EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1) << "an ended process waits for the program to ask";
}

/// Nobody would open it in a process that began while it was closed.
TEST(IsolatedDecoding, ALockThatTheProgramHoldsStopsNoPicture)
{
    EXPECT_GT(Decode("good").process, 0);
    const std::lock_guard guard(lock);
    EXPECT_EQ(Decode("crash").process, 0); // the next picture gets a new process
    EXPECT_GT(Decode("lock").process, 0);
}

TEST(IsolatedDecoding, EachThreadGetsItsOwnPicture)
{
    EXPECT_EQ(Decode("good").width, 4);
    std::vector<std::jthread> threads;
    for (unsigned thread = 0; thread < 8; ++thread) {
        threads.emplace_back([thread] {
            for (unsigned length = 1 + thread; length < 200; length += 8) {
                const bool isGood = length % 5 != 0;
                EXPECT_EQ(Decode(std::string(length, isGood ? 'g' : 'c')).width, isGood ? length : 0);
            }
        });
    }
}
