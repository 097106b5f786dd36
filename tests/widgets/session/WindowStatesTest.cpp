// What the session window shows and asks as the session changes.
#include "common/annotations/CircleDisplayEntry.h"
#include "common/foundations/Encodings.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/StatusTextOperations.h"
#include "common/protocol/OfflineRoom.h"
#include "common/protocol/SignalCentre.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/SafeStreamAccount.h"
#include "tests/support/PretendedTransfer.h"
#include "tests/support/SessionWindow.h"
#include "widgets/media/MediaBase.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/MovieBackgroundPanel.h"
#include "widgets/session/SidePanel.h"

#include <filesystem>
#include <thread>
#include <wx/choice.h>
#include <wx/menu.h>
#include <wx/slider.h>
#include <wx/statline.h>
#include <wx/vlbox.h>

#include <fcntl.h>
#include <gtk/gtk.h>
#include <unistd.h>

using testing::HasSubstr;

TEST_F(SessionWindow, AControlOfTheBarComesBackWithItsCommandAfterPlaying)
{
    EXPECT_FALSE(frame->StateOf(Command_ZoomTool).enabled);
    EXPECT_TRUE(frame->StateOf(Command_PencilTool).enabled);
    AddFilm(0, Demo("test_video_1.mov"));
    const wxWindow& chooser = *frame->FindWindow(Command_ChooseTool);
    const wxWindow& notes = Find(*frame, "Notes");
    frame->Attach(Command_ShowNotes, {[&] { return CommandState{frame->MayDrawNow()}; }, {}});
    frame->RunCommand(Command_Play);
    frame->UpdateUserInterface();
    EXPECT_TRUE(chooser.IsEnabled());
    EXPECT_FALSE(notes.IsEnabled());
    communication.Say("other", "STATE;0;5");
    EXPECT_TRUE(notes.IsEnabled());
}

/// Its user writes a mail while somebody else goes to an item that is missing here.
TEST_F(SessionWindow, AnotherItemLeavesTheKeysToTheWindowThatHasThem)
{
    AddFilm(0, Demo("test_video_1.mov"));
    wxFrame mail(nullptr, wxID_ANY, wxS("Mail"));
    ShowWindow(mail);
    SessionState& state = *controller->GetState();
    state.playList.AddRemoteMovies({{-1, "missing.mov", "hash", 1}});
    controller->SelectMovieAtFrame(1, 0);
    RunFor(300);
    EXPECT_TRUE(mail.IsActive());
    EXPECT_FALSE(frame->GetMovieWindow().IsShown());
    mail.Hide();
    WaitFor([&] { return frame->IsActive() && wxWindow::FindFocus(); });
}

TEST_F(SessionWindow, AFilmWhoseDiskGoesAwayIsMissingForTheOthersTooAndComesBackWithIt)
{
    using testing::AllOf, testing::Contains, testing::Not;
    const TestFolder home;
    std::filesystem::create_directory(home / "stick");
    const std::string film = home / "stick/another name.mov";
    std::filesystem::copy_file(Demo("test_video_2.mov"), film);
    AddFilm(0, Demo("test_video_1.mov"));
    AddFilm(1, film);
    MovieListEntry& item = StoredItem(controller->GetState()->playList, 1);
    item.fileName = "as the others call it.mov";
    item.AcceptCopy({ComputeFileFingerprint(film)});
    item.usersWhoHaveLocatedThis = {"key@rooms/me", "key@rooms/other"};

    std::filesystem::rename(home / "stick", home / "away");
    controller->GetOperations().SelectMovie(1);
    EXPECT_FALSE(frame->IsMediaOpen());
    EXPECT_THAT(TakeLines(), Contains("MOVIE_UNLOCATED;1"));
    EXPECT_THAT(item.usersWhoHaveLocatedThis, testing::ElementsAre("key@rooms/other"));

    wxFrame files(nullptr, wxID_ANY, wxS("Files"));
    const auto comeBack = [&] {
        ShowWindow(files);
        files.Hide();
        WaitFor([&] { return frame->IsActive(); });
    };
    comeBack();
    RunFor(300);
    EXPECT_THAT(TakeLines(), Not(Contains(HasSubstr("LOCATED")))) << "nothing has changed";
    std::filesystem::rename(home / "away", home / "stick");
    comeBack();
    EXPECT_TRUE(WaitFor([&] { return frame->IsMediaOpen(); }));
    EXPECT_THAT(TakeLines(), AllOf(Contains("MOVIE_LOCATED;1"), Not(Contains("MOVIE_UNLOCATED;1"))));
}

