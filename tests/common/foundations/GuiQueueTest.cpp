/*
 * Checks the queue that carries work from other threads to the GUI thread, along with the calls
 * and workers built on it. The test's own thread plays the GUI thread: work that is posted waits
 * until this thread serves the queue by RunNext, RunUntil or the joining of a worker. The queue is
 * shared by the whole process, so the fixture starts it before each test and restarts it
 * afterwards. Much here concerns lifetimes: whoever waits must be freed, and dropped work must
 * release what it owns.
 */
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Worker.h"

#include <atomic>
#include <gmock/gmock.h>
#include <pthread.h>
#include <stdexcept>
#include <thread>
#include <vector>

using testing::ElementsAre;
using namespace std::chrono_literals;

namespace
{

// Only an upper bound: waiting ends as soon as the condition holds, so a passing test does not
// take this long.
constexpr std::chrono::milliseconds generous = 60s;

class GuiQueueTest : public testing::Test
{
protected:
    void SetUp() override
    {
        GuiQueue::Start([this] { ++wakes; });
    }
    // The wake function refers to this fixture. Starting again with an empty one leaves nothing in
    // the queue that points to an object about to end.
    void TearDown() override
    {
        GuiQueue::Stop();
        GuiQueue::Start({});
    }

    // Atomic because the wake function is also called on the threads that post work.
    std::atomic<int> wakes = 0;
};

// Also runs work that is added meanwhile, and returns once the queue is empty.
void ServeAll()
{
    while (GuiQueue::RunNext()) {
    }
}

} // namespace

TEST_F(GuiQueueTest, WorkRunsInOrderAlsoFromWithinWork)
{
    std::vector<int> order;
    RunLater([&] {
        order.push_back(1);
        RunLater([&] { order.push_back(4); });
        // The queue holds 2 and then 4 here. The inner call takes 2 and returns, then this work
        // adds 3, and 4 is left for the outer loop.
        GuiQueue::RunNext(); // as a modal box does
        order.push_back(3);
    });
    RunLater([&] { order.push_back(2); });
    EXPECT_EQ(wakes, 2);
    ServeAll();
    EXPECT_THAT(order, ElementsAre(1, 2, 3, 4));
    EXPECT_EQ(wakes, 3);
}

TEST_F(GuiQueueTest, AnExceptionEndsOnlyTheWorkThatThrewIt)
{
    bool ran = false;
    RunLater([] { throw std::runtime_error("expected by the test"); });
    RunLater([&] { ran = true; });
    ServeAll();
    EXPECT_TRUE(ran);
}

TEST_F(GuiQueueTest, AWorkerWaitsForItsWorkAndGetsItsException)
{
    std::atomic<bool> ended = false;
    std::string result;
    std::thread worker([&] {
        int answer = 0;
        // The worker is blocked until the work has run, so the work may refer to its local
        // variables.
        if (RunAndWait([&] { answer = IsGuiThread() ? 42 : -1; }))
            result = std::to_string(answer);
        try {
            RunAndWait([] { throw std::runtime_error(" caught"); });
        } catch (const std::exception& exception) {
            result += exception.what();
        }
        ended = true;
    });
    // The queue must be served while the worker waits. Joining the plain thread first would leave
    // both threads waiting for each other.
    EXPECT_TRUE(GuiQueue::RunUntil([&] { return ended.load(); }, generous));
    worker.join();
    EXPECT_EQ(result, "42 caught");
}

TEST_F(GuiQueueTest, OnTheGuiThreadItRunsAtOnce)
{
    bool ran = false;
    // Nobody else serves the queue, so waiting here for queued work would never end. The work is
    // called directly, and its exception comes straight back.
    EXPECT_TRUE(RunAndWait([&] { ran = true; }));
    EXPECT_TRUE(ran);
    EXPECT_THROW(RunAndWait([] { throw std::runtime_error(""); }), std::runtime_error);
}

