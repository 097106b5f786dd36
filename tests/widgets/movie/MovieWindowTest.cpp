#include "widgets/media/MediaFreeImageFrame.h"
#include "widgets/movie/MovieWindowDisplay.h"

#include "common/annotations/LineDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/colour/OcioInterface.h"
#include "common/foundations/GuiQueue.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/ScreenPicture.h"
#include "tests/support/TestHome.h"
#include "tests/support/Windows.h"
#include "tests/widgets/media/PdfFixtures.h"
#include "tests/widgets/media/TestFilm.h"
#include "widgets/controls/MainLoopQueue.h"
#include "widgets/media/MediaBase.h"
#include "widgets/movie/IMovieWindowOwner.h"
#include "widgets/movie/RenderScene.h"

#include <gtest/gtest.h>
#include <wx/frame.h>
#include <wx/log.h>

// The image library takes some of the toolkit's names: it comes after it.
#include "tests/support/StoredItem.h"
#include "tests/widgets/media/ImageFixtures.h"

#include <GL/gl.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <latch>
#include <thread>
#include <vector>

static std::atomic<int> widestTexture = 1 << 30; ///< for which there is room
static std::atomic<bool> hasNoRoom = false;

/// In place of the driver's, on a card that is soon full.
void glTexImage2D(GLenum target, GLint level, GLint internalFormat, GLsizei width, GLsizei height,
                  GLint border, GLenum format, GLenum type, const void* pixels)
{
    static const auto next = reinterpret_cast<decltype(&glTexImage2D)>(dlsym(RTLD_NEXT, "glTexImage2D"));
    if (target == GL_TEXTURE_2D && width > widestTexture)
        hasNoRoom = true;
    else
        next(target, level, internalFormat, width, height, border, format, type, pixels);
}

GLenum glGetError()
{
    static const auto next = reinterpret_cast<decltype(&glGetError)>(dlsym(RTLD_NEXT, "glGetError"));
    return hasNoRoom.exchange(false) ? GL_OUT_OF_MEMORY : next();
}

namespace
{

class MovieWindowTest : public testing::Test, public IMovieWindowOwner
{
protected:
    MovieWindowTest()
    {
        *Preferences::GetInstance().operator->() = ApplicationPreferences();
        Preferences::GetInstance()->DisplayThumbnails = false;
        frame = new wxFrame(nullptr, wxID_ANY, wxS("movie"), wxPoint(40, 50), wxSize(400, 300));
        window = new MovieWindowDisplay(frame, *this);
        window->SetSession(state);
        state->currentMovieIndex = 0;
    }
    ~MovieWindowTest() override
    {
        frame->Destroy();
        RunFor(1);
    }

    void OnFrameShown() override { ++framesShown; }
    void OnMediaOpened() override {}
    void OnViewChanged() override {}
    void OnPlaybackEnded(int) override {}
    void RequestMovieReload() override { ++reloads; }
    CommandState StateOf(CommandId) const override { return {}; }
    void RunCommand(CommandId) override {}
    void ShowMessage(const std::string&, const std::string&) override {}

    MovieListEntry& Add(uint32_t index, const std::string& path)
    {
        state->playList.AddRemoteMovies(
            {{-1, std::to_string(index), "hash" + std::to_string(index), MovieIndex::FromNumber(index)}});
        MovieListEntry& entry = StoredItem(state->playList, MovieIndex::FromNumber(index));
        entry.SetFullPath(path);
        entry.mediaKind = MediaKind_Image;
        MediaFreeImageFrame().Probe(path, entry);
        return entry;
    }
    void Show(int width, int height)
    {
        frame->SetClientSize(width, height);
        frame->Show();
        ASSERT_TRUE(WaitFor([&] { return window->GetClientSize() == wxSize(width, height); }));
    }
    void Open(const std::string& second = "")
    {
        MovieListEntry& entry = StoredItem(state->playList, 0);
        const int before = framesShown;
        window->OpenMedia(entry.fullPathFileName, second, 0, entry);
        if (window->IsMediaOpen()) {
            ASSERT_TRUE(WaitFor([&] { return framesShown > before; }));
        }
    }
    int Pixel(int x, int y) { return ScreenPicture(*window).GetPixel(x, y); }
    /// One colour for each field of a frame of columns × rows fields.
    std::string SaveFields(const std::string& name, int columns, int rows, const std::vector<int>& colours)
    {
        const int side = 60;
        Image image(FreeImage_Allocate(columns * side, rows * side, 24));
        for (int y = 0; y < rows * side; ++y) {
            for (int x = 0; x < columns * side; ++x) {
                const int colour = colours[y / side * columns + x / side];
                RGBQUAD pixel{BYTE(colour), BYTE(colour >> 8), BYTE(colour >> 16), 0};
                FreeImage_SetPixelColor(image.get(), x, rows * side - 1 - y, &pixel);
            }
        }
        return Save(image, FIF_PNG, home / name);
    }

