#include "common/foundations/AppPaths.h"
#include "common/foundations/Encodings.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "tests/support/RecordedScriptLog.h"
#include "tests/support/SessionWindow.h"
#include "tests/support/StoredItem.h"
#include "widgets/session/AutoSave.h"
#include "widgets/session/MediaWork.h"

#include <wx/button.h>
#include <wx/dialog.h>
#include <wx/radiobut.h>

#include <filesystem>
#include <future>
#include <stdexcept>

namespace
{
class SessionFiles : public SessionWindow
{
protected:
    void SetUp() override
    {
        Preferences::GetInstance()->AutoSaveFolder = JoinPath(GetTempDirectory(), "saved");
        controller->GetState()->phase = SessionPhase::Local; // items get their numbers at once
        controller->SetSessionAddress("key@offline");
        AddFilm(0, Demo("test_video_1.mov"));
    }
    std::string Path(const std::string& name) { return JoinPath(GetTempDirectory(), name); }
    SessionState& State() { return *controller->GetState(); }
    std::string GetCopyPath()
    {
        return Preferences::GetInstance().GetAutoSavePath(State().sessionKey, *State().autoSavedCopies);
    }
};
} // namespace

TEST_F(SessionFiles, AreOpenedWithWhatWasSaved)
{
    State().GetDisplayStore()->SetFrameMarker(0, 3, FrameMarker("me", "here", "Label"));
    const std::string path = Path("review.qvj");
    ASSERT_TRUE(controller->GetOperations().SaveSession(path));
    EXPECT_TRUE(State().IsSaved());
    EXPECT_FALSE(State().NeedsSaving());

    controller->GetOperations().RemoveMovies({0});
    ASSERT_EQ(State().playList.GetPlayListSize(), 0);
    EXPECT_TRUE(frame->OpenSessionFile(path));
    ASSERT_TRUE(WaitFor([&] { return State().playList.GetPlayListSize() == 1; }));
    const MovieIndex movie = State().playList.GetFirstMovieIndex();
    EXPECT_EQ(State().GetDisplayStore()->GetFrameMarkerText(movie, 3), "here");
    EXPECT_EQ(State().subject, "review");
    EXPECT_EQ(State().sessionFilePath, path);
}

TEST_F(SessionFiles, AreOpenedWhenTheyAreDroppedWhateverTheCaseOfTheirEnding)
{
    const std::string path = Path("REVIEW.QVJ");
    ASSERT_TRUE(controller->GetOperations().SaveSession(path));
    controller->GetOperations().RemoveMovies({0});
    frame->GetMediaWork().OnDropFiles({path});
    controller->GetOperations().FinishOpening();
    EXPECT_EQ(State().playList.GetPlayListSize(), 1);
    EXPECT_EQ(State().sessionFilePath, path);
    EXPECT_EQ(State().subject, "REVIEW");
}

/// Archives from Windows give such names.
TEST_F(SessionFiles, AFilmInAFolderWhoseNameIsNotUtf8CanBeChosen)
{
    const std::string folder = Path("M\xfcller");
    ASSERT_TRUE(std::filesystem::create_directory(folder));
    std::filesystem::copy(Demo("test_video_2.mov"), folder + "/a.mov");
    const AnswerFileDialog choose(folder + "/a.mov");
    frame->RunCommand(Command_AddMedia);
    EXPECT_TRUE(WaitFor([&] { return State().playList.GetPlayListSize() == 2; }));
}

TEST_F(SessionFiles, OnlyTheFirstThatIsOpenedIsTheSessionsOwn)
{
    const std::string one = Path("one.qvj"), two = Path("two.qvj");
    State().SetUserData("one");
    ASSERT_TRUE(controller->GetOperations().SaveSession(one));
    State().SetUserData("two");
    ASSERT_TRUE(controller->GetOperations().SaveSession(two));
    controller->GetOperations().RemoveMovies({0});
    EXPECT_TRUE(frame->OpenSessionFile(one));
    EXPECT_TRUE(frame->OpenSessionFile(two));
    EXPECT_EQ(State().sessionFilePath, one) << "saving would put both into the second file";
    EXPECT_EQ(State().subject, "one");
}

