// What leaves the real window as files, looked at by another program.
#include "common/annotations/LineDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/colour/OcioInterface.h"
#include "common/foundations/MediaCipher.h"
#include "common/operations/FrameSaving.h"
#include "common/operations/ScriptRunner.h"
#include "common/transfer/FTPAccount.h"
#include "tests/support/CommandOutput.h"
#include "tests/support/EncryptedFile.h"
#include "tests/support/PretendedTransfer.h"
#include "tests/support/ScreenPicture.h"
#include "tests/support/SessionWindow.h"
#include "widgets/media/MakeMedia.h"
#include "widgets/media/MediaBase.h"
#include "widgets/session/SessionTimers.h"
#include "widgets/session/Thumbnails.h"

#include <wx/button.h>
#include <wx/dialog.h>

#include <optional>

using testing::Contains;
using testing::HasSubstr;
using testing::StartsWith;

namespace
{

class Export : public SessionWindow
{
protected:
    Export() { Preferences::GetInstance()->SaveDrawingsFolder = home / "reviews"; }

    /// Red above blue. The red is 100 + 4 × the frame's number.
    void AddBars(MovieIndex movie, const std::string& size, int frames)
    {
        const std::string path = home / ("bars" + std::to_string(movie.ToNumber()) + ".mov");
        GetCommandOutput("ffmpeg -v error -f lavfi -i \"nullsrc=" + size +
                         ":25,format=gbrp,geq=r='lt(Y,H/2)*(100+4*N)':g=0:b='gte(Y,H/2)*200'\" -frames " +
                         std::to_string(frames) + " -c:v png " + path);
        AddFilm(movie, path);
        WaitFor([this] { return State().view->viewSize.x > 0; });
    }
    /// A thick white line from left to right, a quarter above the lower edge.
    void Draw(MovieIndex movie, int number, DrawingCamera camera = {})
    {
        auto line = std::make_unique<LineDisplayEntry>("me", 0.1f, 0.25f, 0xffffffff, 32.0f,
                                                       "me:" + std::to_string(++drawn));
        for (const float x : {0.3f, 0.5f, 0.7f, 0.9f})
            line->AddPoint({x, 0.25f, 1}, false);
        line->camera = camera;
        State().AddDisplayEntry(movie, number, std::move(line));
        State().MarkFrameChanged(movie, number);
    }
    /// The item gets that file in place of its own.
    void Replace(MovieIndex movie, MediaKind kind, const std::string& path)
    {
        MovieListEntry item = State().playList.GetEntry(movie);
        item.SetFullPath(path);
        ASSERT_TRUE(MakeMedia(kind, false, false, State().encryptionKeys.Copy())->Probe(path, item));
        item.mediaKind = kind;
        State().playList.ReplaceEntry(item, movie);
    }
    void WaitForFilms()
    {
        WaitFor([this] {
            return GetShownTexts(*frame).find("Export complete... Saved to: /") != std::string::npos;
        });
    }
    SessionState& State() { return *controller->GetState(); }
    std::string Exported(const std::string& name) { return JoinPath(State().exportFolder, name); }

    static std::string Describe(const std::string& path, const std::string& entries = "width,height")
    {
        return TrimWhiteSpace(
            GetCommandOutput("ffprobe -v error -count_frames -of csv=p=0 -show_entries stream=" + entries +
                             " '" + path + "'"));
    }
    /// The pixel at that part of the width and the height, from the upper left corner.
    static testing::AssertionResult HasColour(const std::string& path, int number, double x, double y,
                                              std::array<int, 3> colour)
    {
        const std::string pixel =
            GetCommandOutput(FormatText("ffmpeg -v error -i '%s' -sws_flags accurate_rnd -vf "
                                        "'select=eq(n\\,%d),format=rgb24,crop=1:1:iw*%g:ih*%g' "
                                        "-frames 1 -f rawvideo -",
                                        path.c_str(), number, x, y));
        for (size_t channel = 0; channel < 3; ++channel) {
            const int found = pixel.size() == 3 ? static_cast<unsigned char>(pixel[channel]) : -100;
            if (std::abs(found - colour[channel]) > 3)
                return testing::AssertionFailure() << path << ": channel " << channel << " is " << found;
        }
        return testing::AssertionSuccess();
    }
    static constexpr std::array<int, 3> white{255, 255, 255}, blue{0, 0, 200}, black{0, 0, 0};

    int drawn = 0;
};

} // namespace