    /// A film of one frame in video levels, whose grey is 128.
    void AddGreyFilm()
    {
        const std::string path = home / "grey.mkv";
        const std::string command = "ffmpeg -nostdin -v error -f lavfi -i color=0x808080:s=64x48 -frames:v 1 "
                                    "-c:v ffv1 -pix_fmt yuv420p " +
                                    path;
        ASSERT_EQ(std::system(command.c_str()), 0);
        MovieListEntry& entry = Add(0, path);
        entry.mediaKind = MediaKind_Movie;
        entry.inFrame = entry.outFrame = 0;
    }

    TestHome home;
    HeadlessSession<RecordingCommunication> session{"room@offline"};
    std::shared_ptr<SessionState> state = session.controller->GetState();
    wxFrame* frame;
    MovieWindowDisplay* window;
    int framesShown = 0;
    int reloads = 0;
};

constexpr int red = 0xff0000;
constexpr int green = 0x00ff00;
constexpr int blue = 0x0000ff;
constexpr int white = 0xffffff;

} // namespace

TEST_F(MovieWindowTest, APictureArrivesOnTheScreenBitForBit)
{
    const int width = 301;
    const int height = 200;
    Add(0, Save(MakePattern(width, height), FIF_PNG, home / "pattern.png"));
    Preferences::GetInstance()->RenderFrameNonScaled = true;
    for (const wxSize& size :
         {wxSize(301, 200), wxSize(400, 301)}) { // the second one has bands of half a pixel
        Show(size.x, size.y);
        Open();
        const auto isAt = [&](const ScreenPicture& shown, int left, int top) {
            for (int y = 0; y < height; ++y) {
                for (int x = 0; x < width; ++x) {
                    const int colour =
                        ((x ^ (y << 3)) & 255) << 16 | ((y * 11 + 5) & 255) << 8 | ((x * 7 + y) & 255);
                    if (shown.GetPixel(left + x, top + y) != colour)
                        return false;
                }
            }
            return true;
        };
        const auto isThere = [&] {
            const ScreenPicture shown(*window);
            const int left = (size.x - width) / 2;
            const int top = (size.y - height) / 2;
            return isAt(shown, left, top) || isAt(shown, left + 1, top) || isAt(shown, left, top + 1) ||
                   isAt(shown, left + 1, top + 1);
        };
        EXPECT_TRUE(WaitFor(isThere)) << size.x << " by " << size.y;
    }
}

/// For every seventh pixel of the window: the place that the mouse finds there lies in the field whose colour
/// is seen.
TEST_F(MovieWindowTest, APlaceOfThePictureIsWhereItsPixelIs)
{
    const std::vector<int> colours = {red, green, blue, white, 0x808080, 0x808000, 0x008080, 0x800080};
    Add(0, SaveFields("fields.png", 4, 2, colours));
    Show(480, 480);
    struct {
        bool flip, flop;
        ZoomState zoom;
        float sourceHeight;
    } const cases[] = {{false, false, {}, 1},
                       {true, false, {}, 1},
                       {false, true, {}, 1},
                       {false, false, {0.6f, 0.4f, 0.6f}, 1},
                       {true, true, {0.5f, 0.3f, 0.7f}, 1},
                       {false, false, {}, 2}};
    for (const auto& test : cases) {
        MovieListEntry& entry = StoredItem(state->playList, 0);
        entry.enableFlip = test.flip;
        entry.enableFlop = test.flop;
        entry.zoomState = test.zoom;
        entry.aspectRatioModifiers->Set(1, test.sourceHeight, 1, 1);
        Open();
        std::string wrong;
        const auto isRight = [&] {
            const ScreenPicture shown(*window);
            int found = 0;
            for (int y = 3; y < 480; y += 7) {
                for (int x = 3; x < 480; x += 7) {
                    const QVPoint<float> view = window->WindowToMovie({x, y});
                    QVPoint<float> place =
                        test.zoom.GetShown(test.flip, test.flop).ViewToMovie(view.x, view.y);
                    place = {test.flip ? 1 - place.x : place.x, test.flop ? 1 - place.y : place.y};
                    const float column = 4 * place.x;
                    const float row = 2 * (1 - place.y);
                    if (std::abs(column - std::round(column)) < 0.05f ||
                        std::abs(row - std::round(row)) < 0.05f)
                        continue; // between two fields
                    const bool inside = column > 0 && column < 4 && row > 0 && row < 2;
                    const int expected = inside ? colours[4 * int(row) + int(column)] : 0;
                    wrong = std::to_string(x) + "," + std::to_string(y);
                    if (shown.GetPixel(x, y) != expected)
                        return false;
                    found += inside;
                }
            }
            return found > 500;
        };
        EXPECT_TRUE(WaitFor(isRight)) << "case " << &test - cases << " at " << wrong;
    }
}