TEST_F(GuiQueueTest, StoppingFreesWhoeverWaitsWithNotRun)
{
    std::vector<std::thread> workers;
    std::atomic<int> notRun = 0, ran = 0;
    for (int i = 0; i < 4; ++i)
        workers.emplace_back([&] { notRun += !RunAndWait([&] { ++ran; }); });
    // Each posted piece of work wakes once, so four wakes mean that all four are in the queue when
    // it is stopped.
    while (wakes < 4)
        std::this_thread::yield();
    // The queued work holds a second reference. A count of 1 after the stop shows that the dropped
    // work was destroyed and not just skipped.
    const auto owned = std::make_shared<int>();
    RunLater([owned] {});
    GuiQueue::Stop();
    for (std::thread& worker : workers)
        worker.join();
    EXPECT_EQ(notRun, 4);
    EXPECT_EQ(owned.use_count(), 1);

    // After the stop, waiting returns at once with false and posted work is not kept.
    std::thread([&] { notRun += !RunAndWait([&] { ++ran; }); }).join();
    RunLater([&] { ++ran; });
    EXPECT_FALSE(GuiQueue::RunNext());
    EXPECT_EQ(notRun, 5);
    EXPECT_EQ(ran, 0);
}

/// The queue is stopped by the very work that somebody waits for: that one has run.
TEST_F(GuiQueueTest, WorkThatRunsWhileTheQueueStopsCounts)
{
    std::atomic<bool> ended = false, result = false;
    std::thread worker([&] {
        result = RunAndWait([] { GuiQueue::Stop(); });
        ended = true;
    });
    EXPECT_TRUE(GuiQueue::RunUntil([&] { return ended.load(); }, generous));
    worker.join();
    EXPECT_TRUE(result);
}

TEST_F(GuiQueueTest, RunUntilKeepsToItsLimit)
{
    EXPECT_FALSE(GuiQueue::RunUntil([] { return false; }, 5ms));
    // The condition is looked at before the time, so even a limit of zero can succeed.
    EXPECT_TRUE(GuiQueue::RunUntil([] { return true; }, 0ms));
}

TEST_F(GuiQueueTest, AHundredRequestsRunOnce)
{
    std::atomic<int> runs = 0;
    PostedCall call([&] { ++runs; });
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int request = 0; request < 25; ++request)
                call.Request();
        });
    for (std::thread& thread : threads)
        thread.join();
    // Nothing serves the queue while the threads run, so all 100 requests fall together into one
    // queued run.
    EXPECT_EQ(wakes, 1);
    ServeAll();
    EXPECT_EQ(runs, 1);
    call.Request();
    ServeAll();
    EXPECT_EQ(runs, 2);
}

TEST_F(GuiQueueTest, ARequestDuringTheRunAddsAnother)
{
    int runs = 0;
    PostedCall* self = nullptr;
    PostedCall call([&] {
        // A request made during the run must count as new. The first and second runs each ask for
        // another, which makes three.
        if (++runs < 3)
            self->Request();
    });
    self = &call;
    call.Request();
    ServeAll();
    EXPECT_EQ(runs, 3);
}

TEST_F(GuiQueueTest, ACancelledCallDoesNotRunAndMayBeRequestedAgain)
{
    int runs = 0;
    {
        PostedCall call([&] { ++runs; });
        call.Request();
        call.Cancel();
        ServeAll();
        EXPECT_EQ(runs, 0);
        call.Request();
        call.Cancel();
        // The cancelled request must not come back to life beside the new one, so there is one run
        // and not two.
        call.Request();
        ServeAll();
        EXPECT_EQ(runs, 1);
        // Left pending on purpose: the end of the call must cancel it.
        call.Request();
    }
    ServeAll();
    EXPECT_EQ(runs, 1);
}