TEST_F(Export, AnItemThatIsNotShownIsSavedAtItsOwnSizeWithItsDrawings)
{
    AddBars(0, "64x48", 2);
    AddBars(1, "1920x1080", 3);
    for (const bool pixelBuffer : {false, true}) {
        Preferences::GetInstance()->UsePbufferDuringFrameExport = pixelBuffer;
        Preferences::GetInstance()->SaveFormat = pixelBuffer ? FrameFormat_Png : FrameFormat_Jpeg;
        Draw(1, 2);
        frame->RunCommand(Command_SaveAnnotatedFramesInPlaylist);
        const std::string path = Exported(pixelBuffer ? "bars1_mov.00003.png" : "bars1_mov.00003.jpg");
        EXPECT_EQ(Describe(path, "codec_name,width,height"),
                  pixelBuffer ? "png,1920,1080" : "mjpeg,1920,1080");
        EXPECT_TRUE(HasColour(path, 0, 0.5, 0.1, {108, 0, 0}));
        EXPECT_TRUE(HasColour(path, 0, 0.5, 0.75, white));
        EXPECT_TRUE(HasColour(path, 0, 0.5, 0.95, blue));
    }
    EXPECT_EQ(State().currentMovieIndex, 0);
}

TEST_F(Export, ADrawingBehindTheEndOfAShorterFilmLiesOnNoOtherPicture)
{
    AddBars(0, "320x200", 2);
    Draw(0, 1);
    Draw(0, 4); // the film was longer
    const std::vector<SavedFrames::Image> images = FrameSaving(*controller).SaveFrameImage(0, {4, 1}).images;
    ASSERT_EQ(images.size(), 2u);
    EXPECT_TRUE(HasColour(images[0].path, 0, 0.5, 0.1, black));
    EXPECT_TRUE(HasColour(images[0].path, 0, 0.5, 0.75, white));
    EXPECT_TRUE(HasColour(images[1].path, 0, 0.5, 0.1, {104, 0, 0}));

    State().view->ghosting = true; // but not in saved frames
    const SavedFrames saved = FrameSaving(*controller).SaveCurrentFrame(0, 0);
    EXPECT_TRUE(HasColour(saved.images.at(0).path, 0, 0.5, 0.75, blue));
}

TEST_F(Export, PixelRatioScaleMirroringAndStereoShapeThePicture)
{
    AddBars(0, "320x200", 1);
    const auto save = [this] { return FrameSaving(*controller).SaveCurrentFrame(0, 0).images.at(0).path; };
    State().playList.ChangeEntry(0, [](MovieListEntry& item) {
        item.aspectRatioModifiers->Set(2, 1, 1, 1);
        item.enableFlop = true;
    });
    Preferences::GetInstance()->SaveDrawingScale = 0.5f;
    std::string path = save();
    EXPECT_EQ(Describe(path), "80,100");
    EXPECT_TRUE(HasColour(path, 0, 0.02, 0.1, blue));

    Preferences::GetInstance()->SaveDrawingScale = 1;
    State().playList.ChangeEntry(0, [](MovieListEntry& item) { item.aspectRatioModifiers->enabled = false; });
    Preferences::GetInstance()->StereoOutputType = StereoLayout_Anaglyph; // of the screen alone
    State().view->stereoEnabled = true;
    path = save();
    EXPECT_EQ(Describe(path), "320,200");
    EXPECT_TRUE(HasColour(path, 0, 0.05, 0.1, blue) && HasColour(path, 0, 0.95, 0.9, {100, 0, 0}));
    State().view->stereo.eyes = StereoEyes_Left;
    path = save();
    EXPECT_TRUE(HasColour(path, 0, 0.05, 0.1, blue) && HasColour(path, 0, 0.95, 0.1, black));
}

/// Backgrounds for long camera moves are wider than a graphics card can paint.
TEST_F(Export, AVeryWidePictureIsSavedAsLargeAsItCanBePainted)
{
    AddBars(0, "40000x40", 1);
    const SavedFrames saved = FrameSaving(*controller).SaveCurrentFrame(0, 0);
    ASSERT_EQ(saved.images.size(), 1u);
    const std::string size = Describe(saved.images[0].path);
    const int width = std::stoi(size);
    EXPECT_GE(width, 8192);
    EXPECT_EQ(size, FormatText("%d,%d", width, width / 1000));
    EXPECT_TRUE(HasColour(saved.images[0].path, 0, 0.02, 0.1, {100, 0, 0}) &&
                HasColour(saved.images[0].path, 0, 0.98, 0.9, blue));
}