TEST_F(MovieWindowTest, StereoOutputs)
{
    Add(0, SaveFields("stereo.png", 2, 1, {white, red})); // left eye, right eye
    Show(200, 200);
    state->view->stereoEnabled = true;
    state->view->stereo.imageConvergence = 0;
    struct {
        int output;
        int eyes;
        int upperLeft, upperRight, lowerLeft; // of the middle of the window
    } const cases[] = {
        {0, 0, white, red, white},   {0, 3, red, white, red},   {0, 1, white, white, white},
        {0, 2, red, red, red},       {3, 0, white, white, red}, {3, 3, red, red, white},
        {1, 0, red, red, red}, // the red of the left eye, green and blue of the right one
        {1, 3, white, white, white},
    };
    for (const auto& test : cases) {
        Preferences::GetInstance()->StereoOutputType = static_cast<StereoLayout>(test.output);
        state->view->stereo.eyes = static_cast<StereoEyes>(test.eyes);
        Open();
        EXPECT_TRUE(WaitFor([&] {
            return Pixel(75, 75) == test.upperLeft && Pixel(125, 75) == test.upperRight &&
                   Pixel(75, 125) == test.lowerLeft;
        })) << "output "
            << test.output << ", eyes " << test.eyes << std::hex << ": " << Pixel(75, 75) << " "
            << Pixel(125, 75) << " " << Pixel(75, 125);
    }
}

TEST_F(MovieWindowTest, AMaskHasItsRatioOnSqueezedStereoHalvesToo)
{
    MovieListEntry& entry = Add(0, SaveFields("stereo.png", 2, 1, {white, white}));
    Preferences::GetInstance()->StereoOutputType = StereoLayout_Anaglyph;
    Preferences::GetInstance()->StereoAspectRatio = StereoAspect_2To1;
    state->view->stereoEnabled = true;
    state->view->stereo.imageConvergence = 0;
    Show(200, 100);
    Open();
    entry.movieMask->SetEnabled(true);
    entry.movieMask->AlignCentre();
    entry.movieMask->SetRatio(4, 1);
    window->Refresh();
    EXPECT_TRUE(WaitFor([&] { return Pixel(5, 30) == white && Pixel(100, 20) == 0; }));
    entry.movieMask->SetRatio(1, 1);
    window->Refresh();
    EXPECT_TRUE(WaitFor([&] { return Pixel(60, 5) == white && Pixel(40, 50) == 0; }));
}

TEST_F(MovieWindowTest, EachEyeKeepsItsRowsOfTheScreen)
{
    Add(0, SaveFields("stereo.png", 2, 1, {green, red}));
    Show(100, 101);
    state->view->stereoEnabled = true;
    state->view->stereo.imageConvergence = 0;
    for (const StereoLayout output : {StereoLayout_Interlaced, StereoLayout_Checkerboard}) {
        Preferences::GetInstance()->StereoOutputType = output;
        Open();
        for (const wxPoint& move : {wxPoint(0, 0), wxPoint(0, 1), wxPoint(1, 0), wxPoint(2, 3)}) {
            const wxPoint target = frame->GetPosition() + move;
            frame->Move(target);
            ASSERT_TRUE(WaitFor([&] { return frame->GetPosition() == target; }));
            const auto isRight = [&] {
                const wxPoint corner = window->GetScreenPosition();
                const ScreenPicture shown(*window);
                for (int y = 10; y < 90; ++y) {
                    for (int x = 10; x < 90; ++x) {
                        const int place = corner.y + y + (output == 4 ? corner.x + x : 0);
                        if (shown.GetPixel(x, y) != (place % 2 == 0 ? green : red))
                            return false;
                    }
                }
                return true;
            };
            EXPECT_TRUE(WaitFor(isRight)) << "output " << output << " at " << target.x << "," << target.y;
        }
    }
}

TEST_F(MovieWindowTest, ComparedPictures)
{
    Add(0, SaveFields("first.png", 1, 1, {red}));
    const std::string second = Add(1, SaveFields("second.png", 1, 1, {blue})).fullPathFileName;
    LinkItems(state->playList, 0, 1);
    Show(200, 100);
    Open(second);
    EXPECT_TRUE(WaitFor([&] { return Pixel(50, 50) == red && Pixel(150, 50) == blue; }));
    EXPECT_NEAR(window->WindowToMovie({150, 50}).x, 0.5f, 0.01);

    StoredItem(state->playList, 0).colourSettings.offsetGreen = 1;
    StoredItem(state->playList, 1).colourSettings.offsetRed = 1;
    window->UpdateColourLuts();
    EXPECT_TRUE(WaitFor([&] { return Pixel(50, 50) == (red | green) && Pixel(150, 50) == (blue | red); }))
        << "each has its own grading";
    StoredItem(state->playList, 0).colourSettings = StoredItem(state->playList, 1).colourSettings = {};

    struct Controls : IHeadsUp {
        void Draw(const RenderPass&, const MediaHolder&) override { ++painted; }
        int painted = 0;
    };
    window->GetHooks().headsUp = std::make_unique<Controls>();
    const int& painted = static_cast<Controls&>(*window->GetHooks().headsUp).painted;
    state->view->compareMode = CompareMode_Stacked;
    state->view->compareOpacity = 0.25f;
    for (const bool framebuffers : {true, false}) { // the picture is the same when GL has lost them
        if (!framebuffers)
            FramebufferTargets::SetUnavailable();
        const int before = painted;
        window->Refresh();
        EXPECT_TRUE(WaitFor([&] {
            const int mixed = Pixel(100, 50);
            return painted > before && std::abs((mixed >> 16) - 191) < 2 && std::abs((mixed & 255) - 64) < 2;
        }));
        EXPECT_EQ(Pixel(10, 50), 0);
        EXPECT_EQ(window->RenderToBitmap({40, 40}) != nullptr, framebuffers);
    }
}

