// Drawing with mouse and keyboard in the real window, looked at on the screen.
#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/StatusTextOperations.h"
#include "tests/support/KeyboardGrab.h"
#include "tests/support/ScreenPicture.h"
#include "tests/support/SessionWindow.h"
#include "tests/support/TestFolder.h"

#include <gtk/gtk.h>
#include <wx/clipbrd.h>

#include <chrono>
#include <cstdlib>
#include <thread>

using testing::Contains;
using testing::ElementsAre;
using testing::StartsWith;

extern "C" guint32 gdk_x11_get_server_time(GdkWindow* window); // its header brings names of X11 that are ours

namespace
{

class DrawingTest : public SessionWindow
{
protected:
    void SetUp() override
    {
        AddFilm(0, Demo("test_video_1.mov"));
        frame->SetSize(wxSize(1200, 800));
        WaitFor([this] { // until the view has been measured: then pointer and picture agree
            const wxSize size = Window().GetClientSize();
            return frame->IsMediaOpen() && size.y > 400 &&
                   controller->GetState()->view->viewSize == QVPoint<float>{float(size.x), float(size.y)};
        });
        Window().SetFocus();
        controller->GetState()->MarkSaved();
    }
    MovieWindowDisplay& Window() { return frame->GetMovieWindow(); }

    void Drag(const std::vector<wxPoint>& places) { ::Drag(Window(), places); }
    /// As if the mouse had done it at that time, by the clock of its events.
    void Send(wxEventType type, wxPoint place, uint32_t time = GDK_CURRENT_TIME)
    {
        wxMouseEvent event(type);
        event.SetTimestamp(time);
        event.SetPosition(place);
        event.SetLeftDown(type == wxEVT_MOTION);
        Window().HandleWindowEvent(event);
    }
    uint32_t GetServerTime() { return gdk_x11_get_server_time(gtk_widget_get_window(Window().GetHandle())); }
    /// As if the key had been pressed at that time: a busy machine is late with real ones.
    bool SendKey(int code, uint32_t time, bool withAlt = false)
    {
        wxKeyEvent event(wxEVT_CHAR_HOOK);
        event.m_keyCode = code;
        event.SetAltDown(withAlt);
        event.SetTimestamp(static_cast<long>(time));
        return Window().HandleWindowEvent(event);
    }
    template <class Kind> const Kind* Find()
    {
        for (const IDisplayEntry* entry : controller->GetState()->GetDisplayStore()->GetFrameEntries(0, 0))
            if (const Kind* found = EntryAs<Kind>(entry))
                return found;
        return nullptr;
    }
    /// One that waits for its text.
    const TextDisplayEntry* OpenTextBox()
    {
        frame->RunCommand(Command_TextTool);
        Drag({{100, 80}, {200, 150}, {380, 230}});
        WaitFor([this] {
            const auto* const box = Find<TextDisplayEntry>();
            return box && box->editing;
        });
        return Find<TextDisplayEntry>();
    }
    /// Waits until the pixel of the picture is white.
    bool WaitForWhite(wxPoint place)
    {
        return WaitFor([&] { return ScreenPicture(Window()).GetPixel(place) == 0xffffff; });
    }
    void Save(const std::string& name)
    {
        if (const char* folder = std::getenv("SAVE_PICTURES")) {
            RunFor(300);
            wxExecute(wxString::FromUTF8("import -window root " + std::string(folder) + "/" + name + ".png"),
                      wxEXEC_SYNC);
        }
    }
};

} // namespace

TEST_F(DrawingTest, ALineIsWhereThePointerWas)
{
    Preferences::GetInstance()->LineThickness = 8;
    const wxSize size = Window().GetClientSize();
    const wxPoint from(size.x / 3, size.y / 2), to(size.x / 2, size.y / 2);
    SessionState& state = *controller->GetState();
    int number = 0;
    for (const auto& [flip, zoom] :
         {std::pair(false, ZoomState()), std::pair(true, ZoomState{0.5f, 0.3f, 0.6f})}) {
        controller->GetOperations().SetMovieZoom(0, zoom);
        controller->GetOperations().SetMovieMirrored(0, flip, false);
        TakeLines();
        Drag({from, {from.x + 20, from.y}, to});
        const std::vector<std::string> lines = TakeLines();
        EXPECT_THAT(lines, Contains(StartsWith("LINE_START_V26;")));
        EXPECT_TRUE(WaitForWhite({(from.x + to.x) / 2, from.y}));
        Save("line" + std::to_string(++number));

        frame->RunCommand(Command_EraserTool);
        Drag({{from.x + 50, from.y - 60}, {from.x + 50, from.y}, {from.x + 50, from.y + 60}});
        EXPECT_TRUE(Find<EraseDisplayEntry>());
        EXPECT_TRUE(WaitFor([&] {
            return ScreenPicture(Window()).GetPixel({from.x + 50, from.y}) != 0xffffff;
        }));
        Save("erased" + std::to_string(number));
        frame->RunCommand(Command_Undo);
        EXPECT_FALSE(Find<EraseDisplayEntry>());
        EXPECT_TRUE(WaitForWhite({from.x + 50, from.y}));
        frame->RunCommand(Command_Undo);
        EXPECT_FALSE(state.GetDisplayStore()->HasEntriesAt(0, 0));
        EXPECT_FALSE(frame->StateOf(Command_Undo).enabled);
        EXPECT_TRUE(frame->StateOf(Command_Redo).enabled);
        frame->RunCommand(Command_PencilTool);
    }
}

