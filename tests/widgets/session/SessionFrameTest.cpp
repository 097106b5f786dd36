#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/DisplayStore.h"
#include "common/foundations/Encodings.h"
#include "common/session/SessionState.h"
#include "tests/support/SessionWindow.h"
#include "tests/support/StoredItem.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/MenuTable.h"

#include <wx/button.h>
#include <wx/dialog.h>
#include <wx/filedlg.h>
#include <wx/menu.h>
#include <wx/vlbox.h>

#include <gtk/gtk.h>

using testing::HasSubstr;

// Their headers bring names of X11 that are ours.
extern "C" void* gdk_x11_get_default_xdisplay();
extern "C" int XkbLockGroup(void* display, unsigned keyboard, unsigned layout);
static constexpr unsigned coreKeyboard = 0x100;

namespace
{

class CountingPanel : public ISessionPanel
{
public:
    void OnSessionChange(SessionChange change) override
    {
        if (change == SessionChange::Everything)
            updates.push_back(Stopwatch::NowMs());
    }
    void HidePanel() override {}
    std::vector<double> updates;
};

/// The item, as its menu opens.
wxMenuItem& ShowItem(SessionFrame& frame, int command)
{
    wxMenu* menu = nullptr;
    wxMenuItem* item = frame.GetMenuBar()->FindItem(command, &menu);
    while (menu->GetParent())
        menu = menu->GetParent();
    wxMenuEvent open(wxEVT_MENU_OPEN, wxID_ANY, menu);
    frame.ProcessWindowEvent(open);
    return *item;
}

bool IsEnabled(SessionFrame& frame, int command)
{
    return ShowItem(frame, command).IsEnabled();
}

void ForEachCommand(const std::vector<MenuEntry>& entries, const std::function<void(const MenuEntry&)>& act)
{
    for (const MenuEntry& entry : entries) {
        if (entry.kind != MenuEntry::Submenu && entry.command != 0)
            act(entry);
        ForEachCommand(entry.items, act);
    }
}

} // namespace

TEST_F(SessionWindow, UpdatesAtMostOnceASecondAndLosesNone)
{
    RunFor(1100);
    CountingPanel panel;
    frame->Attach(panel);
    const double start = Stopwatch::NowMs();
    for (int call = 0; call < 50; ++call)
        frame->RequestUserInterfaceUpdate();
    controller->GetState()->phase = SessionPhase::Local; // seen by the later one
    ASSERT_TRUE(WaitFor([&] { return panel.updates.size() == 2; }));
    EXPECT_GE(panel.updates[1] - start, 990);
    EXPECT_EQ(frame->GetTitle(), L"Quorvane Offline");
    RunFor(1200);
    EXPECT_EQ(panel.updates.size(), 2u);
}

TEST_F(SessionWindow, EveryCommandThatNobodyHasAttachedIsDisabled)
{
    ForEachCommand(GetMenus(), [&](const MenuEntry& entry) {
        EXPECT_EQ(IsEnabled(*frame, entry.command),
                  frame->StateOf(static_cast<CommandId>(entry.command)).enabled)
            << entry.label;
    });
    EXPECT_FALSE(frame->StateOf(static_cast<CommandId>(4711)).enabled);
    int runs = 0;
    frame->Attach(Command_ShowNotes, {nullptr, [&] { ++runs; }});
    EXPECT_TRUE(IsEnabled(*frame, Command_ShowNotes));
    Type('K', wxMOD_CONTROL);
    EXPECT_EQ(runs, 1);

    frame->Attach(Command_ShowNotes, {nullptr, [] { ADD_FAILURE() << "the first one stays"; }});
    frame->RunCommand(Command_ShowNotes);
    EXPECT_EQ(runs, 2);
}

/// The toolkit checks it, as if the command had run.
TEST_F(SessionWindow, TheShortcutOfAGreyEntryDoesNotCheckIt)
{
    wxMenuItem& item = ShowItem(*frame, Command_RightFrameActive);
    ASSERT_FALSE(item.IsEnabled());
    gtk_check_menu_item_set_active(GTK_CHECK_MENU_ITEM(item.GetMenuItem()), TRUE);
    EXPECT_FALSE(ShowItem(*frame, Command_RightFrameActive).IsChecked());
}