TEST_F(MovieWindowTest, AGradingActsAtOnceAndANewRangeOpensTheFilmAgain)
{
    AddGreyFilm();
    Show(200, 150);
    Open();
    EXPECT_EQ(window->GetMediaHolder().GetMedia(0)->GetName(), "FFmpeg (YUV)");
    EXPECT_TRUE(WaitFor([&] { return Pixel(100, 75) == 0x808080; }));
    ColourSettings& colours = StoredItem(state->playList, 0).colourSettings;
    colours.multiplierBlue = -1;
    window->UpdateColourLuts();
    EXPECT_TRUE(WaitFor([&] { return Pixel(100, 75) == 0x808000; }));
    EXPECT_EQ(reloads, 0);

    Preferences::GetInstance()->UseColourGlue = false;
    window->UpdateColourLuts();
    EXPECT_TRUE(WaitFor([&] { return Pixel(100, 75) == 0x808080; })) << "the planes are still painted";

    colours.colourRange = ColourRange_Full;
    window->UpdateColourLuts();
    EXPECT_EQ(reloads, 1);
    Open();
    EXPECT_TRUE(WaitFor([&] { return Pixel(100, 75) == 0x7e7e7e; }));
}

TEST_F(MovieWindowTest, WithoutShadersAFilmIsOpenedAgainAndShownPlain)
{
    // OpenColorIO writes "nan" into the shader, which GL does not know.
    std::ofstream(home / "config.ocio") << R"(ocio_profile_version: 2
roles: {default: sRGB}
displays: {Monitor: [!<View> {name: Odd, colorspace: odd}]}
colorspaces:
  - !<ColorSpace> {name: sRGB}
  - !<ColorSpace> {name: odd, from_scene_reference: !<MatrixTransform> {offset: [.nan, 0.1, 0, 0]}}
)";
    GetOcioConfiguration().LoadConfig(home / "config.ocio");
    AddGreyFilm();
    StoredItem(state->playList, 0).colourSettings.multiplierBlue = -1;
    Show(200, 150);
    Open();
    ASSERT_TRUE(WaitFor([&] { return reloads > 0; }));
    EXPECT_FALSE(window->IsColourGraphAvailable());
    Open();
    EXPECT_TRUE(WaitFor([&] { return Pixel(100, 75) == 0x808080; }));
    EXPECT_EQ(reloads, 1);
}

TEST_F(MovieWindowTest, AnItemIsShownInItsOwnColourSpace)
{
    OcioInterface& ocio = GetOcioConfiguration();
    LoadStartConfig(ocio);
    Add(0, SaveFields("grey.png", 1, 1, {0x373737})).ocioColourSpace = "linear";
    Show(200, 150);
    Open();
    const auto turns = [&](int colour) {
        window->Refresh();
        return WaitFor([&] { return Pixel(100, 75) == colour; });
    };
    EXPECT_TRUE(turns(0x808080));

    MovieListEntry& item = StoredItem(state->playList, 0);
    item.ocioColourSpace = "of a colleague's configuration";
    EXPECT_TRUE(turns(0x373737));
    item.codecName = "EXR";
    EXPECT_TRUE(turns(0x808080)) << "light is not shown raw";
    ocio.LoadConfig(SOURCE_FOLDER "/tests/common/colour/ocio/config.ocio");
    EXPECT_TRUE(turns(0x373737)) << "its user chooses";
}

TEST_F(MovieWindowTest, AStackedPictureCoversTheOtherWhateverItsAlpha)
{
    const Image clear(FreeImage_AllocateT(FIT_RGBAF, 1, 1));
    *reinterpret_cast<FIRGBAF*>(FreeImage_GetBits(clear.get())) = {0, 0, 1, 0};
    Add(0, SaveFields("first.png", 1, 1, {red}));
    const std::string second = Save(clear, FIF_TIFF, home / "second.tif");
    Add(1, second);
    LinkItems(state->playList, 0, 1);
    state->view->compareMode = CompareMode_Stacked;
    state->view->compareOpacity = 1;
    Show(100, 100);
    Open(second);
    EXPECT_TRUE(WaitFor([&] { return Pixel(50, 50) == blue; }));

    MovieListEntry& first = StoredItem(state->playList, 0);
    first.movieMask->SetEnabled(true);
    first.movieMask->SetMoving(true);
    window->Refresh();
    EXPECT_TRUE(WaitFor([&] { return Pixel(50, 50) == white; })) << "its handles are seen all the same";
}

TEST_F(MovieWindowTest, APageKnowsTheWidthOfTheWindowFromTheStart)
{
    home.Put("a.pdf", MakePdf({{100, 100}}));
    Add(0, home / "a.pdf").mediaKind = MediaKind_Pdf;
    Show(300, 200);
    Open();
    Open();
    EXPECT_EQ(window->GetImageWidth(), 300);
    Show(400, 200);
    EXPECT_TRUE(WaitFor([&] { return window->GetImageWidth() == 400 && Pixel(200, 100) == red; }));
}