TEST_F(DrawingTest, AQuickStrokeGoesThroughAllItsPlaces)
{
    const wxPoint from(200, 200);
    MoveTo(Window(), from);
    std::string stroke = "xdotool mousedown 1";
    for (int step = 1; step <= 10; ++step) {
        const wxPoint place = Window().ClientToScreen(from + wxPoint(20 * step, 5 * step));
        stroke += " mousemove --sync " + std::to_string(place.x) + " " + std::to_string(place.y);
    }
    ASSERT_EQ(std::system((stroke + " mouseup 1").c_str()), 0); // the program is busy until all has come
    ASSERT_TRUE(WaitFor([&] { return Find<LineDisplayEntry>() && !Window().HasCapture(); }));
    EXPECT_EQ(Find<LineDisplayEntry>()->GetPoints().size(), 12u) << "the first place counts twice";
}

TEST_F(DrawingTest, TypingIntoANote)
{
    const TextDisplayEntry* const note = OpenTextBox();
    TakeLines();
    TypeText("kl"); // shortcuts otherwise
    EXPECT_TRUE(WaitFor([&] { return note->GetText() == "kl"; }));
    EXPECT_EQ(TakeLines().size(), 2u);
    Type(WXK_HOME);
    Type(WXK_RIGHT, wxMOD_SHIFT);
    EXPECT_TRUE(WaitFor([&] { return note->GetSelectedText() == "k"; }));
    Type('X', wxMOD_CONTROL);
    Type(WXK_END);
    Type('V', wxMOD_CONTROL);
    EXPECT_TRUE(WaitFor([&] { return note->GetText() == "lk"; }));
    {
        const wxClipboardLocker clipboard;
        wxTheClipboard->SetData(new wxTextDataObject(wxString::FromUTF8(" Größe, Ελλάδα и Москва")));
    }
    Type('V', wxMOD_CONTROL);
    EXPECT_TRUE(WaitFor([&] { return note->GetText() == "lk Größe, Ελλάδα и Москва"; }));
    Type(WXK_LEFT, wxMOD_CONTROL | wxMOD_SHIFT);
    Type(WXK_BACK);
    EXPECT_TRUE(WaitFor([&] { return note->GetText() == "lk Größe, Ελλάδα и "; }));
    Save("typing");
    EXPECT_EQ(frame->GetCurrentFrame(), 0);
    Type(WXK_RETURN);
    EXPECT_TRUE(WaitFor([&] { return !note->editing; }));

    frame->RunCommand(Command_PencilTool);
    Drag({{200, 90}, {230, 110}, {260, 140}}); // its title moves it with any tool
    EXPECT_THAT(TakeLines(), Contains(StartsWith("TEXT_UPDATE_POSITION;")));
    EXPECT_FALSE(Find<LineDisplayEntry>());
    EXPECT_EQ(controller->GetState()->drawingTool, 2);
}

TEST_F(DrawingTest, AnInputMethodIsToldWhereTheTextStands)
{
    static GdkRectangle told;
    GTK_IM_CONTEXT_GET_CLASS(Window().m_imContext)->set_cursor_location =
        [](GtkIMContext*, GdkRectangle* place) { told = *place; };
    frame->RunCommand(Command_TextTool);
    Drag({{200, 200}, {300, 250}, {400, 300}});
    WaitFor([&] { return Find<TextDisplayEntry>() && told.x == 400 && told.y == 300; });
    Click(Window(), {250, 240});
    WaitFor([&] { return told.x == 250 && told.y == 240; });
}

TEST_F(DrawingTest, TabAndTheKeypadStayInTheNote)
{
    const TextDisplayEntry* const note = OpenTextBox();
    TypeText("k");
    Type(WXK_TAB);
    TypeText("l");
    WaitFor([&] { return note->GetText() == "kl"; });
    for (const int key : {WXK_NUMPAD_LEFT, WXK_NUMPAD_DELETE}) { // as they come without Num Lock
        wxKeyEvent event(wxEVT_CHAR_HOOK);
        event.m_keyCode = key;
        Window().HandleWindowEvent(event);
    }
    EXPECT_EQ(note->GetText(), "k");
    EXPECT_TRUE(note->editing);

    controller->GetState()->isOwner = false;
    controller->GetState()->drawingLocked = true;
    TypeText("m");
    EXPECT_TRUE(FindWindowByLabel(L"Nothing was written: you may not draw in this session."));
    Type(WXK_RETURN);
    EXPECT_TRUE(WaitFor([&] { return !note->editing; }));
    EXPECT_EQ(note->GetText(), "k") << "drawing was locked meanwhile";
    Click(Window(), {20, 20});
    RunFor(100);
    EXPECT_FALSE(FindWindowByLabel(L"Nothing was drawn: you may not draw in this session."));
    Drag({{20, 20}, {40, 40}, {60, 60}});
    EXPECT_TRUE(
        WaitFor([&] { return FindWindowByLabel(L"Nothing was drawn: you may not draw in this session."); }));
}

TEST_F(DrawingTest, TheRestOfATextIsNoShortcut)
{
    const TextDisplayEntry* const note = OpenTextBox();
    TypeText("x");
    Type('Z', wxMOD_CONTROL);
    TypeText("y");
    EXPECT_TRUE(WaitFor([&] { return note->GetText() == "xy"; })) << "undo would take the whole note";

    DeleteDrawing(*controller, std::string(note->objectId)); // as somebody else does
    RunFor(1100);                                            // thinking
    TakeLines();
    TypeText("mild");
    Type('I', wxMOD_CONTROL | wxMOD_SHIFT);
    EXPECT_TRUE(WaitFor([&] { return controller->GetState()->playList.GetLockedEntry(0)->enableFlop; }));
    EXPECT_EQ(TakeLines().size(), 1u) << "a mask, another in point or a playing film";
}

