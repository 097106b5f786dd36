#include "common/annotations/CircleDisplayEntry.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SignalCentre.h"
#include "tests/support/Grids.h"
#include "tests/support/KeyboardGrab.h"
#include "tests/support/ScreenPicture.h"
#include "tests/support/SessionWindow.h"
#include "widgets/controls/MultiLineInput.h"
#include "widgets/notes/ClassicNotes.h"
#include "widgets/notes/FrameMarkerDialog.h"
#include "widgets/notes/NotesGrid.h"
#include "widgets/session/MediaWork.h"

#include <wx/button.h>
#include <wx/clipbrd.h>
#include <wx/filedlg.h>
#include <wx/slider.h>

namespace
{

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

class NotesWindow : public SessionWindow
{
protected:
    NotesWindow()
    {
        AttachNotesWindow(*frame);
        AddFilm(0, Demo("test_video_1.mov"));
        AddFilm(1, Demo("test_video_2.mov"));
        GoTo(0, 10);
    }
    void Open()
    {
        frame->RunCommand(Command_ShowNotes);
        WaitFor([&] { return Window().IsActive(); });
        TakeLines();
    }
    NotesGrid& OpenFrames()
    {
        Open();
        ChooseItem(*Window().FindWindow(10343), "Frames");
        return Window().GetCurrentNotesGrid();
    }
    void GoTo(MovieIndex movie, int number)
    {
        controller->SelectMovieAtFrame(movie, number);
        controller->GetOperations().SetPlayState(0, number);
        WaitFor([&] { return frame->IsMediaOpen() && frame->GetCurrentFrame() == number; });
        frame->UpdateUserInterface();
    }
    void TypeInto(const NoteTarget& target, const std::string& keys, const std::string& expected)
    {
        WaitFor([] { return dynamic_cast<MultiLineInput*>(wxWindow::FindFocus()) != nullptr; });
        TypeText(keys);
        WaitFor([&] { return Note(target) == expected; });
    }
    FrameMarkerDialog& Window() { return *FrameMarkerDialog::instance.Get(); }
    SessionState& State() { return *controller->GetState(); }
    std::string Note(const NoteTarget& target) { return GetNoteText(State(), target); }
};

TEST_F(NotesWindow, AnEditStaysOnItsFrameWhileOthersMoveOn)
{
    NotesGrid& grid = OpenFrames();
    State().MarkSaved();
    Click(FindButton(Window(), "Add Note"));
    TypeInto({0, 10}, "look i", "look i");
    EXPECT_FALSE(State().IsSaved());
    EXPECT_THAT(TakeLines(), IsEmpty()); // neither the note nor its letters as shortcuts
    // The note gets its picture as soon as the frame is decoded.
    WaitFor([&] { return FileExists(State().GetDisplayStore()->GetFrameMarker(0, 10).thumbnailPath); });

    StoreNoteText(State(), {0, 2}, "a row above");
    GoTo(1, 5);
    EXPECT_TRUE(grid.IsEditing());
    Type(WXK_RETURN, wxMOD_ALT);
    TypeInto({0, 10}, "here", "look i\nhere");
    Type(WXK_RETURN);
    WaitFor([&] { return !grid.IsEditing(); });
    EXPECT_EQ(Note({0, 10}), "look i\nhere");
    EXPECT_TRUE(FileExists(State().GetDisplayStore()->GetFrameMarker(0, 10).thumbnailPath));
    EXPECT_EQ(grid.GetRowCount(), 0);
    EXPECT_FALSE(State().GetDisplayStore()->HasContentForMovie(1));
}

/// One and a half rows fit in: a note that is typed into the first empty one must not be another film's.
TEST_F(NotesWindow, TheShownFilmIsInSightWheneverNobodyTypes)
{
    const auto benShows = [this](MovieIndex movie) {
        communication.Say("ben", "CHANGE_MOVIE;" + std::to_string(movie.ToNumber()) + ";3");
        WaitFor([&] { return State().currentMovieIndex == movie && frame->IsMediaOpen(); });
    };
    GoTo(1, 5);
    Open();
    NotesGrid& grid = Window().GetCurrentNotesGrid();
    const auto isInSight = [&](int row) { return grid.GetRowsArea().Contains(grid.GetCellRect(row, 1)); };
    const auto isOnlyOneInSight = [&](int row) { return isInSight(row) && !isInSight(1 - row); };
    WaitFor([&] { return isOnlyOneInSight(1); });
    benShows(0);
    WaitFor([&] { return isOnlyOneInSight(0); });

    const std::vector<std::pair<std::function<void()>, int>> endsAndRowsAfter{
        {[] { Type(WXK_RETURN); }, 1},
        {[this] { Click(frame->GetMovieWindow()); }, 1},
        {[&] { Click(grid, GetMiddle(grid.GetCellRect(0, 0))); }, 0}}; // not under the pointer
    for (const auto& [end, rowAfter] : endsAndRowsAfter) {
        benShows(0);
        ClickCell(grid, 0, 1);
        TypeInto({0}, "x", Note({0}) + "x");
        benShows(1);
        TypeInto({0}, "y", Note({0}) + "y");
        EXPECT_TRUE(isOnlyOneInSight(0));
        end();
        WaitFor([&] { return !grid.IsEditing(); });
        RunFor(50);
        WaitFor([&] { return isOnlyOneInSight(rowAfter); });
    }

    auto& height = dynamic_cast<wxSlider&>(*Window().FindWindow(10342));
    height.SetFocus();
    Type(WXK_END);
    WaitFor([&] { return height.GetValue() == height.GetMax(); }); // higher than the window
    EXPECT_EQ(grid.GetCellRect(1, 1).y, grid.GetRowsArea().y);
}

TEST_F(NotesWindow, AFrameWithANoteIsInSightOnceTheFilmRestsThere)
{
    for (const int number : {1, 2, 3, 20})
        StoreNoteText(State(), {0, number}, "n");
    NotesGrid& grid = OpenFrames();
    const auto isInSight = [&](int row) { return grid.GetRowsArea().Contains(grid.GetCellRect(row, 1)); };
    EXPECT_TRUE(isInSight(0));
    GoTo(0, 20);
    WaitFor([&] { return isInSight(3); });
    controller->GetOperations().SetPlayState(1, 0);
    WaitFor([&] { return frame->GetCurrentFrame() > 4; });
    EXPECT_TRUE(isInSight(3)) << "the list stays while the film passes";
    GoTo(0, 2);
    WaitFor([&] { return isInSight(1); });
}

TEST_F(NotesWindow, OnlyEscapeTakesBackWhatWasTyped)
{
    StoreNoteText(State(), {1}, "old");
    Open();
    EXPECT_TRUE(FindButton(*frame, "Hide Notes").IsShown());
    NotesGrid& grid = Window().GetCurrentNotesGrid();
    const std::vector<std::pair<std::function<void()>, std::string>> ends{
        {[] { Type(WXK_ESCAPE); }, "old"},
        {[] { Type(WXK_TAB); }, "oldx"},
        {[&] {
             const int height = grid.GetSize().y;
             Window().SetSize(Window().GetSize() + wxSize(40, 40));
             WaitFor([&] { return grid.GetSize().y > height; });
         },
         "oldxx"},
        {[] { Type('K', wxMOD_CONTROL); }, "oldxxx"}};
    for (const auto& [end, kept] : ends) {
        ClickCell(grid, 1, 1);
        TypeInto({1}, "x", Note({1}) + "x");
        end();
        WaitFor([&] { return !grid.IsEditing(); });
        EXPECT_EQ(Note({1}), kept);
    }
    EXPECT_FALSE(Window().IsShown());
    EXPECT_TRUE(FindButton(*frame, "Show Notes").IsShown());
}

TEST_F(NotesWindow, UndoBringsBackANoteThatOneKeyReplaced)
{
    Open();
    NotesGrid& grid = Window().GetCurrentNotesGrid();
    ClickCell(grid, 0, 1);
    TypeInto({0}, "one two", "one two");
    Type('A', wxMOD_CONTROL);
    TypeInto({0}, "x", "x");
    const std::vector<std::pair<int, std::string>> keys{{wxMOD_CONTROL, "one two"},
                                                        {wxMOD_CONTROL, "one"},
                                                        {wxMOD_CONTROL | wxMOD_SHIFT, "one two"},
                                                        {wxMOD_CONTROL | wxMOD_SHIFT, "x"},
                                                        {wxMOD_CONTROL, "one two"}};
    for (const auto& [modifiers, text] : keys) {
        Type('Z', modifiers);
        WaitFor([&] { return Note({0}) == text; });
    }
    TypeInto({0}, "!", "one two!");

    ClickCell(grid, 1, 1);
    Type('Z', wxMOD_CONTROL); // the other note's texts are not for this one
    TypeInto({1}, "new", "new");
    EXPECT_EQ(Note({0}), "one two!");
    EXPECT_THAT(TakeLines(), IsEmpty());
}

TEST_F(NotesWindow, UndoBringsBackANoteThatAHeldBackspaceTookAway)
{
    const std::string text(200, 'x');
    StoreNoteText(State(), {0}, text);
    Open();
    ClickCell(Window().GetCurrentNotesGrid(), 0, 1);
    WaitFor([] { return dynamic_cast<MultiLineInput*>(wxWindow::FindFocus()) != nullptr; });
    for (int letter = 0; letter < 200; ++letter)
        Type(WXK_BACK);
    WaitFor([&] { return Note({0}).empty(); });
    Type('Z', wxMOD_CONTROL);
    WaitFor([&] { return Note({0}) == text; });
}

/// Many write their notes in two scripts, and change the keyboard's layout in between.
TEST_F(NotesWindow, AnotherKeyboardLayoutDoesNotEndAnEdit)
{
    for (const bool classic : {false, true}) {
        Preferences::GetInstance()->UseClassicNotes = classic;
        Open();
        if (classic)
            Click(Find<MultiLineInput>(Find<ClassicNotes>(Window())));
        else
            ClickCell(Window().GetCurrentNotesGrid(), 0, 1);
        const NoteTarget target = classic ? NoteTarget{0, 10} : NoteTarget{0};
        TypeInto(target, "a", "a");
        {
            const KeyboardGrab layouts;
        }
        TypeInto(target, "b", "ab");
        frame->Raise();
        WaitFor([&] {
            return !Window().GetCurrentNotesGrid().IsEditing() &&
                   !Find<ClassicNotes>(Window()).IsEditingNote();
        });
        frame->RunCommand(Command_ShowNotes);
    }
}

TEST_F(NotesWindow, EscapeBelongsToTheInputMethodFirst)
{
    Open();
    NotesGrid& grid = Window().GetCurrentNotesGrid();
    ClickCell(grid, 1, 1);
    TypeInto({1}, "typed", "typed");
    Type('U', wxMOD_CONTROL | wxMOD_SHIFT); // begins a letter that is given by its number
    TypeText("41");
    Type(WXK_ESCAPE);
    TypeInto({1}, "!", "typed!");
    Type('U', wxMOD_CONTROL | wxMOD_SHIFT);
    TypeText("41");
    Type(WXK_RETURN);
    WaitFor([&] { return Note({1}) == "typed!A"; });
    EXPECT_TRUE(grid.IsEditing());
}

TEST_F(NotesWindow, TheButtonShowsItsCaptionAfterTheWindowWasOpenedAtAnotherFrame)
{
    StoreNoteText(State(), {0, 10}, "too dark");
    OpenFrames();
    wxButton& button = FindButton(Window(), "Edit Note");
    frame->RunCommand(Command_ShowNotes);
    WaitFor([&] { return frame->IsActive(); });
    GoTo(0, 12);
    Open();
    const auto hasCaption = [&] { // letters have many colours, the button's ground few
        const wxRect middle = wxRect(button.GetClientSize()).Deflate(10);
        return Grab(button).GetSubImage(middle).CountColours() > 10;
    };
    WaitFor(hasCaption);
    const ScreenPicture addNote(button);
    GoTo(0, 10);
    WaitFor([&] { return ScreenPicture(button) != addNote && hasCaption(); });
}

TEST_F(NotesWindow, ASaveInTheMiddleOfAnEditHasTheNote)
{
    Open();
    Click(FindButton(Window(), "Edit Note"));
    TypeInto({0}, "unfinished", "unfinished");
    ASSERT_TRUE(controller->GetOperations().SaveSession(home / "notes.qvj"));
    EXPECT_THAT(TestHome::Slurp(home / "notes.qvj"), testing::HasSubstr("unfinished"));
}

TEST_F(NotesWindow, ASessionNoteIsWorthSavingWithoutAnyItem)
{
    controller->GetOperations().RemoveMovies({0, 1});
    EXPECT_TRUE(frame->AskToSaveSession()); // nothing to ask about
    StoreNoteText(State(), {}, "agenda");
    State().sessionFilePath = home / "notes.qvj";
    const AnswerDialog save("Would you like to save this session?", "Yes");
    EXPECT_TRUE(frame->AskToSaveSession());
    StoreNoteText(State(), {}, "");
    EXPECT_TRUE(frame->OpenSessionFile(home / "notes.qvj"));
    EXPECT_EQ(Note({}), "agenda");
}

TEST_F(NotesWindow, RemovingAnItemWithNotesAsksFirst)
{
    StoreNoteText(State(), {1, 4}, "keep");
    for (const std::string button : {"No", "Yes"}) {
        const AnswerDialog answer("Your notes on this media", button);
        frame->GetMediaWork().RemoveMovies({1});
        EXPECT_EQ(State().playList.IsMovieIndexValid(1), button == "No");
    }
    frame->GetMediaWork().RemoveMovies({0}); // has none
    EXPECT_EQ(State().playList.GetPlayListSize(), 0);
}

TEST_F(NotesWindow, NotesOnWhatOthersRemoveCanBeSaved)
{
    StoreNoteText(State(), {0}, "too dark");
    OpenFrames();
    Click(FindButton(Window(), "Add Note"));
    TypeInto({0, 10}, "half a", "half a");

    Preferences::GetInstance()->LastSessionDirectory = home / "";
    home.Put("Notes.txt", "on what was removed before");
    const AnswerDialog offer("test_video_1", "Save...");
    const InDialog changedMind([](wxDialog& file) {
        EXPECT_EQ(dynamic_cast<wxFileDialog&>(file).GetFilename(), L"Notes (2).txt");
        Type(WXK_ESCAPE);
        WaitFor([&] { return !file.IsModal(); });
    });
    const AnswerDialog offeredAgain("test_video_1", "Save...");
    const AnswerFileDialog file(home / "kept.txt");
    SignalCentre::GetInstance().PlaylistReceived("key@rooms", {1}, false);
    SignalCentre::GetInstance().PlaylistReceived("key@rooms", {}, false); // without notes
    WaitFor([&] { return offeredAgain.IsDone(); });
    WaitFor([&] { return FileExists(home / "kept.txt"); });
    EXPECT_THAT(TestHome::Slurp(home / "kept.txt"), testing::EndsWith("too dark\n\nFrame:11\nhalf a\n\n"));
}

/// A box brings its parent to the front.
TEST_F(NotesWindow, TheOfferToSaveNotesLeavesTheWindowInUseInSight)
{
    StoreNoteText(State(), {0}, "too dark");
    auto* const playlist = new wxFrame(frame, wxID_ANY, L"Playlist");
    playlist->Show();
    WaitFor([&] { return playlist->IsActive(); });
    const InDialog offer([playlist](wxDialog& box) {
        EXPECT_EQ(box.GetParent(), playlist);
        Click(FindButton(box, "Don't Save"));
    });
    SignalCentre::GetInstance().PlaylistReceived("key@rooms", {1}, false);
    WaitFor([&] { return offer.IsDone(); });
}

TEST_F(NotesWindow, ANoteInASequenceBelongsToItsMember)
{
    OrderedMovieList& playList = State().playList;
    playList.UpdateAllSequenceCrcs();
    const std::string member = playList.GetEntry(1).sequenceCrc;
    playList.AddRemoteMovies({{-1, "cut.ref" + member + "," + member + ".ref", "", 2}});
    playList.SetPlayList({0, 1, 2});
    GoTo(2, playList.GetEntry(1).totalFrames + 7);
    Open();
    NotesGrid& films = Window().GetCurrentNotesGrid();
    ClickCell(films, 2, 1);
    EXPECT_FALSE(films.IsEditing());

    ClickCell(films, 0, 1);
    TypeInto({0}, "dark", "dark");
    Type(WXK_RETURN);
    WaitFor([&] { return films.GetRowsArea().Contains(films.GetCellRect(1, 1)); });
    Click(FindButton(Window(), "Edit Note"));
    TypeInto({1}, "late", "late");
    ChooseItem(*Window().FindWindow(10343), "Frames");
    Click(FindButton(Window(), "Add Note"));
    TypeInto({1, 7}, "cut", "cut");
}

TEST_F(NotesWindow, TheListStaysWhereItIsReadWhileASequencePlaysAndTheWindowGrows)
{
    OrderedMovieList& playList = State().playList;
    playList.UpdateAllSequenceCrcs();
    playList.AddRemoteMovies(
        {{-1, "cut.ref" + playList.GetEntry(0).sequenceCrc + "," + playList.GetEntry(1).sequenceCrc + ".ref",
          "", 2}});
    playList.SetPlayList({0, 1, 2});
    const int cut = playList.GetEntry(0).totalFrames;
    GoTo(2, cut - 3);
    Open();
    NotesGrid& grid = Window().GetCurrentNotesGrid();
    const auto isInSight = [&](int row) { return grid.GetRowsArea().Contains(grid.GetCellRect(row, 1)); };
    WaitFor([&] { return isInSight(0); });
    controller->GetOperations().SetPlayState(1, cut - 3);
    WaitFor([&] { return frame->GetCurrentFrame() > cut + 2; });
    EXPECT_TRUE(isInSight(0));
    GoTo(2, cut + 5);
    WaitFor([&] { return isInSight(1) && !isInSight(0); });

    grid.ScrollRowIntoView(0);
    const int height = grid.GetSize().y;
    Window().SetSize(Window().GetSize() + wxSize(0, 20));
    WaitFor([&] { return grid.GetSize().y > height; });
    EXPECT_TRUE(isInSight(0));
}

/// Whoever is about to press on a note would write into another one.
TEST_F(NotesWindow, TheNoteThatIsReadStaysWhereItIsWhileOthersDrawAndRemove)
{
    for (const int number : {1, 5, 20})
        StoreNoteText(State(), {0, number}, "n");
    NotesGrid& grid = OpenFrames();
    const auto benDrawsAt = [&](int number) {
        GoTo(0, number);
        const int rows = grid.GetRowCount();
        communication.Say("ben",
                          FormatText("LINE_START_V26;\"ben:%d\";0;%d;0.2;0.5;4294967295;64;-99999;-99999;90",
                                     number, number));
        WaitFor([&] { return grid.GetRowCount() > rows; });
    };
    grid.ScrollRowIntoView(0);
    const wxRect first = grid.GetCellRect(0, 1);
    benDrawsAt(10);
    EXPECT_EQ(grid.GetCellRect(0, 1), first);
    GoTo(0, 15);
    grid.ScrollRowIntoView(3);
    const wxRect last = grid.GetCellRect(3, 1);
    benDrawsAt(15);
    EXPECT_EQ(grid.GetCellRect(4, 1), last);
    GoTo(0, 2);
    State().AddDisplayEntry(
        0, 2, std::make_unique<CircleDisplayEntry>(State().ownUserId.Copy(), QVBox2<float>(), 255));
    frame->OnSessionChange(SessionChange::Drawings);
    EXPECT_TRUE(grid.GetRowsArea().Contains(grid.GetCellRect(1, 1))) << "whoever draws may write there";
    dynamic_cast<wxSlider&>(*Window().FindWindow(10342)).SetValue(250); // one row fills the window
    frame->OnSessionChange(SessionChange::Drawings);
    grid.ScrollRowIntoView(5);
    State().RemoveFrameMarker(0, 20);
    frame->OnSessionChange(SessionChange::Drawings);
    EXPECT_TRUE(grid.GetRowsArea().Intersects(grid.GetCellRect(4, 1))) << "the next one takes its place";

    AddFilm(2, Demo("test_video_1.mov"));
    AddFilm(3, Demo("test_video_2.mov"));
    GoTo(3, 0);
    ChooseItem(*Window().FindWindow(10343), "Playlist");
    NotesGrid& films = Window().GetCurrentNotesGrid();
    const auto benRemovesAllBut = [&](const std::vector<MovieIndex>& left) {
        SignalCentre::GetInstance().PlaylistReceived("key@rooms", left, false);
        WaitFor([&] { return films.GetRowCount() == std::ssize(left); });
    };
    films.ScrollRowIntoView(2);
    const wxRect third = films.GetCellRect(2, 1);
    benRemovesAllBut({0, 2, 3});
    EXPECT_EQ(films.GetCellRect(1, 1), third);
    films.ScrollRowIntoView(0);
    const wxRect top = films.GetCellRect(0, 1);
    benRemovesAllBut({0, 3});
    EXPECT_EQ(films.GetCellRect(0, 1), top);
}

/// The row of what a colleague has drawn meanwhile comes after the press.
TEST_F(NotesWindow, APressWhileTypingOpensTheNoteThatIsPressed)
{
    for (const int number : {1, 4, 6})
        StoreNoteText(State(), {0, number}, "n");
    NotesGrid& grid = OpenFrames();
    Window().SetSize(Window().GetSize() + wxSize(0, 400)); // all have room: no scrolling keeps them in place
    WaitFor([&] { return grid.GetRowsArea().Contains(grid.GetCellRect(2, 1)); });
    ClickCell(grid, 0, 1);
    TypeInto({0, 1}, "x", "nx");
    communication.Say("ben", "LINE_START_V26;\"ben:5\";0;5;0.2;0.5;4294967295;64;-99999;-99999;90");
    WaitFor([&] { return State().GetDisplayStore()->HasEntriesAt(0, 5); });
    Click(grid, GetMiddle(grid.GetCellRect(2, 1)));
    TypeInto({0, 6}, "y", "ny");
    Type(WXK_RETURN);
    WaitFor([&] { return grid.GetRowCount() == 4; });
}

TEST_F(NotesWindow, InAComparisonANoteIsAboutTheSideThatWasPressedLast)
{
    LinkItems(State().playList, 0, 1);
    GoTo(1, 3);
    GoTo(0, 10);
    Open();
    for (const int side : {1, 0}) {
        State().leftFrameActive = side == 0;
        frame->OnSessionChange(SessionChange::Frame);
        Click(FindButton(Window(), "Edit Note"));
        TypeInto({MovieIndex::FromNumber(side)}, "late", "late");
    }
}

TEST_F(NotesWindow, APictureHasWhatOthersHaveDrawnBeforeTheyWentOn)
{
    communication.Say("ben", "LINE_START_V26;\"ben:1\";0;10;0.2;0.5;4294967295;64;-99999;-99999;90");
    WaitFor([&] { return FileExists(State().GetDisplayStore()->GetFrameMarker(0, 10).thumbnailPath); });
    for (const char* place : {"0.4", "0.6", "0.8"})
        communication.Say("ben", std::string("LINE_MOVE_V10;\"ben:1\";") + place + ";0.5;1");
    communication.Say("ben", "STATE;0;12");
    const wxImage picture(wxString::FromUTF8(State().GetDisplayStore()->GetFrameMarker(0, 10).thumbnailPath));
    ASSERT_TRUE(picture.IsOk());
    EXPECT_EQ(picture.GetRed(picture.GetWidth() / 2, picture.GetHeight() / 2), 255);
    EXPECT_EQ(picture.GetBlue(picture.GetWidth() / 2, picture.GetHeight() / 2), 255);
}

TEST_F(NotesWindow, APictureOfAFormerCutStaysUntilSomebodyDrawsOnTheFrame)
{
    StoreNoteText(State(), {0, 10}, "boom in the frame");
    const auto getPath = [&] { return State().GetDisplayStore()->GetFrameMarker(0, 10).thumbnailPath; };
    const auto show = [&] { // a picture that is missing is made as soon as the frame is seen
        GoTo(1, 5);
        std::remove(getPath().c_str());
        GoTo(0, 10);
        WaitFor([&] { return FileExists(getPath()); });
    };
    const std::string formerShot = "the shot that the note is about";
    const std::function<void()> waysOn[] = {[&] { frame->RunCommand(Command_StepForward); },
                                            [&] { frame->RunCommand(Command_PlayPause); },
                                            [&] { GoTo(1, 5); }};
    const auto leavePicture = [&] { // with the pointer
        wxMouseEvent left(wxEVT_LEAVE_WINDOW);
        frame->GetMovieWindow().ProcessWindowEvent(left);
    };
    for (const bool isCutAnew : {false, true}) {
        if (isCutAnew)
            State().playList.ChangeEntry(
                0, [](MovieListEntry& item) { item.formerContents.push_back({"former"}); },
                EntryChange::Incidental);
        for (const std::function<void()>& goOn : waysOn) {
            show();
            ASSERT_TRUE(WriteWholeFile(getPath(), formerShot));
            leavePicture();
            EXPECT_EQ(ReadWholeFile(getPath()), formerShot);
            goOn();
            EXPECT_EQ(ReadWholeFile(getPath()) == formerShot, isCutAnew);
        }
    }
    show();
    ASSERT_TRUE(WriteWholeFile(getPath(), formerShot));
    communication.Say("ben", "LINE_START_V26;\"ben:1\";0;10;0.2;0.5;4294967295;64;-99999;-99999;90");
    WaitFor([&] { return ReadWholeFile(getPath()) != formerShot; });
}

TEST_F(NotesWindow, DeletingAsksWhatIsToGo)
{
    struct Case {
        std::string note;
        bool drawn;
        std::string question, answer;
        bool noteStays, drawingStays;
    };
    NotesGrid& grid = OpenFrames();
    for (const Case& each : std::vector<Case>{
             {"n", false, "Delete Note.", "No", true, false},
             {"n", false, "Delete Note.", "Yes", false, false},
             {"", true, "Delete Annotations.", "Yes", false, false},
             {"n", true, "Delete Note and Annotations.", "Cancel", true, true},
             {"n", true, "Delete Note and Annotations.", "Note Only", false, true},
             {"n", true, "Delete Note and Annotations.", "Note and Annotations", false, false}}) {
        SCOPED_TRACE(each.question + each.answer);
        if (each.drawn)
            State().AddDisplayEntry(0, 3, std::make_unique<CircleDisplayEntry>("me", QVBox2<float>(), 255));
        StoreNoteText(State(), {0, 3}, each.note);
        frame->OnSessionChange(SessionChange::Drawings);
        const AnswerDialog answer(each.question, each.answer);
        ClickRegion(grid, 0, NotesGrid::DeleteLink);
        WaitFor([&] { return answer.IsDone(); });
        EXPECT_EQ(Note({0, 3}) == "n", each.noteStays);
        EXPECT_EQ(State().GetDisplayStore()->HasEntriesAt(0, 3), each.drawingStays);
        EXPECT_EQ(grid.GetRowCount(), each.noteStays || each.drawingStays ? 1 : 0);
    }
    EXPECT_THAT(TakeLines(), Contains(StartsWith("ERASE")));

    State().AddDisplayEntry(0, 3, std::make_unique<CircleDisplayEntry>("me", QVBox2<float>(), 255));
    StoreNoteText(State(), {0, 3}, "n");
    frame->OnSessionChange(SessionChange::Drawings);
    const InDialog lockedMeanwhile([this](wxDialog& question) {
        State().isOwner = false;
        communication.Say("host", "LOCK_DRAWING;1");
        Click(FindButton(question, "Note and Annotations"));
        WaitFor([&] { return !question.IsModal(); });
    });
    ClickRegion(grid, 0, NotesGrid::DeleteLink);
    WaitFor([&] { return lockedMeanwhile.IsDone(); });
    EXPECT_EQ(Note({0, 3}), "") << "the note is the user's own";
    EXPECT_TRUE(State().GetDisplayStore()->HasEntriesAt(0, 3));
    EXPECT_THAT(TakeLines(), IsEmpty());
}

TEST_F(NotesWindow, AClassicEditKeepsItsTargetAndItsLimit)
{
    Preferences::GetInstance()->UseClassicNotes = true;
    StoreNoteText(State(), {1, 5}, "other");
    Open();
    auto& notes = Find<ClassicNotes>(Window());
    auto& text = Find<MultiLineInput>(notes);
    EXPECT_FALSE(FindButton(Window(), "Edit Note").IsShownOnScreen());
    State().phase = SessionPhase::Replaying;
    Click(text);
    EXPECT_FALSE(notes.IsEditingNote());
    State().phase = SessionPhase::Live;
    Click(text);
    TypeInto({0, 10}, "one ", "one");
    GoTo(1, 5);
    TypeInto({0, 10}, "two", "one two");
    Type(WXK_RETURN);
    WaitFor([&] { return text.GetText() == "other"; });

    std::string nearlyFull;
    while (nearlyFull.size() < 0x40000 - 10)
        nearlyFull += nearlyFull.size() % 50 == 0 ? '\n' : 'a';
    StoreNoteText(State(), {}, nearlyFull);
    ChooseItem(notes, "Session");
    auto& session = dynamic_cast<MultiLineInput&>(*notes.GetCurrentPage());
    WaitFor([&] { return session.GetSize().x > 300; });
    Click(session);
    session.SetInsertionPointEnd();
    wxTheClipboard->Open();
    wxTheClipboard->SetData(new wxTextDataObject(L"0123456789 and more"));
    wxTheClipboard->Close();
    Type('V', wxMOD_CONTROL);
    WaitFor([&] { return Note({}) == nearlyFull + "0123456789"; });
    wxTextDataObject clipboard;
    wxTheClipboard->Open();
    wxTheClipboard->GetData(clipboard);
    wxTheClipboard->Close();
    EXPECT_EQ(clipboard.GetText(), L"0123456789 and more");
}

TEST_F(NotesWindow, SaysInASessionThatTheOthersDoNotGetTheNotes)
{
    const auto hint = HasSubstr("Only you see these notes.");
    Open();
    EXPECT_THAT(GetShownTexts(Window()), hint);
    State().phase = SessionPhase::Local;
    frame->OnSessionChange(SessionChange::Everything);
    EXPECT_THAT(GetShownTexts(Window()), Not(hint));
}

} // namespace
