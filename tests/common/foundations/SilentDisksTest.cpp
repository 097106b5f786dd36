#include "common/foundations/SilentDisks.h"
#include "tests/support/TestFolder.h"

#include <gmock/gmock.h>

#include <atomic>
#include <stdexcept>
#include <thread>

namespace
{

using namespace std::chrono_literals;

/// Shared with readings that are left behind.
struct Disk {
    std::atomic<bool> answers = false, isLeft = false;
};

} // namespace

TEST(SilentDisks, ASlowReadingGoesOnWhileItsDiskAnswers)
{
    const TestFolder folder;
    const std::string path = folder.Put("film.mov", "a film");
    const auto read = [] {
        std::this_thread::sleep_for(4s);
        return 5;
    };
    const auto isStopped = [] { return false; };
    EXPECT_EQ(ReadUnlessSilent({path}, read, isStopped, 3s), 5);
    EXPECT_EQ(ReadUnlessSilent({folder / "none"}, [] { return 6; }), 6);
    EXPECT_THROW(ReadUnlessSilent({path}, []() -> int { throw std::runtime_error("damaged"); }),
                 std::runtime_error);
    EXPECT_THAT(SelectAnswering({folder / "", folder / "none"}), testing::SizeIs(2));
}

TEST(SilentDisks, AReadingThatIsStoppedIsLeftBehindAndHearsOfIt)
{
    const TestFolder folder;
    const auto disk = std::make_shared<Disk>();
    const auto read = [disk] {
        disk->answers.wait(false);
        disk->isLeft = IsReadingLeft();
        disk->isLeft.notify_all();
        return true;
    };
    std::atomic<bool> isStopped = false;
    std::jthread user([&isStopped] {
        std::this_thread::sleep_for(100ms);
        isStopped = true;
    });
    EXPECT_EQ(ReadUnlessSilent({folder / ""}, read, [&isStopped] { return isStopped.load(); }), std::nullopt);
    EXPECT_FALSE(IsReadingLeft()) << "that is another thread";
    disk->answers = true;
    disk->answers.notify_all();
    disk->isLeft.wait(false);
    EXPECT_EQ(ReadUnlessSilent(
                  {folder / ""}, [] { return true; }, [] { return true; }),
              std::nullopt)
        << "nothing is begun after the stop";
}