/// Off line, whoever turns to the next client adds their films and removes the former one's.
TEST_F(SessionFiles, AFormerClientsIsNotReplacedByTheNextOnes)
{
    const std::string one = Path("one.qvj"), two = Path("two.qvj"), three = Path("three.qvj");
    ASSERT_TRUE(controller->GetOperations().SaveSession(one));
    controller->GetOperations().RemoveMovies({0});
    AddFilm(1, Demo("test_video_2.mov"));
    ASSERT_TRUE(controller->GetOperations().SaveSession(two));
    controller->GetOperations().RemoveMovies({1});
    for (const std::string& path : {one, two, one}) {
        ASSERT_TRUE(frame->OpenSessionFile(path));
        controller->GetOperations().FinishOpening();
    }
    ASSERT_EQ(State().playList.GetPlayListSize(), 2);
    const std::string before = ReadWholeFile(one).value_or("");
    controller->GetOperations().RemoveMovies({State().playList.GetFirstMovieIndex()});

    const AnswerFileDialog choose(three);
    const AnswerDialog saved("The session saved correctly.", "OK");
    frame->RunCommand(Command_SaveSession);
    EXPECT_EQ(ReadWholeFile(one), before);
    EXPECT_EQ(State().sessionFilePath, three);
    AddFilm(8, Demo("test_image.jpg"));
    frame->RunCommand(Command_SaveSession);
    EXPECT_TRUE(State().IsSaved()) << "without a question";
}

/// While the films of the first are read from a slow disk, the session has no items yet.
TEST_F(SessionFiles, ASecondOneIsNotTheSessionsOwnWhileTheFirstIsBeingOpened)
{
    const std::string one = Path("one.qvj"), two = Path("two.qvj");
    for (const std::string& path : {one, two})
        ASSERT_TRUE(controller->GetOperations().SaveSession(path));
    controller->GetOperations().RemoveMovies({0});
    std::promise<void> diskAnswers;
    probe.onProbe = [answered = diskAnswers.get_future().share()] { answered.wait(); };
    EXPECT_TRUE(frame->OpenSessionFile(one));
    ASSERT_EQ(State().playList.GetPlayListSize(), 0);
    diskAnswers.set_value();
    EXPECT_TRUE(frame->OpenSessionFile(two));
    EXPECT_EQ(State().sessionFilePath, one);
}

TEST_F(SessionFiles, ADamagedOneIsNotTheSessionsOwn)
{
    const std::string path = Path("damaged.qvj");
    ASSERT_TRUE(controller->GetOperations().SaveSession(path));
    std::string text = ReadWholeFile(path).value_or("");
    text.insert(text.rfind("</session>"), "<media/>");
    ASSERT_TRUE(WriteWholeFile(path, text));
    controller->GetOperations().RemoveMovies({0});
    const AnswerDialog told("The Quorvane session file is not valid.", "OK");
    EXPECT_FALSE(frame->OpenSessionFile(path));
    EXPECT_TRUE(WaitFor([&] { return State().playList.GetPlayListSize() == 1; }));
    EXPECT_EQ(State().sessionFilePath, "") << "saving would replace what else is in the file";
}

TEST_F(SessionFiles, AreOnlyReplacedByAnotherWhenTheUserSaysSo)
{
    ASSERT_TRUE(WriteWholeFile(Path("other.qvj"), "another session"));
    const AnswerFileDialog choose(Path("other.qvj"));
    const AnswerDialog replace("A saved session already exists with that filename.", "No");
    frame->RunCommand(Command_SaveSessionAs);
    EXPECT_EQ(ReadWholeFile(Path("other.qvj")), "another session");
    EXPECT_EQ(State().sessionFilePath, "");
}