TEST_F(DrawingTest, TheFrameIsNotClearedWhileATextIsTyped)
{
    const TextDisplayEntry* const note = OpenTextBox();
    TypeText("x");
    Type('E', wxMOD_CONTROL);
    Type('D', wxMOD_CONTROL);
    TypeText("y");
    ASSERT_TRUE(WaitFor([&] { return Find<TextDisplayEntry>() == note && note->GetText() == "xy"; }));
    Type(WXK_RETURN);
    Type('E', wxMOD_CONTROL);
    ASSERT_TRUE(WaitFor([&] { return !Find<TextDisplayEntry>(); }));
    Type(WXK_SPACE);
    EXPECT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 1; }));
}

/// AltGr comes as Ctrl and Alt. With them E switches stereo and S opens its settings, and Z would undo the
/// text.
TEST_F(DrawingTest, WhatIsWrittenWithAltGrIsNoShortcutOfCtrlAndAlt)
{
    const TextDisplayEntry* const note = OpenTextBox();
    for (const CommandId command : {Command_EnableStereo, Command_StereoSettings})
        frame->Attach(command, {nullptr, [] { ADD_FAILURE(); }});
    const auto type = [](const std::string& layout, const std::string& keys) {
        const std::string altGr = " ISO_Level3_Shift";
        return std::system(("setxkbmap " + layout).c_str()) == 0 &&
               std::system(("xdotool keydown" + altGr + keys + " keyup" + altGr).c_str()) == 0;
    };
    ASSERT_TRUE(type("de", " key e") && WaitFor([&] { return note->GetText() == "€"; }));
    ASSERT_TRUE(type("us -variant intl", " key e key s key z"));
    EXPECT_TRUE(WaitFor([&] { return note->GetText() == "€éßæ"; })) << note->GetText();

    // Where a bracket stands on such a key, it is a letter of the text first, then a shortcut.
    Preferences::GetInstance()->LineThickness = 8;
    ASSERT_TRUE(type("de", " key 8") && WaitFor([&] { return note->GetText() == "€éßæ["; }));
    DeleteDrawing(*controller, std::string(note->objectId)); // as somebody else does
    ASSERT_TRUE(type("de", " key 8"));
    RunFor(100);
    EXPECT_EQ(Preferences::GetInstance()->LineThickness, 8);
    Type(WXK_RETURN);
    ASSERT_TRUE(type("de", " key 8"));
    EXPECT_TRUE(WaitFor([] { return Preferences::GetInstance()->LineThickness == 4; }));
}

/// With a Russian layout switched on, Ctrl+A and Ctrl+Z come with other letters.
TEST_F(DrawingTest, TheKeysOfATextGoByTheKeyInOtherScripts)
{
    const TextDisplayEntry* const note = OpenTextBox();
    TypeText("xy");
    ASSERT_TRUE(WaitFor([&] { return note->GetText() == "xy"; }));
    TakeLines();
    for (const auto& [letter, hardwareKey] : {std::pair(L'ф', 38), {L'я', 52}}) {
        wxKeyEvent event(wxEVT_CHAR_HOOK);
        event.SetControlDown(true);
        event.m_uniChar = letter;
        event.m_rawFlags = hardwareKey;
        Window().HandleWindowEvent(event);
    }
    ASSERT_EQ(Find<TextDisplayEntry>(), note);
    EXPECT_EQ(note->GetSelectedText(), "xy");
    EXPECT_THAT(TakeLines(), testing::IsEmpty()) << "an undone text, or other pixels for everybody";
}

TEST_F(DrawingTest, AClickElsewhereOrAnotherFrameEndsTyping)
{
    const TextDisplayEntry* const note = OpenTextBox();
    TypeText("i");
    WaitFor([&] { return note->GetText() == "i"; });
    Click(*frame->FindWindow(Command_StepForward));
    EXPECT_FALSE(note->editing);
    Type(WXK_SPACE);
    EXPECT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 1; }));
    controller->GetOperations().SetPlayState(0, 0);
    WaitFor([&] { return frame->GetPlaybackSpeed() == 0 && frame->GetCurrentFrame() == 0; });

    Click(Window(), {250, 180});
    Type(WXK_END);
    TypeText("k");
    WaitFor([&] { return note->GetText() == "ik"; });
    Type('A', wxMOD_CONTROL);
    WaitFor([&] { return note->GetSelectedText() == "ik"; });
    communication.Say("ben", "STATE;0;5");
    WaitFor([&] { return frame->GetCurrentFrame() == 5; });
    TakeLines();
    TypeText("il"); // an in point and the like, if they were shortcuts
    EXPECT_TRUE(WaitFor([&] { return note->GetText() == "ikil"; }))
        << "its author goes on, and replaces nothing";
    TakeLines();
    // The next one was pressed at once, but the colleague's film was opening.
    const uint32_t pressed = GetServerTime();
    std::this_thread::sleep_for(std::chrono::milliseconds(1200));
    EXPECT_TRUE(SendKey(WXK_BACK, pressed)) << "it would be a shortcut";
    EXPECT_EQ(note->GetText(), "iki");
    EXPECT_EQ(TakeLines().size(), 1u) << "the text alone";
    EXPECT_TRUE(SendKey(WXK_BACK, pressed + 30));
    EXPECT_EQ(note->GetText(), "iki") << "a key that is held down does not eat what nobody sees";
}