TEST_F(MovieWindowTest, APictureForWhichTheCardHasNoRoomIsShownSmaller)
{
    widestTexture = 100;
    Add(0, SaveFields("fields.png", 4, 2, {red, green, blue, white, white, blue, green, red}));
    Show(200, 100);
    Open();
    EXPECT_TRUE(WaitFor([&] {
        return Pixel(25, 25) == red && Pixel(75, 25) == green && Pixel(125, 75) == green &&
               Pixel(175, 75) == red;
    }));
}

/// The driver reads these when the first window is made.
struct OldGl {
    OldGl()
    {
        setenv("MESA_GL_VERSION_OVERRIDE", "2.1", 1);
        setenv("MESA_EXTENSION_OVERRIDE", "-GL_ARB_texture_swizzle -GL_EXT_texture_swizzle", 1);
    }
};
struct MovieWindowOnOldGl : OldGl, MovieWindowTest {
};

TEST_F(MovieWindowOnOldGl, RedStaysRed)
{
    home.Put("a.pdf", MakePdf({{100, 100}}));
    Add(0, home / "a.pdf").mediaKind = MediaKind_Pdf;
    Show(100, 100);
    Open();
    EXPECT_TRUE(WaitFor([&] { return Pixel(50, 50) == red; }));
}

TEST_F(MovieWindowTest, AFrameThatWasTakenGetsPainted)
{
    ASSERT_TRUE(MakeFilm(home / "a.mp4", {.frames = 8}));
    Add(0, home / "a.mp4").mediaKind = MediaKind_Movie;
    Show(filmWidth, filmHeight);
    Open();
    MediaHolder& holder = window->GetMediaHolder();
    const auto isTaken = [&](int number) { return holder.GetMedia(0)->GetFrameBuffer().frame == number; };
    const auto expectShown = [&](int number, const std::function<void()>& jump) {
        RunFor(200); // until nothing else repaints the window
        const int before = framesShown;
        jump();
        EXPECT_TRUE(WaitFor([&] {
            return framesShown > before && (Pixel(8, 16) > 0x808080) == (number % 2 == 1);
        })) << number;
    };
    // Another thread holds the lock: this one may not take the holder's after it.
    const auto jumpWhileLocked = [&](int number, const auto& takeLock) {
        std::latch isLocked(1);
        std::latch mayUnlock(1);
        const std::jthread other([&] {
            const auto lock = takeLock();
            isLocked.count_down();
            mayUnlock.wait();
        });
        isLocked.wait();
        for (holder.SetCurrentFrame(number); !isTaken(number);)
            std::this_thread::yield();
        const std::lock_guard paintHasEnded(holder.GetLock());
        mayUnlock.count_down();
    };
    expectShown(1, [&] { jumpWhileLocked(1, [&] { return state->playList.GetLock(); }); });
    expectShown(2, [&] { jumpWhileLocked(2, [&] { return state->GetDisplayStore(); }); });
    expectShown(3, [&] {
        const std::lock_guard nobodyElsePaints(holder.GetLock());
        for (holder.SetCurrentFrame(3); !isTaken(3);)
            window->RenderToBitmap({16, 16});
    });
}

/// Decoding takes a while after a jump, and whoever paints meanwhile has the picture of the frame before.
TEST_F(MovieWindowTest, ADrawingIsOnlySeenOnThePictureOfItsFrame)
{
    constexpr int far = 240;
    ASSERT_TRUE(MakeFilm(home / "a.mp4"));
    Add(0, home / "a.mp4").mediaKind = MediaKind_Movie;
    auto stroke = std::make_unique<LineDisplayEntry>("me", 0.f, 0.5f, 0xff0000ff, 40.f);
    stroke->AddPoint({0.1f, 0.5f}, false);
    state->AddDisplayEntry(0, far, std::move(stroke));
    Show(filmWidth, filmHeight);
    Open();
    const auto getRed = [](const Bitmap& picture, int x) {
        RGBQUAD colour{};
        FreeImage_GetPixelColor(picture.get(), x, filmHeight / 2, &colour);
        return int(colour.rgbRed);
    };
    const auto isFar = [&](const Bitmap& picture) { return getRed(picture, 7 * 16 + 8) > 128; };
    const auto isDrawn = [&](const Bitmap& picture) { return getRed(picture, 8) > 128; };
    const auto jumpAndPaint = [&] {
        window->GetMediaHolder().SetCurrentFrame(0);
        WaitFor([&] { return !isFar(window->RenderToBitmap({filmWidth, filmHeight})); });
        window->GetMediaHolder().SetCurrentFrame(far);
        const Bitmap thumbnail = window->RenderEyeToBitmap(0, {filmWidth, filmHeight});
        const Bitmap picture = window->RenderToBitmap({filmWidth, filmHeight});
        EXPECT_TRUE(!thumbnail || isFar(thumbnail)) << "a note would get the picture of another frame";
        EXPECT_EQ(isDrawn(picture), isFar(picture));
        return !isFar(picture);
    };
    WaitFor(jumpAndPaint); // until the decoder was the slower one
    WaitFor([&] { return isDrawn(window->RenderToBitmap({filmWidth, filmHeight})); });
}