TEST_F(SessionWindow, PanelsHearOfOwnChangesUntilTheyLeave)
{
    struct Panel : ISessionPanel {
        void OnSessionChange(SessionChange change) override
        {
            if (change == SessionChange::Mask)
                onMask();
        }
        void HidePanel() override {}
        std::function<void()> onMask;
    };
    AddFilm(0, Demo("test_video_1.mov"));
    int heard = 0;
    Panel staying;
    auto leaving = std::make_unique<Panel>();
    staying.onMask = [&] {
        ++heard;
        leaving.reset();
    };
    leaving->onMask = [] { ADD_FAILURE() << "it was destroyed while the panels were told"; };
    frame->Attach(staying);
    frame->Attach(staying);
    frame->Attach(*leaving);
    controller->GetOperations().SetMovieMask(0, MovieMask());
    EXPECT_EQ(heard, 1);

    frame->Detach(staying);
    controller->GetOperations().SetMovieMask(0, MovieMask());
    EXPECT_EQ(heard, 1);
}

TEST_F(SessionWindow, RightsDecideWhatMenusOffer)
{
    AddFilm(0, Demo("test_video_1.mov"));
    AddFilm(1, Demo("test_video_2.mov"));
    SessionState& state = *controller->GetState();
    EXPECT_TRUE(IsEnabled(*frame, Command_GuestsCanControl));
    for (const CommandId command : {Command_AddMedia, Command_RemoveCurrentMedia, Command_GoToStart,
                                    Command_Loop, Command_PlaySelectionOnly, Command_NextMedia})
        EXPECT_TRUE(IsEnabled(*frame, command)) << command;
    state.isOwner = false;
    state.guestsLocked = true;
    for (const CommandId command :
         {Command_GuestsCanControl, Command_AddMedia, Command_AddFolder, Command_AddBlackboard,
          Command_RemoveCurrentMedia, Command_GoToStart, Command_Loop, Command_PlaySelectionOnly,
          Command_NextMedia, Command_ResetAllFramePositions})
        EXPECT_FALSE(IsEnabled(*frame, command)) << command;
    EXPECT_TRUE(IsEnabled(*frame, Command_CloseSession));
    EXPECT_EQ(frame->GetMenuBar()->FindItem(Command_CloseSession)->GetItemLabelText(), L"Leave Session...");
}

TEST_F(SessionWindow, GuestRightsAreToldToAll)
{
    CountingPanel panel;
    frame->Attach(panel);
    RunFor(1100); // what was asked for before has been done
    panel.updates.clear();
    TakeLines();
    frame->RunCommand(Command_GuestsCanControl);
    frame->RunCommand(Command_GuestsCanDraw);
    EXPECT_THAT(TakeLines(), testing::ElementsAre("LOCK_GUESTS;1", "LOCK_DRAWING;1"));
    for (const char* const echo : {"LOCK_GUESTS;1", "LOCK_DRAWING;1"})
        communication.Say("me", echo);
    RunFor(1100);
    EXPECT_EQ(panel.updates.size(), 2u) << "one for each";
    EXPECT_EQ(frame->StateOf(Command_GuestsCanControl).checked, false);
}

/// French keyboards write digits with Shift, Japanese ones "=", Latin American ones "[".
TEST_F(SessionWindow, ShortcutsAreFoundOnOtherKeyboards)
{
    std::vector<int> found;
    frame->Bind(wxEVT_CHAR_HOOK, [&found](const wxKeyEvent& event) {
        if (const int command = FindShortcut(event))
            found.push_back(command);
    });
    const std::tuple<std::string, std::string, int> cases[] = {
        // Keys by their numbers: 10 to 19 are those of the digits.
        {"fr", "ctrl+10", Command_PencilTool},
        {"fr", "ctrl+shift+12", Command_CircleTool},
        {"fr", "ctrl+15", Command_ZoomOut}, // it writes "-"
        {"fr", "ctrl+shift+15", Command_EraserTool},
        {"fr", "alt+10", Command_HalfSize},
        {"fr", "shift+10", 0}, // a digit in a text
        {"jp", "ctrl+shift+20", Command_ZoomIn},
        {"latam", "shift+48", Command_ThinnerLine},
        {"us", "ctrl+shift+32", Command_Flop}, // not "Open Session"
        {"us", "shift+65", 0},                 // Space
        {"us", "super+46", 0},                 // L
    };
    for (const auto& [layout, keys, command] : cases) {
        found.clear();
        ASSERT_EQ(std::system(("setxkbmap " + layout + " && xdotool key " + keys + " key k").c_str()), 0);
        WaitFor([&] { return !found.empty() && found.back() == Command_Pause; });
        EXPECT_EQ(found.size() == 1 ? 0 : found.front(), command) << layout << " " << keys;
    }
}