TEST_F(DrawingTest, AFilmThatIsNotHereYetLetsTheRestOfATextRunNoShortcuts)
{
    if (hasThreadSanitizer)
        GTEST_SKIP() << "the film comes later than anybody waits who goes on typing";
    AddFilm(1, Demo("test_video_2.mov"));
    controller->GetOperations().UnlocateMovie(1);
    const TextDisplayEntry* const note = OpenTextBox();
    TypeText("k");
    WaitFor([&] { return note->GetText() == "k"; });
    communication.Say("ben", "CHANGE_MOVIE;1;0");
    WaitFor([&] { return !Window().IsShown(); });
    RunFor(100);
    TakeLines();
    TypeText("m");
    communication.Say("ben", "CHANGE_MOVIE;0;5");
    WaitFor([&] { return Window().IsShown(); });
    TakeLines();
    TypeText("iml");
    RunFor(100);
    EXPECT_THAT(TakeLines(), testing::IsEmpty());
    EXPECT_EQ(note->GetText(), "k");
}

TEST_F(DrawingTest, WhoHasNotEndedATextStepsAndPlaysOnTheNextFrame)
{
    const auto goTo = [&](int shown) {
        communication.Say("ben", "STATE;0;" + std::to_string(shown));
        WaitFor([&] { return frame->GetCurrentFrame() == shown; });
    };
    const TextDisplayEntry* const note = OpenTextBox();
    TypeText("k");
    WaitFor([&] { return note->GetText() == "k"; });
    goTo(5);
    RunFor(1100);
    Type(WXK_RIGHT);
    Type(WXK_RIGHT);
    EXPECT_TRUE(WaitFor([&] { return frame->GetCurrentFrame() == 7; }));

    goTo(0);
    Click(Window(), {250, 180});
    WaitFor([&] { return note->editing; });
    goTo(5);
    TypeText("l");
    RunFor(1100);
    TypeText("l"); // nothing had happened
    EXPECT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 1; }));
    EXPECT_EQ(note->GetText().size(), 2u);

    goTo(0);
    Click(Window(), {250, 180});
    WaitFor([&] { return note->editing; });
    goTo(5);
    SendKey(WXK_SPACE, GetServerTime() + 6000);
    EXPECT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 1; }));
}

TEST_F(DrawingTest, AfterALostTextReturnOrASecondPressIsEnough)
{
    const TextDisplayEntry* const note = OpenTextBox();
    TypeText("x");
    WaitFor([&] { return note->GetText() == "x"; });
    uint32_t time = 0;
    const auto loseText = [&] {
        controller->GetOperations().SetPlayState(0, 0);
        WaitFor([&] { return frame->GetPlaybackSpeed() == 0 && frame->GetCurrentFrame() == 0; });
        Click(Window(), {250, 180});
        WaitFor([&] { return note->editing; });
        time = GetServerTime() - 2000;
        SendKey('K', time);
        communication.Say("ben", "STATE;0;5");
        WaitFor([&] { return frame->GetCurrentFrame() == 5; });
    };
    loseText();
    for (const int key : {WXK_LEFT, WXK_LEFT, WXK_SPACE, WXK_SPACE}) // to a typing error; between sentences
        SendKey(key, time += 200);
    EXPECT_EQ(frame->GetPlaybackSpeed(), 0);
    EXPECT_EQ(frame->GetCurrentFrame(), 5);
    SendKey(WXK_ALT, time);
    SendKey(WXK_RETURN, time, true);
    EXPECT_EQ(note->GetText(), "\nx");
    SendKey(WXK_RIGHT, time + 1100);
    EXPECT_TRUE(WaitFor([&] { return frame->GetCurrentFrame() == 6; }));
    for (const int first : {WXK_SPACE, WXK_RETURN}) {
        loseText();
        SendKey(first, time + 1100);
        Type(WXK_SPACE);
        EXPECT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 1; }));
    }
}

TEST_F(DrawingTest, WhoHasClosedATextBoxPlaysAtOnce)
{
    const auto* const note = OpenTextBox();
    TypeText("k");
    WaitFor([&] { return note->GetText() == "k"; });
    Click(Window(), {110, 92});
    ASSERT_TRUE(WaitFor([&] { return !Find<TextDisplayEntry>(); }));
    Type(WXK_SPACE);
    EXPECT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 1; }));
}

TEST_F(DrawingTest, AFilmThatIsGoneTakesItsOpenTextFromTheKeyboard)
{
    AddFilm(1, Demo("test_video_2.mov"));
    const TextDisplayEntry* const note = OpenTextBox();
    TypeText("k");
    WaitFor([&] { return note->GetText() == "k"; });
    controller->GetOperations().UnlocateMovie(0);
    ASSERT_TRUE(WaitFor([&] { return !Window().IsShown(); }));
    RunFor(1100);
    Type(WXK_PAGEDOWN);
    EXPECT_TRUE(WaitFor([&] { return controller->GetState()->currentMovieIndex == 1; }));
}