/// As when a drive or the connection to it goes: no file that was opened before can be read any more.
static void BreakOpenFiles(const std::string& folder)
{
    const int instead = open("/", O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    for (const auto& file : std::filesystem::directory_iterator("/proc/self/fd")) {
        std::error_code closed;
        if (std::filesystem::read_symlink(file, closed).string().starts_with(folder))
            dup2(instead, std::stoi(file.path().filename()));
    }
    close(instead);
}

/// It stood still on another frame than the others saw, and nobody was told.
TEST_F(SessionWindow, AFilmWhoseDiskFailsWhileItIsShownIsOpenedAnewOrMissing)
{
    const TestFolder home;
    std::filesystem::create_directory(home / "stick");
    std::filesystem::copy_file(Demo("test_video_1.mov"), home / "stick/a.mov");
    AddFilm(0, home / "stick/a.mov");
    MovieListEntry& item = StoredItem(controller->GetState()->playList, 0);
    item.AcceptCopy({ComputeFileFingerprint(item.fullPathFileName)});
    item.usersWhoHaveLocatedThis = {"key@rooms/me"};
    const auto isShown = [&](int number) {
        const MediaBase* const media = frame->GetMovieWindow().GetMediaHolder().GetMedia(0);
        return media && frame->IsMediaOpen() && media->GetFrameBuffer().frame == number;
    };
    const auto follow = [&](int number) {
        communication.Say("other", "STATE;0.000000;" + std::to_string(number));
    };
    // So near to the beginning nothing is kept of what lies before, and the end has not been read yet.
    constexpr int near = 5, far = 230;
    follow(near);
    ASSERT_TRUE(WaitFor([&] { return isShown(near); }));

    BreakOpenFiles(home / "stick");
    follow(far);
    EXPECT_TRUE(WaitFor([&] { return isShown(far); })) << "the drive is back";

    follow(near);
    ASSERT_TRUE(WaitFor([&] { return isShown(near); }));
    TakeLines();
    std::filesystem::rename(home / "stick", home / "away"); // first, or a thread may open the film in between
    BreakOpenFiles(home / "away");
    follow(far);
    EXPECT_TRUE(WaitFor([&] { return !frame->IsMediaOpen(); }));
    EXPECT_THAT(TakeLines(), testing::Contains("MOVIE_UNLOCATED;0"));
    std::filesystem::rename(home / "away", home / "stick");
    controller->GetLocator().GetReturnedFiles().Take(controller->GetState()->playList.GetPlayList());
    EXPECT_TRUE(WaitFor([&] { return isShown(far); }));
}

TEST_F(SessionWindow, ASequenceAndAComparisonLackTheFilmWhoseDiskIsAway)
{
    const TestFolder home;
    std::filesystem::create_directory(home / "stick");
    const std::string film = home / "stick/sh0020.mov";
    std::filesystem::copy_file(Demo("test_video_2.mov"), film);
    AddFilm(0, Demo("test_video_1.mov"));
    AddFilm(1, film);
    OrderedMovieList& playList = controller->GetState()->playList;
    StoredItem(playList, 1).AcceptCopy({ComputeFileFingerprint(film)});
    StoredItem(playList, 1).usersWhoHaveLocatedThis = {"key@rooms/me"};
    playList.UpdateAllSequenceCrcs();
    const std::string members = playList.GetEntry(1).sequenceCrc + "," + playList.GetEntry(0).sequenceCrc;
    playList.AddRemoteMovies({{-1, "cut.ref" + members + ".ref", "", 2}});
    playList.SetPlayList({0, 1, 2});

    const auto loseAndFind = [&](const std::function<void()>& open, const std::function<bool()>& isShown) {
        std::filesystem::rename(home / "stick", home / "away");
        TakeLines();
        open();
        EXPECT_FALSE(isShown());
        EXPECT_THAT(TakeLines(), testing::Contains("MOVIE_UNLOCATED;1"));
        std::filesystem::rename(home / "away", home / "stick");
        EXPECT_TRUE(WaitFor(isShown)) << "nobody has to ask for it";
    };
    SessionOperations& operations = controller->GetOperations();
    loseAndFind([&] { operations.SelectMovie(2); }, [&] { return frame->IsMediaOpen(); });
    const int frameCount = frame->GetFrameCount();
    loseAndFind([&] { communication.Say("ben", "MOVIE_HANDLE;1;5;10"); },
                [&] { return frame->GetFrameCount() == frameCount - 15; });
    operations.SelectMovie(0);
    operations.LinkMovies(0, 1);
    ASSERT_TRUE(frame->HasSecondaryMedia());
    loseAndFind([&] { operations.ReloadCurrentMovie(); }, [&] { return frame->HasSecondaryMedia(); });
}

/// A sequence of two films is shown, as item 2.
struct CutWindow : SessionWindow {
    CutWindow()
    {
        AddFilm(0, Demo("test_video_1.mov"));
        AddFilm(1, Demo("test_video_2.mov"));
        OrderedMovieList& playList = controller->GetState()->playList;
        playList.UpdateAllSequenceCrcs();
        name = "cut.ref" + playList.GetEntry(0).sequenceCrc + "," + playList.GetEntry(1).sequenceCrc + ".ref";
        playList.AddRemoteMovies({{-1, name, "", 2}});
        playList.SetPlayList({0, 1, 2});
        controller->GetOperations().SelectMovie(2);
    }

    const MovieListEntry& Cut() { return StoredItem(controller->GetState()->playList, 2); }

    std::string name;
};

/// Everybody talks about a picture while one of them trims and reorders the films.
TEST_F(CutWindow, ASequenceThatIsEditedStaysAtThePictureThatIsLookedAt)
{
    SessionState& state = *controller->GetState();
    SessionOperations& operations = controller->GetOperations();
    const std::string first = state.playList.GetEntry(0).sequenceCrc,
                      second = state.playList.GetEntry(1).sequenceCrc;
    const int length = state.playList.GetEntry(0).totalFrames;
    operations.SetPlayState(0, length + 20);
    const auto getPlace = [&] {
        const auto [movie, number] = controller->GetMedia().SequenceFrameToMovie(frame->GetCurrentFrame());
        return FrameIdentifier{movie, number};
    };
    ASSERT_TRUE((getPlace() == FrameIdentifier{1, 20}));

    const struct {
        const char* name;
        std::function<void()> change;
        FrameIdentifier place;
        int frame;
        bool isOwn = true;
    } cases[] = {
        {"film before it trimmed", [&] { operations.SetMovieHandles(0, 5, 10); }, {1, 20}, length + 5},
        {"trimmed by a colleague",
         [&] { communication.Say("ben", "MOVIE_HANDLE;0;5;0"); },
         {1, 20},
         length + 15,
         false},
        {"reordered",
         [&] { operations.SetSequenceName(2, "cut.ref" + second + "," + first + ".ref"); },
         {1, 20},
         20},
        {"cut away", [&] { operations.SetMovieHandles(1, 30, 0); }, {1, 30}, 0},
        {"film removed",
         [&] { operations.SetSequenceName(2, "cut.ref" + first + ".ref"); },
         {0, 5},
         0,
         false},
    };
    for (const auto& [name, change, place, number, isOwn] : cases) {
        TakeLines();
        change();
        EXPECT_TRUE(getPlace() == place) << name;
        EXPECT_EQ(frame->GetCurrentFrame(), number) << name;
        EXPECT_EQ(state.playList.GetEntry(2).lastDisplayedFrame, number) << name;
        const std::string told = "STATE;0.000000;" + std::to_string(number);
        EXPECT_EQ(testing::Value(TakeLines(), testing::Contains(testing::HasSubstr(told))), isOwn) << name;
    }
}

/// The former cut stayed on the screen, where the others' frame numbers mean other pictures.
TEST_F(CutWindow, ASequenceThatGetsAFilmWhichIsMissingHereIsMissingUntilItIsThere)
{
    ASSERT_TRUE(frame->IsMediaOpen());
    OrderedMovieList& playList = controller->GetState()->playList;
    playList.AddRemoteMovies({{-1, "sh020_v002.mov", "16#new", 3}});
    playList.SetPlayList({0, 1, 2, 3});
    playList.UpdateAllSequenceCrcs();
    TakeLines();
    communication.Say("ben", "MOVIE_RELOCATE;2;\"cut.ref" + playList.GetEntry(0).sequenceCrc + "," +
                                 playList.GetEntry(3).sequenceCrc + ".ref\"");
    EXPECT_FALSE(frame->IsMediaOpen());
    EXPECT_THAT(TakeLines(), testing::Contains("MOVIE_UNLOCATED;2"));
    communication.Say("ben", "STATE;0;30");
    communication.Say("ben", "MOVIE_RELOCATE;2;\"" + name + "\"");
    EXPECT_TRUE(WaitFor([&] { return frame->IsMediaOpen() && frame->GetCurrentFrame() == 30; }));
    EXPECT_THAT(TakeLines(), testing::Contains("MOVIE_LOCATED;2"));
}

TEST_F(CutWindow, TheSelectionStaysAtItsPicturesWhenAFilmIsTrimmed)
{
    SessionOperations& operations = controller->GetOperations();
    const int whole = Cut().totalFrames, cut = controller->GetState()->playList.GetEntry(0).totalFrames;
    const auto expect = [&](int in, int out, const char* what) {
        EXPECT_EQ(Cut().inFrame, in) << what;
        EXPECT_EQ(Cut().outFrame, out) << what;
    };
    TakeLines();
    operations.SetMovieHandles(0, 5, 0);
    expect(0, whole - 6, "no selection");
    EXPECT_THAT(TakeLines(),
                testing::Contains("SET_MOVIE_PLAY_RANGE;2;0;" + std::to_string(whole - 6) + ";1"))
        << "whoever joins would take the former end for that of a selection";
    operations.SetMovieHandles(0, 0, 0);
    expect(0, whole - 1, "none before a film that becomes longer");
    operations.SetMoviePlayRange(cut + 3, cut + 3, true);
    operations.SetMovieHandles(0, 5, 0);
    expect(cut - 2, cut - 2, "a single frame");
    operations.SetMovieHandles(0, 0, 0);

    operations.SetMoviePlayRange(cut - 10, cut + 20, true);
    TakeLines();
    operations.SetMovieHandles(0, 5, 0);
    expect(cut - 15, cut + 15, "film before it");
    EXPECT_THAT(TakeLines(), testing::Contains("SET_MOVIE_PLAY_RANGE;2;" + std::to_string(cut - 15) + ";" +
                                               std::to_string(cut + 15) + ";1"));
    operations.SetMovieHandles(0, 5, 10);
    expect(cut - 16, cut + 5, "its beginning");
    operations.SetMovieHandles(1, 30, 0);
    operations.SetMoviePlayRange(cut - 10, cut - 5, true);
    operations.SetMovieHandles(1, 60, 0);
    expect(0, Cut().totalFrames - 1, "all of it");

    operations.SetMovieHandles(1, 0, 0);
    operations.SetMoviePlayRange(cut - 10, cut + 20, true);
    operations.SelectMovie(0);
    operations.SetMovieHandles(0, 25, 0);
    operations.SelectMovie(2);
    expect(cut - 20, cut + 10, "while another item is shown");
    operations.SelectMovie(0);
    communication.Say("ben", "MOVIE_HANDLE;0;100;0");
    operations.SelectMovie(2);
    EXPECT_LT(Cut().outFrame, Cut().totalFrames) << "behind the end nothing would be played";
}

/// Whoever opened it, as when joining, saw the selection's last frame, and the others what they talked about.
TEST_F(CutWindow, OpensAtAFrameBehindTheSelection)
{
    SessionOperations& operations = controller->GetOperations();
    operations.SetMoviePlayRange(5, 10, true);
    operations.SetPlayState(0, 30);
    operations.ReloadCurrentMovie();
    EXPECT_EQ(frame->GetCurrentFrame(), 30);
}

TEST_F(CutWindow, TheWholeOfASequenceIsWhatIsLeftOfIt)
{
    const int announced = Cut().totalFrames;
    StoredItem(controller->GetState()->playList, 2).remoteInfo.totalFrames = announced;
    controller->GetOperations().SetMovieHandles(0, 50, 0);
    frame->RunCommand(Command_ClearSelection);
    EXPECT_EQ(Cut().outFrame, announced - 51);
}

TEST_F(SessionWindow, AFilmWhoseDiskHasGoneIsShownFromTheCopyThatIsKnown)
{
    const TestFolder home;
    for (const char* const folder : {"stick", "copies"}) {
        std::filesystem::create_directory(home / folder);
        std::filesystem::copy_file(Demo("test_video_1.mov"), home / folder + "/sh0010.mov");
        std::filesystem::copy_file(Demo("test_video_2.mov"), home / folder + "/sh0020.mov");
    }
    AddFilm(0, home / "copies/sh0010.mov");
    AddFilm(1, home / "stick/sh0020.mov");
    MovieListEntry& item = StoredItem(controller->GetState()->playList, 1);
    item.hash = ComputeFileFingerprint(item.fullPathFileName);
    std::filesystem::remove_all(home / "stick");
    controller->GetOperations().SelectMovie(1);
    EXPECT_TRUE(WaitFor([&] { return frame->IsMediaOpen(); }));
    EXPECT_EQ(item.fullPathFileName, home / "copies/sh0020.mov");
}

TEST_F(SessionWindow, SubmenusOpenWithoutAnythingToChoose)
{
    frame->ShowSessionWindow();
    const auto isEnabled = [&](int id) { return frame->GetMenuBar()->FindItem(id)->IsEnabled(); };
    EXPECT_FALSE(isEnabled(Command_SaveCurrentFrame));
    EXPECT_TRUE(isEnabled(Command_SaveFramesMenu) && isEnabled(Command_RunScriptMenu));
    EXPECT_FALSE(isEnabled(Command_PixelAspectMenu));
    EXPECT_FALSE(isEnabled(Command_LayersMenu)) << "it is empty";
    testing::internal::CaptureStderr();
    EXPECT_FALSE(frame->StateOf(Command_LocateCurrentMedia).enabled);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST_F(SessionWindow, ATimedStatusTextGoesAlsoOffLine)
{
    controller->GetState()->phase = SessionPhase::Local;
    controller->GetStatusText().SetStatusText("Done.");
    EXPECT_THAT(GetShownTexts(*frame), HasSubstr("Done."));
    WaitFor([&] { return GetShownTexts(*frame).find("Done.") == std::string::npos; });
}

TEST_F(SessionWindow, ACopyWithFewerFramesThanAnnouncedIsTold)
{
    AddFilm(0, Demo("test_video_1.mov"));
    for (const int announced : {0, 240, 300}) {
        StoredItem(controller->GetState()->playList, 0).remoteInfo.totalFrames = announced;
        controller->GetStatusText().SetStatusText("");
        EXPECT_EQ(GetShownTexts(*frame).find("has only 240 of its") != std::string::npos, announced == 300);
    }
}

TEST_F(SessionWindow, TheTitleNamesNoKeyWhileALogInIsTried)
{
    controller->SetSessionAddress(NewOfflineRoom());
    frame->UpdateUserInterface();
    EXPECT_EQ(frame->GetTitle(), L"Quorvane Offline");
}

TEST_F(SessionWindow, AFilmThatIsOpenedAnewPlaysOnAndAPausedOneStays)
{
    AddFilm(0, Demo("test_video_1.mov"));
    Preferences::GetInstance()->Looping = false;
    SessionOperations& operations = controller->GetOperations();
    operations.SetPlayState(0.25, 0);
    WaitFor([&] { return frame->GetCurrentFrame() >= 5; });
    TakeLines();
    operations.ReloadCurrentMovie();
    EXPECT_EQ(frame->GetPlaybackSpeed(), 0.25);
    EXPECT_GE(frame->GetCurrentFrame(), 5);
    EXPECT_THAT(TakeLines(), testing::IsEmpty());

    operations.SetPlayState(0, 30);
    operations.ReloadCurrentMovie();
    EXPECT_EQ(frame->GetPlaybackSpeed(), 0);
    EXPECT_EQ(frame->GetCurrentFrame(), 30);
}

TEST_F(SessionWindow, WithoutItsServerQuittingAsksAsOffLine)
{
    AddFilm(0, Demo("test_video_1.mov"));
    controller->GetState()->phase = SessionPhase::Closed;
    const AnswerDialog question("Unsaved Session", "Cancel");
    EXPECT_FALSE(frame->ConfirmLeaveSession());
}

TEST_F(SessionWindow, AFolderNamesItsGroupHoweverItIsWritten)
{
    controller->GetState()->phase = SessionPhase::Local;
    const TestFolder home;
    home.Put("shots/a.png", "");
    wxImage(8, 8).SaveFile(wxString::FromUTF8(home / "shots/a.png"));
    frame->AddMovies({home / "shots/"}, "");
    EXPECT_THAT(GetShownTexts(*frame), HasSubstr("Adding media..."));
    WaitFor([&] { return !frame->IsWorking(); });
    EXPECT_THAT(GetShownTexts(*frame), testing::Not(HasSubstr("Adding media...")));
    const OrderedMovieList& playList = controller->GetState()->playList;
    EXPECT_EQ(playList.GetGroups().size(), 1u);
    EXPECT_TRUE(playList.IsMovieInGroup("shots", 0));
}

TEST_F(SessionWindow, TheBarsAreInOrder)
{
    EXPECT_LT(Find<wxSlider>(*frame, "Volume").GetPosition().x, Find(*frame, "Mute").GetPosition().x);
    EXPECT_TRUE(Find<wxStaticLine>(*frame).IsShownOnScreen());
}

TEST_F(SessionWindow, TheGroundSaysWhyThereIsNoPicture)
{
    SessionState& state = *controller->GetState();
    const std::string name = std::string(2000, 'x') + ".mov";
    state.playList.AddRemoteMovies({{-1, name, "hash", 0}});
    state.playList.SetPlayList({0});
    controller->SelectMovieAtFrame(0, 0);
    const auto getText = [&] { return Find<MovieBackgroundPanel>(*frame).GetName().utf8_string(); };
    EXPECT_THAT(getText(), HasSubstr("Click here to locate " + name + "."));

    const auto account = std::make_shared<SafeStreamAccount>();
    account->processing = true;
    StoredItem(state.playList, 0).transferAccount = account;
    frame->UpdateUserInterface();
    EXPECT_THAT(getText(), HasSubstr("Waiting for transfer to SafeStream."));
}

TEST_F(SessionWindow, ASequenceNamesTheFilmThatItLacks)
{
    AddFilm(0, Demo("test_video_1.mov"));
    SessionState& state = *controller->GetState();
    state.playList.AddRemoteMovies({{-1, "sh0020.mov", "hash", 1}});
    state.playList.UpdateAllSequenceCrcs();
    const std::string members =
        state.playList.GetEntry(0).sequenceCrc + "," + state.playList.GetEntry(1).sequenceCrc;
    state.playList.AddRemoteMovies({{-1, "cut.ref" + members + ".ref", "", 2}});
    state.playList.SetPlayList({0, 1, 2});
    controller->SelectMovieAtFrame(2, 0);
    const auto getText = [&] { return Find<MovieBackgroundPanel>(*frame).GetName().utf8_string(); };
    EXPECT_THAT(getText(), HasSubstr("Click here to locate sh0020.mov."));

    const InDialog choose([&](wxDialog& dialog) {
        EXPECT_EQ(dynamic_cast<wxFileDialog&>(dialog).GetMessage(), L"Please locate sh0020.mov");
        dialog.EndModal(wxID_CANCEL);
    });
    frame->GetMediaWork().LocateCurrentMedia();
    WaitFor([&] { return choose.IsDone(); });   // it is looked for first
    StoredItem(state.playList, 1).hash.clear(); // only who has added it can find it
    frame->UpdateUserInterface();
    EXPECT_THAT(getText(), HasSubstr("missing.\nsh0020.mov"));
}

TEST_F(SessionWindow, MissingFilmsWhoseLongNamesDifferAtTheEndAreToldApart)
{
    auto& ground = Find<MovieBackgroundPanel>(*frame);
    const auto getLook = [&](const std::string& name) {
        ground.SetText("This media file is missing.", name);
        ground.Update();
        const wxImage picture = Grab(ground);
        return std::vector(picture.GetData(),
                           picture.GetData() + 3 * picture.GetWidth() * picture.GetHeight());
    };
    const std::string start(300, 'a');
    EXPECT_TRUE(getLook(start + "0010.mov") != getLook(start + "0020.mov"));
}

/// The list beside the full screen.
class SideList : public SessionWindow
{
protected:
    wxVListBox& OpenSideList()
    {
        AddFilm(0, Demo("test_video_1.mov"));
        AddFilm(1, Demo("test_video_2.mov"));
        frame->RunCommand(Command_FullScreen);
        frame->ToggleSidePanel();
        auto& list = Find<wxVListBox>(*frame);
        WaitFor([&] { return list.GetItemCount() == 2; });
        return list;
    }
};

TEST_F(SessionWindow, NoListOfRefusedFilesHoldsUpTheEnd)
{
    controller->GetState()->phase = SessionPhase::Local;
    const TestFolder folder;
    frame->AddMovies({folder.Put("broken.png", "no picture")}, "");
    std::this_thread::sleep_for(std::chrono::milliseconds(500)); // the worker gets as far as it can alone
    frame->GetMediaWork().End();                                 // an unexpected box fails the test
    EXPECT_EQ(controller->GetState()->playList.GetPlayListSize(), 0);
}

TEST_F(SessionWindow, QuittingAsksAboutRunningTransfers)
{
    AddFilm(0, Demo("test_video_1.mov"));
    controller->GetState()->phase = SessionPhase::Local;
    controller->GetState()->MarkSaved();
    const auto upload = std::make_shared<PretendedTransfer>(std::make_shared<FTPAccount>(), true);
    upload->AddFile("film.mov");
    upload->Start();
    StoredItem(controller->GetState()->playList, 0).transferStream = upload;
    const auto isAsked = [&] {
        const AnswerDialog question("Transfers are still running.", "Don't Quit");
        return !frame->ConfirmLeaveSession();
    };
    EXPECT_TRUE(isAsked());
    upload->Pause();
    EXPECT_TRUE(isAsked());
    upload->SetStatus(0, DataStreamStatus::Finished);
    EXPECT_TRUE(frame->ConfirmLeaveSession());

    const auto download = std::make_shared<PretendedTransfer>(std::make_shared<FTPAccount>());
    download->AddFile("new.mov");
    download->Start();
    MovieListEntry added; // from a server, and no item of the session yet
    added.transferStream = download;
    controller->GetState()->downloads.push_back(added);
    EXPECT_TRUE(isAsked());
    controller->GetState()->downloads.clear();
}

TEST_F(SessionWindow, ClosingTheSessionAsksAboutRunningTransfersToo)
{
    AddFilm(0, Demo("test_video_1.mov"));
    const auto upload = std::make_shared<PretendedTransfer>(std::make_shared<FTPAccount>(), true);
    upload->AddFile("film.mov");
    upload->Start();
    StoredItem(controller->GetState()->playList, 0).transferStream = upload;
    const AnswerDialog closing("Are you sure you want to close this session?", "Close");
    const AnswerDialog question("Transfers are still running.", "Stay");
    frame->RunCommand(Command_CloseSession);
    EXPECT_TRUE(controller->GetState()->IsInRoom());
}

TEST_F(SideList, ALockedGuestChoosesNoItem)
{
    wxVListBox& list = OpenSideList();
    controller->GetState()->isOwner = false;
    controller->GetState()->guestsLocked = true;
    TakeLines();
    wxCommandEvent open(wxEVT_LISTBOX_DCLICK, list.GetId());
    open.SetInt(1);
    list.HandleWindowEvent(open);
    frame->RunCommand(Command_ChooseMedia);
    EXPECT_THAT(TakeLines(), testing::IsEmpty());
}

/// Else they would remove items from a group that they do not show.
TEST_F(SideList, TheWindowsOfThePlaylistHearOfTheChosenGroup)
{
    struct Panel : ISessionPanel {
        void OnSessionChange(SessionChange) override { group = state->playList.GetCurrentGroupName(); }
        void HidePanel() override {}
        std::shared_ptr<SessionState> state;
        std::string group;
    } panel;
    OpenSideList();
    panel.state = controller->GetState();
    frame->Attach(panel);
    for (const char* const group : {"shots", "assets"}) {
        panel.state->playList.AddGroup(group);
        panel.state->playList.SetGroupMovies(group, {0});
    }
    Find<SidePanel>(*frame).RequestRefresh();
    auto& groups = Find<wxChoice>(Find<SidePanel>(*frame));
    WaitFor([&] { return groups.GetCount() == 3; });
    ChooseItem(groups, "shots");
    EXPECT_EQ(panel.group, "shots");

    frame->RunCommand(Command_LeaveFullScreen);
    const InPopupMenu menu({"\u2022 assets", "test_video_1.mov"});
    frame->RunCommand(Command_ChooseMedia);
    EXPECT_EQ(panel.group, "assets");
}

/// Films often have one name in a folder for each shot.
TEST_F(SessionWindow, TheMenuOfTheMediaTellsFilmsOfOneNameApart)
{
    SessionState& state = *controller->GetState();
    state.playList.AddRemoteMovies({{-1, "comp.mov", "a", 0}, {-1, "comp.mov", "b", 1}});
    state.playList.SetPlayList({0, 1});
    StoredItem(state.playList, 0).missingFilePath = "/shots/sh110/comp.mov";
    StoredItem(state.playList, 1).missingFilePath = "/shots/sh120/comp.mov";
    const InPopupMenu menu({"comp.mov (sh120)"});
    frame->RunCommand(Command_ChooseMedia);
    EXPECT_EQ(state.currentMovieIndex, 1);
}

/// The toolkit would need seconds for a menu of them all.
TEST_F(SessionWindow, TheMenuOfVeryManyItemsHasThemInHundreds)
{
    SessionState& state = *controller->GetState();
    std::vector<NewMovieRecord> records;
    std::vector<MovieIndex> order;
    for (int number = 0; number < 250; ++number) {
        order.push_back(MovieIndex::FromNumber(number));
        records.push_back({-1, FormatText("shot%03d.mov", number), std::to_string(number), order.back()});
    }
    state.playList.AddRemoteMovies(records);
    state.playList.SetPlayList(order);
    controller->GetOperations().SelectMovie(order[120]);

    const InPopupMenu menu({"201 \u2013 250: shot200.mov ...", "shot249.mov"});
    frame->RunCommand(Command_ChooseMedia);
    EXPECT_EQ(state.currentMovieIndex, order[249]);
    ASSERT_EQ(menu.entries.size(), 103u);
    EXPECT_EQ(menu.entries[1], "1 \u2013 100: shot000.mov ...");
    EXPECT_EQ(menu.entries[2], "shot100.mov");
}

TEST_F(SideList, ItsGroupsStayOpenWhileSomebodyAddsMedia)
{
    OpenSideList();
    controller->GetState()->playList.AddGroup("shots");
    Find<SidePanel>(*frame).RequestRefresh();
    auto& groups = Find<wxChoice>(Find<SidePanel>(*frame));
    WaitFor([&] { return groups.GetCount() == 2; });
    GtkTreeModel* const rows = gtk_combo_box_get_model(GTK_COMBO_BOX(groups.GetHandle()));
    int removed = 0;
    const gulong counting =
        g_signal_connect_swapped(rows, "row-deleted", G_CALLBACK(+[](int* count) { ++*count; }), &removed);
    AddFilm(2, Demo("test_image.jpg"));
    Find<SidePanel>(*frame).RequestRefresh();
    WaitFor([&] { return Find<wxVListBox>(*frame).GetItemCount() == 3; });
    EXPECT_EQ(removed, 0) << "an open list would close";
    g_signal_handler_disconnect(rows, counting); // the window removes them all when it closes
}

TEST_F(SideList, EitherEnterKeyOpensTheChosenItem)
{
    wxVListBox& list = OpenSideList();
    const auto press = [&](int row, int code) {
        list.SetSelection(row);
        wxKeyEvent key(wxEVT_KEY_DOWN);
        key.m_keyCode = code;
        list.HandleWindowEvent(key);
        return controller->GetState()->currentMovieIndex.load();
    };
    EXPECT_EQ(press(1, WXK_RETURN), 1);
    EXPECT_EQ(press(0, WXK_NUMPAD_ENTER), 0);
}

TEST_F(SessionWindow, TheSideListIsRebuiltOnceAfterABurst)
{
    AddFilm(0, Demo("test_video_1.mov"));
    frame->RunCommand(Command_FullScreen);
    frame->ToggleSidePanel();
    OrderedMovieList& playList = controller->GetState()->playList;
    for (int number = 1; number < 50; ++number) { // no timer runs meanwhile
        playList.AddRemoteMovies({{-1, "far.mov", std::to_string(number), MovieIndex::FromNumber(number)}});
        std::vector<MovieIndex> order = playList.GetPlayList();
        if (order.size() == static_cast<size_t>(number))
            order.push_back(MovieIndex::FromNumber(number));
        playList.SetPlayList(order);
        Find<SidePanel>(*frame).RequestRefresh();
    }
    auto& list = Find<wxVListBox>(*frame);
    EXPECT_LT(list.GetItemCount(), 50u);
    WaitFor([&] { return list.GetItemCount() == 50; });
}

static std::unique_ptr<IDisplayEntry> MakeCircle()
{
    return std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0.5f, 0.5f, 0.6f, 0.6f}, 0xffffffff);
}