/// The toolkit would name the key by the first one, where it writes "-".
TEST_F(SessionWindow, ShortcutsGoByTheKeyboardLayoutInUse)
{
    std::vector<int> found;
    frame->Bind(wxEVT_CHAR_HOOK, [&found](const wxKeyEvent& event) { found.push_back(FindShortcut(event)); });
    ASSERT_EQ(std::system("setxkbmap fr,us"), 0);
    XkbLockGroup(gdk_x11_get_default_xdisplay(), coreKeyboard, 1);
    Type('6', wxMOD_CONTROL);
    WaitFor([&] { return !found.empty() && found.back() != 0; });
    XkbLockGroup(gdk_x11_get_default_xdisplay(), coreKeyboard, 0);
    EXPECT_EQ(found.back(), Command_EraserTool);
    EXPECT_EQ(std::system("setxkbmap us"), 0);
}

TEST_F(SessionWindow, FilmsAreAddedByTheWorker)
{
    controller->GetState()->phase = SessionPhase::Local;
    frame->AddMovies({Demo("test_video_1.mov"), Demo("test_image.jpg")}, "");
    EXPECT_TRUE(frame->IsWorking());
    EXPECT_TRUE(FindWindowByLabel(L"Stop")->IsShown());
    frame->AddMovies({Demo("test_video_2.mov")}, ""); // one at a time
    ASSERT_TRUE(WaitFor([&] { return !frame->IsWorking() && frame->IsMediaOpen(); }));
    EXPECT_EQ(controller->GetState()->playList.GetPlayListSize(), 2);
    EXPECT_FALSE(FindWindowByLabel(L"Stop")->IsShown());
}

TEST_F(SessionWindow, OfflineADroppedFileTakesThePlaceOfAMissingOneOrIsAdded)
{
    const std::string film = Demo("test_video_1.mov");
    controller->GetState()->phase = SessionPhase::Local;
    AddFilm(0, film);
    OrderedMovieList& playList = controller->GetState()->playList;
    StoredItem(playList, 0).hash = ComputeFileFingerprint(film);
    StoredItem(playList, 0).fullPathFileName.clear();
    frame->GetMediaWork().OnDropFiles({film, Demo("test_video_2.mov")});
    ASSERT_TRUE(frame->IsWorking());
    controller->GetOperations().AddPlaylistGroup("Dailies");
    playList.SetCurrentGroupName("Dailies");
    frame->GetMediaWork().OnDropFiles({Demo("test_image.jpg")}); // has its turn afterwards
    playList.SetCurrentGroupName("");
    EXPECT_TRUE(WaitFor([&] { return playList.GetPlayListSize() == 3 && !frame->IsWorking(); }));
    EXPECT_EQ(playList.GetGroupMovieIndexes("Dailies", true), std::vector<MovieIndex>{2});
    EXPECT_EQ(playList.GetEntry(0).fullPathFileName, film);
}

TEST_F(SessionWindow, WhatCamerasPutBesideTheirFilmsKeepsNoneFromBeingAdded)
{
    const TestFolder home;
    controller->GetState()->phase = SessionPhase::Local;
    const AnswerDialog told("C0002M01.XML", "OK");
    frame->GetMediaWork().OnDropFiles({Demo("test_video_1.mov"), home.Put("C0001M01.XML", "<clip/>"),
                                       Demo("test_video_2.mov"), home.Put("C0002M01.XML", "<clip/>")});
    EXPECT_TRUE(WaitFor([&] { return told.IsDone() && !frame->IsWorking(); }));
    EXPECT_EQ(controller->GetState()->playList.GetPlayListSize(), 2);
}

