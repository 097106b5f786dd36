// The session window over the program's own session, which ends with it.
#include "common/annotations/LineDisplayEntry.h"
#include "common/operations/AddMoviesResult.h"
#include "common/session/AddMovieOptions.h"
#include "tests/support/SessionWindow.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/AutoSave.h"

#include <wx/radiobut.h>
#include <wx/textctrl.h>

#include <memory>
#include <thread>

class Closing : public testing::Test
{
protected:
    ~Closing() override { delete &frame; }

    SessionFrame& OpenWindow()
    {
        App().preferences->AutoSaveFolder = home / "saved";
        SessionServices services{App().send, probe, App().temporaryDownloads};
        services.createWindow = CreateSessionFrame;
        App().session.Start(std::move(services));
        return *SessionFrame::instance;
    }

    const TestHome home;
    StubApplication application;
    FilmProbe probe;
    SessionFrame& frame = OpenWindow();
    SessionState& state = *frame.GetSessionState();
};

/// The program may begin with a box, whose border is narrower below than that of the session window.
struct BoxBefore {
    BoxBefore()
    {
        wxDialog box(nullptr, wxID_ANY, L"Alert");
        ShowWindow(box);
    }
};

class ClosingAfterABox : private BoxBefore, public Closing
{
};

TEST_F(ClosingAfterABox, KeepsTheSizeOfTheWindow)
{
    const wxSize size = frame.GetSize();
    WaitFor([&] { return frame.IsActive(); });
    RunFor(300);
    frame.EndSession();
    EXPECT_EQ(wxSize(Preferences::GetInstance()->WindowWidth, Preferences::GetInstance()->WindowHeight),
              size);
}