TEST_F(Export, EachViewThatWasDrawnInIsSavedWithTheItemsGrading)
{
    AddBars(0, "320x200", 1);
    State().playList.ChangeEntry(0, [](MovieListEntry& item) { item.colourSettings.invert = true; });
    Draw(0, 0);
    Draw(0, 0, {0, 1.2f, 40});
    const SavedFrames saved = FrameSaving(*controller).SaveAnnotatedFramesOfMovie(0);
    ASSERT_EQ(saved.images.size(), 2u);
    EXPECT_TRUE(HasColour(saved.images[0].path, 0, 0.5, 0.1, {155, 255, 255}));
    EXPECT_TRUE(HasColour(saved.images[0].path, 0, 0.5, 0.95, {255, 255, 55}));

    const std::string pole = saved.images[1].path; // only one half of the picture is seen there
    const std::array<int, 3> half =
        HasColour(pole, 0, 0.5, 0.05, {155, 255, 255}) ? std::array{155, 255, 255} : std::array{255, 255, 55};
    EXPECT_TRUE(HasColour(pole, 0, 0.5, 0.05, half) && HasColour(pole, 0, 0.5, 0.95, half));
    EXPECT_TRUE(HasColour(pole, 0, 0.5, 0.75, white));
    EXPECT_FALSE(State().view->is360);
}

TEST_F(Export, PicturesWithoutTheirColoursAreToldOf)
{
    GetOcioConfiguration().LoadConfig(SOURCE_FOLDER "/tests/common/colour/ocio/config.ocio");
    AddBars(0, "320x200", 1);
    for (const std::string colourSpace : {"linear", "lost"}) { // whose table is missing
        State().playList.ChangeEntry(0, [&](MovieListEntry& item) { item.ocioColourSpace = colourSpace; });
        Draw(0, 0);
        const SavedFrames saved = FrameSaving(*controller).SaveAnnotatedFramesOfMovie(0);
        EXPECT_EQ(saved.images.size(), 1u);
        EXPECT_EQ(saved.remark.empty(), colourSpace == "linear");
    }
}

TEST_F(Export, AShorterComparedItemIsSavedAndClearedAtItsLastFrame)
{
    AddBars(0, "64x48", 10);
    AddBars(1, "128x72", 3);
    controller->GetOperations().LinkMovies(0, 1);
    ASSERT_TRUE(WaitFor([this] { return frame->HasSecondaryMedia(); }));
    Draw(0, 8);
    Draw(1, 2);
    controller->GetOperations().SetPlayState(0, 8);
    const auto getThumbnail = [this] {
        return State().GetDisplayStore()->GetFrameMarker(1, 2).thumbnailPath;
    };
    ASSERT_TRUE(WaitFor([&] {
        frame->UpdateNoteThumbnails();
        return FileExists(getThumbnail()) && HasColour(getThumbnail(), 0, 0.02, 0.1, {108, 0, 0});
    }));
    frame->RunCommand(Command_SaveAndClearCurrentFrame);
    EXPECT_EQ(Describe(Exported("bars0_mov.00009.jpg")), "64,48");
    EXPECT_EQ(Describe(Exported("bars1_mov.00003.jpg")), "128,72");
    EXPECT_FALSE(State().GetDisplayStore()->MovieHasEntries(0) ||
                 State().GetDisplayStore()->MovieHasEntries(1));
}

TEST_F(Export, ATextIsAsLargeWhenOtherItemsAreCompared)
{
    for (const MovieIndex movie : std::initializer_list<MovieIndex>{0, 1, 2})
        AddBars(movie, "1600x900", 1);
    State().AddDisplayEntry(0, 0,
                            std::make_unique<TextDisplayEntry>("me", QVBox2<float>{0.1f, 0.9f, 0.6f, 0.3f},
                                                               0xffffffff, 0, "Soften the left edge"));
    const auto save = [this] {
        State().MarkFrameChanged(0, 0);
        return TestFolder::Slurp(FrameSaving(*controller).SaveAnnotatedFramesOfMovie(0).images.at(0).path);
    };
    const std::string alone = save();
    const float width = State().view->viewSize.x;
    controller->GetOperations().SelectMovie(1);
    controller->GetOperations().LinkMovies(1, 2);
    ASSERT_TRUE(WaitFor([&] { return State().view->viewSize.x < width; }));
    EXPECT_EQ(save(), alone);
}