/// A guest has none of the notes that the host's file keeps from earlier days.
TEST_F(SessionFiles, WithWorkThatTheSessionLacksAreToBeOpenedBeforeTheyAreReplaced)
{
    const std::string path = Path("production.qvj");
    ASSERT_TRUE(controller->GetOperations().SaveSession(Path("elsewhere.qvj")));
    std::filesystem::rename(Path("elsewhere.qvj"), path);
    const auto getQuestion = [&] {
        std::string texts;
        const AnswerFileDialog choose(path);
        const InDialog question([&](wxDialog& box) {
            texts = GetShownTexts(box);
            Click(FindButton(box, "No"));
        });
        frame->RunCommand(Command_SaveSessionAs);
        return texts;
    };
    EXPECT_THAT(getQuestion(), testing::HasSubstr("keep"));
    ASSERT_TRUE(frame->OpenSessionFile(path)); // as the box says
    EXPECT_THAT(getQuestion(), testing::Not(testing::HasSubstr("keep")));
}

/// Two people have opened the day's session from a shared disk.
TEST_F(SessionFiles, ThatAColleagueHasSavedMeanwhileAreOnlyReplacedWhenTheUserSaysSo)
{
    const std::string path = Path("monday.qvj");
    State().GetDisplayStore()->SetFrameMarker(0, 3, FrameMarker("anna", "darker", "Label"));
    ASSERT_TRUE(controller->GetOperations().SaveSession(path));
    const std::string annas = ReadWholeFile(path).value_or("");
    State().GetDisplayStore()->SetFrameMarker(0, 3, FrameMarker("", "", "Label"));
    ASSERT_TRUE(controller->GetOperations().SaveSession(path));
    controller->GetOperations().RemoveMovies({0});
    ASSERT_TRUE(frame->OpenSessionFile(path));
    ASSERT_TRUE(WaitFor([&] { return State().playList.GetPlayListSize() == 1; }));

    const MovieIndex movie = State().playList.GetFirstMovieIndex();
    State().GetDisplayStore()->SetFrameMarker(movie, 5, FrameMarker("ben", "warmer", "Label"));
    frame->RunCommand(Command_SaveSession);
    EXPECT_THAT(ReadWholeFile(path).value_or(""), testing::HasSubstr("warmer")) << "nobody else has saved it";

    ASSERT_TRUE(WriteWholeFile(path, annas));
    const std::string changed = "Somebody else has saved this session file meanwhile.";
    {
        const AnswerDialog cancelled(changed, "Cancel");
        frame->RunCommand(Command_SaveSession);
    }
    EXPECT_EQ(ReadWholeFile(path), annas);

    ASSERT_TRUE(frame->OpenSessionFile(path)); // as the box says
    ASSERT_TRUE(WaitFor([&] { return State().GetDisplayStore()->GetFrameMarkerText(movie, 3) == "darker"; }));
    frame->RunCommand(Command_SaveSession);
    EXPECT_THAT(ReadWholeFile(path).value_or(""),
                testing::AllOf(testing::HasSubstr("darker"), testing::HasSubstr("warmer")));

    ASSERT_TRUE(WriteWholeFile(path, annas));
    const AnswerDialog replaced(changed, "Replace");
    frame->RunCommand(Command_SaveSession);
    EXPECT_THAT(ReadWholeFile(path).value_or(""), testing::HasSubstr("warmer"));
}

TEST_F(SessionFiles, ThatAColleagueSavesWhileAScriptRunsAreNotReplacedUnaskedEither)
{
    const std::string path = Path("monday.qvj"), theirs = Path("theirs.qvj");
    ASSERT_TRUE(controller->GetOperations().SaveSession(theirs));
    UserScript colleague =
        MakeScript("colleague", "sh -c 'mv " + theirs + " " + path + "'", SavedSessionEvent);
    colleague.SetBlocking(true);
    Preferences::GetInstance().userScripts = {colleague};
    State().sessionFilePath = path;
    application.busyBoxWaits = true;
    frame->RunCommand(Command_SaveSession);
    ASSERT_FALSE(FileExists(theirs));
    const AnswerDialog cancelled("Somebody else has saved this session file meanwhile.", "Cancel");
    frame->RunCommand(Command_SaveSession);
    EXPECT_TRUE(cancelled.IsDone());
}

