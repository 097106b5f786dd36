#include "widgets/media/FramesBefore.h"

#include "tests/widgets/media/TestFilm.h"

#include <chrono>

namespace
{

/// A film that begins anew nowhere, and room for a tenth of it.
TEST(FramesBefore, ARunThatDoesNotFitIsDecodedInPartsAndTheMemoryIsGivenBack)
{
    constexpr int count = 400;
    constexpr int room = 40;
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, {.frames = count, .encoding = "-c:v libx264 -g 1000 -bf 3"}));
    FramesBefore before(
        [&] {
            auto reader = std::make_unique<MovieReader>(2);
            return reader->Open(path, {}) ? std::move(reader) : nullptr;
        },
        room);
    std::vector<std::weak_ptr<const AVFrame>> pictures;
    const auto countHeld = [&] {
        return std::count_if(pictures.begin(), pictures.end(),
                             [](const auto& each) { return !each.expired(); });
    };
    for (int frame = count - 1; frame >= 0; --frame) {
        before.GoBackTo(frame, frame);
        const MovieFrame found = before.WaitFor(frame, {});
        ASSERT_EQ(found.index, frame);
        ASSERT_EQ(ReadNumber(found), frame);
        pictures.push_back(found.picture);
    }
    EXPECT_LE(countHeld(), room);
    EXPECT_GT(countHeld(), 0);
    before.Rest();
    EXPECT_FALSE(before.Find(0));
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (countHeld() > 0 && std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_EQ(countHeld(), 0);
}

TEST(FramesBefore, AFilmThatCannotBeOpenedAgainIsNotWaitedFor)
{
    FramesBefore before([] { return nullptr; });
    before.GoBackTo(5, 5);
    EXPECT_FALSE(before.WaitFor(5, {}));
    before.GoBackTo(4, 5);
    EXPECT_FALSE(before.WaitFor(4, [] { return true; }));
}

} // namespace