TEST_F(DrawingTest, ATextForABoxThatWasDrawnOnAPlayingFilmRunsNoShortcuts)
{
    frame->SetLooping(true); // a busy machine may need longer than the film
    communication.Say("ben", "STATE;1;0");
    ASSERT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 1; }));
    Type('4', wxMOD_CONTROL);
    ASSERT_TRUE(WaitFor([&] { return controller->GetState()->drawingTool == Tool_Text; }));
    TakeLines();
    Drag({{100, 80}, {200, 150}, {380, 230}});
    EXPECT_TRUE(WaitFor([&] { return FindWindowByLabel(L"Nothing was drawn: the film is playing."); }));
    RunFor(1500); // the hand goes from the mouse to the keyboard
    TypeText("im Bild");
    RunFor(1100);
    EXPECT_THAT(TakeLines(), testing::IsEmpty());

    Click(Window(), {300, 200}); // which makes one, too
    TypeText("im Bild");
    RunFor(1100);
    EXPECT_THAT(TakeLines(), testing::IsEmpty());

    Drag({{100, 80}, {200, 150}, {380, 230}});
    Type(WXK_SPACE);
    EXPECT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 0; })) << "to draw there";
}

/// It moves or grows then, and there is no new one.
TEST_F(DrawingTest, ATextForABoxThatWasBegunOnTheHandleOfAnotherRunsNoShortcuts)
{
    const TextDisplayEntry* const note = OpenTextBox();
    TypeText("k");
    WaitFor([&] { return note->GetText() == "k"; });
    Type(WXK_RETURN);
    ASSERT_TRUE(WaitFor([&] { return !note->editing; }));
    for (const wxPoint handle : {wxPoint(112, 92), wxPoint(378, 228), wxPoint(200, 88)}) {
        const QVBox2<float> before = note->box;
        Drag({handle, {300, 250}, {420, 300}});
        ASSERT_EQ(note->box.x2 == before.x2, handle.x == 112) << "the cross moves nothing";
        TakeLines();
        TypeText("milk comic");
        RunFor(100);
        EXPECT_THAT(TakeLines(), testing::IsEmpty());
    }
    EXPECT_TRUE(FindWindowByLabel(L"Nothing was written: no text box is open."));
    EXPECT_EQ(note->GetText(), "k");

    frame->RunCommand(Command_PencilTool); // nobody writes with it
    Drag({{420, 300}, {300, 250}, {200, 88}});
    TypeText("l");
    EXPECT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 1; }));
}

TEST_F(DrawingTest, ATextForABoxThatWasDrawnWhileAFilmWasLookedForRunsNoShortcuts)
{
    if (hasThreadSanitizer)
        GTEST_SKIP() << "the film comes later than anybody waits who goes on typing";
    frame->RunCommand(Command_TextTool);
    Window().Hide(); // as when a colleague goes on to a film that nobody has shown here yet
    RunFor(100);
    ::Drag(*Window().GetParent(), {{100, 80}, {200, 150}, {380, 230}});
    Window().Show();
    Window().SetFocus();
    RunFor(100);
    TakeLines();
    TypeText("im Bild");
    RunFor(100);
    EXPECT_THAT(TakeLines(), testing::IsEmpty());
    EXPECT_EQ(frame->GetPlaybackSpeed(), 0);
}

TEST_F(DrawingTest, ANoteInWhichNothingWasTypedGoes)
{
    for (const std::string text : {"", " "}) { // whoever wanted to play the film has pressed Space
        const std::string id = OpenTextBox()->objectId;
        // A colleague has drawn an arrow from it.
        communication.Say("ben",
                          "ARROW_V26;\"ben:1\";0;0;255;0.2;0.8;0.5;0.5;0;\"" + id + "\";-99999;-99999;90");
        WaitFor([&] { return Find<ArrowDisplayEntry>(); });
        TypeText(text);
        RunFor(50);
        TakeLines();
        Type(WXK_ESCAPE);
        EXPECT_TRUE(WaitFor([&] { return !Find<TextDisplayEntry>(); }));
        EXPECT_THAT(TakeLines(), ElementsAre(StartsWith("REMOVE_ANNOTATION;")));
        ASSERT_TRUE(Find<ArrowDisplayEntry>());
        EXPECT_EQ(Find<ArrowDisplayEntry>()->linkId, "");
        DeleteDrawing(*controller, "ben:1");
    }
    EXPECT_FALSE(frame->StateOf(Command_Undo).enabled);
}

TEST_F(DrawingTest, AColleaguesEmptyNoteStays)
{
    communication.Say("ben", "TEXT_V26;\"ben:1\";0;0;255;0;0.2;0.8;0.6;0.4;-99999;-99999;90;\"\";0");
    ASSERT_TRUE(WaitFor([&] { return Find<TextDisplayEntry>(); }));
    frame->RunCommand(Command_TextTool);
    Click(Window(), {Window().GetSize().x * 2 / 5, Window().GetSize().y / 2});
    ASSERT_TRUE(WaitFor([&] { return Find<TextDisplayEntry>()->editing; }));
    TakeLines();
    Type(WXK_ESCAPE);
    EXPECT_TRUE(WaitFor([&] { return Find<TextDisplayEntry>() && !Find<TextDisplayEntry>()->editing; }));
    EXPECT_THAT(TakeLines(), testing::IsEmpty());
}