TEST_F(GuiQueueTest, ACallMayEndItselfWhileItRuns)
{
    const auto owned = std::make_shared<int>(7);
    int seen = 0;
    std::unique_ptr<PostedCall> call;
    call = std::make_unique<PostedCall>([&, owned] {
        // This destroys the call while its function is still running. The function and what it
        // captured must live until it returns, as the next line reads the captured pointer.
        call.reset();
        seen = *owned;
    });
    call->Request();
    ServeAll();
    EXPECT_EQ(seen, 7);
    EXPECT_EQ(owned.use_count(), 1);
}

TEST_F(GuiQueueTest, ACallWhoseRunWasDroppedCanBeRequestedAfterTheNextStart)
{
    int runs = 0;
    PostedCall call([&] { ++runs; });
    call.Request();
    GuiQueue::Stop();
    GuiQueue::Start({});
    // The stop dropped the queued run. If the call still believed that a run was pending, this
    // request would be swallowed and nothing would run.
    call.Request();
    ServeAll();
    EXPECT_EQ(runs, 1);
}

TEST_F(GuiQueueTest, CallsAreRequestedAndCancelledFromManyThreads)
{
    std::atomic<int> runs = 0, running = 4;
    {
        PostedCall call([&] { ++runs; });
        std::vector<std::thread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&, i] {
                // One thread cancels while three request, and this thread runs the call in
                // between. How many runs result is open; what counts is that none follows once the
                // call has ended.
                for (int round = 0; round < 2000; ++round)
                    i == 0 ? call.Cancel() : call.Request();
                --running;
            });
        EXPECT_TRUE(GuiQueue::RunUntil([&] { return running == 0; }, generous));
        for (std::thread& thread : threads)
            thread.join();
    }
    const int before = runs;
    ServeAll();
    EXPECT_EQ(runs, before);
}

TEST_F(GuiQueueTest, JoiningAWorkerServesWhatItWaitsFor)
{
    int answers = 0;
    Worker worker;
    worker.Start([&](const std::atomic<bool>& stop) {
        while (!stop)
            RunAndWait([&] {
                // Runs on the GUI thread, so the counter needs no lock. The worker is still
                // waiting for the tenth answer when the stop is requested, and it sees the stop
                // before asking again.
                if (++answers == 10)
                    worker.RequestStop();
            });
    });
    // Joining must serve the queue, since the worker waits for work that only this thread can run.
    worker.Join();
    EXPECT_EQ(answers, 10);
    EXPECT_FALSE(worker.IsRunning());
}

TEST_F(GuiQueueTest, AWorkerThatGotNoThreadCanBeStartedAgain)
{
    pthread_attr_t usual, impossible;
    pthread_getattr_default_np(&usual);
    pthread_attr_init(&impossible);
    // No address space has room for a stack of 2 to the power of 60 bytes, so creating a thread
    // fails.
    pthread_attr_setstacksize(&impossible, size_t{1} << 60);
    int runs = 0;
    const auto count = [&](const std::atomic<bool>&) { ++runs; };
    Worker worker;

    pthread_setattr_default_np(&impossible);
    EXPECT_FALSE(worker.Start(count));
    // The default holds for each new thread of the process, so it is put back at once.
    pthread_setattr_default_np(&usual);
    EXPECT_FALSE(worker.IsRunning());

    EXPECT_TRUE(worker.Start(count));
    worker.Join();
    EXPECT_EQ(runs, 1);
}

TEST_F(GuiQueueTest, AWorkerMayBeEndedByWorkThatItsJoinServes)
{
    auto worker = std::make_unique<Worker>();
    worker->Start([&](const std::atomic<bool>& stop) {
        // This work is served from within the Join below and destroys the very worker being
        // joined. Join must therefore not touch the object after serving it. Destroying the worker
        // is also what sets the stop flag that the loop waits for.
        RunLater([&] { worker.reset(); });
        while (!stop)
            std::this_thread::yield();
    });
    worker->Join();
    EXPECT_FALSE(worker);
}