/// Another session may follow, and it may be somebody else's.
TEST_F(SessionWindow, FilesThatWaitForTheirTurnJoinTheSessionInWhichTheyWereDropped)
{
    const TestFolder home;
    controller->GetState()->phase = SessionPhase::Local;
    for (int width = 1; width <= 30; ++width) {
        const std::string path = home / ("board " + std::to_string(width) + ".png");
        ASSERT_TRUE(wxImage(width, 1).SaveFile(wxString::FromUTF8(path)));
        frame->GetMediaWork().OnDropFiles({path}, "");
    }
    const AnswerDialog warning("Data from your current session will be lost", "OK");
    const InDialog question([this](wxDialog& dialog) { // only then can all of it be saved
        EXPECT_EQ(controller->GetState()->playList.GetPlayListSize(), 30);
        Click(FindButton(dialog, "Cancel"));
    });
    EXPECT_FALSE(frame->AskToReplaceSession());
    EXPECT_FALSE(frame->IsWorking());
}

TEST_F(SessionWindow, AFolderBringsAllThatItHolds)
{
    controller->GetState()->phase = SessionPhase::Local;
    const TestFolder home;
    int shade = 0;
    for (const char* const name : {"beauty.0001", "beauty.0002", "beauty.0003", "depth.0001", "depth.0002",
                                   "p01", "p02", "p03"}) { // too few digits for an image sequence
        const std::string path = std::string("shots/") + name + ".png";
        home.Put(path, "");
        wxImage picture(8, 8);
        picture.SetRGB(wxRect(0, 0, 8, 8), ++shade, 0, 0);
        picture.SaveFile(wxString::FromUTF8(home / path));
    }
    frame->AddMovies({home / "shots"}, "");
    ASSERT_TRUE(WaitFor([&] { return !frame->IsWorking(); }));
    EXPECT_EQ(controller->GetState()->playList.GetGroupMovieIndexes("shots", true).size(), 5u);
}

TEST_F(SessionWindow, OneBoxTellsOfAllFoldersWhatIsThereAlready)
{
    controller->GetState()->phase = SessionPhase::Local;
    const TestFolder home;
    const std::string film = *ReadWholeFile(Demo("test_video_1.mov"));
    for (const char* const name : {"one/a.mov", "two/a.mov", "three/a.mov"})
        home.Put(name, film);
    const AnswerDialog told("Duplicate files detected", "OK"); // a second one would fail the test
    frame->AddMovies({home / "one", home / "two", home / "three"}, "");
    EXPECT_TRUE(WaitFor([&] { return told.IsDone() && !frame->IsWorking(); }));
    EXPECT_EQ(controller->GetState()->playList.GetPlayListSize(), 1);
}

/// The worker waits for this thread with every file, while this thread waits for it.
TEST_F(SessionWindow, EndsInTheMiddleOfAnAddition)
{
    controller->GetState()->phase = SessionPhase::Local;
    const TestFolder home;
    std::vector<std::string> paths;
    for (int number = 0; number < 500; ++number) {
        wxImage picture(8, 8);
        picture.SetRGB(wxRect(0, 0, 8, 8), number / 256, number % 256, 0);
        paths.push_back(home / ("picture" + std::to_string(number) + "x.png"));
        picture.SaveFile(wxString::FromUTF8(paths.back()));
    }
    frame->AddMovies(paths, "");
    ASSERT_TRUE(WaitFor([&] {
        return controller->GetState()->playList.HasPendingEntries() ||
               controller->GetState()->playList.GetPlayListSize() > 0;
    }));
    frame->GetMediaWork().Stop();
    ASSERT_TRUE(WaitFor([&] { return !frame->IsWorking(); }));
    EXPECT_LT(controller->GetState()->playList.GetPlayListSize(), 500);
}