TEST_F(Export, ASequencePlaysItsMembersAndSavesTheFrameOfOne)
{
    AddBars(0, "64x48", 10);
    AddBars(1, "64x48", 5);
    OrderedMovieList& playList = State().playList;
    playList.UpdateAllSequenceCrcs();
    const std::string members = playList.GetEntry(1).sequenceCrc + "," + playList.GetEntry(0).sequenceCrc;
    playList.AddRemoteMovies({{-1, "cut.ref" + members + ".ref", "", 2}});
    playList.SetPlayList({0, 1, 2});
    controller->SelectMovieAtFrame(2, 7);
    ASSERT_TRUE(WaitFor([this] { return frame->GetFrameCount() == 15 && frame->GetCurrentFrame() == 7; }));
    frame->RunCommand(Command_SaveCurrentFrame);
    EXPECT_TRUE(HasColour(Exported("bars0_mov.00003.jpg"), 0, 0.5, 0.1, {108, 0, 0}));
    controller->GetOperations().SetMovieHandles(0, 0, 4);
    WaitFor([this] { return wxWindow::FindWindowByLabel(L"8/11", frame) != nullptr; });
}

/// Everybody may have zoomed in somewhere else since the drawings were made.
TEST_F(Export, DrawingsOutsideTheZoomedPartAreSavedUnlessTheUserSavesWhatIsSeen)
{
    AddBars(0, "320x200", 1);
    Draw(0, 0);
    const auto zoomIn = [](MovieListEntry& item) { item.zoomState = ZoomState{0.25f, 0.5f, 0.85f}; };
    State().playList.ChangeEntry(0, zoomIn);
    frame->RunCommand(Command_SaveCurrentFrame);
    EXPECT_TRUE(HasColour(Exported("bars0_mov.00001.jpg"), 0, 0.5, 0.95, {100, 0, 0}));
    frame->RunCommand(Command_SaveAnnotatedFramesInPlaylist);
    EXPECT_TRUE(HasColour(Exported("bars0_mov.00001(2).jpg"), 0, 0.5, 0.75, white));
    State().view->is360 = true; // the zoom is not seen there
    frame->RunCommand(Command_SaveCurrentFrame);
    State().view->is360 = false;
    EXPECT_TRUE(HasColour(Exported("bars0_mov.00001(3).jpg"), 0, 0.5, 0.75, white));
    frame->RunCommand(Command_SaveAndClearCurrentFrame);
    EXPECT_TRUE(HasColour(Exported("bars0_mov.00001(4).jpg"), 0, 0.5, 0.75, white));
    EXPECT_FALSE(State().GetDisplayStore()->HasEntriesAt(0, 0));
}

/// The window is wider than the zoomed page, and shows all of its width.
TEST_F(Export, WhatWasSeenOfAZoomedPictureIsSavedWithAllItsPixels)
{
    AddBars(0, "400x3200", 1);
    AddBars(1, "400x3200", 1);
    State().playList.ChangeEntry(0, [](MovieListEntry& item) { item.zoomState->scale = 0.5f; });
    const auto save = [this](const std::string& name) {
        frame->RunCommand(Command_SaveCurrentFrame);
        const QVPoint<float> view = State().view->viewSize;
        int width = 0;
        int height = 0;
        std::sscanf(Describe(Exported(name)).c_str(), "%d,%d", &width, &height);
        EXPECT_NEAR(double(width) / height, view.x / view.y, 0.01) << name;
        const double left = 0.5 - 200.0 / width; // where the page begins
        EXPECT_TRUE(HasColour(Exported(name), 0, left - 0.02, 0.25, {0, 0, 0})) << name;
        EXPECT_TRUE(HasColour(Exported(name), 0, left + 0.02, 0.25, {100, 0, 0})) << name;
        return height;
    };
    EXPECT_NEAR(save("bars0_mov.00001.jpg"), 1600, 2);
    controller->GetOperations().LinkMovies(0, 1); // which has the first one's zoom there
    ASSERT_TRUE(WaitFor([this] { return frame->HasSecondaryMedia(); }));
    EXPECT_NEAR(save("bars1_mov.00001.jpg"), 1600, 2);
}