TEST_F(Closing, WaitsForAnAutoSave)
{
    frame.GetSessionController()->GetOperations().AddMovies(BUILD_FOLDER "/share/quorvane/test_video_2.mov",
                                                            {}, {});
    // So long that writing it takes far more time than closing does.
    auto stroke = std::make_unique<LineDisplayEntry>("me", 0.f, 0.f, 255, 2.f);
    for (int point = 0; point < 300'000; ++point)
        stroke->AddPoint({0.5f, 0.5f, 1}, false);
    state.AddDisplayEntry(state.playList.GetFirstMovieIndex(), 100, std::move(stroke));
    const std::string path = App().preferences.GetAutoSavePath(state.sessionKey, *state.autoSavedCopies);

    frame.GetAutoSave().SaveIfChanged();
    frame.EndSession();
    EXPECT_GT(GetFileSize(path), 0);
    EXPECT_TRUE(application.hasExited);
}

/// It may be the same session, which brings back everything but this user's notes.
TEST_F(Closing, TheNextSessionLeavesACopyAloneWhoseNameWasStillBeingChosen)
{
    App().preferences->AutoSaveFolder = home / "copies";
    const auto prepareCopy = [&](const std::string& note) {
        state.GetDisplayStore()->SetSessionMarker(FrameMarker("me", note, "LabelSession"));
        return frame.GetAutoSave().PrepareCopy();
    };
    const std::function<bool()> writeFirst = prepareCopy("warmer");
    App().session.ClearSession();
    EXPECT_TRUE(writeFirst());
    EXPECT_TRUE(prepareCopy("colder")());
    EXPECT_TRUE(prepareCopy("darker")());
    EXPECT_EQ(ListDirectory(ListDirectory(home / "copies").at(0)).size(), 2u);
    frame.EndSession();
}

TEST_F(Closing, TheNextStartHearsOfACopyUntilItsWorkIsSavedOrGivenUp)
{
    App().unsavedWork.Open(home.GetPath(), {});
    const auto work = [&](const std::string& note) {
        state.GetDisplayStore()->SetSessionMarker(FrameMarker("me", note, "LabelSession"));
        EXPECT_TRUE(frame.GetAutoSave().PrepareCopy()());
    };
    const std::string list = home / "unsaved-work";
    work("warmer");
    EXPECT_EQ(home.Slurp(list), *state.autoSavedCopies->Copy().begin() + '\n');
    state.sessionFilePath = home / "review.qvj";
    frame.RunCommand(Command_SaveSession);
    EXPECT_TRUE(state.IsSaved());
    EXPECT_FALSE(FileExists(list));
    work("colder");
    EXPECT_TRUE(FileExists(list));
    App().session.ClearSession();
    EXPECT_FALSE(FileExists(list));
    work("darker");
    frame.EndSession();
    EXPECT_FALSE(FileExists(list));
}

TEST_F(Closing, OffersTheWayBackIntoASessionThatGoesOn)
{
    const auto getOffer = [&] {
        std::string offer;
        const InDialog start([&](wxDialog& dialog) {
            const bool joins = Find<wxRadioButton>(dialog, "Join Session").GetValue();
            offer = (joins ? "join " : "") + FromWx(Find<wxTextCtrl>(dialog).GetValue());
            Click(FindButton(dialog, "Cancel"));
        });
        frame.RunLoginDialog("");
        return offer;
    };
    const auto leave = [&](const std::string& key, SessionPhase phase, bool isOwner) {
        frame.GetSessionController()->SetSessionAddress(key + "@rooms");
        state.phase = phase;
        state.isOwner = isOwner;
        frame.RunCommand(Command_GoOffline);
        EXPECT_TRUE(state.IsOffline());
    };
    App().preferences->LastLogon = "anna";
    leave("alone", SessionPhase::Closed, true);
    EXPECT_EQ(getOffer(), "") << "everything goes into a new session";
    state.AddParticipant("ben");
    state.guestsLocked = true;
    leave("locked", SessionPhase::Closed, true);
    EXPECT_EQ(getOffer(), "") << "nobody could control it";
    state.AddParticipant("ben");
    leave("lost", SessionPhase::Closed, true);
    EXPECT_EQ(getOffer(), "join LOST") << "the connection broke, and the guests are still there";
    leave("left", SessionPhase::Live, false);
    EXPECT_EQ(getOffer(), "join LEFT");
    const AnswerDialog confirm("Are you sure you want to close this session?", "Close");
    leave("closed", SessionPhase::Live, true);
    EXPECT_EQ(getOffer(), "join LEFT") << "nobody is there any more";
    frame.EndSession();
}

TEST_F(Closing, AFilmWithoutItsFileStaysWhereTheOthersHaveIt)
{
    state.playList.AddRemoteMovies({{-1, "awaited.mov", "hash", 0}});
    state.playList.SetPlayList({0});
    frame.GetSessionController()->SetSessionAddress("left@rooms");
    state.phase = SessionPhase::Live;
    state.isOwner = false;
    state.currentMovieIndex = 0;
    frame.GetSessionController()->GetOperations().ApplyPlayState(1, 42);
    frame.RunCommand(Command_GoOffline);
    EXPECT_EQ(state.playback.rate, 0);
    EXPECT_EQ(state.playList.GetEntry(0).lastDisplayedFrame, 42);
    frame.EndSession();
}

TEST_F(Closing, ASessionCanBeSavedBeforeAnotherOneIsJoined)
{
    state.GetDisplayStore()->AppendSessionNote(FrameMarker("me", "more light", "LabelSession"));
    application.busyBoxWaits = false;
    const InDialog start([](wxDialog& dialog) {
        Find<wxTextCtrl>(dialog).SetValue(L"key");
        Click(FindButton(dialog, "Continue"));
        WaitFor([&] { return !dialog.IsModal(); });
    });
    const AnswerDialog warning("Data from your current session will be lost", "OK");
    const AnswerDialog question("Unsaved Session", "Cancel");
    frame.RunLoginDialog("");
    EXPECT_TRUE(state.IsOffline());
    EXPECT_EQ(std::ranges::count(application.shown, "Connecting..."), 0);
    frame.EndSession();
}

TEST_F(Closing, ASessionIsNotReplacedUnaskedWhileItsFileIsStillOpened)
{
    SessionOperations& operations = frame.GetSessionController()->GetOperations();
    EXPECT_TRUE(frame.AskToReplaceSession()) << "it is empty";
    operations.AddMovies(BUILD_FOLDER "/share/quorvane/test_video_2.mov", {}, {});
    const std::string path = GetTempDirectory() + "/review.qvj";
    ASSERT_TRUE(operations.SaveSession(path));
    operations.RemoveMovies({state.playList.GetFirstMovieIndex()});
    probe.onProbe = [] { std::this_thread::sleep_for(std::chrono::milliseconds(300)); };
    ASSERT_EQ(operations.OpenSessionFile(path), SessionFileResult::Read);
    const AnswerDialog warning("Data from your current session will be lost", "Cancel");
    EXPECT_FALSE(frame.AskToReplaceSession());
    frame.EndSession();
}