/// Drawings that were made in the 360-degree view are not seen in the flat one.
TEST_F(SessionWindow, Offers360DegreesForDrawingsMadeInThem)
{
    AddFilm(0, Demo("test_video_1.mov"));
    SessionState& state = *controller->GetState();
    controller->MakeLocal(); // where the session is the user's own, too
    for (const MovieIndex movie : MovieIndexes{1, 2}) {
        AddFilm(movie, Demo("test_video_2.mov"));
        auto drawing =
            std::make_unique<CircleDisplayEntry>("me", QVBox2<float>(), 5, std::to_string(movie.ToNumber()));
        drawing->camera = {1, 0, 90};
        state.GetDisplayStore()->AddEntry(movie, 0, std::move(drawing));
    }
    const auto findQuestion = [] { return wxWindow::FindWindowByLabel(L"360 Annotations?")->GetParent(); };
    const auto answer = [&](const char* button) {
        wxButton& pressed = FindButton(*findQuestion(), button);
        wxCommandEvent press(wxEVT_BUTTON, pressed.GetId());
        pressed.HandleWindowEvent(press);
        EXPECT_FALSE(findQuestion()->IsShown());
    };
    controller->SelectMovieAtFrame(1, 0);
    ASSERT_TRUE(findQuestion()->IsShown());
    controller->SelectMovieAtFrame(0, 0);
    EXPECT_FALSE(findQuestion()->IsShown());

    controller->SelectMovieAtFrame(1, 0);
    answer("No");
    controller->SelectMovieAtFrame(0, 0);
    controller->SelectMovieAtFrame(1, 0);
    EXPECT_FALSE(findQuestion()->IsShown()); // not again for that one

    controller->SelectMovieAtFrame(2, 0);
    ASSERT_TRUE(findQuestion()->IsShown());
    state.phase = SessionPhase::Live; // somebody else's session
    state.isOwner = false;
    frame->UpdateUserInterface();
    EXPECT_FALSE(findQuestion()->IsShown());
    controller->MakeLocal();
    frame->UpdateUserInterface();

    controller->SelectMovieAtFrame(2, 0);
    answer("Yes");
    EXPECT_TRUE(state.view->is360);
}

/// Whoever pages on while that question is there sees it go by itself, and comes to an item that is missing.
TEST_F(SessionWindow, AQuestionThatWasPassedLeavesTheKeysToTheWindow)
{
    for (const MovieIndex movie : MovieIndexes{0, 1, 2})
        AddFilm(movie, Demo("test_video_2.mov"));
    SessionState& state = *controller->GetState();
    controller->MakeLocal();
    auto drawing = std::make_unique<CircleDisplayEntry>("me", QVBox2<float>(), 5, "1");
    drawing->camera = {1, 0, 90};
    state.GetDisplayStore()->AddEntry(1, 0, std::move(drawing));
    controller->GetOperations().UnlocateMovie(2);
    controller->SelectMovieAtFrame(1, 0);
    ASSERT_TRUE(wxWindow::FindWindowByLabel(L"360 Annotations?")->IsShownOnScreen());
    for (const MovieIndex next : MovieIndexes{2, 0}) {
        Type(WXK_PAGEDOWN);
        WaitFor([&] { return state.currentMovieIndex == next; });
    }
}

TEST_F(SessionWindow, FullScreenNeedsMedia)
{
    frame->ToggleFullScreen();
    EXPECT_FALSE(frame->IsFullScreen());
    AddFilm(0, Demo("test_video_1.mov"));
    frame->RunCommand(Command_FullScreen);
    EXPECT_TRUE(frame->IsFullScreen());
    EXPECT_FALSE(frame->FindWindow(Command_Play)->IsShownOnScreen());
    frame->RunCommand(Command_LeaveFullScreen);
    EXPECT_FALSE(frame->IsFullScreen());
    EXPECT_TRUE(frame->FindWindow(Command_Play)->IsShownOnScreen());
}

TEST_F(SessionWindow, InFullScreenThePlaylistIsBesideThePicture)
{
    AddFilm(0, Demo("test_video_1.mov"));
    AddFilm(1, Demo("test_video_2.mov"));
    frame->RunCommand(Command_FullScreen);
    WaitFor([&] { return frame->GetMovieWindow().GetSize() == wxGetDisplaySize(); });
    frame->TogglePlaylistView();
    const auto isShown = [&] {
        const wxWindow* const title = FindWindowByLabel(L"Playlist");
        return title && title->IsShownOnScreen();
    };
    WaitFor([&] { return isShown() && frame->GetMovieWindow().GetSize().x < wxGetDisplaySize().x; });
    wxWindow* list = nullptr;
    for (wxWindow* const part : FindWindowByLabel(L"Playlist")->GetParent()->GetChildren())
        list = dynamic_cast<wxVListBox*>(part) ? part : list;
    ASSERT_TRUE(WaitFor([&] { return dynamic_cast<wxVListBox*>(list)->GetItemCount() == 2; }));
    const wxPoint second(40, 80);
    Click(*list, second);
    EXPECT_EQ(controller->GetState()->currentMovieIndex, 0);
    DoubleClick(*list, second);
    EXPECT_TRUE(WaitFor([&] { return controller->GetState()->currentMovieIndex == 1; }));
    frame->RunCommand(Command_LeaveFullScreen);
    EXPECT_FALSE(isShown());
}