TEST_F(Export, SaveAndClearClearsOnlyWhatWasWritten)
{
    AddBars(0, "64x48", 2);
    Draw(0, 0);
    home.Put("reviews", "a file in the way");
    std::string texts;
    std::optional<InDialog> second;
    const InDialog first([&](wxDialog& box) {
        texts = GetShownTexts(box);
        Click(FindButton(box, "OK"));
        WaitFor([&] { return !box.IsModal(); });
        second.emplace([&](wxDialog& next) { texts += GetShownTexts(next); });
    });
    frame->RunCommand(Command_SaveAndClearCurrentFrame);
    EXPECT_THAT(texts, HasSubstr("Error rendering frame to file"));
    EXPECT_THAT(texts, HasSubstr("Nothing was cleared"));
    EXPECT_TRUE(State().GetDisplayStore()->HasEntriesAt(0, 0) && State().HasChangedFrames(0));

    Preferences::GetInstance()->SaveDrawingsFolder = home / "other";
    frame->RunCommand(Command_SaveAndClearCurrentFrame);
    EXPECT_TRUE(FileExists(Exported("bars0_mov.00001.jpg")));
    EXPECT_THAT(TakeLines(), Contains(StartsWith("ERASE_ALL_DRAWINGS_ON_FRAME;0;0")));
    EXPECT_FALSE(frame->StateOf(Command_SaveAndClearCurrentFrame).enabled);
}

TEST_F(Export, FilmsHaveEveryFrameUprightWithItsDrawingsAndFailuresAreNamed)
{
    State().phase = SessionPhase::Local;
    AddBars(0, "320x200", 30);
    AddBars(1, "64x48", 2);
    AddBars(2, "64x48", 2);
    Draw(0, 29);
    Draw(2, 0);
    State().playList.ChangeEntry(0, [](MovieListEntry& item) { item.zoomState->ZoomIn({0.5f, 0.5f}); });
    home.Put("bars2.mov", "no film any more");
    std::string texts;
    const AnswerDialog question("Movies are still being exported.", "Don't Quit");
    const InDialog failure([&](wxDialog& box) { texts = GetShownTexts(box); });
    frame->RunCommand(Command_ExportAnnotatedMovies);
    EXPECT_FALSE(frame->StateOf(Command_ExportCurrentMovie).enabled);
    EXPECT_FALSE(frame->Close());
    ASSERT_TRUE(WaitFor([&] { return !texts.empty(); }));
    EXPECT_THAT(texts, HasSubstr("bars2.mov"));
    EXPECT_THAT(GetShownTexts(*frame), testing::Not(HasSubstr("Export complete...")));
    EXPECT_EQ(ListDirectory(State().exportFolder).size(), 1u);

    const std::string path = Exported("bars0.mov");
    EXPECT_EQ(Describe(path, "width,height,r_frame_rate,nb_read_frames"), "320,200,25/1,30");
    EXPECT_TRUE(HasColour(path, 0, 0.5, 0.1, {100, 0, 0}));
    EXPECT_TRUE(HasColour(path, 29, 0.5, 0.1, {216, 0, 0}));
    EXPECT_TRUE(HasColour(path, 20, 0.5, 0.75, blue));
    EXPECT_FALSE(HasColour(path, 29, 0.5, 0.75, blue));

    Preferences::GetInstance()->SaveDrawingScale = 0.5f;
    frame->RunCommand(Command_ExportCurrentMovie);
    WaitForFilms();
    EXPECT_EQ(Describe(Exported("bars0 (2).mov")), "160,100");
}

TEST_F(Export, WhoGivesUpLookingForOneMissingFilmIsNotAskedForTheNext)
{
    for (const MovieIndex movie : MovieIndexes{0, 1}) {
        AddBars(movie, "64x48", 1);
        Draw(movie, 0);
        controller->GetOperations().UnlocateMovie(movie);
    }
    State().phase = SessionPhase::Local;
    const InDialog choose([](wxDialog& dialog) { dialog.EndModal(wxID_CANCEL); });
    const AnswerDialog told("These movies were not exported:", "OK");
    frame->RunCommand(Command_ExportAnnotatedMovies);
}

/// Transfers go on off line, but nobody else hears of them.
TEST_F(Export, WhoLeavesTheSessionForItIsToldWhatTheOthersWillNotGet)
{
    AddBars(0, "64x48", 1);
    for (const bool isUpload : {true, false}) {
        const auto transfer = std::make_shared<PretendedTransfer>(std::make_shared<FTPAccount>(), isUpload);
        transfer->AddFile("film.mov");
        transfer->Start();
        StoredItem(State().playList, 0).transferStream = transfer;
        std::string texts;
        const InDialog question([&](wxDialog& box) {
            texts = GetShownTexts(box);
            box.EndModal(wxID_CANCEL);
        });
        frame->RunCommand(Command_ExportCurrentMovie);
        EXPECT_EQ(texts.find("being uploaded") != std::string::npos, isUpload);
        EXPECT_TRUE(State().IsInRoom());
    }
}