TEST_F(SessionFiles, AFailedSaveKeepsTheSessionUnsavedAndItsUserHere)
{
    State().SetUserData("new");
    EXPECT_FALSE(controller->GetOperations().SaveSession("/nowhere/at/all.qvj"));
    EXPECT_FALSE(State().IsSaved());
    EXPECT_TRUE(State().NeedsSaving());

    for (const auto& [isOffline, save] : {std::pair(true, "Save"), {false, "Yes"}}) {
        State().phase = isOffline ? SessionPhase::Local : SessionPhase::Live;
        State().sessionFilePath = "/nowhere/at/all.qvj";
        std::string message;
        std::optional<InDialog> failure;
        const InDialog unsaved([&, answer = save](wxDialog& question) {
            Click(FindButton(question, answer));
            WaitFor([&] { return !question.IsModal(); });
            failure.emplace([&](wxDialog& box) { message = GetShownTexts(box); });
        });
        EXPECT_FALSE(frame->AskToSaveSession());
        EXPECT_THAT(message, testing::HasSubstr("could not be saved")) << save;
    }
}

/// The box that tells of a new file waits for the user, while the others go on drawing.
TEST_F(SessionFiles, WhoLeavesIsAskedAgainAboutWhatHasComeSinceTheSave)
{
    State().SetUserData("new");
    const AnswerDialog unsaved("Unsaved Session", "Save");
    const AnswerFileDialog choose(Path("review.qvj"));
    const InDialog told([&](wxDialog& box) {
        State().SetUserData("newer");
        Click(FindButton(box, "OK"));
    });
    const AnswerDialog unsavedAgain("Unsaved Session", "Save");
    EXPECT_TRUE(frame->AskToSaveSession());
    EXPECT_THAT(ReadWholeFile(Path("review.qvj")).value_or(""), testing::HasSubstr("newer"));
}

TEST_F(SessionFiles, AreNotReplacedByASessionThatOthersHaveEmptiedBesideTheQuestion)
{
    const std::string path = Path("review.qvj");
    ASSERT_TRUE(controller->GetOperations().SaveSession(path));
    const std::optional<std::string> saved = ReadWholeFile(path);
    State().sessionFilePath = path;
    State().SetUserData("new");
    const InDialog unsaved([&](wxDialog& question) {
        State().SetUserData("");
        controller->GetOperations().RemoveMovies({0});
        Click(FindButton(question, "Save"));
    });
    const AnswerDialog nothing("There is nothing to save any more.", "OK");
    EXPECT_FALSE(frame->AskToSaveSession());
    EXPECT_EQ(ReadWholeFile(path), saved);
}

TEST_F(SessionFiles, AreNotReplacedByASessionThatOthersHaveEmptiedWhileANameWasChosen)
{
    const std::string path = Path("review.qvj");
    ASSERT_TRUE(controller->GetOperations().SaveSession(path));
    const std::optional<std::string> saved = ReadWholeFile(path);
    const AnswerFileDialog choose(path);
    const InDialog replace([&](wxDialog& question) {
        controller->GetOperations().RemoveMovies({0});
        Click(FindButton(question, "Yes"));
    });
    const AnswerDialog nothing("There is nothing to save any more.", "OK");
    frame->RunCommand(Command_SaveSessionAs);
    EXPECT_EQ(ReadWholeFile(path), saved);
}

TEST_F(SessionFiles, AreNotOpenedWhenTheRightHasGoneWhileOneWasChosen)
{
    const std::string path = Path("review.qvj");
    ASSERT_TRUE(controller->GetOperations().SaveSession(path));
    controller->GetOperations().RemoveMovies({0});
    State().phase = SessionPhase::Live;
    State().isOwner = false;
    const AnswerFileDialog choose(path);
    frame->CallAfter([this] { State().guestsLocked = true; });
    frame->RunCommand(Command_OpenSession);
    EXPECT_EQ(State().playList.GetPlayListSize() + State().playList.CopyPendingEntries().size(), 0u);
}

TEST_F(SessionFiles, AreOfferedAlsoWithTheirEndingInCapitals)
{
    wxString wildcard;
    const InDialog choose([&](wxDialog& dialog) {
        wildcard = dynamic_cast<wxFileDialog&>(dialog).GetWildcard();
        dialog.EndModal(wxID_CANCEL);
    });
    frame->RunCommand(Command_OpenSession);
    EXPECT_TRUE(wildcard.Contains(L"*.QVJ")) << wildcard;
}

