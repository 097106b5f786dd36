#include "common/annotations/CircleDisplayEntry.h"
#include "common/foundations/Encodings.h"
#include "common/operations/FrameSaving.h"
#include "common/operations/NotesExport.h"
#include "common/operations/ScriptRunner.h"
#include "common/operations/TimelineExchange.h"
#include "tests/common/operations/TestSession.h"
#include "tests/support/RecordedScriptLog.h"

#include <filesystem>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace
{

class Exporting : public TestSession
{
protected:
    Exporting()
    {
        Preferences::GetInstance()->SaveDrawingsFolder = home / "reviews";
        AddItems(2);
        for (const auto& [movie, name] :
             {std::pair<MovieIndex, std::string>(MovieIndex(0), "a"), {MovieIndex(1), "b"}}) {
            home.Put(name, "64 48 100 " + name);
            state.playList.SetMoviePath(movie, home / name);
        }
    }
    void Draw(MovieIndex movie, int frame, DrawingCamera camera = {})
    {
        auto circle = std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0, 1, 1, 0}, 0xff,
                                                           "me:" + std::to_string(++drawn));
        circle->camera = camera;
        state.AddDisplayEntry(movie, frame, std::move(circle));
        state.MarkFrameChanged(movie, frame);
    }
    static std::vector<std::string> Names(const SavedFrames& saved)
    {
        std::vector<std::string> names;
        for (const SavedFrames::Image& image : saved.images)
            names.push_back(GetFileNameFromPath(image.path));
        return names;
    }

    FrameSaving saving{controller};
    int drawn = 0;
};

} // namespace

TEST_F(Exporting, OnlyFramesThatChangedSinceTheLastSaveAreSaved)
{
    Draw(0, 4);
    Draw(1, 0);
    Draw(1, 0, {1, 0.5f, 60});
    state.currentMovieIndex = 0;
    view.media = home / "a";
    operations.ApplyPlayState(2, 0);
    EXPECT_THAT(Names(saving.SaveAllAnnotatedFramesInPlaylist()),
                ElementsAre("a.00005.jpg", "b.00001.jpg", "b.57_28_60_00001.jpg"));
    EXPECT_EQ(view.status, "Frame saved to: " + state.exportFolder);
    EXPECT_EQ(view.speed, 2);

    const SavedFrames again = saving.SaveAllAnnotatedFramesInPlaylist();
    EXPECT_TRUE(again.complete && again.images.empty());
    Draw(0, 4);
    EXPECT_THAT(Names(saving.SaveAllAnnotatedFramesInPlaylist()), ElementsAre("a.00005(2).jpg"));
    EXPECT_THAT(Names(saving.SaveCurrentFrame(0, 50)), ElementsAre("a.00051.jpg"));
    EXPECT_THAT(Sent(), IsEmpty());
}

TEST_F(Exporting, FramesOfAnotherShapeAreSavedAgain)
{
    Draw(0, 4);
    state.GetDisplayStore()->SetFrameMarker(0, 4, {"me", "note", "Label"});
    saving.SaveAllAnnotatedFramesInPlaylist();
    operations.SetMovieAspect(0, {.sourceWidth = 2});
    EXPECT_THAT(Names(saving.SaveAllAnnotatedFramesInPlaylist()), ElementsAre("a.00005(2).jpg"));
}

TEST_F(Exporting, AFrameStaysUnsavedUntilAllOfItsPicturesAreWritten)
{
    Draw(0, 1);
    Draw(0, 2);
    Draw(0, 2, {1, 1, 90});
    view.writableImages = 2;
    EXPECT_FALSE(saving.SaveAnnotatedFramesOfMovie(0).complete);
    EXPECT_THAT(state.GetChangedFrames(0), ElementsAre(2));
    EXPECT_EQ(view.status, "Error saving frame...");
    EXPECT_THAT(view.calls.back(), StartsWith("It was not possible to render the frame to a file."));
}

TEST_F(Exporting, PicturesWithoutTheirColoursAreToldOf)
{
    Draw(0, 1);
    view.lacksColours = true;
    saving.SaveAllAnnotatedFramesInPlaylist();
    EXPECT_EQ(view.status,
              "Frame saved to: " + state.exportFolder + " (some pictures lack the chosen colours)");
    EXPECT_TRUE(state.HasChangedFrames(0)) << "they are to be saved anew once the colours are there";
    ExportNotesAndAnnotationsPDF(controller);
    EXPECT_EQ(view.status,
              "Notes saved to: " + state.exportFolder + " (some pictures lack the chosen colours)");
}

TEST_F(Exporting, MissingAndForbiddenItemsAreNotCalledSaved)
{
    Draw(0, 0);
    Draw(1, 0);
    controller.GetLocator().UnlocateMovie(0);
    state.isOwner = false;
    state.playList.ChangeEntry(1, [](MovieListEntry& item) { item.mediaKind = MediaKind_EncryptedExr; });
    const SavedFrames saved = saving.SaveAllAnnotatedFramesInPlaylist();
    EXPECT_TRUE(!saved.complete && saved.images.empty());
    EXPECT_TRUE(state.HasChangedFrames(0) && state.HasChangedFrames(1));
    EXPECT_FALSE(saving.SaveCurrentFrame(0, 0).complete);
    EXPECT_EQ(view.status, "Could not save drawing on frame number 1 because the file \"a\" is missing.");
}