TEST_F(Export, NobodyLeavesTheSessionForAFilmThatIsGoneByThen)
{
    AddBars(0, "64x48", 1);
    const InDialog question([&](wxDialog& box) {
        controller->GetOperations().UnlocateMovie(0);
        Click(FindButton(box, "Yes"));
    });
    const AnswerDialog told("These movies were not exported:", "OK");
    frame->RunCommand(Command_ExportCurrentMovie);
    EXPECT_TRUE(State().IsInRoom());
}

TEST_F(Export, PagesKeepTheirOwnShapesAndAnImageSequenceBecomesAFilm)
{
    const auto add = [this](MovieIndex movie, MediaKind kind, const std::string& path) {
        AddBars(movie, "64x48", 1);
        Replace(movie, kind, path);
    };
    AddBars(0, "64x48", 1);
    home.Put("pages.pdf", "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
                          "2 0 obj<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>endobj\n"
                          "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 960 480]>>endobj\n"
                          "4 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 480 500]>>endobj\n"
                          "trailer<</Root 1 0 R>>\n");
    add(1, MediaKind_Pdf, home / "pages.pdf");
    Draw(1, 0);
    Draw(1, 1);
    const SavedFrames saved = FrameSaving(*controller).SaveAnnotatedFramesOfMovie(1);
    ASSERT_EQ(saved.images.size(), 2u);
    EXPECT_EQ(Describe(saved.images[0].path), "1920,960");
    EXPECT_EQ(Describe(saved.images[1].path), "1920,2000");

    GetCommandOutput("ffmpeg -v error -f lavfi -i testsrc2=64x48 -frames 12 " + home / "shot.%04d.png");
    add(2, MediaKind_ImageSequence, home / "shot.0001.png");
    Draw(2, 0);
    State().playList.SetSequenceFrameRate(6);
    State().phase = SessionPhase::Local;
    frame->RunCommand(Command_ExportAnnotatedMovies);
    WaitForFilms();
    EXPECT_EQ(Describe(Exported("shot.0001.mov"), "width,height,duration,nb_read_frames"),
              "64,48,2.000000,12");
}

TEST_F(Export, EncryptedMediaExpiresInASessionThatWentOffLineForAnExport)
{
    for (const MovieIndex movie : MovieIndexes{0, 1}) {
        AddBars(movie, "64x48", 1);
        State().playList.ChangeEntry(movie,
                                     [](MovieListEntry& item) { item.mediaKind = MediaKind_EncryptedMovie; });
    }
    State().phase = SessionPhase::Local;
    SessionTimers timers(*frame);
    bool told = false;
    const InDialog expired([&](wxDialog&) { told = true; });
    timers.StartEncryptedMediaExpiry(1);
    ASSERT_TRUE(WaitFor([&] { return told; }));
    for (const MovieIndex movie : MovieIndexes{0, 1})
        EXPECT_EQ(State().playList.GetEntry(movie).fullPathFileName, "");

    told = false;
    timers.StartEncryptedMediaExpiry(1); // as each look at a closed session does
    wxMilliSleep(10);
    wxYield();
    EXPECT_FALSE(told);
}

TEST_F(Export, ANoteGetsAPictureOfItsOwnFrame)
{
    AddBars(0, "320x180", 20);
    Draw(0, 15);
    const auto getPath = [this] { return State().GetDisplayStore()->GetFrameMarker(0, 15).thumbnailPath; };
    controller->GetOperations().SetPlayState(0, 15);
    frame->UpdateNoteThumbnails(); // perhaps before the frame is decoded
    ASSERT_TRUE(WaitFor([&] { return FileExists(getPath()); }));
    EXPECT_EQ(Describe(getPath()), "256,144");
    EXPECT_TRUE(HasColour(getPath(), 0, 0.5, 0.1, {160, 0, 0}) && HasColour(getPath(), 0, 0.5, 0.75, white));
    EXPECT_NE(MakeNoteThumbnailPath(1, 23), MakeNoteThumbnailPath(12, 3));

    const EncryptionKeys keys{"0123456789abcdef", "fedcba9876543210"};
    State().encryptionKeys.Set(keys);
    State().playList.ChangeEntry(0, [](MovieListEntry& item) { item.mediaKind = MediaKind_EncryptedMovie; });
    frame->UpdateNoteThumbnails();
    EXPECT_THAT(TestHome::Slurp(getPath()), testing::Not(StartsWith("\x89PNG")));
    EXPECT_THAT(MediaCipher(keys).DecryptFile(getPath()).value_or(""), StartsWith("\x89PNG"));
}

