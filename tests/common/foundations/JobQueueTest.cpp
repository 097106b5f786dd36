/*
 * Checks the job queue, which runs jobs on a limited number of threads, and the worker, which runs
 * one task that can be asked to stop. Promises serve as gates that hold a job at a known point, so
 * the tests can look at the queue while something is surely running. Ending a queue or a worker
 * waits for what runs, so a gate has to be opened before that.
 */
#include "common/foundations/JobQueue.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Worker.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <gtest/gtest.h>
#include <stdexcept>
#include <vector>

using namespace std::chrono_literals;

namespace
{

constexpr std::chrono::milliseconds generous = 60s;

// Serves the GUI queue while it waits, and gives false if the time runs out.
bool WaitFor(const std::function<bool()>& done)
{
    return GuiQueue::RunUntil(done, generous);
}

} // namespace

TEST(JobQueue, RunsAsManyAtOnceAsItMay)
{
    std::atomic<int> running = 0, most = 0, ended = 0;
    JobQueue queue(3);
    std::promise<void> gate;
    const std::shared_future<void> open = gate.get_future().share();
    for (int i = 0; i < 30; ++i)
        queue.Add([&, open] {
            const int now = ++running;
            int seen = most;
            // Raises the maximum without a lock. If another thread changed it meanwhile, the
            // failed exchange loads the new value into seen, and the loop ends once that is no
            // smaller than now.
            while (seen < now && !most.compare_exchange_weak(seen, now)) {
            }
            open.wait();
            --running;
            ++ended;
        });
    // The jobs are held at the gate, so three must be inside at once before it opens. The maximum
    // checked at the end shows that there was never a fourth.
    EXPECT_TRUE(WaitFor([&] { return running == 3; }));
    gate.set_value();
    EXPECT_TRUE(WaitFor([&] { return ended == 30; }));
    EXPECT_EQ(most, 3);
}

TEST(JobQueue, OneAtATimeKeepsTheOrderWhateverIsThrown)
{
    std::vector<int> order;
    std::atomic<bool> isDone = false;
    {
        JobQueue queue(1);
        for (int i = 0; i < 100; ++i)
            queue.Add([&order, i] {
                order.push_back(i);
                if (i % 10 == 0)
                    throw std::runtime_error("expected by the test");
            });
        // As jobs run one after another, this last one shows that the hundred before it are over,
        // including the ten that threw.
        queue.Add([&] { isDone = true; });
        EXPECT_TRUE(WaitFor([&] { return isDone.load(); }));
    }
    EXPECT_EQ(order.size(), 100u);
    EXPECT_TRUE(std::is_sorted(order.begin(), order.end()));
}

TEST(JobQueue, DroppedJobsReleaseWhatTheyOwn)
{
    JobQueue queue(1);
    std::promise<void> gate;
    std::atomic<bool> started = false;
    // Occupies the only thread, so the jobs added below stay pending until the gate opens.
    queue.Add([&] {
        started = true;
        gate.get_future().wait();
    });
    EXPECT_TRUE(WaitFor([&] { return started.load(); }));
    // What a job owns may use the queue while it ends.
    const std::shared_ptr<int> owned(new int(0), [&](int* number) {
        queue.ClearPending();
        delete number;
    });
    std::weak_ptr<int> watched = owned;
    for (int i = 0; i < 5; ++i)
        queue.Add([owned] { ++*owned; });
    // One reference here and one in each of the five pending jobs.
    EXPECT_EQ(owned.use_count(), 6);
    queue.ClearPending();
    EXPECT_EQ(owned.use_count(), 1);
    EXPECT_EQ(*owned, 0);
    // The end of the queue waits for the running job, which waits for this gate.
    gate.set_value();
}

TEST(JobQueue, TheEndWaitsForRunningJobsAlsoWhenTheyWaitForTheGuiThread)
{
    GuiQueue::Start({});
    std::atomic<bool> started = false, ended = false;
    {
        JobQueue queue(1);
        queue.Add([&] {
            started = true;
            RunAndWait([] {});
            ended = true;
        });
        // Waits without serving the GUI queue, so the job cannot get past RunAndWait before the
        // queue starts to end. The end must serve the GUI queue itself, or both would wait for
        // each other.
        while (!started)
            std::this_thread::yield();
    }
    EXPECT_TRUE(ended);
}

TEST(JobQueue, StopAllGivesALimitToWhatRuns)
{
    std::promise<void> gate;
    std::atomic<bool> started = false;
    std::atomic<int> later = 0;
    auto queue = std::make_unique<JobQueue>(1);
    JobQueue other(2);
    queue->Add([&] {
        started = true;
        gate.get_future().wait();
    });
    queue->Add([&] { ++later; });
    EXPECT_TRUE(WaitFor([&] { return started.load(); }));
    // The running job is still behind the gate, so the time runs out. Pending jobs are dropped all
    // the same, and from now on both queues ignore new ones, which is why the counter stays at 0.
    EXPECT_FALSE(JobQueue::StopAll(5ms));
    queue->Add([&] { ++later; });
    other.Add([&] { ++later; });
    gate.set_value();
    EXPECT_TRUE(JobQueue::StopAll(generous));
    EXPECT_EQ(later, 0);
}

TEST(Worker, StopsWhenItIsAskedToAndStartsAgain)
{
    std::atomic<int> runs = 0, stopped = 0;
    {
        Worker worker;
        EXPECT_FALSE(worker.IsRunning());
        for (int i = 0; i < 3; ++i) {
            // Starting again first stops the previous task and waits for it. After three starts
            // two tasks have therefore stopped, and the end of the worker stops the third.
            worker.Start([&](const std::atomic<bool>& stop) {
                ++runs;
                while (!stop)
                    std::this_thread::yield();
                ++stopped;
            });
            EXPECT_TRUE(worker.IsRunning());
        }
        EXPECT_EQ(stopped, 2);
    }
    EXPECT_EQ(runs, 3);
    EXPECT_EQ(stopped, 3);
}

TEST(Worker, AnExceptionEndsTheTaskOnly)
{
    Worker worker;
    // An exception that left the thread's function would end the whole process, so the worker has
    // to catch it.
    worker.Start([](const std::atomic<bool>&) { throw std::runtime_error("expected by the test"); });
    worker.Join();
    EXPECT_FALSE(worker.IsRunning());
}