TEST_F(SessionWindow, NobodyIsAskedToSaveDrawingsThatWereUndone)
{
    AddFilm(0, Demo("test_video_1.mov"));
    SessionState& state = *controller->GetState();
    state.PushUndoRecord(state.AddDisplayEntry(0, 3, MakeCircle()));
    state.Undo({0, 3});
    frame->GetMediaWork().RemoveMovies({0});
    EXPECT_FALSE(state.playList.IsMovieIndexValid(0));
}

TEST_F(SessionWindow, WhatFollowsAnEmptiedSessionIsNotSavedOverIt)
{
    AddFilm(0, Demo("test_video_1.mov"));
    AddFilm(1, Demo("test_video_2.mov"));
    SessionState& state = *controller->GetState();
    state.phase = SessionPhase::Local;
    state.chatText = "see you on Monday";
    state.sessionFilePath = "monday.qvj";
    frame->GetMediaWork().RemoveMovies({0});
    EXPECT_EQ(state.sessionFilePath, "monday.qvj");
    state.GetDisplayStore()->SetSessionMarker(FrameMarker("me", "more light", "LabelSession"));
    frame->GetMediaWork().RemoveMovies({1});
    EXPECT_EQ(state.sessionFilePath, "");
    EXPECT_NE(state.chatText, "") << "the note of this session is still there";

    AddFilm(2, Demo("test_video_1.mov"));
    state.GetDisplayStore()->SetSessionMarker(FrameMarker());
    frame->GetMediaWork().RemoveMovies({2});
    EXPECT_EQ(state.chatText, "");
}