TEST_F(Exporting, TheUserIsAskedOnlyForFilesWithSomethingToSave)
{
    Draw(1, 0);
    controller.GetLocator().UnlocateMovie(0);
    controller.GetLocator().UnlocateMovie(1);
    int questions = 0;
    view.onQuestion = [&questions] { ++questions; };
    view.chosenFile = home / "b";
    state.playList.ChangeEntry(
        1, [this](MovieListEntry& item) { item.hash = ComputeFileFingerprint(home / "b"); });
    EXPECT_THAT(Names(saving.SaveAllAnnotatedFramesInPlaylist()), ElementsAre("b.00001.jpg"));
    EXPECT_EQ(questions, 1);
}

TEST_F(Exporting, ThePdfSavesNotedFramesTooAndIsOnlyAnnouncedWhenItIsThere)
{
    Draw(0, 1);
    state.GetDisplayStore()->SetFrameMarker(1, 7, {"me", "note", "Label"});
    EXPECT_TRUE(FileExists(ExportNotesAndAnnotationsPDF(controller)));
    EXPECT_EQ(view.status, "Notes saved to: " + state.exportFolder);
    EXPECT_TRUE(FileExists(state.exportFolder + "/b.00008.jpg"));
    EXPECT_TRUE(state.HasChangedFrames(0));

    state.exportFolder.clear();
    Preferences::GetInstance()->SaveDrawingsFolder = home / "a/not a folder";
    EXPECT_EQ(ExportNotesOnlyPDF(controller), "");
    EXPECT_THAT(view.calls.back(), HasSubstr("a/not a folder"));
}

TEST_F(Exporting, ATimelineCarriesItemsAndTheirNotesIntoAnotherSession)
{
    Draw(0, 1);
    state.GetDisplayStore()->SetFrameMarker(0, 7, {"me", "trop foncé", "Label"});
    EXPECT_FALSE(ExportTimelineXml(state, home / "missing/cut.xml"));
    ASSERT_TRUE(ExportTimelineXml(state, home / "cut.xml"));

    HeadlessSession<RecordingCommunication> other{"other@rooms"};
    SessionState& imported = *other.controller->GetState();
    EXPECT_FALSE(ImportTimelineXml(*other.controller, home / "a"));
    ASSERT_TRUE(ImportTimelineXml(*other.controller, home / "cut.xml"));
    ASSERT_EQ(imported.playList.GetPlayListSize(), 1);
    const MovieIndex movie = imported.playList.GetFirstMovieIndex();
    EXPECT_EQ(imported.playList.GetEntry(movie).fullPathFileName, home / "a");
    EXPECT_THAT(imported.GetDisplayStore()->GetMarkedFrames(movie), ElementsAre(7));
    EXPECT_EQ(imported.GetDisplayStore()->GetFrameMarkerText(movie, 7), "trop foncé");
}

TEST_F(Exporting, PicturesThatWereDeletedAreSavedAgain)
{
    Draw(0, 1);
    Draw(0, 2);
    const SavedFrames saved = saving.SaveAllAnnotatedFramesInPlaylist();
    ASSERT_EQ(saved.images.size(), 2u);
    saving.RenewLostPictures();
    EXPECT_TRUE(saving.SaveAllAnnotatedFramesInPlaylist().images.empty());
    std::remove(saved.images[1].path.c_str());
    saving.RenewLostPictures();
    EXPECT_THAT(Names(saving.SaveAllAnnotatedFramesInPlaylist()), ElementsAre("a.00003.jpg"));
}

TEST_F(Exporting, ScriptsThatRunAgainLeaveOnePdfAndEachFrameOnce)
{
    Draw(0, 0);
    Draw(1, 3);
    state.GetDisplayStore()->SetFrameMarker(1, 7, {"me", "note", "Label"});
    UserScript script = MakeScript("save", "true", PeriodicEvent);
    script.SetIncludePDF(true);
    script.SetSaveFramesScope(AllMediaFilesScope);
    for (int run = 0; run < 2; ++run) {
        ScriptRunner(controller).RunUserScriptFromMenu(script);
        std::vector<std::string> files;
        for (const auto& file : std::filesystem::directory_iterator(state.exportFolder))
            files.push_back(file.path().filename());
        EXPECT_THAT(files,
                    testing::UnorderedElementsAre("a.00001.jpg", "b.00004.jpg", "Notes for scripts.pdf"));
    }
}

TEST_F(Exporting, AScriptThatStartsByItselfAsksForNoFile)
{
    Draw(0, 0);
    controller.GetLocator().UnlocateMovie(0);
    int questions = 0;
    view.onQuestion = [&questions] { ++questions; };
    UserScript script = MakeScript("save", "true", PeriodicEvent);
    script.SetSaveFramesScope(AllMediaFilesScope);
    script.SetIncludePDF(true);
    Preferences::GetInstance().userScripts = {script};
    ScriptRunner(controller).RunUserScriptsForTriggerEvent(PeriodicEvent);
    EXPECT_EQ(questions, 0);
    ScriptRunner(controller).RunUserScriptFromMenu(script);
    EXPECT_GT(questions, 0);
}