/// Many double-click where they want to write, and the hand moves a little.
TEST_F(DrawingTest, ADoubleClickOpensANoteToo)
{
    frame->RunCommand(Command_TextTool);
    for (const int moved : {0, -2}) {
        Click(Window(), {250, 180});
        ASSERT_TRUE(WaitFor([&] { return Find<TextDisplayEntry>() && Find<TextDisplayEntry>()->editing; }));
        wxMouseEvent second(wxEVT_LEFT_DCLICK);
        second.SetPosition({250 + moved, 180 + moved});
        Window().HandleWindowEvent(second);
        TypeText("k"); // a shortcut otherwise
        EXPECT_TRUE(
            WaitFor([&] { return Find<TextDisplayEntry>() && Find<TextDisplayEntry>()->GetText() == "k"; }));
        Type(WXK_RETURN);
        Type('E', wxMOD_CONTROL);
        ASSERT_TRUE(WaitFor([&] { return !Find<TextDisplayEntry>(); }));
    }
}

/// A line is drawn first, then a text box is opened, with or without a letter in it. After each step Space
/// plays the film, or is typed.
TEST_F(DrawingTest, WhatBecomesOfAnOpenTextBox)
{
    const auto describe = [&] {
        std::string text;
        for (const IDisplayEntry* entry : controller->GetState()->GetDisplayStore()->GetFrameEntries(0, 0)) {
            const auto* const textBox = EntryAs<TextDisplayEntry>(entry);
            text += textBox ? "[" + textBox->GetText() + "]" : "line";
        }
        return text + (frame->GetPlaybackSpeed() == 1 ? " plays" : "");
    };
    const auto choose = [&](const char* menu, const char* entry) {
        return [=, this] { ChooseFromMenuBar(*frame, {menu, entry}); };
    };
    const struct {
        const char* name;
        std::function<void()> act;
        std::string empty, written;
    } steps[] = {
        {"Escape", [] { Type(WXK_ESCAPE); }, "line plays", "line[k] plays"},
        {"click beside it",
         [&] {
             Click(Window(), {600, 400});
         },
         "line plays", "line[k] plays"},
        {"drag beside it",
         [&] {
             Drag({{600, 400}, {650, 450}, {700, 500}});
         },
         "line[ ]", "line[k][ ]"},
        {"double click beside it",
         [&] {
             DoubleClick(Window(), {600, 400});
         },
         "line[ ]", "line[k][ ]"},
        {"other tool", [&] { frame->RunCommand(Command_PencilTool); }, "line plays", "line[k] plays"},
        {"Undo", choose("Edit", "Undo"), "line plays", "line plays"},
        {"Clear Frame", choose("Annotations", "Clear Frame"), " plays", " plays"},
        {"any command", choose("Navigate", "Loop"), "line plays", "line[k] plays"},
        {"menu without a command",
         [&] {
             wxMenuEvent opening(wxEVT_MENU_OPEN, 0, frame->GetMenuBar()->GetMenu(0));
             frame->HandleWindowEvent(opening);
         },
         "line[ ]", "line[k ]"},
    };
    for (const auto& step : steps)
        for (const std::string text : {"", "k"}) {
            SCOPED_TRACE(step.name);
            frame->RunCommand(Command_PencilTool);
            Drag({{400, 300}, {450, 320}, {500, 300}});
            ASSERT_TRUE(OpenTextBox());
            TypeText(text);
            WaitFor([&] { return describe() == "line[" + text + "]"; });
            step.act();
            Type(WXK_SPACE);
            WaitFor([&] { return describe() == (text.empty() ? step.empty : step.written); });
            Type(WXK_ESCAPE);
            controller->GetOperations().SetPlayState(0, 0);
            WaitFor([&] { return frame->GetPlaybackSpeed() == 0 && frame->GetCurrentFrame() == 0; });
            controller->GetOperations().ClearFrame(0, 0);
        }
}

TEST_F(DrawingTest, AnOpenTextBoxOnAnotherFrameIsNotInTheWay)
{
    ASSERT_TRUE(OpenTextBox());
    communication.Say("ben", "STATE;0;5");
    WaitFor([&] { return frame->GetCurrentFrame() == 5; });
    Click(Window(), {250, 180});
    const auto getNotes = [&](int at) {
        return controller->GetState()->GetDisplayStore()->GetFrameEntries(0, at).size();
    };
    EXPECT_TRUE(WaitFor([&] { return getNotes(0) == 0 && getNotes(5) == 1; }));
}

TEST_F(DrawingTest, AKeyOfTheDesktopDoesNotEndTyping)
{
    const TextDisplayEntry* const note = OpenTextBox();
    for (const std::string text : {"k", "kl"}) {
        {
            const KeyboardGrab volume;
        }
        ASSERT_EQ(Find<TextDisplayEntry>(), note);
        TypeText(text.substr(text.size() - 1));
        EXPECT_TRUE(WaitFor([&] { return note->GetText() == text; }));
    }
}

/// To copy a text from there, for example.
TEST_F(DrawingTest, WhoHasBeenInAnotherWindowTypesOn)
{
    const TextDisplayEntry* const note = OpenTextBox();
    for (const std::string text : {"k", "kl"}) {
        {
            wxFrame other(nullptr, wxID_ANY, L"Other");
            other.Show();
            WaitFor([&] { return other.IsActive() && !Window().HasFocus(); });
        }
        frame->Raise();
        WaitFor([&] { return frame->IsActive() && Window().HasFocus(); });
        ASSERT_EQ(Find<TextDisplayEntry>(), note) << text;
        TypeText(text.substr(text.size() - 1));
        EXPECT_TRUE(WaitFor([&] { return note->GetText() == text; }));
    }
    (new wxTextCtrl(frame, wxID_ANY))->SetFocus();
    EXPECT_TRUE(WaitFor([&] { return !note->editing; }));
}

