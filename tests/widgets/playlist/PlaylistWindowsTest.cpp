// The playlist windows under real input, with a session behind them.
#include "common/annotations/CircleDisplayEntry.h"
#include "common/foundations/Encodings.h"
#include "common/operations/ITrackerMedia.h"
#include "common/transfer/FASPEXAccount.h"
#include "tests/support/Grids.h"
#include "tests/support/PretendedTransfer.h"
#include "tests/support/SessionWindow.h"
#include "widgets/controls/Texts.h"
#include "widgets/playlist/AttachPlaylistWindows.h"
#include "widgets/playlist/GroupList.h"
#include "widgets/playlist/MovieListGrid.h"
#include "widgets/playlist/Sequences.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/WidgetsSessionState.h"
#include "widgets/transfers/FaspexPackageDetails.h"

#include <gmock/gmock.h>
#include <wx/button.h>
#include <wx/choice.h>
#include <wx/grid.h>
#include <wx/srchctrl.h>
#include <wx/timer.h>

#include <filesystem>

using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace
{

/// Six films, "a.mov" to "f.mov", numbered from 0. None of them is shown.
class Playlist : public SessionWindow
{
protected:
    Playlist()
    {
        AttachPlaylistWindows(*frame);
        Preferences::GetInstance()->PlayListThumbnailWidth = 86; // all rows are in sight
        Preferences::GetInstance()->DefaultDownloadFolder = home / "downloads";
        const auto makeStream = [this](bool isSend) {
            return [this, isSend](const std::shared_ptr<FileTransferAccount>& account) {
                return streams.emplace_back(std::make_shared<PretendedTransfer>(account, isSend));
            };
        };
        controller->GetServices().makeReceiveStream = makeStream(false);
        controller->GetServices().makeSendStream = makeStream(true);
        for (const char* name : {"a.mov", "b.mov", "c.mov", "d.mov", "e.mov", "f.mov"})
            Add(name);
    }

    MovieListEntry& Add(const std::string& name)
    {
        MovieIndexes order = playList.GetPlayList();
        order.push_back(MovieIndex::FromNumber(std::ssize(order)));
        playList.AddRemoteMovies({{-1, name, "ab0" + std::to_string(order.size() - 1), order.back()}});
        playList.SetPlayList(order);
        MovieListEntry& item = Item(order.back());
        item.fullPathFileName = Demo("test_video_1.mov");
        item.mediaKind = MediaKind_Movie;
        item.probedFrameCount = item.totalFrames = 20;
        item.UpdateSequenceCrc();
        return item;
    }
    MovieListEntry& Item(MovieIndex movie) { return StoredItem(playList, movie); }
    std::string NameSequence(const std::string& name, const MovieIndexes& movies)
    {
        std::vector<std::string> members;
        for (const MovieIndex movie : movies)
            members.push_back(Item(movie).sequenceCrc);
        return MakeSequenceFileName(name, members);
    }
    void PutOnServer(MovieIndex movie, const std::string& folder = "ftp://host/")
    {
        MovieListEntry& item = Item(movie);
        item.fullPathFileName.clear();
        item.searchForFile = false;
        item.transferAccount = CreateAccountForURL(URL(folder + item.fileName));
        item.uploaded = true;
    }
    /// Its file is here, but nobody has looked for it yet.
    void LeaveToBeFound(MovieIndex movie)
    {
        MovieListEntry& item = Item(movie);
        std::filesystem::create_directory(home / "downloads");
        std::filesystem::copy_file(Demo("test_video_2.mov"), home / "downloads/" + item.fileName);
        item.hash = ComputeFileFingerprint(Demo("test_video_2.mov"));
        item.UpdateSequenceCrc();
        item.fullPathFileName.clear();
        item.mediaKind = MediaKind_Unknown;
    }
    void LockOut()
    {
        state.isOwner = false;
        communication.Say("ben", "LOCK_GUESTS;1");
    }

    static MovieGrid& WaitForList(const std::string& title)
    {
        wxTopLevelWindow& shown = WaitForWindow(title);
        WaitFor([&] { return shown.IsActive(); });
        return Find<MovieGrid>(shown);
    }
    void Open(CommandId command = Command_ViewPlaylist)
    {
        frame->RunCommand(command);
        grid = &WaitForList(command == Command_ViewPlaylist ? "Playlist Viewer" : "Playlist");
        window = wxGetTopLevelParent(grid);
    }
    static void Select(MovieGrid& list, const std::vector<int>& rows)
    {
        list.ClearSelection();
        for (const int row : rows)
            ClickCell(list, row, 1, wxMOD_CONTROL);
    }
    static void DragRow(MovieGrid& list, int from, int to)
    {
        const wxPoint start = GetCellPlace(list, from, 1);
        Drag(list, {start, start + wxPoint(10, 0), GetMiddle(list.GetCellRect(to, 1))});
    }
    void ClickLabel(int column) { Click(*grid, wxPoint(GetMiddle(grid->GetCellRect(0, column)).x, 8)); }
    /// From the menu of the rows. Gives the menu's entries.
    std::vector<std::string> Choose(const std::vector<std::string>& path)
    {
        const InPopupMenu menu(path);
        const std::vector<int> selected = grid->GetSelectedRows();
        const wxPoint belowTheRows(50, grid->GetClientSize().y - 5);
        Click(*grid, selected.empty() ? belowTheRows : GetCellPlace(*grid, selected.back(), 1), 3);
        WaitFor([&] { return menu.IsDone(); });
        return menu.entries;
    }
    /// Makes item 6, "cut", and opens its editor, whose list it gives.
    MovieGrid& EditNewSequence(const MovieIndexes& members)
    {
        Add(NameSequence("cut", members));
        Open();
        Select(*grid, {6});
        Choose({"Sequence", "Edit Sequence"});
        return WaitForList("Edit Sequence");
    }
    static std::function<void(wxDialog&)> Enter(const std::string& text)
    {
        return [text](wxDialog& dialog) {
            Find<wxTextCtrl>(dialog).SetValue(ToWx(text));
            Click(FindButton(dialog, "OK"));
        };
    }
    template <class... Paths> static void DropFile(wxWindow& on, const wxPoint& place, const Paths&... paths)
    {
        constexpr int count = sizeof...(paths);
        wxDropFilesEvent event(wxEVT_DROP_FILES, count, new wxString[count]{ToWx(paths)...});
        event.m_pos = place;
        on.ProcessWindowEvent(event);
        on.GetEventHandler()->ProcessPendingEvents();
    }
    /// Answers as the server does when this client has added one item. It gets the number 6.
    void NumberTheNewItem(const std::string& name, const std::string& hash)
    {
        WaitFor([&] { return playList.HasPendingEntries() && !frame->IsWorking(); });
        const int serial = playList.CollectPendingWithHash(hash).at(0).registrationSerial;
        communication.Say("me", FormatText("NEW_MOVIES_V13;1;%d/6/\"%s\"/%s", serial, name.c_str(),
                                           hash.empty() ? "undefined" : ("16#" + hash).c_str()));
        communication.Say("me", "PLAYLIST;7;0;1;2;3;4;5;6");
    }

    SessionState& state = *controller->GetState();
    OrderedMovieList& playList = state.playList;
    std::vector<std::shared_ptr<PretendedTransfer>> streams;
    wxWindow* window = nullptr;
    MovieGrid* grid = nullptr;
};

} // namespace

