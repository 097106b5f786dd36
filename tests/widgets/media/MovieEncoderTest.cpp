#include "widgets/media/MovieEncoder.h"

#include "common/foundations/Files.h"
#include "tests/support/CommandOutput.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <csignal>
#include <random>
#include <sys/resource.h>
#include <tuple>
#include <vector>

/// Orange above blue, and in the right half blue above orange.
static std::vector<unsigned char> MakePicture(int width, int height)
{
    std::vector<unsigned char> pixels;
    for (int pixel = 0; pixel < width * height; ++pixel) {
        if ((pixel / width < height / 2) == (pixel % width < width / 2))
            pixels.insert(pixels.end(), {230, 120, 20, 0});
        else
            pixels.insert(pixels.end(), {20, 60, 200, 0});
    }
    return pixels;
}

TEST(MovieEncoder, AnotherProgramFindsEveryFrameUprightAndInItsColours)
{
    const TestHome home;
    using Case = std::tuple<int, int, const char*>;
    for (const auto& [width, paintedWidth, codec] :
         {Case(64, 64, "h264"), Case(63, 63, "mpeg4"), Case(64, 129, "h264")}) {
        const std::string path = home / "shot %d: 1.mov";
        const std::vector<unsigned char> painted = MakePicture(paintedWidth, 48);
        const std::vector<unsigned char> pixels = MakePicture(width, 48);
        MovieEncoder film;
        ASSERT_TRUE(film.StartExport(path, width, 48, 25));
        for (int frame = 0; frame < 30; ++frame)
            ASSERT_TRUE(film.ExportFrame({painted.data(), paintedWidth * 4, paintedWidth, 48}));
        ASSERT_TRUE(film.FinishExport());

        EXPECT_EQ(
            GetCommandOutput("ffprobe -v error -count_frames -of csv=p=0 -show_entries stream=codec_name,"
                             "width,color_space,r_frame_rate,duration,nb_read_frames '" +
                             path + "'"),
            codec + ("," + std::to_string(width)) + ",bt709,25/1,1.200000,30\n");
        const std::string read =
            GetCommandOutput("ffmpeg -v error -i '" + path +
                             "' -frames 1 -sws_flags accurate_rnd -pix_fmt rgb24 -f rawvideo -");
        ASSERT_EQ(read.size(), size_t(width) * 48 * 3);
        for (const int pixel : {5 * width + 5, 40 * width + 5, 6 * width - 1, 41 * width - 1})
            for (int channel = 0; channel < 3; ++channel)
                EXPECT_NEAR(static_cast<unsigned char>(read[pixel * 3 + channel]),
                            pixels[pixel * 4 + channel], 4);
    }
}

/// Or it would drift away from its sound and its edit.
TEST(MovieEncoder, TheNewFilmHasTheRateOfTheOldOne)
{
    const TestHome home;
    const std::vector<unsigned char> pixels = MakePicture(64, 48);
    for (const auto& [rate, written] : {std::pair(24000 / 1001.0, "24000/1001"),
                                        {25, "25/1"},
                                        {12.5, "25/2"},
                                        {60000 / 1001.0, "60000/1001"},
                                        {300, "300/1"},
                                        {0, "1/1"}}) {
        for (const int width : {64, 63}) {
            MovieEncoder film;
            ASSERT_TRUE(film.StartExport(home / "film.mov", width, 48, static_cast<float>(rate)));
            for (int frame = 0; frame < 24; ++frame)
                ASSERT_TRUE(film.ExportFrame({pixels.data(), width * 4, width, 48}));
            ASSERT_TRUE(film.FinishExport());
            EXPECT_EQ(GetCommandOutput("ffprobe -v error -of csv=p=0 -show_entries stream=avg_frame_rate " +
                                       home / "film.mov"),
                      written + std::string("\n"));
        }
    }
}

TEST(MovieEncoder, FramesThatDoNotKeepToTheRateKeepTheirTimes)
{
    const TestHome home;
    const std::vector<unsigned char> pixels = MakePicture(64, 48);
    for (const int width : {64, 63}) {
        MovieEncoder film;
        ASSERT_TRUE(film.StartExport(home / "film.mov", width, 48, 25, {40, 80, 120, 400, 400, 500}));
        for (int frame = 0; frame < 6; ++frame)
            ASSERT_TRUE(film.ExportFrame({pixels.data(), width * 4, width, 48}));
        ASSERT_TRUE(film.FinishExport());
        EXPECT_EQ(
            GetCommandOutput("ffprobe -v error -of csv=p=0 -show_entries packet=pts_time:stream=duration " +
                             home / "film.mov"),
            "0.000000\n0.040000\n0.080000\n0.360000\n0.361000\n0.460000\n0.500000\n");
    }
}

TEST(MovieEncoder, AFilmThatCannotBeWrittenWholeIsAFailureAndLeavesNoFile)
{
    const TestHome home;
    MovieEncoder film;
    EXPECT_FALSE(film.StartExport(home / "missing/film.mov", 64, 48, 24));
    EXPECT_FALSE(film.FinishExport());

    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit fullDisk{4000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &fullDisk);
    EXPECT_TRUE(film.StartExport(home / "film.mov", 64, 48, 24));
    std::vector<unsigned char> noise(64 * 48 * 4);
    std::minstd_rand random;
    for (int frame = 0; frame < 20; ++frame) {
        for (unsigned char& value : noise)
            value = static_cast<unsigned char>(random());
        film.ExportFrame({noise.data(), 64 * 4, 64, 48});
    }
    const bool finished = film.FinishExport();
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_FALSE(finished);
    EXPECT_FALSE(FileExists(home / "film.mov") || FileExists(home / "film.mov.part"));
}