TEST_F(DrawingTest, TheMouseDrawsAfterAPenWasThere)
{
    for (const bool isEraser : {false, true}) {
        Window().GetTablet().Feed(0, isEraser); // held over the picture, and taken away
        Drag({{200, 200}, {220, 200}, {300, 200}});
        const auto* const line = Find<LineDisplayEntry>();
        ASSERT_TRUE(line) << isEraser;
        EXPECT_EQ(line->GetPoints().back().pressure, 1);
        frame->RunCommand(Command_Undo);
    }
}

/// A colleague goes through the playlist, faster than films can be opened here.
TEST_F(DrawingTest, AStrokeGoesOnWhileAnotherFilmIsBeingOpened)
{
    AddFilm(1, Demo("test_video_1.mov"));
    MoveTo(Window(), {200, 200});
    PressButton();
    MoveTo(Window(), {220, 200});
    controller->GetOperations().SelectMovieAtFrame(1, 0, SessionOperations::Opening::Awaited);
    frame->UpdateUserInterface();
    for (const int x : {260, 300, 340})
        MoveTo(Window(), {x, 200});
    ReleaseButton();
    const auto* const line = Find<LineDisplayEntry>();
    ASSERT_TRUE(line);
    EXPECT_EQ(line->GetPoints().size(), 6u) << "the first point is there twice";
    EXPECT_TRUE(WaitFor([this] { return !Window().IsShown(); })) << "there is no picture as yet";
}

TEST_F(DrawingTest, AStrokeStaysStraightWhenAnItemOfAnotherShapeComes)
{
    const TestFolder folder;
    wxImage(400, 400).SaveFile(wxString::FromUTF8(folder / "square.png"));
    AddFilm(1, folder / "square.png");
    const Extents before = controller->GetState()->view->mainExtents;
    MoveTo(Window(), {400, 200});
    PressButton();
    MoveTo(Window(), {420, 200});
    controller->GetOperations().SelectMovieAtFrame(1, 0);
    WaitFor([&] { return controller->GetState()->view->mainExtents.left != before.left; });
    MoveTo(Window(), {440, 200});
    ReleaseButton();
    const auto* const line = Find<LineDisplayEntry>();
    ASSERT_TRUE(line);
    const auto& points = line->GetPoints();
    ASSERT_EQ(points.size(), 4u);
    EXPECT_NEAR(points[3].x - points[2].x, points[2].x - points[1].x, 1e-4);
    EXPECT_NEAR(points[3].y, points[2].y, 1e-4);
}

/// The picture before still stands there while what a colleague has chosen is being opened.
TEST_F(DrawingTest, AStrokeThatBeganOnThePictureBeforeIsNotDrawnOnTheNextFilm)
{
    AddFilm(1, Demo("test_video_2.mov"));
    SessionOperations& operations = controller->GetOperations();
    const auto isDrawnOn = [this] { return controller->GetState()->GetDisplayStore()->HasEntriesAt(1, 0); };
    GdkWindow* const picture = gtk_widget_get_window(Window().GetHandle());
    WaitFor([&] { return gdk_window_get_height(picture) > 400; }); // before, presses go to what is behind
    for (const std::function<void()>& change : std::initializer_list<std::function<void()>>{
             [&] { operations.LinkMovies(0, 1); }, [&] { operations.SelectMovieAtFrame(1, 0); }}) {
        MoveTo(Window(), {900, 350});
        ASSERT_EQ(std::system("xdotool mousedown 1"), 0); // nobody has read it yet
        change();
        for (const int x : {860, 800})
            MoveTo(Window(), {x, 350});
        ReleaseButton();
        EXPECT_FALSE(isDrawnOn());
        EXPECT_TRUE(FindWindowByLabel(L"Nothing was drawn while the film was being opened."));
        controller->GetStatusText().SetStatusText("");
    }
    Drag({{600, 350}, {560, 350}, {500, 350}});
    EXPECT_TRUE(isDrawnOn());
}

TEST_F(DrawingTest, AFilmCanBeDrawnOnAfterWeeks)
{
    AddFilm(1, Demo("test_video_2.mov"));
    controller->GetOperations().SelectMovieAtFrame(1, 0);
    GdkWindow* const top = gtk_widget_get_window(frame->GetHandle());
    constexpr uint32_t fourWeeks = 28u * 24 * 3'600'000; // more than half the way round for the clock
    const uint32_t then = gdk_x11_get_server_time(top) + fourWeeks;
    Send(wxEVT_LEFT_DOWN, {500, 350}, then);
    for (const int x : {520, 560})
        Send(wxEVT_MOTION, {x, 350}, then);
    Send(wxEVT_LEFT_UP, {560, 350}, then);
    EXPECT_TRUE(controller->GetState()->GetDisplayStore()->HasEntriesAt(1, 0));
}

/// The press comes before the window has been painted.
TEST_F(DrawingTest, AStrokeIsStraightRightAfterAComparisonHasBegunOrChanged)
{
    AddFilm(1, Demo("test_video_2.mov"));
    const std::function<void()> changes[] = {
        [this] { controller->GetOperations().LinkMovies(0, 1); },
        [this] { ChangeCompareMode(*controller, CompareMode_Stacked, 0.5f); }};
    for (const auto& change : changes) {
        RunFor(300);
        change();
        Send(wxEVT_LEFT_DOWN, {200, 250});
        Send(wxEVT_MOTION, {220, 250});
        RunFor(300);
        Send(wxEVT_MOTION, {240, 250});
        Send(wxEVT_LEFT_UP, {240, 250});
        const auto* const line = Find<LineDisplayEntry>();
        ASSERT_TRUE(line);
        for (const auto& point : line->GetPoints())
            EXPECT_NEAR(point.y, line->GetPoints().back().y, 1e-4);
        controller->GetOperations().ClearFrame(0, 0);
    }
}

