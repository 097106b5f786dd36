#include "widgets/media/FirstFrameAhead.h"

#include "common/session/MovieListEntry.h"
#include "tests/widgets/media/TestScreen.h"
#include "widgets/media/MediaFFMpeg.h"

#include <filesystem>

static const FilmOptions large{
    .frames = 8, .encoding = "-c:v libx264 -preset superfast", .filters = ",scale=2560:1600:flags=neighbor"};

TEST(FirstFrameAhead, IsThereOnceAndForTheSameLargeFilmOnly)
{
    const TestHome home;
    const std::string path = home / "a.mp4", other = home / "b.mp4", small = home / "small.mp4";
    ASSERT_TRUE(MakeFilm(path, large));
    ASSERT_TRUE(MakeFilm(small, {.frames = 8}));
    std::filesystem::copy_file(path, other);

    DecodeFirstFrameAhead(path);
    EXPECT_EQ(ReadNumber(TakeFirstFrameAhead(FileVersion(path))), 0);
    EXPECT_FALSE(TakeFirstFrameAhead(FileVersion(path)));

    DecodeFirstFrameAhead(path);
    EXPECT_FALSE(TakeFirstFrameAhead(FileVersion(other)));
    EXPECT_FALSE(TakeFirstFrameAhead(FileVersion(path))) << "its memory was given back";

    DecodeFirstFrameAhead(path);
    FileVersion changed(path);
    ++changed.size;
    EXPECT_FALSE(TakeFirstFrameAhead(changed));

    for (const std::string& none : {small, home / "missing.mp4", home.GetPath()}) {
        DecodeFirstFrameAhead(none);
        EXPECT_FALSE(TakeFirstFrameAhead(FileVersion(none))) << none;
    }
}

TEST(FirstFrameAhead, IsTheFirstPictureOfTheOpenedFilm)
{
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, large));
    TestScreen screen;
    screen.SetBusy(true); // no frame is taken in the usual way
    MovieListEntry entry;
    MediaFFMpeg film;
    DecodeFirstFrameAhead(path);
    film.Open(path, 0, {&screen}, entry);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.CountRedraws() > 0; }));
    EXPECT_EQ(ReadNumber(film.GetFrameBuffer()), 0);
    EXPECT_FALSE(TakeFirstFrameAhead(FileVersion(path))) << "it was taken";

    screen.SetBusy(false);
    film.OnFramePainted();
    ASSERT_TRUE(screen.WaitForFrame(0));
    film.SetCurrentFrame(7);
    ASSERT_TRUE(screen.WaitForFrame(7));
}
