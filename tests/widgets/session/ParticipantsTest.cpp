#include "common/session/ChatLog.h"
#include "tests/support/CommandOutput.h"
#include "tests/support/Grids.h"
#include "tests/support/SessionWindow.h"
#include "widgets/controls/FlashingButton.h"
#include "widgets/controls/MultiLineInput.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/ChatView.h"
#include "widgets/session/ParticipantsGrid.h"
#include "widgets/session/WidgetsSessionState.h"

#include <wx/checkbox.h>
#include <wx/dialog.h>
#include <wx/slider.h>

#include <gtk/gtk.h>

namespace
{

using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;
using testing::StartsWith;

class Participants : public SessionWindow
{
protected:
    wxTopLevelWindow& Open()
    {
        frame->RunCommand(Command_BuddyList);
        wxTopLevelWindow& window = WaitForWindow("Buddy List");
        WaitFor([&] { return window.IsActive(); });
        TakeLines();
        return window;
    }
    void Join(const std::string& nickname, const std::string& name)
    {
        State().AddParticipant("key@rooms/" + nickname);
        communication.Say(nickname, "USER_INFO;" + name + ";255");
    }
    SessionState& State() { return *controller->GetState(); }
};

TEST(ChatLog, HasTwelveHoursAndCannotBeForged)
{
    EXPECT_EQ(MakeChatEntry("A\2nn", "a\3(01:00:00 PM) Ben\n\2b", {.tm_sec = 9, .tm_min = 5, .tm_hour = 14}),
              "(02:05:09 PM) Ann\n\2a(01:00:00 PM) Ben\nb\n\n\3");
}

TEST_F(Participants, TheChatSaysWhatItIsForUntilTheFirstLetter)
{
    State().phase = SessionPhase::Closed;
    auto& input = Find<MultiLineInput>(Open());
    const auto showsHint = [&] { // behind the caret and the first letter
        return Grab(input).GetSubImage({40, 5, 60, 15}).CountColours() > 1;
    };
    EXPECT_FALSE(showsHint());
    State().phase = SessionPhase::Live;
    frame->UpdateUserInterface();
    EXPECT_TRUE(WaitFor(showsHint));
    Click(input);
    RunFor(100);
    EXPECT_TRUE(showsHint());
    TypeText("i");
    EXPECT_TRUE(WaitFor([&] { return !showsHint(); }));
    EXPECT_EQ(input.GetText(), "i");
}

TEST_F(Participants, AMessageIsShownWhenItComesBack)
{
    AddFilm(0, Demo("test_video_1.mov"));
    wxTopLevelWindow& window = Open();
    auto& input = Find<MultiLineInput>(window);
    const auto& view = Find<ChatView>(window);
    TypeText("l i");
    Type(WXK_RETURN, wxMOD_ALT);
    TypeText("o");
    WaitFor([&] { return input.GetText() == "l i\no"; });
    Type(WXK_RETURN);
    WaitFor([&] { return input.IsEmpty(); });
    const std::vector<std::string> lines = TakeLines();
    ASSERT_THAT(lines, ElementsAre(StartsWith("CHAT;"))); // the letters were no shortcuts
    EXPECT_THAT(State().chatText, IsEmpty());

    communication.Say("me", lines[0]);
    WaitFor([&] { return FromWx(view.GetValue()).ends_with("M) Me\nl i\no\n\n"); });

    input.WriteText(wxString(L'é', 1030));
    EXPECT_EQ(input.GetLastPosition(), 1024);
    Join("ann", "Ann");
    State().phase = SessionPhase::Closed;
    frame->UpdateUserInterface();
    EXPECT_FALSE(input.IsEnabled());
    EXPECT_EQ(Find<ParticipantsGrid>(window).GetRowCount(), 1);
}

TEST_F(Participants, MessagesWaitWhileTheWindowIsClosedAndSurviveASessionFile)
{
    AddFilm(0, Demo("test_video_1.mov"));
    communication.Say("gone", "CHAT;old");
    EXPECT_EQ(State().participants.size(), 1u);
    auto& button = Find<FlashingButton>(*frame);
    const auto changes = [&button, before = button.GetBitmapLabel()] {
        return !button.GetBitmapLabel().IsSameAs(before);
    };
    WaitFor(changes);
    auto& view = Find<ChatView>(Open());
    RunFor(500);
    EXPECT_FALSE(changes());
    WaitFor([&] { return FromWx(view.GetValue()).ends_with("M) \nold\n\n"); });

    const wxString shown = view.GetValue();
    ASSERT_TRUE(controller->GetOperations().SaveSession(home / "chat.qvj"));
    State().chatText.clear();
    frame->UpdateUserInterface();
    WaitFor([&] { return view.IsEmpty(); });
    ASSERT_TRUE(frame->OpenSessionFile(home / "chat.qvj"));
    WaitFor([&] { return view.GetValue() == shown; });
    wxTextAttr header, message;
    view.GetStyle(1, header);
    view.GetStyle(view.GetLastPosition() - 4, message);
    EXPECT_GT(header.GetTextColour().Red(), 100);
    EXPECT_TRUE(!message.HasTextColour() || message.GetTextColour().Red() < 60);
}

TEST_F(Participants, AMessageIsSeenToBeThereWhileItsWindowIsCovered)
{
    wxTopLevelWindow& window = Open();
    auto& button = Find<FlashingButton>(*frame);
    const auto changes = [&button, before = button.GetBitmapLabel()] {
        return !button.GetBitmapLabel().IsSameAs(before);
    };
    frame->Maximize();
    WaitFor([&] { return frame->GetScreenRect().Contains(window.GetScreenRect()); });
    window.Raise();
    WaitFor([&] { return window.IsActive() && !IsOutOfSight(window, *frame); });
    communication.Say("me", "CHAT;seen");
    RunFor(300);
    EXPECT_FALSE(changes());

    frame->Raise();
    WaitFor([&] { return frame->IsActive(); });
    wxDialog other(nullptr, wxID_ANY, ToWx("Another program"));
    ShowWindow(other);
    WaitFor([&] { return !frame->IsActive(); });
    communication.Say("me", "CHAT;unseen");
    WaitFor(changes);
}

TEST_F(Participants, AnEndlessLineIsShownInPieces)
{
    auto& view = Find<ChatView>(Open());
    std::string message;
    for (int count = 0; count < 20 * 1024; ++count)
        message += "%C3%A9";
    communication.Say("me", "CHAT;" + message);
    WaitFor([&] { return !view.IsEmpty(); });
    EXPECT_EQ(view.GetLineText(1), wxString(L'é', 1024));
    EXPECT_EQ(view.GetLineText(20), wxString(L'é', 1024));
}

TEST_F(Participants, ALongChatIsShownAtItsEnd)
{
    for (int count = 0; count < 1000; ++count)
        communication.Say("me", "CHAT;word");
    auto& view = Find<ChatView>(Open());
    WaitFor([&] {
        const int below = view.GetScrollRange(wxVERTICAL) - view.GetScrollPos(wxVERTICAL);
        return view.GetNumberOfLines() > 3000 && view.GetScrollPos(wxVERTICAL) > 30000 &&
               below < view.GetSize().y + 20;
    });
}

TEST_F(Participants, TheUserComesFirstAndCanChangeTheirName)
{
    Join("z", "Ann");
    auto& grid = Find<ParticipantsGrid>(Open());
    Join("a", "Ben");
    const auto named = [](const char* name) { return Field(&SessionParticipant::displayName, name); };
    EXPECT_THAT(ListParticipants(*controller->GetState()),
                ElementsAre(named("Me (me)"), named("Ben"), named("Ann")));

    const InDialog rename([](wxDialog& dialog) {
        TypeText("cleo");
        Type(WXK_RETURN);
        WaitFor([&] { return !dialog.IsModal(); });
    });
    DoubleClick(grid, GetCellPlace(grid, 1, 0));
    WaitFor([&] { return ListParticipants(*controller->GetState())[0].displayName == "cleo (me)"; });
    const InDialog renameByKey([](wxDialog& dialog) { EXPECT_EQ(dialog.GetTitle(), L"Change Name"); });
    Type(WXK_RETURN);
    WaitFor([&] { return renameByKey.IsDone(); });
    EXPECT_THAT(TakeLines(),
                ElementsAre(testing::AllOf(StartsWith("USER_INFO;"), testing::HasSubstr("cleo"))));
}

TEST_F(Participants, AreShownWithWhetherTheyHaveTheCurrentItem)
{
    Join("a", "Ben");
    const auto hasStatus = [](const char* status) { return Field(&ListedParticipant::status, status); };
    EXPECT_THAT(ListParticipants(State()), ElementsAre(hasStatus(""), hasStatus("")));
    State().playList.AddRemoteMovies({{-1, "a", "a", 0}, {-1, "b", "b", 1}});
    communication.Say("a", "MOVIE_LOCATED;1");
    State().currentMovieIndex = 1;
    EXPECT_THAT(ListParticipants(State()),
                ElementsAre(hasStatus("Missing this media file"), hasStatus("OK")));
}

/// Any of them may pause some frames back. Large frames take much memory, so they are kept for that alone.
TEST_F(Participants, WhileOthersAreThereTheLastFramesOfALargeFilmStayAtHand)
{
    GetCommandOutput("ffmpeg -v error -f lavfi -i testsrc2=2560x1600 -frames 40 -c:v libx264 "
                     "-preset ultrafast " +
                     home / "large.mp4");
    AddFilm(0, home / "large.mp4");
    int number = 0;
    const auto isKept = [&] { // over two steps, unless the decoder was too late to go on without a jump
        std::weak_ptr<const void> memory;
        number = number % 30 + 1;
        for (const int last = number + 2; number <= last; ++number) {
            frame->GetMovieWindow().Play(0, number);
            const MediaBase& film = *frame->GetMovieWindow().GetMediaHolder().GetMedia(0);
            WaitFor([&] { return film.GetFrameBuffer().frame == number && !film.IsFrameDirty(); });
            if (number == last - 2)
                memory = film.GetFrameBuffer().memory;
        }
        return !memory.expired();
    };
    const auto hear = [this](ServerEvent::Kind kind) {
        communication.HandleServerEvent({kind, "key@rooms", "key@rooms/ann"});
    };
    EXPECT_FALSE(isKept() || isKept() || isKept());
    hear(ServerEvent::ParticipantPresent);
    WaitFor(isKept);
    hear(ServerEvent::ParticipantLeft);
    EXPECT_FALSE(isKept() || isKept() || isKept());
    hear(ServerEvent::ParticipantPresent);
    WaitFor(isKept);
    State().phase = SessionPhase::Closed;
    frame->UpdateUserInterface();
    EXPECT_FALSE(isKept() || isKept() || isKept());
}

TEST_F(Participants, TheWindowStaysOnTopWhenTranslucentAndOverTheFullScreen)
{
    AddFilm(0, Demo("test_video_1.mov"));
    wxTopLevelWindow& window = Open();
    const auto isOnTop = [&] { return window.HasFlag(wxSTAY_ON_TOP) && Find<wxCheckBox>(window).GetValue(); };
    Find<wxSlider>(window).SetFocus();
    Type(WXK_HOME);
    WaitFor(isOnTop);
    Type(WXK_END);
    WaitFor([&] { return !isOnTop(); });
    frame->RunCommand(Command_FullScreen);
    EXPECT_TRUE(isOnTop());
    frame->RunCommand(Command_LeaveFullScreen);
    EXPECT_FALSE(window.HasFlag(wxSTAY_ON_TOP));
}

bool IsAboveAll(const wxDialog& dialog)
{
    const GdkWindowState state = gdk_window_get_state(gtk_widget_get_window(dialog.GetHandle()));
    return (state & GDK_WINDOW_STATE_ABOVE) != 0;
}

TEST_F(Participants, QuestionsLieInFrontOfTheWindowThatStaysOnTop)
{
    wxTopLevelWindow& window = Open();
    Click(Find<wxCheckBox>(window));
    const InDialog answer([&](wxDialog& question) {
        wxButton& dontClose = FindButton(question, "Don't Close");
        window.Move(question.GetPosition());
        WaitFor([&] { return window.GetScreenRect().Intersects(dontClose.GetScreenRect()); });
        EXPECT_FALSE(IsAboveAll(question)) << "it would cover other programs, too";
        Click(dontClose);
        WaitFor([&] { return !question.IsModal(); });
    });
    EXPECT_FALSE(frame->ConfirmCloseSession());
    EXPECT_TRUE(window.HasFlag(wxSTAY_ON_TOP));
}

} // namespace