TEST_F(Playlist, TheTwoWindowsTakeTurns)
{
    Open();
    Type('K', wxMOD_CONTROL | wxMOD_SHIFT);
    MovieGrid& compact = WaitForList("Playlist");
    EXPECT_FALSE(window->IsShown());
    frame->TogglePlaylistView();
    EXPECT_FALSE(compact.IsShownOnScreen());
    WaitFor([&] { return frame->IsActive(); }); // until then the closed window still counts as active
    frame->TogglePlaylistView();
    WaitForList("Playlist");
    Type('L', wxMOD_CONTROL | wxMOD_SHIFT);
    WaitForList("Playlist Viewer");
    EXPECT_FALSE(compact.IsShownOnScreen());
    EXPECT_EQ(Preferences::GetInstance()->PreferredPlaylistView, 0);
    Type('L', wxMOD_CONTROL | wxMOD_SHIFT);
    WaitFor([&] { return !window->IsShown(); });
}

TEST_F(Playlist, InFullScreenItsKeysShowTheSidePanel)
{
    controller->SelectMovieAtFrame(0, 0);
    frame->ToggleFullScreen();
    WaitFor([&] { return frame->GetSize() == wxGetDisplaySize(); });
    Type('L', wxMOD_CONTROL | wxMOD_SHIFT);
    EXPECT_TRUE(WaitFor([&] {
        const wxWindow* const title = FindWindowByLabel(L"Playlist");
        return title && title->IsShownOnScreen() && wxGetTopLevelParent(title->GetParent()) == frame;
    }));
}

TEST_F(Playlist, TheMediaManagerIsNotClosedWhileTheSessionWindowCoversIt)
{
    Open();
    EXPECT_EQ(GetWindowInUse(*frame), window) << "a box must not put it there";
    frame->Maximize();
    frame->Raise();
    WaitFor([&] { return IsOutOfSight(dynamic_cast<wxTopLevelWindow&>(*window), *frame); });
    frame->TogglePlaylistView();
    EXPECT_TRUE(window->IsShown());
}

/// Many desktops do not show the boxes of a minimised window, and the program would seem frozen.
TEST_F(Playlist, NoBoxGoesToAMinimisedWindow)
{
    Open();
    EXPECT_EQ(GetWindowInUse(*frame), window);
    auto& manager = dynamic_cast<wxTopLevelWindow&>(*window);
    manager.Iconize();
    // The window manager hands the keyboard on to the frame, and that must come before the other program.
    WaitFor([&] { return manager.IsIconized() && dynamic_cast<wxTopLevelWindow&>(*frame).IsActive(); });
    auto* const otherProgram = new wxFrame(nullptr, wxID_ANY, L"Mail");
    ShowWindow(*otherProgram);
    EXPECT_EQ(GetWindowInUse(*frame), frame);
    otherProgram->Destroy();
}

/// A box of the session window would lie behind the media manager, and the program would seem frozen.
TEST_F(Playlist, BoxesAboutDroppedFilesAreInFrontOfTheMediaManager)
{
    Open();
    auto* const fileManager = new wxFrame(nullptr, wxID_ANY, L"Files");
    ShowWindow(*fileManager);
    WaitFor([&] { return fileManager->IsActive(); });
    EXPECT_EQ(GetWindowInUse(*frame), window);
    fileManager->Destroy();
}

/// A box brings its parent to the front.
TEST_F(Playlist, QuestionsAboutRemovedMediaLeaveTheMediaManagerInSight)
{
    state.GetDisplayStore()->SetMovieMarker(1, FrameMarker("me", "too dark", "Label"));
    state.AddDisplayEntry(
        1, 0, std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0, 0, 1, 1}, 0xff0000ff, "me:1"));
    Open();
    const auto answer = [this](const std::string& button) {
        return [this, button](wxDialog& box) {
            EXPECT_EQ(box.GetParent(), window) << GetShownTexts(box);
            Click(FindButton(box, button));
        };
    };
    const InDialog notes(answer("Yes")), drawings(answer("Cancel"));
    Select(*grid, {1});
    Type(WXK_DELETE);
    WaitFor([&] { return drawings.IsDone(); });
    EXPECT_EQ(playList.GetPlayListSize(), 6);
}

TEST_F(Playlist, ADragInASearchWaitsForTheServer)
{
    Item(1).fileName = "b Day.mov";
    Item(4).fileName = "friday.mov";
    Open();
    Click(Find<wxSearchCtrl>(*window));
    TypeText("DAY");
    WaitFor([&] { return Find<wxSearchCtrl>(*window).GetValue() == L"DAY"; });
    EXPECT_EQ(grid->GetMovies(), (MovieIndexes{1, 4}));

    DragRow(*grid, 1, 0);
    EXPECT_THAT(TakeLines(), ElementsAre("SET_PLAYLIST;6;0;4;1;2;3;5"));
    EXPECT_EQ(playList.GetPlayList(), (MovieIndexes{0, 1, 2, 3, 4, 5}));
    communication.Say("me", "PLAYLIST;6;0;4;1;2;3;5");
    EXPECT_EQ(grid->GetMovies(), (MovieIndexes{4, 1}));
}

TEST_F(Playlist, TheSelectionFollowsItsItemsAndEndsWithTheSession)
{
    Open();
    Select(*grid, {0, 1, 3});
    ClickLabel(1);
    ClickLabel(1);
    EXPECT_THAT(TakeLines(), ElementsAre("SET_PLAYLIST;6;0;1;2;3;4;5", "SET_PLAYLIST;6;5;4;3;2;1;0"));
    EXPECT_EQ(grid->GetRows().selected, (MovieIndexes{3, 1, 0}));

    Item(5).located = true;
    ClickLabel(2);
    EXPECT_EQ(grid->GetMovies().back(), 5) << "what was viewed comes last";

    controller->SetSessionAddress("other@rooms");
    frame->UpdateUserInterface();
    EXPECT_EQ(grid->GetRowCount(), 6);
    EXPECT_THAT(grid->GetSelectedRows(), IsEmpty());
}