/// Somebody opens a saved session: everybody else would be busy with nothing else for minutes.
TEST_F(Export, APictureOfANoteIsNotMadeForEachDrawingThatArrives)
{
    AddBars(0, "320x180", 1);
    Draw(0, 0);
    const std::string path = MakeNoteThumbnailPath(0, 0);
    ASSERT_TRUE(WaitFor([&] {
        frame->UpdateNoteThumbnails();
        return FileExists(path);
    }));
    ASSERT_TRUE(WriteWholeFile(path, "before"));
    for (const std::string id : {"1", "2", "3"})
        communication.Say("ben", "CIRCLE_V10;\"" + id + "\";0;0;1;0;0.5;1;1");
    EXPECT_EQ(TestHome::Slurp(path), "before");
    const auto isMade = [&] { return TestHome::Slurp(path).starts_with("\x89PNG"); };
    EXPECT_TRUE(WaitFor(isMade));
    FrameMarker note = State().GetDisplayStore()->GetFrameMarker(0, 0);
    note.text = "more light"; // it stays without the drawings
    State().GetDisplayStore()->SetFrameMarker(0, 0, note);
    ASSERT_TRUE(WriteWholeFile(path, "before"));
    communication.Say("ben", "ERASE_ALL_DRAWINGS_ON_FRAME;0;0");
    EXPECT_TRUE(WaitFor(isMade)) << "without the drawings";
}

TEST_F(Export, AGradedSequenceOfFloatsIsSavedInTheColoursOfTheScreen)
{
    AddBars(0, "64x48", 1);
    const float pixel[] = {2, 1.2f, 0.3f}; // two channels are brighter than white
    std::string picture = "PF\n16 12\n-1.0\n";
    for (int count = 0; count < 16 * 12; ++count)
        picture.append(reinterpret_cast<const char*>(pixel), sizeof(pixel));
    home.Put("shot.0001.pfm", picture);
    home.Put("shot.0002.pfm", picture);
    Preferences::GetInstance()->FramePlaybackFloatingPointRenderType = FloatRenderType_Half;
    Replace(0, MediaKind_ImageSequence, home / "shot.0001.pfm");
    State().playList.ChangeEntry(0, [](MovieListEntry& item) { item.colourSettings.saturation = -1; });
    frame->Player().ReloadCurrentMovie();

    const std::string path = FrameSaving(*controller).SaveCurrentFrame(0, 0).images.at(0).path;
    WaitFor([&] {
        const ScreenPicture screen(frame->GetMovieWindow());
        const int shown = screen.GetPixel(screen.GetWidth() / 2, screen.GetHeight() / 4);
        return bool(HasColour(path, 0, 0.5, 0.25, {shown >> 16, shown >> 8 & 255, shown & 255}));
    });
}

TEST_F(Export, AnEncryptedFilmIsSavedAndExportedAtTheSizeOfTheScreen)
{
    AddBars(0, "64x48", 5);
    const EncryptionKeys keys{"0123456789abcdef", "fedcba9876543210"};
    State().encryptionKeys.Set(keys);
    EncryptFile(keys, home / "bars0.mov", home / "secret.mov");
    Replace(0, MediaKind_EncryptedMovie, home / "secret.mov");
    Preferences::GetInstance()->SaveAtScreenSize = true;
    const PixelSize screen = frame->GetMovieWindow().GetViewSize();
    const std::string size = FormatText("%d,%d", (screen.width + 1) / 2 * 2, (screen.height + 1) / 2 * 2);
    Draw(0, 3);

    State().isOwner = false;
    EXPECT_FALSE(FrameSaving(*controller).SaveAllAnnotatedFramesInPlaylist().complete);
    EXPECT_FALSE(frame->StateOf(Command_ExportCurrentMovie).enabled);
    State().isOwner = true;
    const std::string path = FrameSaving(*controller).SaveAllAnnotatedFramesInPlaylist().images.at(0).path;
    EXPECT_EQ(Describe(path), size);
    EXPECT_TRUE(HasColour(path, 0, 0.5, 0.4, {112, 0, 0}) && HasColour(path, 0, 0.5, 0.75, white));

    State().phase = SessionPhase::Local;
    frame->RunCommand(Command_ExportCurrentMovie);
    WaitForFilms();
    EXPECT_EQ(Describe(Exported("secret.mov"), "width,height,nb_read_frames"), size + ",5");
    EXPECT_TRUE(HasColour(Exported("secret.mov"), 4, 0.5, 0.4, {116, 0, 0}));
}