TEST_F(SessionFiles, EndTheStartDialogAlsoWhenTheSessionHadItemsBefore)
{
    const std::string path = Path("review.qvj");
    ASSERT_TRUE(controller->GetOperations().SaveSession(path));
    std::optional<AnswerFileDialog> choose;
    const InDialog start([&](wxDialog& dialog) {
        Click(Find<wxRadioButton>(dialog, "Load Session"));
        choose.emplace(path);
        Click(FindButton(dialog, "Continue"));
        WaitFor([&] { return !dialog.IsModal(); });
    });
    frame->RunLoginDialog("");
}

TEST_F(SessionFiles, AreWrittenByThemselvesUntilItWorks)
{
    AutoSave& autoSave = frame->GetAutoSave();
    Preferences::GetInstance()->AutoSave = true;
    const std::string path = GetCopyPath();
    const std::string folder = GetParentDirectory(path);
    std::filesystem::remove_all(folder);
    ASSERT_TRUE(WriteWholeFile(folder, "in the way"));
    State().SetUserData("new");
    autoSave.SaveIfChanged();
    const std::string failure = "The session could not be saved automatically.";
    WaitFor([&] { return GetShownTexts(*frame).find(failure) != std::string::npos; });
    EXPECT_TRUE(State().NeedsSaving());
    controller->GetStatusText().SetStatusText("");
    EXPECT_THAT(GetShownTexts(*frame), testing::HasSubstr(failure)) << "not for five seconds only";

    std::filesystem::remove(folder);
    autoSave.ApplyPreferences();
    State().SetUserData("newer"); // while that is being written
    WaitFor(
        [&] { return FileExists(path) && GetShownTexts(*frame).find("Auto saving") == std::string::npos; });
    EXPECT_TRUE(State().NeedsSaving());
    EXPECT_THAT(GetShownTexts(*frame), testing::Not(testing::HasSubstr(failure)));
}

TEST_F(SessionFiles, AFailedCopyIsForgottenWhenTheUserHasSavedTheSession)
{
    Preferences::GetInstance()->AutoSave = true;
    ASSERT_TRUE(WriteWholeFile(Path("saved"), "in the way"));
    AutoSave& autoSave = frame->GetAutoSave();
    State().SetUserData("new");
    autoSave.SaveIfChanged();
    ASSERT_TRUE(WaitFor([&] { return !autoSave.DescribeFailure().empty(); }));
    autoSave.SaveIfChanged();
    EXPECT_NE(autoSave.DescribeFailure(), "") << "nothing is safe while it is tried again";
    autoSave.FinishWithin(std::chrono::seconds(30));
    ASSERT_TRUE(controller->GetOperations().SaveSession(Path("review.qvj")));
    EXPECT_EQ(autoSave.DescribeFailure(), "");
    State().SetUserData("newer");
    EXPECT_EQ(autoSave.DescribeFailure(), "") << "nobody has tried to save that";
}

TEST_F(SessionFiles, ThatAreWrittenByThemselvesOutlastTheRemovalOfEverything)
{
    AutoSave autoSave(*frame);
    State().SetUserData("new");
    autoSave.SaveIfChanged();
    ASSERT_TRUE(WaitFor([&] { return !State().NeedsSaving(); }));
    controller->GetOperations().RemoveMovies({0});
    autoSave.SaveIfChanged();
    EXPECT_THAT(GetShownTexts(*frame), testing::Not(testing::HasSubstr("Auto saving session...")));
    autoSave.FinishWithin(std::chrono::seconds(30));
    EXPECT_TRUE(autoSave.PrepareCopy()()) << "who quits while a disk is silent";
    const std::string path = GetCopyPath();
    EXPECT_THAT(ReadWholeFile(path).value_or(""), testing::HasSubstr("test_video_1.mov"));
}

/// Everything has been removed by mistake, and the last copy brings it back. Colleagues look for the session
/// in its own file.
TEST_F(SessionFiles, ThatAreWrittenByThemselvesAreNotTheSessionsOwn)
{
    const std::string own = Path("review.qvj"), copy = GetCopyPath();
    ASSERT_TRUE(controller->GetOperations().SaveSession(own));
    State().sessionFilePath = own;
    State().SetUserData("new");
    ASSERT_TRUE(AutoSave(*frame).PrepareCopy()());
    controller->GetOperations().RemoveMovies({0});
    ASSERT_TRUE(frame->OpenSessionFile(copy));
    controller->GetOperations().FinishOpening();
    EXPECT_FALSE(State().IsSaved());
    EXPECT_EQ(State().sessionFilePath, own);
}