/// The thread that shows the film tells its end a little later. By then a colleague may have begun anew:
/// whoever stopped at the end would stay apart from the others.
TEST_F(MovieWindowTest, OnlyAFilmThatIsStillAtItsEndStops)
{
    ASSERT_TRUE(MakeFilm(home / "a.mp4"));
    Add(0, home / "a.mp4").mediaKind = MediaKind_Movie;
    Show(filmWidth, filmHeight);
    Open();
    const MediaHolder& media = window->GetMediaHolder();
    window->Play(1, media.GetFrameCount() - 5);
    while (!media.GetMedia(0)->HasEnded())
        std::this_thread::yield();
    window->Play(1, 10);
    window->OnRangeEnd();
    RunFor(200);
    EXPECT_EQ(media.GetPlaybackSpeed(), 1);
    EXPECT_LT(media.GetCurrentFrame(), media.GetFrameCount() - 5);

    window->Play(1, media.GetFrameCount() - 5);
    EXPECT_TRUE(WaitFor([&] { return media.GetPlaybackSpeed() == 0; }));
    EXPECT_EQ(media.GetCurrentFrame(), media.GetFrameCount() - 1);
}

TEST_F(MovieWindowTest, ABrokenFileLeavesABlackWindowThatLivesOn)
{
    const std::string good = SaveFields("good.png", 1, 1, {red});
    home.Put("broken.png", TestHome::Slurp(good).substr(0, 60));
    MovieListEntry& entry = Add(0, good);
    const auto shows = [&](int colour) { return WaitFor([&] { return Pixel(50, 50) == colour; }); };
    Show(100, 100);
    Open();
    EXPECT_TRUE(shows(red));
    entry.fullPathFileName = home / "broken.png";
    Open();
    EXPECT_FALSE(window->IsMediaOpen());
    EXPECT_EQ(entry.fullPathFileName, ""); // it counts as missing
    EXPECT_TRUE(shows(0));
    entry.fullPathFileName = good;
    Open();
    EXPECT_TRUE(shows(red));
    state->view->zoomRectangle = {true, 0, 0.3f, 0.3f, 0.4f, 0.4f};
    window->RefreshIfPaused();
    EXPECT_TRUE(WaitFor([&] { return Pixel(30, 50) == white || Pixel(29, 50) == white; }));
    window->StopMedia();
    EXPECT_TRUE(shows(0));
}

/// The toolkit would open a box for everything that libtiff has to tell.
TEST_F(MovieWindowTest, TiffFilesOpenInSilence)
{
    auto* const log = new wxLogBuffer;
    wxLog* const before = wxLog::SetActiveTarget(log);
    Add(0, Save(MakePattern(30, 20), FIF_TIFF, home / "picture.tif"));
    Show(100, 100);
    Open();
    EXPECT_TRUE(window->IsMediaOpen());
    EXPECT_EQ(log->GetBuffer().utf8_string(), "");
    wxLog::SetActiveTarget(before);
    delete log;
}

TEST_F(MovieWindowTest, DrawingsLieWhereTheyWereMade)
{
    MovieListEntry& entry = Add(0, SaveFields("fields.png", 2, 1, {red, blue}));
    Add(1, SaveFields("second.png", 2, 1, {red, blue}));
    for (const MovieIndex movie :
         MovieIndexes{0, 1}) { // a dot in the upper left quarter of one, lower right of the other
        const float place = movie == 0 ? 0.25f : 0.75f;
        auto dot = std::make_unique<LineDisplayEntry>("me", place - 0.02f, 1 - place, 0xffffffff, 40.f);
        for (int step = -2; step <= 2; ++step)
            dot->AddPoint({place + 0.01f * step, 1 - place}, false);
        state->AddDisplayEntry(movie, 0, std::move(dot));
    }
    Show(240, 120);
    Open();
    EXPECT_TRUE(WaitFor([&] { return Pixel(60, 30) == white && Pixel(180, 90) == blue; }));
    entry.enableFlip = true;
    window->RefreshIfPaused();
    EXPECT_TRUE(WaitFor([&] { return Pixel(180, 30) == white && Pixel(60, 30) == blue; }));
    entry.enableFlip = false;

    LinkItems(state->playList, 0, 1); // each picture has its own
    Open(StoredItem(state->playList, 1).fullPathFileName);
    EXPECT_TRUE(WaitFor([&] { return Pixel(30, 45) == white && Pixel(90, 75) == blue; }));
    EXPECT_TRUE(WaitFor([&] { return Pixel(150, 45) == red && Pixel(210, 75) == white; }));
}

TEST_F(MovieWindowTest, PicturesForFilesAndNotes)
{
    Add(0, SaveFields("fields.png", 2, 2, {red, green, blue, white}));
    Show(100, 50);
    Open();
    const Bitmap picture = window->RenderToBitmap({240, 120});
    ASSERT_TRUE(picture);
    RGBQUAD colour{};
    FreeImage_GetPixelColor(picture.get(), 70, 110, &colour); // rows from below
    EXPECT_EQ(colour.rgbRed, 255);
    EXPECT_EQ(colour.rgbGreen, 0);
    FreeImage_GetPixelColor(picture.get(), 10, 60, &colour);
    EXPECT_EQ(colour.rgbRed, 0);
}