TEST_F(Export, EncryptedFilmsOfASequenceOrAComparisonStaySecret)
{
    const EncryptionKeys keys{"0123456789abcdef", "fedcba9876543210"};
    State().encryptionKeys.Set(keys);
    AddBars(0, "64x48", 3);
    AddBars(1, "64x48", 3);
    EncryptFile(keys, home / "bars0.mov", home / "secret.mov");
    Replace(0, MediaKind_EncryptedMovie, home / "secret.mov");
    OrderedMovieList& playList = State().playList;
    playList.UpdateAllSequenceCrcs();
    const std::string members = playList.GetEntry(0).sequenceCrc + "," + playList.GetEntry(1).sequenceCrc;
    playList.AddRemoteMovies({{-1, "cut.ref" + members + ".ref", "", 2}});
    playList.SetPlayList({0, 1, 2});
    State().isOwner = false;
    controller->SelectMovieAtFrame(2, 1);
    ASSERT_TRUE(WaitFor([this] { return frame->GetFrameCount() == 6 && frame->GetCurrentFrame() == 1; }));

    const auto isThumbnailSecret = [&] {
        const std::string path = playList.GetEntry(2).thumbnailPath;
        EXPECT_TRUE(WaitFor([&] { // the frame may still be decoded
            std::remove(path.c_str());
            UpdateMovieThumbnail(*frame);
            return FileExists(playList.GetEntry(2).thumbnailPath);
        }));
        const std::string picture = TestHome::Slurp(playList.GetEntry(2).thumbnailPath);
        return !picture.starts_with("\x89PNG");
    };
    EXPECT_TRUE(isThumbnailSecret());
    EXPECT_FALSE(frame->StateOf(Command_SaveCurrentFrame).enabled);
    controller->GetOperations().SetPlayState(0, 4); // the other film, which is plain
    EXPECT_TRUE(WaitFor([&] { return frame->StateOf(Command_SaveCurrentFrame).enabled; }));
    EXPECT_FALSE(isThumbnailSecret());

    controller->SelectMovieAtFrame(0, 0);
    EXPECT_FALSE(frame->StateOf(Command_SaveCurrentFrame).enabled);
    controller->GetOperations().LinkMovies(0, 1);
    ASSERT_TRUE(WaitFor([this] { return frame->HasSecondaryMedia(); }));
    Draw(1, 0);
    EXPECT_FALSE(frame->StateOf(Command_SaveAndClearCurrentFrame).enabled);
    frame->RunCommand(Command_SaveCurrentFrame);
    EXPECT_TRUE(FileExists(Exported("bars1_mov.00001.jpg")));
    EXPECT_FALSE(FileExists(Exported("secret_mov.00001.jpg")));

    Draw(0, 0);
    State().phase = SessionPhase::Local;
    const AnswerDialog refusal("guests may not export encrypted media", "OK");
    frame->RunCommand(Command_ExportAnnotatedMovies);
    WaitFor([&] { return refusal.IsDone(); });
}

TEST_F(Export, ClearAllFramesAsksAboutUnsavedDrawings)
{
    AddBars(0, "64x48", 3);
    const struct {
        const char* button;
        bool isCleared;
        size_t pictures;
    } cases[] = {{"Cancel", false, 0}, {"Don't Save", true, 0}, {"Save", true, 2}};
    for (const auto& [button, isCleared, pictures] : cases) {
        Draw(0, 0);
        Draw(0, 2);
        const AnswerDialog question("Unsaved Drawings", button);
        frame->RunCommand(Command_ClearAllFramesOnFile);
        EXPECT_NE(State().GetDisplayStore()->MovieHasEntries(0), isCleared) << button;
        EXPECT_EQ(ListDirectory(State().exportFolder).size(), pictures) << button;
    }
}

TEST_F(Export, AScriptFindsTheFramesAndThePdfThatItAskedFor)
{
    AddBars(0, "64x48", 3);
    AddBars(1, "64x48", 3);
    Draw(1, 1);
    home.Put("look.sh",
             "{ ls \"${4#--save-dir=}\"; pdfimages -list \"${3#--pdfPath=}\"; } > part; mv part seen");
    UserScript script;
    script.SetCommand("sh look.sh");
    script.SetSaveFramesScope(AllMediaFilesScope);
    script.SetIncludePDF(true);
    ScriptRunner(*controller).RunUserScriptFromMenu(script);
    WaitFor([this] { return FileExists(home / "seen"); });
    EXPECT_THAT(TestHome::Slurp(home / "seen"), HasSubstr("bars1_mov.00002.jpg"));
    EXPECT_THAT(TestHome::Slurp(home / "seen"), testing::ContainsRegex("image +64 +48"));
    EXPECT_FALSE(State().HasChangedFrames(1));
}