/// The file dialog selects "review" alone, so its ending stays behind the name that is typed.
TEST_F(SessionFiles, GetTheirEndingOnce)
{
    State().sessionFilePath = Path("review.qvj");
    const AnswerFileDialog choose(Path("anna.qvj.qvj"));
    const AnswerDialog saved("The session saved correctly.", "OK");
    frame->RunCommand(Command_SaveSessionAs);
    EXPECT_EQ(State().sessionFilePath, Path("anna.qvj"));
    EXPECT_TRUE(FileExists(Path("anna.qvj")));
}

TEST_F(SessionFiles, AreSavedByTheirKeyWhileTheItemIsMissing)
{
    AddFilm(1, Demo("test_video_2.mov"));
    StoredItem(State().playList, 1).fullPathFileName.clear();
    frame->UpdateUserInterface();
    frame->FocusPicture();
    Type(WXK_PAGEDOWN);
    ASSERT_TRUE(WaitFor([&] { return State().currentMovieIndex.load() == 1; }));
    ASSERT_FALSE(frame->IsMediaOpen());
    State().sessionFilePath = Path("review.qvj");
    Type('S', wxMOD_CONTROL);
    EXPECT_TRUE(WaitFor([&] { return FileExists(Path("review.qvj")); }));
    Type(WXK_PAGEUP);
    EXPECT_TRUE(WaitFor([&] { return frame->IsMediaOpen(); }));
}

TEST_F(SessionFiles, AnItemThatIsFoundLateIsNotOpenedAfterAnotherOne)
{
    std::filesystem::copy_file(Demo("test_video_2.mov"), Path("late.mov"));
    AddFilm(1, Path("late.mov"));
    AddFilm(2, Demo("test_video_1.mov"));
    StoredItem(State().playList, 1).hash = ComputeFileFingerprint(Path("late.mov"));
    StoredItem(State().playList, 1).fullPathFileName.clear();
    Preferences::GetInstance()->LastDirectory = GetTempDirectory();
    std::promise<void> diskAnswers;
    probe.onProbe = [answered = diskAnswers.get_future().share()] { answered.wait(); };

    frame->GetMediaWork().OpenMovie(1);
    frame->GetMediaWork().OpenMovie(2);
    diskAnswers.set_value();
    ASSERT_TRUE(WaitFor([&] { return !State().playList.GetEntry(1).fullPathFileName.empty(); }));
    EXPECT_EQ(State().currentMovieIndex.load(), 2);
}

TEST_F(SessionFiles, KeepThePathOfAFilmWhoseDiskHasGoneMeanwhile)
{
    std::filesystem::copy_file(Demo("test_video_2.mov"), Path("away.mov"));
    AddFilm(1, Path("away.mov"));
    std::filesystem::remove(Path("away.mov"));
    controller->GetOperations().SelectMovie(1);
    ASSERT_FALSE(frame->IsMediaOpen());
    ASSERT_TRUE(controller->GetOperations().SaveSession(Path("review.qvj")));
    EXPECT_THAT(ReadWholeFile(Path("review.qvj")).value_or(""), testing::HasSubstr(Path("away.mov")));
}

TEST_F(SessionFiles, AddingGoesOnAfterAnErrorInTheWorker)
{
    WriteWholeFile(Path("still.png"), "a picture");
    probe.onProbe = [] { throw std::runtime_error("no memory"); };
    {
        const AnswerDialog told("Invalid files detected.", "OK");
        frame->AddMovies({Path("still.png")}, "");
        EXPECT_TRUE(WaitFor([&] { return told.IsDone() && !frame->IsWorking(); }));
    }

    probe.onProbe = [] {};
    frame->AddMovies({Demo("test_video_2.mov"), Demo("test_image.jpg")}, "");
    frame->FinishAddingMovies();
    EXPECT_TRUE(State().HasMovieNamed("test_image.jpg"));
}