TEST_F(MovieWindowTest, APictureForAFileIsNotTakenBeforeItsColoursAreRead)
{
    std::filesystem::copy(SOURCE_FOLDER "/tests/common/colour/ocio", home / "ocio");
    const std::string table = home / "ocio/cube.cube"; // who reads it now waits for somebody to write
    std::filesystem::remove(table);
    ASSERT_EQ(mkfifo(table.c_str(), 0600), 0);
    GetOcioConfiguration().LoadConfig(home / "ocio/config.ocio");
    GetOcioConfiguration().SetView("File");
    Add(0, SaveFields("white.png", 1, 1, {white})).ocioColourSpace = "linear";
    Show(100, 100);
    Open();
    EXPECT_FALSE(window->RenderToBitmap({10, 10}));
    EXPECT_FALSE(window->RenderEyeToBitmap(0, {10, 10}));
    EXPECT_TRUE(WaitFor([&] {
        close(open(table.c_str(), O_RDWR));
        return window->RenderToBitmap({10, 10}) && window->RenderEyeToBitmap(0, {10, 10});
    }));
}

TEST_F(MovieWindowTest, ANoteIsAsLargeInALargePictureAsOnTheScreen)
{
    Add(0, SaveFields("white.png", 2, 1, {white, white}));
    Show(400, 200);
    Open();
    const QVBox2<float> box{0.1f, 0.9f, 0.6f, 0.3f};
    state->AddDisplayEntry(0, 0,
                           std::make_unique<TextDisplayEntry>("me", box, white, 0, "Soften the left edge"));
    const auto measureInk = [this](int width) {
        const Bitmap picture = window->RenderToBitmap({width, width / 2});
        double ink = 0;
        for (int y = 0; y < width / 2; ++y)
            for (int x = 0; x < 3 * width; ++x)
                ink += FreeImage_GetScanLine(picture.get(), y)[x] < 100;
        return ink / width / width;
    };
    const double onScreen = measureInk(400);
    EXPECT_GT(onScreen, 0.001);
    EXPECT_NEAR(measureInk(1600) / onScreen, 1, 0.3);
}

TEST_F(MovieWindowTest, APressPicksTheColourUnderThePointer)
{
    Add(0, SaveFields("fields.png", 2, 2, {red, green, blue, white}));
    Show(200, 100); // bands on the left and on the right
    Open();
    state->phase = SessionPhase::Local;
    session.controller->CreateSessionWindow();
    window->EnableTools(session.controller);

    std::vector<uint32_t> picked;
    window->PickColour([&](uint32_t colour) {
        picked.push_back(colour);
        if (picked.size() == 3)
            window->PickColour({});
    });
    for (const wxPoint& place : {wxPoint(60, 40), wxPoint(60, 60), wxPoint(140, 10), wxPoint(140, 60)}) {
        const size_t before = picked.size();
        Click(*window, place);
        if (before < 3) {
            ASSERT_TRUE(WaitFor([&] { return picked.size() > before; }));
        }
    }
    RunFor(50);
    EXPECT_EQ(picked, (std::vector<uint32_t>{0xff0000ff, 0xffff0000, 0xff00ff00}));
}

TEST_F(MovieWindowTest, ARestingPointerVanishesByItself)
{
    Add(0, SaveFields("first.png", 1, 1, {red})).usersWhoHaveLocatedThis = {"other"};
    (*state->pointerPositions.Lock())["other"] = {0.5f, 0.5f, std::time(nullptr) + 1000};
    Show(100, 100);
    Open();
    EXPECT_TRUE(WaitFor([&] { return Pixel(50, 50) == 0 && Pixel(40, 50) == red; }));
    RunFor(300); // until nothing else repaints the window
    (*state->pointerPositions.Lock())["other"].time = std::time(nullptr) - 5;
    EXPECT_TRUE(WaitFor([&] { return Pixel(50, 50) == red; }));
}

TEST_F(MovieWindowTest, WhatOthersDoIsSeenWhileThePenMovesFasterThanThePictureIsPainted)
{
    StartGuiQueueOnMainLoop();
    Add(0, SaveFields("board.png", 1, 1, {white}));
    Show(240, 240);
    Open();
    constexpr int mostPaints = 50;
    int paints = 0;
    wxTimer pen; // its beats have the rank of the mouse
    pen.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { window->RefreshIfPaused(); });
    window->Bind(wxEVT_PAINT, [&](wxPaintEvent& event) {
        event.Skip();
        std::this_thread::sleep_for(std::chrono::milliseconds(30)); // longer than a frame of the screen
        if (++paints == 2)
            RunLater([&] { pen.Stop(); }); // a colleague's line
        if (paints == mostPaints)
            pen.Stop();
    });
    pen.Start(5);
    ASSERT_TRUE(WaitFor([&] { return paints >= 2 && !pen.IsRunning(); }));
    EXPECT_LT(paints, mostPaints);
}

TEST_F(MovieWindowTest, TheOthersPointersGrowWithTheScaleOfTheScreen)
{
    Add(0, SaveFields("first.png", 1, 1, {red})).usersWhoHaveLocatedThis = {"other"};
    (*state->pointerPositions.Lock())["other"] = {0.5f, 0.5f, std::time(nullptr) + 1000};
    state->view->displayScaleY = 2;
    Show(100, 100);
    Open();
    WaitFor([&] { return Pixel(50, 50) == 0 && Pixel(43, 50) == red; });
    EXPECT_EQ(Pixel(46, 50), 0);
}