TEST_F(DrawingTest, TheBrushLeavesWithTheStrokeOrRightAfterIt)
{
    const wxSize size = Window().GetClientSize();
    const auto isShown = [&] { return controller->GetState()->view->brushCursorShown; };
    Drag({{size.x / 2, size.y - 40}, {size.x / 2, size.y - 20}, {size.x / 2, size.y + 30}});
    WaitFor([&] { return Find<LineDisplayEntry>() && !isShown(); });

    Drag({{200, 200}, {220, 200}, {300, 200}});
    ASSERT_TRUE(isShown());
    GdkEvent* const left = gdk_event_new(GDK_LEAVE_NOTIFY); // as it comes when the first move goes out
    left->crossing.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(Window().m_wxwindow)));
    left->crossing.mode = GDK_CROSSING_UNGRAB;
    gtk_widget_event(Window().m_wxwindow, left);
    gdk_event_free(left);
    EXPECT_FALSE(isShown());
}

TEST_F(DrawingTest, WhoMayNotDrawCanLookAround)
{
    SessionState& state = *controller->GetState();
    controller->GetOperations().Set360Settings(true, 90);
    state.isOwner = false;
    state.drawingLocked = true;
    for (const bool isMirrored : {false, true}) {
        controller->GetOperations().SetMovieMirrored(0, isMirrored, false);
        const float before = state.cameraPitch;
        wxUIActionSimulator keys;
        keys.KeyDown(WXK_SHIFT);
        Drag({{300, 200}, {320, 200}, {400, 200}});
        keys.KeyUp(WXK_SHIFT);
        EXPECT_TRUE(WaitFor([&] {
            return isMirrored ? state.cameraPitch > before : state.cameraPitch < before;
        })) << "the picture follows the pointer";
    }
}

TEST_F(DrawingTest, ToolsAreChosenAndRest)
{
    frame->RunCommand(Command_ArrowTool);
    EXPECT_EQ(controller->GetState()->drawingTool, 3);
    Drag({{100, 100}, {200, 150}, {300, 200}});
    EXPECT_THAT(TakeLines(), Contains(StartsWith("ARROW_V26;")));
    Save("arrow");
    frame->RunCommand(Command_LineThickness8);
    EXPECT_EQ(controller->GetState()->drawingTool, 2);
    EXPECT_EQ(Preferences::GetInstance()->LineThickness, 8);
    frame->RunCommand(Command_EraserTool);
    frame->RunCommand(Command_LineThickness16);
    EXPECT_EQ(controller->GetState()->drawingTool, Tool_Eraser);

    controller->GetState()->isOwner = false; // who may not draw
    controller->GetState()->drawingLocked = true;
    TakeLines();
    Drag({{100, 300}, {200, 300}, {300, 300}});
    EXPECT_FALSE(Find<LineDisplayEntry>());
    EXPECT_FALSE(frame->StateOf(Command_PencilTool).enabled);

    TakeLines();
    TypeText("mild"); // for a text box: Ctrl+4 has not chosen its tool
    Type('L', wxMOD_CONTROL);
    std::vector<std::string> told;
    WaitFor([&] {
        std::ranges::move(TakeLines(), std::back_inserter(told));
        return !told.empty() && told.back().starts_with("LOOP_MODE");
    });
    EXPECT_THAT(told, ElementsAre(StartsWith("LOOP_MODE"))) << "a mask, or another in point";
}

TEST_F(DrawingTest, WhoMayNotDrawStopsTheFilmWithKRightAfterTryingTo)
{
    controller->GetState()->isOwner = false;
    controller->GetState()->drawingLocked = true;
    communication.Say("ben", "STATE;1;0");
    ASSERT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 1; }));
    Drag({{100, 300}, {200, 300}, {300, 300}});
    TakeLines();
    uint32_t time = GetServerTime();
    for (const int key : {'I', 'K', 'K', 'O', 'K', 'K'}) // a word may have two
        SendKey(key, time += 200);
    EXPECT_THAT(TakeLines(), testing::IsEmpty());
    SendKey('K', time + 200);
    EXPECT_THAT(TakeLines(), ElementsAre(StartsWith("STATE;0")));
}

/// It only gave the window the keyboard.
TEST_F(DrawingTest, AfterAnUnsteadyClickTheShortcutsOfWhoMayNotDrawWork)
{
    controller->GetState()->isOwner = false;
    controller->GetState()->drawingLocked = true;
    Drag({{100, 300}, {101, 300}, {102, 301}});
    TypeText("l");
    EXPECT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 1; }));
}

TEST_F(DrawingTest, TheOthersSeeThePointer)
{
    // A busy display reports several moves as one, so the pointer goes on until enough lines have come.
    int moves = 0;
    int told = 0;
    WaitFor([&] {
        MoveTo(Window(), {100 + 3 * (moves++ % 100), 100});
        for (const std::string& line : TakeLines())
            told += line.starts_with("CURSOR");
        return told >= 10;
    });
    EXPECT_GE(moves, 30) << "only every fourth move is told";
}