TEST_F(SessionWindow, AnAnswerCountsOnlyInItsSessionAndWithTheRightToGiveIt)
{
    AddFilm(0, Demo("test_video_1.mov"));
    SessionState& state = *controller->GetState();
    const QVBox2<float> box{0.5f, 0.5f, 0.6f, 0.6f};
    state.AddDisplayEntry(0, 3, std::make_unique<CircleDisplayEntry>("me", box, 0xffffffff));
    const auto removeAndMeanwhile = [&](const std::function<void()>& happens) {
        const InDialog unsaved([&](wxDialog& question) {
            happens();
            Click(FindButton(question, "Don't Save"));
        });
        TakeLines();
        frame->GetMediaWork().RemoveMovies({0});
        const std::vector<std::string> lines = TakeLines();
        return std::ranges::any_of(lines, [](const auto& line) { return line.starts_with("REMOVE_MOVIE"); });
    };
    EXPECT_FALSE(removeAndMeanwhile([&] { state.roomAddress = "other@rooms"; }));
    state.isOwner = false;
    EXPECT_FALSE(removeAndMeanwhile([&] { state.guestsLocked = true; }));
    state.guestsLocked = false;
    EXPECT_TRUE(removeAndMeanwhile([] {}));
}

TEST_F(SessionWindow, AQuestionAboutAllItemsEndsWithTheRightToChangeThem)
{
    AddFilm(0, Demo("test_video_1.mov"));
    controller->GetState()->isOwner = false;
    const InDialog question([&](wxDialog& box) {
        controller->GetState()->guestsLocked = true;
        Click(FindButton(box, "Yes"));
    });
    frame->RunCommand(Command_ResetAllFramePositions);
    EXPECT_THAT(TakeLines(), testing::IsEmpty());
}

TEST_F(SessionWindow, AFileIsAskedForTheItemThatTheQuestionWasAbout)
{
    for (const MovieIndex movie : MovieIndexes{0, 1}) {
        AddFilm(movie, Demo("test_video_2.mov"));
        controller->GetOperations().UnlocateMovie(movie);
    }
    SessionState& state = *controller->GetState();
    StoredItem(state.playList, 0).fileName = "wanted.mov";
    StoredItem(state.playList, 0).uploaded = true;
    const InDialog question([&](wxDialog& box) {
        controller->SelectMovieAtFrame(1, 0); // a colleague goes on
        Click(FindButton(box, "No"));
    });
    wxString title;
    const InDialog choose([&](wxDialog& dialog) {
        title = dynamic_cast<wxFileDialog&>(dialog).GetMessage();
        dialog.EndModal(wxID_CANCEL);
    });
    frame->GetMediaWork().LocateCurrentMedia();
    WaitFor([&] { return choose.IsDone(); }); // it is looked for first
    EXPECT_EQ(title, L"Please locate wanted.mov");
}

TEST_F(SessionWindow, DrawingsThatCouldNotBeSavedKeepTheirItem)
{
    AddFilm(0, Demo("test_video_1.mov"));
    controller->GetOperations().UnlocateMovie(0);
    const QVBox2<float> box{0.5f, 0.5f, 0.6f, 0.6f};
    controller->GetState()->AddDisplayEntry(0, 3,
                                            std::make_unique<CircleDisplayEntry>("me", box, 0xffffffff));
    std::string message;
    std::optional<InDialog> failure;
    const InDialog unsaved([&](wxDialog& question) {
        Click(FindButton(question, "Save"));
        WaitFor([&] { return !question.IsModal(); });
        failure.emplace([&](wxDialog& box) { message = GetShownTexts(box); });
    });
    frame->GetMediaWork().RemoveMovies({0});
    EXPECT_THAT(message, HasSubstr("could not be saved"));
    EXPECT_TRUE(controller->GetState()->playList.IsMovieIndexValid(0));
    EXPECT_TRUE(controller->GetState()->HasChangedFrames(0));
}