TEST_F(SessionWindow, ASequenceGoesWithItsMemberWhenTheUserKnows)
{
    AddFilm(0, Demo("test_video_1.mov"));
    AddFilm(1, Demo("test_video_2.mov"));
    SessionState& state = *controller->GetState();
    state.playList.UpdateAllSequenceCrcs();
    const std::string members =
        state.playList.GetEntry(0).sequenceCrc + "," + state.playList.GetEntry(1).sequenceCrc;
    state.playList.AddRemoteMovies({{-1, "cut.ref" + members + ".ref", "", 2}});
    state.playList.SetPlayList({0, 1, 2});
    state.AddDisplayEntry(0, 3, MakeCircle());
    state.AddDisplayEntry(2, 3, MakeCircle());
    const std::string warning = "Sequences that will be removed with this media: cut.";
    {
        const AnswerDialog keep(warning, "No");
        frame->GetMediaWork().RemoveMovies({0});
        EXPECT_EQ(state.playList.GetPlayListSize(), 3);
    }
    const AnswerDialog remove(warning, "Yes");
    const AnswerDialog drawings("Unsaved Drawings", "Don't Save"); // one question for both items
    frame->GetMediaWork().RemoveMovies({0});
    EXPECT_EQ(state.playList.GetPlayList(), MovieIndexes{1});
}

TEST_F(SessionWindow, TheEyesOfStereoStartAsTheUserHasLeftThem)
{
    Preferences::GetInstance()->StereoEyes = StereoEyes_Right;
    const auto next = SessionController::Create("other@rooms", {sender, probe, temporaryDownloads});
    EXPECT_EQ(next->GetState()->view->stereo.eyes, StereoEyes_Right);
}