// Threads that play media paint while the GUI thread opens, paints and resizes, and holds the session's
// locks. Run under the thread sanitizer it also shows every access that no lock orders.
TEST_F(MovieWindowTest, ThreadsPaintWithoutWaitingForEachOther)
{
    Add(0, SaveFields("first.png", 1, 1, {red}));
    Show(120, 100);
    Open();
    auto stroke = std::make_unique<LineDisplayEntry>("me", 0.1f, 0.1f, 0xffffffff, 2.f, "stroke");
    state->AddDisplayEntry(0, 0, std::move(stroke));

    std::atomic<bool> stop{false};
    std::atomic<int> painted{0};
    std::vector<std::thread> threads;
    for (int number = 0; number < 2; ++number)
        threads.emplace_back([&] {
            while (!stop) {
                if (const std::unique_lock guard(window->GetMediaHolder().GetLock(), std::try_to_lock);
                    guard) {
                    MediaBase* media = window->GetMediaHolder().GetMedia(0);
                    painted += media && window->ShowFrame(*media);
                }
                std::this_thread::yield();
            }
        });

    for (int round = 0; round < 20; ++round) {
        const int before = painted;
        { // the threads leave their frames out meanwhile, but never wait
            const LockedStore store = state->GetDisplayStore();
            const PlaylistLockHandle playlist = state->playList.GetLock();
            StoredItem(state->playList, 0).enableFlip = round % 2;
            StoredItem(state->playList, 0).zoomState->ZoomIn({0.5f, 0.5f});
            store->AddLinePoint("stroke", {0.04f * round, 0.5f}, false);
        }
        frame->SetClientSize(120 + round, 100);
        window->RefreshIfPaused();
        if (round % 5 == 0) {
            MovieListEntry& entry = StoredItem(state->playList, 0);
            window->OpenMedia(entry.fullPathFileName, "", 0, entry);
        }
        EXPECT_TRUE(WaitFor([&] { return painted > before; }));
    }
    stop = true;
    for (std::thread& thread : threads)
        thread.join();
}

TEST(RenderScene, ShowsThePointersOfThoseWhoHaveTheItem)
{
    SessionState state;
    state.playList.AddRemoteMovies({{-1, "a", "hash", 0}});
    state.currentMovieIndex = 0;
    StoredItem(state.playList, 0).usersWhoHaveLocatedThis = {"near", "late"};
    const int64_t now = std::time(nullptr);
    (*state.pointerPositions.Lock()) = {{"near", {0.25f, 0.5f, now}},
                                        {"late", {0.5f, 0.5f, now - 5}},
                                        {"without the media", {0.75f, 0.5f, now}}};
    const std::optional<RenderScene> scene = TakeScene(state, 0, false, true);
    ASSERT_TRUE(scene);
    ASSERT_EQ(scene->pointers.size(), 1u);
    EXPECT_EQ(scene->pointers[0].x, 0.25f);
}

TEST(RenderScene, AnItemBesideASequenceIsZoomedAsTheFilmThatIsPlayed)
{
    SessionState state;
    state.playList.AddRemoteMovies({{-1, "a", "A", 0}, {-1, "b", "B", 1}, {-1, "cut.refA1.ref", "", 2}});
    state.currentMovieIndex = 2;
    state.sequence.Set({{{0, 10, 0}}});
    LinkItems(state.playList, 2, 1);
    StoredItem(state.playList, 0).zoomState = ZoomState{0.5f, 0.4f, 0.6f};
    const std::optional<RenderScene> scene = TakeScene(state, 3, true, true);
    ASSERT_TRUE(scene);
    EXPECT_EQ(scene->items[0].zoom.scale, 0.5f);
    EXPECT_EQ(scene->items[1].zoom, scene->items[0].zoom);
}

TEST(RenderScene, APlaybackThreadDoesNotWaitForThePlaylist)
{
    SessionState state;
    EXPECT_FALSE(TakeScene(state, 0, false, true)); // nothing is current
    state.playList.AddRemoteMovies({{-1, "a", "hash", 0}});
    state.currentMovieIndex = 0;
    const PlaylistLockHandle guard = state.playList.GetLock();
    bool taken = true;
    std::thread([&] { taken = TakeScene(state, 0, false, false).has_value(); }).join();
    EXPECT_FALSE(taken);
    EXPECT_TRUE(TakeScene(state, 0, false, true));
}

TEST(Tablet, PressureOfThePen)
{
    TabletInterface tablet;
    EXPECT_EQ(tablet.GetPressure(), 1);
    EXPECT_FALSE(tablet.HasPacket());
    tablet.Feed(0.375f, true);
    EXPECT_EQ(tablet.GetPressure(), 0.5f);
    EXPECT_TRUE(tablet.HasPacket() && tablet.IsEraser());
    tablet.Feed(0.9f, false);
    EXPECT_EQ(tablet.GetPressure(), 1);
    tablet.ClearPacket();
    EXPECT_FALSE(tablet.HasPacket());
}