TEST_F(Playlist, ABurstIsShownOnceAndANewItemAtOnce)
{
    int runs = 0;
    RefreshThrottle throttle({.quietMs = 600'000, .delayMs = 10}, [&] { ++runs; });
    for (int request = 0; request < 50; ++request)
        throttle.Request();
    EXPECT_EQ(runs, 1);
    WaitFor([&] { return !throttle.IsPending(); });
    EXPECT_EQ(runs, 2);

    Open();
    communication.Say("ben", "PLAYLIST;6;1;0;2;3;4;5");
    communication.Say("ben", "PLAYLIST;6;5;4;3;2;1;0");
    communication.Say("ben", "NEW_MOVIES_V13;1;9/6/\"g.mov\"/undefined");
    communication.Say("ben", "PLAYLIST;7;5;4;3;2;1;0;6");
    EXPECT_EQ(grid->GetRowCount(), 7);
    communication.Say("ben", "PLAYLIST;7;6;5;4;3;2;1;0");
    WaitFor([&] { return grid->GetMovies().front() == 6; });
}

TEST_F(Playlist, ALockedGuestChangesNothing)
{
    LockOut();
    for (const CommandId command : {Command_ViewPlaylist, Command_ViewMinimalPlaylist}) {
        Open(command);
        ClickLabel(1);
        DragRow(*grid, 3, 0);
        DoubleClick(*grid, GetCellPlace(*grid, 2, 1));
        Type(WXK_DELETE);
        ClickCell(*grid, 4, 1);
        EXPECT_THAT(TakeLines(), IsEmpty());
    }
    Open();
    EXPECT_FALSE(Find(*window, "Add Group").IsEnabled());
    const AnswerDialog told("You cannot add media to this session now", "OK");
    DropFile(Find<GroupList>(*window), {20, 30}, Demo("test_video_2.mov"));
    WaitFor([&] { return told.IsDone(); });
    EXPECT_THAT(TakeLines(), IsEmpty());
}

TEST_F(Playlist, NothingIsOrderedWhileAnItemWaitsForItsNumber)
{
    playList.AddPendingEntry(MovieListEntry());
    Open();
    ClickLabel(1);
    DragRow(*grid, 3, 0);
    EXPECT_THAT(TakeLines(), IsEmpty());
}

TEST_F(Playlist, GroupsAreMadeFilledAndRemoved)
{
    playList.AddGroup("A");
    Open();
    GroupList& groups = Find<GroupList>(*window);
    {
        const InDialog name(Enter(" B ")); // as it was copied
        Click(Find(*window, "Add Group"));
        WaitFor([&] { return groups.GetRowCount() == 3; });
    }
    WaitForList("Playlist Viewer");
    Select(*grid, {1, 2});
    const wxPoint start = GetCellPlace(*grid, 1, 1);
    Drag(*grid, {start, start + wxPoint(10, 0),
                 grid->ScreenToClient(groups.ClientToScreen(GetCellPlace(groups, 2, 0)))});
    DoubleClick(groups, GetCellPlace(groups, 2, 0));
    EXPECT_EQ(grid->GetMovies(), (MovieIndexes{1, 2}));
    ClickCell(*grid, 0, 1);
    Type(WXK_DELETE);
    WaitFor([&] { return grid->GetRowCount() == 1; });
    Click(Find(*window, "Remove Group"));
    WaitFor([&] { return grid->GetRowCount() == 6; });
    EXPECT_THAT(TakeLines(), ElementsAre("ADD_PLAYLIST_GROUP;\"B\"", "SET_PLAYLIST_GROUP;3;\"B\";1;2",
                                         "SET_PLAYLIST_GROUP;2;\"B\";2", "REMOVE_PLAYLIST_GROUP;\"B\""));
}

TEST_F(Playlist, GroupsWhoseNamesDifferAtTheirEndsAreToldApart)
{
    playList.AddGroup("PROJ_dailies_2026-12-27");
    playList.AddGroup("PROJ_dailies_2026-12-28");
    Open();
    GroupList& groups = Find<GroupList>(*window);
    const auto getLook = [&](int row) {
        const wxImage cell = Grab(groups).GetSubImage(groups.GetCellRect(row, 0));
        return std::vector(cell.GetData(), cell.GetData() + 3 * cell.GetWidth() * cell.GetHeight());
    };
    EXPECT_TRUE(getLook(1) == getLook(1));
    EXPECT_TRUE(getLook(1) != getLook(2));
}

TEST_F(Playlist, AFileDroppedOnAGroupJoinsIt)
{
    playList.AddGroup("A");
    playList.AddGroup("B");
    Open();
    GroupList& groups = Find<GroupList>(*window);
    frame->GetMediaWork().LocateInFolder(home / "downloads", false); // the file has its turn afterwards
    // Cameras put such files beside their films.
    const AnswerDialog told("clip.xml", "OK");
    DropFile(groups, GetCellPlace(groups, 2, 0), Demo("test_video_2.mov"), home.Put("clip.xml", "<clip/>"));
    NumberTheNewItem("test_video_2.mov", ComputeFileFingerprint(Demo("test_video_2.mov")));
    for (const PlaylistGroup& group : playList.GetGroups())
        EXPECT_EQ(playList.IsMovieInGroup(group.name, 6), group.name == "B") << group.name;
}

TEST_F(Playlist, AnItemOpensAndTheListKeepsTheKeys)
{
    Open();
    DoubleClick(*grid, GetCellPlace(*grid, 2, 1));
    WaitFor([&] { return frame->IsMediaOpen(); });
    Type(WXK_DOWN);
    Type(WXK_SPACE);
    WaitFor([&] { return state.currentMovieIndex.load() == 3; });
    EXPECT_THAT(TakeLines(), testing::IsSupersetOf({"CHANGE_MOVIE;2;0", "CHANGE_MOVIE;3;0"}));

    ASSERT_TRUE(Item(2).located);
    Select(*grid, {2});
    Choose({"Mark as Unviewed"});
    EXPECT_FALSE(Item(2).located);
}

TEST_F(Playlist, SequencesAndBoardsKeepTheirFiles)
{
    Add(NameSequence("cut", {0, 1}));
    Item(0).fileName = "Blackboard.png";
    Item(1).fullPathFileName = home / "b.mov";
    Open();
    grid->SelectRows({0, 1, 6});
    const AnswerDialog sequence("Unable to unlocate sequence.", "OK"),
        board("Cannot unlocate all media", "OK");
    Choose({"Unlocate"});
    WaitFor([&] { return board.IsDone(); });
    EXPECT_THAT(TakeLines(), ElementsAre("MOVIE_UNLOCATED;1"));
}

TEST_F(Playlist, TheDialogOfATrackerOpensForTheSelectedItem)
{
    struct Ftrack : ITrackerMedia {
        Tracker GetTracker() const override { return Tracker::Ftrack; }
        bool Owns(const MovieListEntry& item) const override
        {
            return !item.trackerIds.ftrackAssetVersionId.empty();
        }
        void Fetch(MovieIndex, AskedBy) override {}
        void RefreshSession(bool) override {}
        void Open(const std::string&, const std::vector<std::string>&) override {}
        void ChooseForCompare(MovieIndex movie) override { left = movie; }
        MovieIndex left;
    } tracker;
    controller->GetServices().trackers = {&tracker};
    Open();
    Select(*grid, {2});
    Choose({"Compare", "Compare With ftrack Version"});
    EXPECT_EQ(tracker.left, 2);
    controller->GetServices().trackers.clear();
}

TEST_F(Playlist, TheMenuIsAboutTheRowUnderThePointer)
{
    Open();
    for (const std::vector<int>& selected : {std::vector<int>{0}, {}}) {
        grid->SelectRows(selected);
        const InPopupMenu menu({"Remove From Playlist"});
        Click(*grid, GetCellPlace(*grid, 3, 1), 3);
        WaitFor([&] { return !communication.lines.empty(); });
        EXPECT_THAT(TakeLines(), ElementsAre(StartsWith("REMOVE_MOVIE;")));
        EXPECT_EQ(grid->FindRow(0), 0);
        WaitForList("Playlist Viewer");
    }
}

TEST_F(Playlist, WhatIsOnItsWayIsNotRemoved)
{
    PutOnServer(1);
    Open();
    ClickRegion(*grid, 1, MovieListGrid::Download);
    EXPECT_THAT(GetShownTexts(*window), HasSubstr("1 Transfer in Progress"));
    Select(*grid, {0, 1, 2});
    const AnswerDialog told("either being uploaded or downloaded", "OK");
    Choose({"Remove From Playlist"});
    WaitFor([&] { return communication.lines.size() == 2; });
    EXPECT_THAT(TakeLines(), testing::UnorderedElementsAre("REMOVE_MOVIE;0", "REMOVE_MOVIE;2"));

    WaitForList("Playlist Viewer");
    streams.at(0)->Cancel();
    ClickRegion(*grid, grid->FindRow(1), MovieListGrid::CloseTransfer);
    EXPECT_FALSE(Item(1).transferStream);
}

TEST_F(Playlist, AFilmThatNeverArrivedGoesWithItsFailureUnlessItHasNotes)
{
    for (const MovieIndex movie : MovieIndexes{1, 2, 3}) {
        PutOnServer(movie);
        Item(movie).hash.clear();
        if (movie != 3)
            state.GetDisplayStore()->SetMovieMarker(movie, FrameMarker("me", "too dark", "Label"));
    }
    Open();
    const auto clearFailure = [&](MovieIndex movie) {
        const int row = grid->FindRow(movie.ToNumber());
        ClickRegion(*grid, row, MovieListGrid::Download);
        streams.back()->SetStatus(0, DataStreamStatus::Error);
        TakeLines();
        ClickRegion(*grid, row, MovieListGrid::CloseTransfer);
    };
    for (const auto& [movie, answer] : {std::pair(1, "No"), std::pair(2, "Yes")}) {
        const AnswerDialog asked("Your notes on this media", answer);
        clearFailure(MovieIndex::FromNumber(movie));
        WaitFor([&] { return asked.IsDone() && !Item(1).transferStream; });
    }
    EXPECT_THAT(TakeLines(), ElementsAre("REMOVE_MOVIE;2"));
    WaitForList("Playlist Viewer");
    clearFailure(3);
    EXPECT_THAT(TakeLines(), ElementsAre("REMOVE_MOVIE;3"));
}

TEST_F(Playlist, FailedDownloadsAreTriedAgainOnlyOnRequest)
{
    PutOnServer(0);
    Open();
    EXPECT_THAT(Choose({"Download all"}), Contains("(Manage Transfers)"));
    streams.at(0)->SetStatus(0, DataStreamStatus::Error);
    PutOnServer(1);
    {
        const AnswerDialog again("errored or cancelled files", "No");
        Choose({"Download all"});
        WaitFor([&] { return streams.size() > 1; });
    }
    ASSERT_EQ(streams.size(), 2);
    EXPECT_EQ(streams[1]->account->url.fileName, "b.mov");
    WaitForList("Playlist Viewer");
    Select(*grid, {0});
    Choose({"Download Selected"});
    EXPECT_EQ(streams.size(), 3);
}

TEST_F(Playlist, ADownloadFromTheCompactListShowsTheMediaManager)
{
    for (const MovieIndex movie : MovieIndexes{1, 2}) {
        PutOnServer(movie, "faspex://host/");
        static_cast<FASPEXAccount&>(*Item(movie).transferAccount).packageFiles = {"/b.mov", "/c.mov"};
    }
    Open(Command_ViewMinimalPlaylist);
    const AnswerDialog download("Would you like to download", "Yes"), whole("Faspex Package", "Yes");
    DoubleClick(*grid, GetCellPlace(*grid, 1, 0));
    WaitFor([&] { return !streams.empty(); });
    EXPECT_EQ(streams[0]->GetFileCount(), 2);
    WaitForWindow("Playlist Viewer");
    EXPECT_FALSE(window->IsShown());
}

TEST_F(Playlist, WhatAnAccountCannotTakeIsNotUploaded)
{
    struct Case {
        std::string server;
        MediaKind refused;
        std::string message;
    };
    Open();
    int row = 0;
    for (const Case& each :
         std::vector<Case>{{"ss://host/", MediaKind_Image, "Unable to watermark file."},
                           {"ftp://host/", MediaKind_ImageSequence, "Unable to upload sequence."}}) {
        SCOPED_TRACE(each.message);
        WaitForList("Playlist Viewer");
        Preferences::GetInstance().accounts = {CreateAccountForURL(URL(each.server))};
        Preferences::GetInstance().accounts[0]->name = "Studio";
        Select(*grid, {row, row + 1});
        MovieListEntry& refused = Item(grid->GetMovies()[row + 1]);
        refused.mediaKind = each.refused;
        const size_t before = streams.size();
        const AnswerDialog told(each.message, "OK");
        Choose({"Upload Selected", "Studio"});
        WaitFor([&] { return streams.size() > before; });
        EXPECT_EQ(streams.size(), before + 1);
        EXPECT_FALSE(refused.transferStream);
        row += 2;
    }
}

TEST_F(Playlist, AnUploadWithoutKeysIsOnlySentUnencryptedWhenTheUserSaysSo)
{
    Open();
    Preferences::GetInstance().accounts = {CreateAccountForURL(URL("ftp://host/"))};
    Preferences::GetInstance().accounts[0]->name = "Secret";
    Preferences::GetInstance().accounts[0]->encryptFiles = true;
    for (const auto& [answer, uploads] : {std::pair("Cancel", 0), std::pair("Upload unencrypted", 1)}) {
        Select(*grid, {0});
        const AnswerDialog asked("This session has no encryption keys.", answer);
        Choose({"Upload Selected", "Secret"});
        EXPECT_TRUE(WaitFor([&] { return asked.IsDone() && streams.size() == size_t(uploads); }));
    }
}

TEST_F(Playlist, AFaspexPackageIsSentWithItsDetails)
{
    Open();
    Preferences::GetInstance().accounts = {CreateAccountForURL(URL("faspex://host/"))};
    Preferences::GetInstance().accounts[0]->name = "Parcels";
    Select(*grid, {0, 1, 2});
    const DialogsEndByThemselves busyBox;
    const InDialog details([&](wxDialog& dialog) {
        communication.Say("ben", "PLAYLIST;5;0;1;3;4;5");
        static_cast<wxTextCtrl*>(dialog.FindWindow(10484))->SetValue(L"ben");
        static_cast<wxTextCtrl*>(dialog.FindWindow(10485))->SetValue(L"Dailies");
        Click(FindButton(dialog, "OK"));
    });
    wxTimer serverAnswers;
    serverAnswers.Bind(wxEVT_TIMER, [](wxTimerEvent&) { FaspexPackageDetails::OnPackageReady(); });
    serverAnswers.Start(50);
    Choose({"Upload Selected", "Parcels"});
    WaitFor([&] { return !streams.empty(); });
    EXPECT_EQ(streams[0]->GetFileCount(), 2) << "one was removed while the dialog was open";
    EXPECT_EQ(dynamic_cast<const FASPEXAccount&>(*streams[0]->account).packageTitle, "Dailies");
}

TEST_F(Playlist, MediaIsAddedFromAURL)
{
    Open();
    {
        const InDialog address(Enter("host/clip.mov"));
        const AnswerDialog told("Invalid URL!", "OK");
        Choose({"Add From Server", "Add from URL"});
        WaitFor([&] { return told.IsDone(); });
    }
    WaitForList("Playlist Viewer");
    const InDialog address(Enter("https://host/in/..%2Fclip.mov"));
    Choose({"Add From Server", "Add from URL"});
    WaitFor([&] { return !streams.empty(); });
    EXPECT_EQ(streams[0]->GetLocalPath(0), home / "downloads/clip.mov");
    EXPECT_EQ(grid->GetRowCount(), 6);

    Item(0).transferAccount = CreateAccountForURL(URL("https://host/in/latest.mov"));
    WaitForList("Playlist Viewer");
    const InDialog known(Enter("https://host/in/latest.mov"));
    const AnswerDialog told("Duplicate files detected", "OK");
    Choose({"Add From Server", "Add from URL"});
    EXPECT_TRUE(WaitFor([&] { return told.IsDone(); }));
    EXPECT_EQ(streams.size(), 1u);
}

TEST_F(Playlist, UploadAllLeavesOutWhatTheOthersGetFromATracker)
{
    Item(1).accountHostsMedia = true;
    Open();
    {
        const InDialog address(Enter("ftp://host/in/"));
        Choose({"Upload all", "Upload to URL"});
        ASSERT_TRUE(WaitFor([&] { return !streams.empty(); }));
    }
    EXPECT_FALSE(Item(1).transferStream);
    EXPECT_TRUE(Item(0).transferStream && Item(2).transferStream);
    WaitForList("Playlist Viewer");
    Select(*grid, {1});
    const InDialog address(Enter("ftp://host/in/"));
    Choose({"Upload Selected", "Upload to URL"});
    EXPECT_TRUE(WaitFor([&] { return Item(1).transferStream != nullptr; })) << "it was chosen";
}

/// The others would be asked, film by film, whether they want another content.
TEST_F(Playlist, ProxiesDoNotReplaceTheOriginalsOnTheServer)
{
    for (const MovieIndex movie : MovieIndexes{0, 1}) {
        Item(movie).hash = "original";
        Item(movie).AcceptCopy({"proxy"});
    }
    const std::string file = Item(0).fullPathFileName;
    PutOnServer(0);
    Item(0).fullPathFileName = file;
    Open();
    const InDialog address(Enter("ftp://host/in/"));
    const AnswerDialog told("Originals are not replaced", "OK");
    Choose({"Upload all", "Upload to URL"});
    EXPECT_TRUE(WaitFor([&] { return told.IsDone() && !streams.empty(); }));
    EXPECT_FALSE(Item(0).transferStream);
    EXPECT_TRUE(Item(1).transferStream) << "better than nothing";
}

/// Each session begins without files, also for who has downloaded them in the last one.
TEST_F(Playlist, WhatIsStillOnThisComputerIsNotDownloadedAgain)
{
    const std::string kept = home / "downloads/a.mov";
    std::filesystem::create_directories(home / "downloads");
    std::filesystem::copy_file(Demo("test_video_1.mov"), kept);
    PutOnServer(0);
    Open();
    Choose({"Download all"});
    streams.at(0)->SetStatus(0, DataStreamStatus::Error);
    PutOnServer(1);
    Item(0).hash = ComputeFileFingerprint(kept);
    Item(0).searchForFile = Item(1).searchForFile = true;
    Choose({"Download all"});
    ASSERT_TRUE(WaitFor([&] { return streams.size() > 1; }));
    EXPECT_EQ(streams.size(), 2u);
    EXPECT_EQ(Item(0).fullPathFileName, kept);
    EXPECT_FALSE(Item(0).transferStream) << "the row would go on telling of the failure";
    EXPECT_TRUE(Item(1).transferStream);
}

/// Whoever looks for media by its name finds the version that the download is to replace.
TEST_F(Playlist, AnOlderVersionOfTheSameNameDoesNotStandInForADownload)
{
    std::filesystem::create_directories(home / "downloads");
    std::filesystem::copy_file(Demo("test_video_1.mov"), home / "downloads/a.mov");
    PutOnServer(0);
    Item(0).searchForFile = true;
    Preferences::GetInstance()->UseFileNameForSearching = true;
    Open();
    Choose({"Download all"});
    EXPECT_TRUE(WaitFor([&] { return !streams.empty(); }));
}

/// Most people paste the address of a folder without a "/" at its end.
TEST_F(Playlist, MediaIsUploadedIntoTheFolderOfATypedURL)
{
    Open();
    int row = 0;
    for (const auto& [typed, sent] :
         {std::pair("ftp://host/in/Tag 3", "host/in/Tag 3/a.mov"),
          std::pair("ftp://host/in/", "host/in/b.mov"), std::pair("ftp://host/in/old.mov", "host/in/c.mov"),
          std::pair("ftp://host", "host/d.mov")}) {
        SCOPED_TRACE(typed);
        WaitForList("Playlist Viewer");
        Select(*grid, {row});
        const InDialog address(Enter(typed));
        Choose({"Upload Selected", "Upload to URL"});
        ASSERT_TRUE(WaitFor([&] { return std::ssize(streams) > row; }));
        EXPECT_THAT(streams[row++]->account->url.GetHostAndPath(), EndsWith(sent));
    }
}

TEST_F(Playlist, TheCurrentItemIsComparedAndReleased)
{
    controller->SelectMovieAtFrame(3, 0);
    Open();
    TakeLines();
    Select(*grid, {1, 3});
    Choose({"Compare", "Compare Selected Files"});
    EXPECT_TRUE(frame->HasSecondaryMedia());
    Choose({"Compare", "View Stacked", "25% Opacity"});
    Choose({"Compare", "View Side By Side"});
    frame->RunCommand(Command_RightFrameActive);
    EXPECT_EQ(frame->GetDisplayedMovieIndex(), 1);
    frame->RunCommand(Command_StopCompare);
    EXPECT_FALSE(frame->HasSecondaryMedia());
    EXPECT_THAT(TakeLines(), ElementsAre("LINK_MOVIE;3;16#ab01", "COMPARE_MODE;1;0.250",
                                         "COMPARE_MODE;0;0.250", "UNLINK_MOVIE;3"));
}

/// Whoever had pressed on the right one of two films would write notes on the wrong film hours later.
TEST_F(Playlist, AComparisonBeginsOnTheLeftOnceAnItemWasShownAlone)
{
    Item(0).linkedHash = Item(1).hash;
    Item(2).linkedHash = Item(3).hash;
    controller->SelectMovieAtFrame(0, 0);
    Open();
    frame->RunCommand(Command_RightFrameActive);
    controller->SelectMovieAtFrame(2, 0);
    EXPECT_EQ(frame->GetDisplayedMovieIndex(), 3) << "the next comparison goes on";
    controller->GetOperations().UnlinkMovie(2);
    controller->GetOperations().LinkMovies(2, 3);
    EXPECT_EQ(frame->GetDisplayedMovieIndex(), 2);
    frame->RunCommand(Command_RightFrameActive);
    controller->SelectMovieAtFrame(1, 0);
    controller->SelectMovieAtFrame(0, 0);
    EXPECT_EQ(frame->GetDisplayedMovieIndex(), 0);
}

/// Only its first frame names the item on the right.
TEST_F(Playlist, OfVersionsThatBeginAlikeNoneIsShownInPlaceOfAnother)
{
    Item(1).hash = Item(2).hash = Item(0).hash;
    Open();
    Select(*grid, {0, 2});
    {
        const AnswerDialog told("Unable to compare these files.", "OK");
        Choose({"Compare", "Compare Selected Files"});
        WaitFor([&] { return told.IsDone(); });
    }
    EXPECT_THAT(TakeLines(), IsEmpty());
    WaitForList("Playlist Viewer");
    Select(*grid, {0, 1});
    Choose({"Compare", "Compare Selected Files"});
    EXPECT_THAT(TakeLines(), ElementsAre("LINK_MOVIE;0;16#ab00"));

    const std::string picture = Demo("test_image.jpg");
    Item(4).hash = ComputeFileFingerprint(picture);
    Select(*grid, {3});
    const AnswerFileDialog file(picture);
    const AnswerDialog told("Unable to compare these files.", "OK");
    Choose({"Compare", "Compare With New File"});
    WaitFor([&] { return told.IsDone(); });
    EXPECT_THAT(TakeLines(), IsEmpty());
}

TEST_F(Playlist, OfTwoComparedPicturesTheOneIsActiveThatWasDrawnOn)
{
    controller->SelectMovieAtFrame(3, 0);
    controller->GetOperations().LinkMovies(3, 1);
    MovieWindowDisplay& picture = frame->GetMovieWindow();
    WaitFor([&] {
        const float half = float(picture.GetClientSize().x) / 2;
        return frame->HasSecondaryMedia() && std::abs(state.view->viewSize.x - half) < 2;
    });
    const auto draw = [&](int quarter) {
        const wxPoint place(picture.GetClientSize().x * quarter / 4, picture.GetClientSize().y / 2);
        Drag(picture, {place, place + wxPoint(20, 0), place + wxPoint(40, 0)});
    };
    const auto isDrawn = [&](MovieIndex movie) { return state.GetDisplayStore()->MovieHasEntries(movie); };
    draw(1);
    draw(3);
    EXPECT_TRUE(isDrawn(3) && isDrawn(1));
    frame->RunCommand(Command_Undo);
    EXPECT_TRUE(isDrawn(3) && !isDrawn(1)) << "the newer one goes first";
    frame->RunCommand(Command_Undo);
    EXPECT_FALSE(isDrawn(3));

    draw(3);
    frame->RunCommand(Command_LeftFrameActive);
    const CommandId commands[] = {Command_ClearFrame, Command_ClearAllFramesOnFile,
                                  Command_SaveAndClearCurrentFrame, Command_Undo};
    for (const CommandId command : commands)
        EXPECT_TRUE(frame->StateOf(command).enabled) << command;
    EXPECT_TRUE(frame->StateOf(Command_NextAnnotation).enabled);
    state.isOwner = false;
    state.drawingLocked = true;
    for (const CommandId command : commands)
        EXPECT_FALSE(frame->StateOf(command).enabled) << command;
}

TEST_F(Playlist, ThePictureHasAMenuOfItsOwn)
{
    controller->SelectMovieAtFrame(3, 0);
    controller->GetOperations().LinkMovies(3, 1);
    WaitFor([&] { return frame->HasSecondaryMedia(); });
    TakeLines();
    for (const std::vector<std::string>& path :
         {std::vector<std::string>{"Compare", "View Stacked", "75% Opacity"}, {"Compare", "Stop Compare"}}) {
        const InPopupMenu menu(path);
        Click(frame->GetMovieWindow(), {100, 100}, 3);
    }
    EXPECT_THAT(TakeLines(), ElementsAre("COMPARE_MODE;1;0.750", "UNLINK_MOVIE;3"));
}

TEST_F(Playlist, ACompareIsStoppedFromEitherItem)
{
    controller->SelectMovieAtFrame(3, 0);
    controller->GetOperations().LinkMovies(3, 1);
    Open();
    TakeLines();
    Select(*grid, {1});
    Choose({"Compare", "Stop Compare"});
    EXPECT_THAT(TakeLines(), ElementsAre("UNLINK_MOVIE;3"));
}

TEST_F(Playlist, TheRightHandItemIsPicked)
{
    Item(2).hash.clear();
    Add(NameSequence("cut", {0, 1}));
    Open();
    Select(*grid, {1});
    const InDialog pick([](wxDialog& dialog) {
        MovieGrid& list = Find<MovieGrid>(dialog);
        const wxButton& compare = FindButton(dialog, "Compare");
        EXPECT_EQ(list.GetMovies(), (MovieIndexes{0, 3, 4, 5}));
        ClickCell(list, 1, 1);
        Click(list, GetCellPlace(list, 0, 1), 3);
        EXPECT_TRUE(compare.IsEnabled());
        Click(list, GetCellPlace(list, 1, 1), 3);
        EXPECT_FALSE(compare.IsEnabled());
        ClickCell(list, 2, 1);
        Find<wxSearchCtrl>(dialog).SetValue(L"E.");
        EXPECT_FALSE(compare.IsEnabled());
        DoubleClick(list, GetCellPlace(list, 0, 1));
    });
    Choose({"Compare", "Compare With File In Playlist"});
    WaitFor([&] { return !communication.lines.empty(); });
    EXPECT_THAT(TakeLines(), ElementsAre("LINK_MOVIE;1;16#ab04"));
}

TEST_F(Playlist, AGuestWhoIsLockedOutWhilePickingComparesNothing)
{
    Open();
    Select(*grid, {1});
    const InDialog pick([this](wxDialog& dialog) {
        MovieGrid& list = Find<MovieGrid>(dialog);
        LockOut();
        DoubleClick(list, GetCellPlace(list, 0, 1));
        EXPECT_FALSE(dialog.IsModal());
    });
    Choose({"Compare", "Compare With File In Playlist"});
    WaitFor([&] { return pick.IsDone(); });
    EXPECT_THAT(TakeLines(), IsEmpty());
}

TEST_F(Playlist, ANewFileIsComparedOnceItIsThere)
{
    const std::string hash = ComputeFileFingerprint(Demo("test_video_2.mov"));
    Open();
    Select(*grid, {1});
    const AnswerFileDialog file(Demo("test_video_2.mov"));
    Choose({"Compare", "Compare With New File"});
    WaitFor([&] { return playList.HasPendingEntries(); });
    EXPECT_THAT(TakeLines(), testing::Not(Contains(StartsWith("LINK_MOVIE"))));
    NumberTheNewItem("test_video_2.mov", hash);
    EXPECT_THAT(TakeLines(), Contains("LINK_MOVIE;1;16#" + hash));
}

/// Earlier versions of the program don't tell the hash of a whole board that they bring.
TEST_F(Playlist, AFileWhoseItemIsOnlyKnownByItsFingerprintIsComparedToo)
{
    const std::string board = home / "board.bmp";
    ASSERT_TRUE(wxImage(64, 36).SaveFile(ToWx(board)));
    MovieListEntry& item = Item(4);
    item.SetFullPath(board);
    item.mediaKind = MediaKind_Image;
    item.copy = {ReadMediaContent(board)};
    item.hash = item.copy.hash;
    Open();
    Select(*grid, {1});
    const AnswerFileDialog file(board);
    const AnswerDialog told("already exists in the playlist", "OK");
    Choose({"Compare", "Compare With New File"});
    WaitFor([&] { return told.IsDone(); });
    EXPECT_THAT(TakeLines(), Contains("LINK_MOVIE;1;16#" + item.hash));
}

TEST_F(Playlist, ASequenceIsMadeOfFilmsOnly)
{
    Item(4).mediaKind = MediaKind_Image;
    Open();
    Select(*grid, {0, 4});
    {
        const InDialog name(Enter("Dailies"));
        const AnswerDialog told("Sequence incompatibility error", "OK");
        Choose({"Sequence", "Make Sequence"});
        WaitFor([&] { return told.IsDone(); });
    }
    WaitForList("Playlist Viewer");
    Select(*grid, {3, 0, 1});
    const InDialog name(Enter("Dailies"));
    Choose({"Sequence", "Make Sequence"});
    NumberTheNewItem(NameSequence("Dailies", {0, 1, 3}), "");
    WaitFor([&] { return frame->IsMediaOpen(); });
    EXPECT_EQ(state.sequence.Copy().GetMovieIndexes(), (MovieIndexes{0, 1, 3}));

    WaitForList("Playlist Viewer");
    Select(*grid, {5});
    const AnswerDialog told("whilst a sequence is active", "OK");
    Type(WXK_DELETE);
    WaitFor([&] { return told.IsDone(); });
}

TEST_F(Playlist, NoSequenceIsMadeOfAFilmWhoseDiskHasGone)
{
    Item(1).fullPathFileName = home / "gone/b.mov";
    Open();
    Select(*grid, {0, 1});
    const InDialog name(Enter("Dailies"));
    const AnswerDialog told("Unable to create sequence", "OK");
    Choose({"Sequence", "Make Sequence"});
    WaitFor([&] { return told.IsDone(); });
}

TEST_F(Playlist, ASecondSequenceMayBeLongerThanAFileName)
{
    std::vector<int> rows;
    for (int row = 0; row < 40; ++row) {
        rows.push_back(row);
        if (row >= 6)
            Add(std::to_string(row) + ".mov");
    }
    Add(NameSequence("first", {0, 1})).hash.clear();
    Open();
    grid->SelectRows(rows);
    const InDialog name(Enter("Reel"));
    Choose({"Sequence", "Make Sequence"});
    WaitFor([&] { return playList.HasPendingEntries() && !frame->IsWorking(); });
    const MovieListEntry item = playList.CollectPendingWithHash("").at(0);
    communication.Say("me", FormatText("NEW_MOVIES_V13;1;%d/41/\"%s\"/undefined", item.registrationSerial,
                                       item.fileName.c_str()));
    std::string order = "PLAYLIST;42";
    for (int number = 0; number < 42; ++number)
        order += ";" + std::to_string(number);
    communication.Say("me", order);
    WaitFor([&] { return frame->IsMediaOpen(); });
    EXPECT_EQ(state.sequence.Copy().parts.size(), 40);
}

TEST_F(Playlist, ASequenceIsEditedAndChangesWithApply)
{
    Add(NameSequence("cut", {0, 1, 2, 3, 4})).inFrame = 3;
    Open();
    Select(*grid, {6});
    Choose({"Sequence", "Edit Sequence"});
    MovieGrid& list = WaitForList("Edit Sequence");
    wxWindow& editor = *list.GetParent();
    Select(list, {0, 1});
    DragRow(list, 0, 3);
    EXPECT_EQ(list.GetMovies(), (MovieIndexes{2, 3, 0, 1, 4}));
    ClickCell(list, 1, 1);
    Click(FindButton(editor, "-"));
    {
        const InDialog pick([](wxDialog& dialog) {
            MovieGrid& offered = Find<MovieGrid>(dialog);
            EXPECT_EQ(offered.GetMovies(), (MovieIndexes{3, 5}));
            EXPECT_FALSE(FindButton(dialog, "Apply").IsEnabled());
            ClickCell(offered, 1, 1);
            Click(FindButton(dialog, "Apply"));
        });
        Click(FindButton(editor, "+"));
        WaitFor([&] { return list.GetRowCount() == 5 && pick.IsDone(); });
    }
    EXPECT_THAT(TakeLines(), IsEmpty());

    communication.Say("ben", "PLAYLIST;6;0;1;2;3;5;6");
    {
        const AnswerDialog told("Unable to create sequence", "OK");
        WaitForList("Edit Sequence");
        Click(FindButton(editor, "Apply"));
        WaitFor([&] { return told.IsDone(); });
    }
    WaitForList("Edit Sequence");
    Click(FindButton(editor, "Apply"));
    WaitFor([&] { return !editor.IsShown(); });
    EXPECT_THAT(TakeLines(), ElementsAre(StartsWith("MOVIE_RELOCATE;6;")));
    EXPECT_EQ(Item(6).fileName, NameSequence("cut", {2, 0, 1, 5}));
    EXPECT_EQ(Item(6).inFrame, -1);
}

TEST_F(Playlist, AFilmThatAColleagueHasJustAddedIsLookedForBeforeClipsAreOffered)
{
    MovieGrid& list = EditNewSequence({0, 1});
    LeaveToBeFound(5);
    const InDialog pick([](wxDialog& dialog) {
        EXPECT_EQ(Find<MovieGrid>(dialog).GetMovies(), (MovieIndexes{2, 3, 4, 5}));
        Click(FindButton(dialog, "Cancel"));
    });
    Click(FindButton(*list.GetParent(), "+"));
    WaitFor([&] { return pick.IsDone(); });
}

/// A sequence could not name it.
TEST_F(Playlist, AFilmThatCouldNotBeReadYetJoinsNoSequenceAndTheUserIsTold)
{
    MovieGrid& list = EditNewSequence({0, 1});
    Item(5).hash.clear();
    Item(5).sequenceCrc.clear();
    const InDialog pick([](wxDialog& dialog) {
        MovieGrid& offered = Find<MovieGrid>(dialog);
        ClickCell(offered, offered.GetRowCount() - 1, 1);
        Click(FindButton(dialog, "Apply"));
    });
    const AnswerDialog told("Unable to create sequence", "OK");
    Click(FindButton(*list.GetParent(), "+"));
    WaitFor([&] { return told.IsDone(); });
    EXPECT_EQ(list.GetMovies(), (MovieIndexes{0, 1}));
}

TEST_F(Playlist, TwoPeopleMayEditASequenceAtTheSameTime)
{
    MovieGrid& list = EditNewSequence({0, 1});
    const auto say = [&](const std::string& fileName, int rows) {
        communication.Say("ben", "MOVIE_RELOCATE;6;" + fileName);
        WaitFor([&] { return list.GetRowCount() == rows; });
    };
    say(NameSequence("cut", {0, 1, 2}), 3);
    ClickCell(list, 0, 1);
    Click(FindButton(*list.GetParent(), "-"));
    say(NameSequence("reel", {0, 1, 2, 3}), 3);
    Click(FindButton(*list.GetParent(), "Apply"));
    EXPECT_EQ(Item(6).fileName, NameSequence("reel", {1, 2, 3}));
}

TEST_F(Playlist, TheOrderThatAUserGivesASequenceStaysWhenSomebodyAddsAClip)
{
    MovieGrid& list = EditNewSequence({0, 1, 2});
    DragRow(list, 0, 1);
    EXPECT_EQ(list.GetMovies(), (MovieIndexes{1, 0, 2}));
    auto& name = Find<wxTextCtrl>(*list.GetParent());
    name.SetInsertionPointEnd();
    name.WriteText(L"-ou");
    communication.Say("ben", "MOVIE_RELOCATE;6;" + NameSequence("cut", {0, 1, 2, 3}));
    WaitFor([&] { return list.GetRowCount() == 4; });
    name.WriteText(L"ts");
    Click(FindButton(*list.GetParent(), "Apply"));
    EXPECT_EQ(Item(6).fileName, NameSequence("cut-outs", {1, 0, 2, 3}));
}

/// Then its name in the sequence is another one.
TEST_F(Playlist, WhatAUserDoesWithASequenceStaysWhenAFilmIsRenderedAgain)
{
    MovieGrid& list = EditNewSequence({0, 1, 2, 3});
    ClickCell(list, 1, 1);
    Click(FindButton(*list.GetParent(), "-"));
    DragRow(list, 0, 1);
    EXPECT_EQ(list.GetMovies(), (MovieIndexes{2, 0, 3}));
    for (const MovieIndex film : {MovieIndex(0), MovieIndex(1)})
        Item(film).SetRenderedContent({"new" + std::to_string(film.ToNumber()), ""});
    communication.Say("ben", "MOVIE_RELOCATE;6;" + NameSequence("cut", {0, 1, 2, 3}));
    Click(FindButton(*list.GetParent(), "Apply"));
    EXPECT_EQ(Item(6).fileName, NameSequence("cut", {2, 0, 3}));
}

/// Just before "Apply", when the window has not been told yet, and while it asks.
TEST_F(Playlist, AClipThatSomebodyAddsAtTheLastMomentStaysInItsSequence)
{
    MovieGrid& list = EditNewSequence({0, 1});
    wxWindow& editor = *list.GetParent();
    const auto say = [&](const MovieIndexes& movies) {
        communication.Say("ben", "MOVIE_RELOCATE;6;" + NameSequence("cut", movies));
    };
    ClickCell(list, 0, 1);
    Click(FindButton(editor, "-"));
    say({1, 0});
    say({1, 0, 2});
    Click(FindButton(editor, "Apply"));
    EXPECT_EQ(Item(6).fileName, NameSequence("cut", {1, 2}));

    WaitForList("Playlist Viewer");
    Select(*grid, {6});
    Choose({"Sequence", "Edit Sequence"});
    WaitForList("Edit Sequence");
    Select(list, {0, 1});
    Click(FindButton(editor, "-"));
    const InDialog question([&](wxDialog& dialog) {
        say({1, 2, 3});
        Click(FindButton(dialog, "OK"));
    });
    Click(FindButton(editor, "Apply"));
    WaitFor([&] { return question.IsDone(); });
    ASSERT_TRUE(playList.IsMovieIndexValid(6));
    EXPECT_EQ(list.GetMovies(), MovieIndexes{3});
    Click(FindButton(editor, "Apply"));
    EXPECT_EQ(Item(6).fileName, NameSequence("cut", {3}));
}

TEST_F(Playlist, AClipThatTwoPeopleAddToASequenceAtTheSameTimeIsThereOnce)
{
    MovieGrid& list = EditNewSequence({0, 1});
    const InDialog pick([&](wxDialog& dialog) {
        auto& clips = Find<MovieGrid>(dialog);
        communication.Say("ben", "MOVIE_RELOCATE;6;" + NameSequence("cut", {0, 1, 2}));
        WaitFor([&] { return list.GetRowCount() == 3; });
        Select(clips, {0, 1});
        Click(FindButton(dialog, "Apply"));
    });
    Click(FindButton(*list.GetParent(), "+"));
    WaitFor([&] { return pick.IsDone(); });
    Click(FindButton(*list.GetParent(), "Apply"));
    EXPECT_EQ(Item(6).fileName, NameSequence("cut", {0, 1, 2, 3}));
}

TEST_F(Playlist, ASequenceCanBeEditedWhileTheSessionGoesOffLine)
{
    MovieGrid& list = EditNewSequence({0, 1});
    ClickCell(list, 0, 1);
    Click(FindButton(*list.GetParent(), "-"));
    controller->SetSessionAddress("off line");
    frame->UpdateUserInterface();
    RunFor(50);
    Click(FindButton(*list.GetParent(), "Apply"));
    EXPECT_EQ(Item(6).fileName, NameSequence("cut", {1}));
}

TEST_F(Playlist, TheEditorAndItsPickerEndWithTheirSequence)
{
    wxWindow& editor = *EditNewSequence({0, 1}).GetParent();
    const InDialog pick([&](wxDialog& dialog) {
        const AnswerDialog told("Sequence file deleted.", "OK");
        communication.Say("ben", "PLAYLIST;6;0;1;2;3;4;5");
        WaitFor([&] { return !dialog.IsShown(); });
    });
    Click(FindButton(editor, "+"));
    WaitFor([&] { return !editor.IsShown(); });
}

TEST_F(Playlist, HandlesAreTypedAndChecked)
{
    Item(0).mediaKind = MediaKind_Image;
    Open();
    Choose({"Sequence", "Sequence Handles"});
    wxTopLevelWindow& panel = WaitForWindow("Sequence Handles");
    WaitFor([&] { return panel.IsActive(); });
    wxGrid& cells = Find<wxGrid>(panel);
    ASSERT_EQ(cells.GetNumberRows(), 5);
    const auto enter = [&](int column, const std::string& text) {
        cells.SetFocus();
        cells.SetGridCursor(0, column);
        Type(WXK_F2);
        WaitFor([&] { return cells.IsCellEditControlShown(); });
        TypeText(text);
        frame->UpdateUserInterface();
        Type(WXK_RETURN);
        WaitFor([&] { return !cells.IsCellEditControlShown(); });
    };
    enter(2, "12");
    enter(3, "8");
    EXPECT_EQ(cells.GetCellValue(0, 3), wxString()) << "no frame would be left";
    enter(3, "7");
    EXPECT_THAT(TakeLines(), ElementsAre("MOVIE_HANDLE;1;12;-1", "MOVIE_HANDLE;1;12;7"));

    controller->GetState()->sessionFilePath = home / "monday.qvj";
    Type(WXK_F2);
    WaitFor([&] { return cells.IsCellEditControlShown(); });
    TypeText("5");
    Type('S', wxMOD_CONTROL);
    WaitFor([&] { return controller->GetState()->IsSaved(); });
    EXPECT_THAT(TakeLines(), ElementsAre("MOVIE_HANDLE;2;-1;5")) << "what is typed is in the file, too";

    LockOut();
    WaitFor([&] { return !cells.IsEditable(); });

    controller->SetSessionAddress("off line");
    frame->UpdateUserInterface();
    RunFor(50);
    EXPECT_EQ(cells.GetNumberRows(), 5);
    playList.Clear();
    for (const char* name : {"r.mov", "s.mov", "t.mov"})
        Add(name);
    frame->UpdateUserInterface();
    RunFor(50);
    EXPECT_EQ(cells.GetNumberRows(), 0) << "in the next session the same numbers name other films";
}

TEST_F(Playlist, TheHandlesFollowTheFilmsOfTheirSequence)
{
    LeaveToBeFound(1);
    Add(NameSequence("cut", {0, 1}));
    Open();
    Select(*grid, {6});
    Choose({"Sequence", "Sequence Handles"});
    const wxGrid& cells = Find<wxGrid>(WaitForWindow("Sequence Handles"));
    ASSERT_EQ(cells.GetNumberRows(), 2);
    EXPECT_EQ(cells.GetCellValue(1, 0), L"b.mov");
    communication.Say("ben", "MOVIE_RELOCATE;6;" + NameSequence("cut", {0, 2}));
    WaitFor([&] { return cells.GetCellValue(1, 0) == L"c.mov"; });
}

TEST_F(Playlist, TheCompactListDragsSortsAndChoosesGroups)
{
    playList.AddGroup("A");
    playList.SetGroupMovies("A", {1, 2, 4});
    Open(Command_ViewMinimalPlaylist);
    Select(*grid, {1, 2});
    DragRow(*grid, 1, 4);
    ChooseItem(Find<wxChoice>(*window), "A");
    WaitFor([&] { return grid->GetRowCount() == 3; });
    ClickLabel(0);
    WaitFor([&] { return grid->GetMovies() == MovieIndexes{4, 2, 1}; });
    EXPECT_THAT(TakeLines(), ElementsAre("SET_PLAYLIST;6;0;3;4;1;2;5", "SET_PLAYLIST_GROUP;4;\"A\";4;2;1"));
    EXPECT_EQ(grid->GetRows().selected, (MovieIndexes{2, 1}));
}

TEST_F(Playlist, TheGlyphsSetTheRowHeight)
{
    Open();
    Click(Find(*window, "glyph-sizeLarge"));
    WaitFor([&] { return grid->GetCellRect(0, 0).GetSize() == wxSize(199, 108); });
    Click(Find(*window, "glyph-sizeSmall"));
    WaitFor([&] { return grid->GetCellRect(0, 0).GetSize() == wxSize(65, 32); });
}
