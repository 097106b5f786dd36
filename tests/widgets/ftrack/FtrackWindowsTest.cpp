#include "widgets/ftrack/FtrackWindows.h"

#include "common/annotations/LineDisplayEntry.h"
#include "common/ftrack/FtrackLogin.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/AddMovieOptions.h"
#include "common/trackers/ReplyValues.h"
#include "tests/peers/Peer.h"
#include "tests/support/Grids.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/TestHome.h"
#include "tests/support/ViewWithBusyBox.h"
#include "tests/support/Windows.h"
#include "widgets/controls/Texts.h"
#include "widgets/trackers/BrowserListGrid.h"
#include "widgets/trackers/NoteThreadGrid.h"
#include "widgets/trackers/PublishNoteGrid.h"
#include "widgets/trackers/TrackerCommands.h"

#include <gmock/gmock.h>
#include <wx/button.h>
#include <wx/choice.h>
#include <wx/frame.h>
#include <wx/srchctrl.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <filesystem>
#include <functional>

namespace
{

using testing::HasSubstr;

constexpr char apiKey[] = "0b5e55ed-moth-4000-8000-0000000000a1";

class Ftrack : public testing::Test
{
protected:
    Ftrack()
    {
        CurlHandle::SetCaFile(server["ca"]);
        server.Ask("set films false");
        preferences->DefaultDownloadFolder = home / "downloads";
        preferences->SaveDrawingsFolder = home / "frames";
        SaveFtrackConnection({server["url"] + "/", "ida", apiKey});
        preferences->ftrackLastLoginSuccessful = true;
        session.controller->GetServices().trackers = {&ftrack};
        session.controller->FinaliseSessionSetup("offline@rooms");
        state.phase = SessionPhase::Local;
        ShowWindow(frame);
    }
    wxTopLevelWindow& Browse()
    {
        ftrack.ShowBrowser();
        browser = &WaitForWindow("Ftrack Viewer");
        ShowWindow(*browser);
        return *browser;
    }
    BrowserListGrid& List() { return Find<BrowserListGrid>(*browser); }
    int WaitForRow(const std::string& name)
    {
        const auto find = [&] {
            return std::ranges::find(List().GetRows(), name, &BrowserListGrid::Row::name);
        };
        WaitFor([&] { return find() != List().GetRows().end(); });
        return static_cast<int>(find() - List().GetRows().begin());
    }
    void Open(const std::vector<std::string>& names)
    {
        for (const std::string& name : names)
            ClickRegion(List(), WaitForRow(name), BrowserListGrid::Open);
    }
    std::string FindVersion(const std::string& shot)
    {
        const JSONValue found = ParseReply(
            server.Ask("query 'select id from AssetVersion where asset.parent.name is " + shot + "'"));
        return MemberText(Element(found, 0), "id");
    }
    void AddFromSessionFile(const std::string& shot)
    {
        AddMovieOptions options;
        options.keepWhenMissing = true;
        options.trackerIds.ftrackAssetVersionId = FindVersion(shot);
        options.trackerIds.ftrackResourceId = "UpdateMe";
        session.controller->GetOperations().AddMovies(" ", options, {});
    }

    TestHome home;
    Peer server{{"ftrack-server"}};
    Preferences& preferences = Preferences::GetInstance();
    HeadlessSession<RecordingCommunication, ViewWithBusyBox> session{"offline@rooms"};
    SessionState& state = *session.controller->GetState();
    wxFrame frame{nullptr, wxID_ANY, L"Session"};
    FtrackWindows ftrack{&frame, *session.controller};
    wxTopLevelWindow* browser = nullptr;
};

TEST_F(Ftrack, TheKeyGoesOnlyOverHttpsAndAFailedLoginCanBeRepeated)
{
    preferences->ftrackLastLoginSuccessful = false;
    SaveFtrackConnection({"http://localhost", "ida", "wrong"});
    wxWindow& window = Browse();
    const auto field = [&](int id) -> wxTextCtrl& {
        return static_cast<wxTextCtrl&>(*window.FindWindow(id));
    };
    EXPECT_TRUE(field(10398).HasFlag(wxTE_PASSWORD));
    {
        const AnswerDialog refusal("Protocol error", "OK");
        Click(FindButton(window, "Connect"));
        WaitFor([&] { return refusal.IsDone(); });
    }
    for (const auto& [url, reason] :
         {std::pair<std::string, std::string>{"https://localhost:1", "not be reached"},
          {server["url"], "did not accept"}}) {
        field(10000).SetValue(ToWx(url));
        Click(FindButton(window, "Connect"));
        WaitFor([&] { return GetShownTexts(window).find(reason) != std::string::npos; });
        EXPECT_THAT(GetShownTexts(window), testing::HasSubstr("Error..."));
    }
    field(10398).SetValue(L"");
    EXPECT_FALSE(FindButton(window, "Connect").IsEnabled());
    field(10398).SetValue(ToWx(apiKey + std::string(" "))); // as it comes when more than the key is copied
    Click(FindButton(window, "Connect"));
    WaitForRow("Moth");

    server.Ask("fault hangup /api times=1");
    Open({"Moth", "Versions"});
    WaitFor([&] { return GetShownTexts(window).find("Error updating page") != std::string::npos; });
    server.Ask("fault status /api value=401 times=1"); // the key has expired
    Click(FindButton(window, "Back"));
    Open({"Versions"});
    WaitFor([&] { return GetShownTexts(window).find("did not accept") != std::string::npos; });
    Click(FindButton(window, "Connect"));
    WaitForRow("Moth");
}

TEST_F(Ftrack, BackBringsBackSearchChoiceAndPage)
{
    preferences->ftrackEntitiesPerPage = 8;
    wxWindow& window = Browse();
    Open({"Moth", "Versions"});
    WaitForRow("sh020\\anim v2");
    ChooseItem(Find<wxChoice>(window), "Sort by date");
    WaitForRow("sh600\\light v4");
    Click(Find<wxSearchCtrl>(window));
    TypeText("com");
    WaitForRow("sh370\\comp v1");
    EXPECT_EQ(server.Ask("count 'like .\"%com%'"), "1");
    Click(*window.FindWindow(10003));
    Open({"sh130\\comp v1"});
    WaitFor([&] { return GetShownTexts(window).find("Pending Review") != std::string::npos; });

    const std::string queries = server.Ask("count /api");
    Click(FindButton(window, "Back"));
    WaitForRow("sh130\\comp v1");
    EXPECT_THAT(GetShownTexts(window), HasSubstr("Page 2"));
    EXPECT_EQ(FromWx(Find<wxSearchCtrl>(window).GetValue()), "com");
    EXPECT_EQ(FromWx(Find<wxChoice>(window).GetStringSelection()), "Sort by date");
    EXPECT_EQ(server.Ask("count /api"), queries);
    Click(*window.FindWindow(10003));
    WaitForRow("sh010\\comp v1");

    const InPopupMenu menu({"Search by Status", "Approved"});
    Click(*window.FindWindow(10517));
    WaitForRow("sh590\\anim v3");
    EXPECT_THAT(GetShownTexts(window), HasSubstr("Page 1"));
}

TEST_F(Ftrack, ADoubleClickOpensOneLevelAlsoWhereTheListMoves)
{
    Browse();
    DoubleClick(List(), GetCellPlace(List(), WaitForRow("Moth"), 1));
    WaitForRow("Reviews");
    Open({"Reviews"});
    WaitForRow("Client review");
}

TEST_F(Ftrack, ButtonsInRowsAddAndPicturesOfNotesOpen)
{
    wxWindow& window = Browse();
    Open({"Moth", "Lists", "Everything"});
    const int row = WaitForRow("sh200\\anim v4");
    ClickRegion(List(), row, BrowserListGrid::Add);
    WaitFor([&] { return state.playList.GetPlayListSize() == 1; });
    EXPECT_EQ(state.playList.GetLockedEntry(state.playList.GetPlayList().at(0))->fileName, "sh200\\anim v4");
    EXPECT_EQ(List().GetRows().at(row).addLabel, "");

    Click(FindButton(window, "Back"));
    ClickRegion(List(), WaitForRow("Dailies"), BrowserListGrid::Add);
    WaitFor([&] { return state.playList.GetPlayListSize() == 4; });
    Open({"Dailies", "sh010\\comp v1"});
    auto& notes = Find<NoteThreadGrid>(window);
    WaitFor([&] { return notes.GetRowCount() == 4; });
    EXPECT_FALSE(FindButton(window, "Add to Session").IsShown());
    ClickRegion(notes, 1, 0, 1);
    WaitForWindow("Ftrack Frame Viewer");
    WaitFor([&] { return server.Ask("count size=1024") == "1"; });
}

TEST_F(Ftrack, SavedPreferencesReachTheOpenList)
{
    wxWindow& window = Browse();
    Open({"Moth", "Versions"});
    WaitFor([&] { return List().GetRows().size() == 25; });
    ftrack.ShowPreferences();
    wxTopLevelWindow& settings = WaitForWindow("ftrack Preferences");
    ShowWindow(settings);
    ChooseItem(Find<wxChoice>(settings), "All Results");
    Click(FindButton(settings, "Save"));
    WaitFor([&] { return List().GetRows().size() == 60; });
    EXPECT_THAT(GetShownTexts(window), testing::Not(HasSubstr("Page")));
    EXPECT_TRUE(preferences->ftrackLastLoginSuccessful);

    const std::string queries = server.Ask("count /api");
    Find<wxSearchCtrl>(window).SetValue(L"SH05");
    WaitFor([&] { return List().GetRows().size() == 1; });
    EXPECT_EQ(server.Ask("count /api"), queries);
}

TEST_F(Ftrack, AnotherSavedUserEndsTheLogin)
{
    wxWindow& window = Browse();
    WaitForRow("Moth");
    ftrack.ShowPreferences();
    wxTopLevelWindow& settings = WaitForWindow("ftrack Preferences");
    ShowWindow(settings);
    static_cast<wxTextCtrl&>(*settings.FindWindow(10436)).SetValue(ToWx("zoé+vfx&\"co\""));
    Click(FindButton(settings, "Save"));
    WaitFor([&] { return FindButton(window, "Connect").IsShownOnScreen(); });
    EXPECT_FALSE(FtrackLogin::GetInstance().loggedIn);
    Click(FindButton(window, "Connect"));
    WaitForRow("Moth");
    EXPECT_EQ(FtrackLogin::GetInstance().connection.userName, "zoé+vfx&\"co\"");
}

TEST_F(Ftrack, ALoginThatNobodyAskedForComesOnceAndLeavesTheKeyboardAlone)
{
    preferences->ftrackLastLoginSuccessful = false;
    auto& text = *new wxTextCtrl(&frame, wxID_ANY);
    text.SetFocus();
    AddFromSessionFile("sh010");
    ftrack.RefreshSession(true);
    wxTopLevelWindow& window = WaitForWindow("Ftrack Viewer");
    RunFor(500);
    TypeText("the moon");
    WaitFor([&] { return FromWx(text.GetValue()) == "the moon"; });
    window.Close();
    AddFromSessionFile("sh020");
    ftrack.RefreshSession(true);
    EXPECT_FALSE(window.IsShown());
    session.controller->GetOperations().ForgetAwaitedItems(); // another session begins
    AddFromSessionFile("sh030");
    ftrack.RefreshSession(true);
    EXPECT_TRUE(window.IsShown());
    session.controller->GetOperations().ForgetAwaitedItems();
    EXPECT_FALSE(window.IsShown()) << "it was asked for by what is gone";
}

TEST_F(Ftrack, WhatComesFromElsewhereAsksForTheLoginAndTheBrowserThenLeaves)
{
    preferences->ftrackLastLoginSuccessful = false;
    preferences->ftrackEncryptAtRest = true;
    AddFromSessionFile("sh020");
    ftrack.RefreshSession(true);
    ftrack.Open("Version", {FindVersion("sh030")});
    wxTopLevelWindow& window = WaitForWindow("Ftrack Viewer");
    ShowWindow(window);
    EXPECT_THAT(GetShownTexts(window), HasSubstr("You need to login"));
    const AnswerDialog notice("will not be encrypted", "OK");
    Click(FindButton(window, "Connect"));
    WaitFor([&] { return notice.IsDone() && !window.IsShown() && session.streams.size() == 2; });
    const MovieIndex linked = state.playList.GetPlayList().back();
    EXPECT_EQ(state.playList.GetLockedEntry(linked)->fileName, "sh030\\light v3");
}

TEST_F(Ftrack, WhatIsOnItsWayJoinsNoOtherSession)
{
    Browse();
    AddFromSessionFile("sh100");
    ftrack.ChooseForCompare(state.playList.GetFirstMovieIndex());
    Open({"Moth", "Lists"});
    const int row = WaitForRow("Dailies");
    EXPECT_EQ(List().GetRows().at(row).addLabel, "") << "only versions are compared";
    Browse();
    server.Ask("fault hold component/get");
    ClickRegion(List(), row, BrowserListGrid::Add);
    WaitFor([&] { return server.Ask("open component/get") != "0"; });
    session.controller->GetOperations().ForgetAwaitedItems();
    EXPECT_EQ(List().GetRows().at(row).addLabel, "Add to Session");
    const char* const text = "Could not add what was on its way";
    WaitFor([&] { return GetShownTexts(*browser).find(text) != std::string::npos; });
    server.Ask("heal");

    Open({"Everything"});
    ClickRegion(List(), WaitForRow("sh200\\anim v4"), BrowserListGrid::Add);
    WaitFor([&] { return state.playList.ContainsFtrackAssetVersion(FindVersion("sh200")); });
    EXPECT_EQ(state.playList.GetPlayListSize(), 2);
}

TEST_F(Ftrack, WhatAnswersWhileTheSessionGoesOnlineJoinsItThen)
{
    Browse();
    Open({"Moth", "Lists", "Dailies"});
    const int row = WaitForRow("sh010\\comp v1");
    server.Ask("fault hold component/get");
    ClickRegion(List(), row, BrowserListGrid::Add);
    WaitFor([&] { return server.Ask("open component/get") == "1"; });
    state.phase = SessionPhase::Entering;
    server.Ask("heal");
    WaitFor([&] { return server.Ask("count ^HEAD.*file.mp4") == "1"; });
    RunFor(500);
    EXPECT_EQ(state.playList.GetPlayListSize(), 0);
    state.phase = SessionPhase::Local;
    ftrack.OnPlaylistChanged();
    WaitFor([&] { return state.playList.GetPlayListSize() == 1; });
}

TEST_F(Ftrack, AllThatCouldNotBeAddedIsCountedAndCanBeTriedAgain)
{
    Browse();
    Open({"Moth", "Lists"});
    const int row = WaitForRow("Dailies");
    server.Ask("fault status component/get times=3");
    ClickRegion(List(), row, BrowserListGrid::Add);
    const char* const text = "Could not add sh010\\comp v1 and 2 more";
    WaitFor([&] { return GetShownTexts(*browser).find(text) != std::string::npos; });
    ClickRegion(List(), row, BrowserListGrid::Add);
    WaitFor([&] { return state.playList.GetPlayListSize() == 3; });
}

TEST_F(Ftrack, ALinkWhoseLoginWasGivenUpIsForgotten)
{
    preferences->ftrackLastLoginSuccessful = false;
    ftrack.Open("Version", {FindVersion("sh030")});
    WaitForWindow("Ftrack Viewer").Close();
    Click(FindButton(Browse(), "Connect"));
    Open({"Moth", "Lists"});
    WaitForRow("Dailies");
    EXPECT_EQ(server.Ask("count 'from AssetVersion where id'"), "0");
}

TEST_F(Ftrack, ARefusedKeyIsToldWhateverWasAskedFor)
{
    wxWindow& window = Browse();
    WaitForRow("Moth");
    const auto refuse = [&](const std::string& request, const std::function<void()>& send) {
        server.Ask("fault status '" + request + "' value=401 times=1");
        send();
        WaitFor([&] { return GetShownTexts(window).find("did not accept") != std::string::npos; });
        Click(FindButton(window, "Connect"));
        WaitForRow("Moth");
    };
    refuse("/api", [&] { AddFromSessionFile("sh010"); }); // the session asks for what is added at once
    WaitFor([&] { return session.streams.size() == 1; });
    session.streams[0]->Cancel();
    StoredItem(state.playList, state.playList.GetFirstMovieIndex()).urlTime = 0;
    refuse("component/get", [&] { ftrack.RefreshSession(false); });

    browser->Close();
    AddFromSessionFile("sh020");
    server.Ask("fault status . value=401"); // also for the log-in that is then tried
    ftrack.RefreshSession(false);
    WaitFor([&] { return GetShownTexts(window).find("did not accept") != std::string::npos; });
    EXPECT_TRUE(browser->IsShown());
}

TEST_F(Ftrack, NoDrawingIsLeftOutWithoutAWord)
{
    const auto prepare = [&] {
        return PrepareExportNotes(
            *session.controller, [](const auto&) { return true; }, "", "");
    };
    home.Put("film.mov", "640 360 10");
    session.controller->GetOperations().AddMovies(home / "film.mov", {}, {});
    state.AddDisplayEntry(state.playList.GetPlayList().back(), 3,
                          std::make_unique<LineDisplayEntry>("me", 0.5f, 0.5f, 255, 2.0f));
    for (int round = 0; round < 2; ++round)
        EXPECT_TRUE(std::filesystem::remove(prepare().at(0).frames.at(0).imagePath));

    std::filesystem::remove(home / "film.mov");
    state.playList.SetMoviePath(state.playList.GetPlayList().back(), "");
    {
        const AnswerDialog warning("Not all drawings could be saved", "OK");
        EXPECT_TRUE(prepare().empty());
        EXPECT_TRUE(warning.IsDone());
    }

    FrameMarker text;
    text.text = "Brighter";
    state.GetDisplayStore()->SetMovieMarker(state.playList.GetPlayList().back(), text);
    for (const bool isAgain : {false, true}) {
        const AnswerDialog warning("Not all drawings could be saved", "OK");
        std::optional<AnswerDialog> question;
        if (isAgain)
            question.emplace("No notes are new", "Publish Again");
        const std::vector<ExportNote> notes = prepare();
        ASSERT_EQ(notes.size(), 1u) << "a drawing without a picture takes nothing else away";
        RememberSentNotes(
            state.playList, [](const auto&) { return true; }, notes[0].parts);
    }
}

/// The day after an export: the pictures were those of another session, and the film is not here yet.
TEST_F(Ftrack, AFilmIsAskedForOnlyWhereSomethingNewNeedsItAndItIsNotToCome)
{
    const ItemFilter isOurs = [](const auto&) { return true; };
    const auto prepare = [&] { return PrepareExportNotes(*session.controller, isOurs, "", "ftrack"); };
    session.controller->GetOperations().AddMovies(home.Put("film.mov", "640 360 10"), {}, {});
    const MovieIndex movie = state.playList.GetPlayList().back();
    const auto draw = [&](int frame) {
        state.AddDisplayEntry(movie, frame, std::make_unique<LineDisplayEntry>("me", 0.5f, 0.5f, 255, 2.0f));
    };
    draw(3);
    const std::vector<ExportNote> published = prepare();
    RememberSentNotes(state.playList, isOurs, published.at(0).parts);
    for (const std::string& path : {published[0].frames.at(0).imagePath, home / "film.mov"})
        std::filesystem::remove(path);
    state.playList.SetMoviePath(movie, "");
    {
        const AnswerDialog again("last export to ftrack", "Cancel");
        EXPECT_TRUE(prepare().empty());
        EXPECT_TRUE(again.IsDone());
    }
    EXPECT_THAT(session.view.wantedFiles, testing::IsEmpty());

    draw(5);
    const auto download = std::make_shared<PretendedTransfer>(nullptr);
    download->AddFile("film.mov");
    StoredItem(state.playList, movie).transferStream = download;
    const auto countQuestions = [&] {
        const AnswerDialog warning("Not all drawings could be saved", "OK");
        EXPECT_TRUE(prepare().empty());
        EXPECT_TRUE(warning.IsDone());
        return session.view.wantedFiles.size();
    };
    StoredItem(state.playList, movie).transferAccount->url = URL("https://storage.example/film.mov");
    EXPECT_EQ(countQuestions(), 0u) << "it comes from the tracker";
    StoredItem(state.playList, movie).transferAccount->url = URL();
    download->Start();
    EXPECT_EQ(countQuestions(), 0u) << "it is on its way";
    download->Cancel();
    EXPECT_EQ(countQuestions(), 1u);
}

TEST_F(Ftrack, WhatAColleagueRemovesBesideTheQuestionIsNotNew)
{
    const ItemFilter isOurs = [](const auto&) { return true; };
    const auto prepare = [&] { return PrepareExportNotes(*session.controller, isOurs, "", "ftrack"); };
    for (const char* const name : {"one.mov", "two.mov"}) {
        session.controller->GetOperations().AddMovies(home.Put(name, std::string("640 360 10 ") + name), {},
                                                      {});
        state.GetDisplayStore()->SetMovieMarker(state.playList.GetPlayList().back(),
                                                FrameMarker("me", name, "LabelMovie"));
    }
    for (const ExportNote& note : prepare())
        RememberSentNotes(state.playList, isOurs, note.parts);
    const InDialog question([&](wxDialog& box) {
        session.controller->GetOperations().RemoveMovies({state.playList.GetPlayList().back()});
        Click(FindButton(box, "Cancel"));
    });
    EXPECT_TRUE(prepare().empty());
}

TEST_F(Ftrack, NotesAreEditedAndPublishedAndFailedOnesStay)
{
    {
        const AnswerDialog nothing("There is nothing to export back to ftrack", "OK");
        ftrack.ExportNotes();
    }
    FrameMarker note;
    note.text = "Brighter";
    for (const char* const shot : {"sh010", "sh020"}) {
        AddFromSessionFile(shot);
        state.GetDisplayStore()->SetMovieMarker(state.playList.GetPlayList().back(), note);
    }
    const MovieIndex first = state.playList.GetFirstMovieIndex();
    state.GetDisplayStore()->SetFrameMarker(first, 3, note);
    ftrack.ExportNotes();
    wxTopLevelWindow& window = WaitForWindow("Ftrack Export");
    ShowWindow(window);
    auto& grid = Find<PublishNoteGrid>(window);
    {
        const InPopupMenu menu({"Needs Work"});
        ClickRegion(grid, 1, PublishNoteGrid::Status);
        WaitFor([&] { return menu.IsDone(); });
    }
    ClickRegion(grid, 1, PublishNoteGrid::OtherButton);
    wxTopLevelWindow& editor = WaitForWindow("Ftrack Edit Note");
    ShowWindow(editor);
    Find<wxTextCtrl>(editor).SetValue(L"Darker"); // goes out without "Save" too
    ftrack.ExportNotes();                         // anew, to see what the session has got since

    const auto publish = [&](const char* expected) {
        const AnswerDialog result(expected, "OK");
        Click(FindButton(window, "Export"));
        WaitFor([&] { return result.IsDone(); });
    };
    server.Ask("fault cut Darker times=1");
    publish("Not all of the notes could be exported back to ftrack");
    EXPECT_THAT(GetShownTexts(window), HasSubstr("1 new note will be published"));
    server.Ask("fault status /api value=401 times=1"); // the key has expired
    publish("Not all of the notes could be exported back to ftrack");
    EXPECT_THAT(GetShownTexts(window), HasSubstr("did not accept"));
    Click(FindButton(window, "Connect"));
    WaitFor([&] { return FindButton(window, "Export").IsShownOnScreen(); });
    publish("All notes have been exported back to ftrack");
    EXPECT_FALSE(FindButton(window, "Export").IsEnabled());
    EXPECT_EQ(server.Ask("count 'create.*parent_type'"), "2");
    EXPECT_THAT(server.Ask("query 'select status.name from AssetVersion where notes.content is Darker'"),
                HasSubstr("Needs Work"));

    state.GetDisplayStore()->RemoveFrameMarker(first, 3); // nothing new is left
    for (const char* const answer : {"Cancel", "Publish Again"}) {
        const AnswerDialog again("last export to ftrack", answer);
        ftrack.ExportNotes();
        EXPECT_TRUE(again.IsDone());
    }
    EXPECT_EQ(grid.GetRowCount(), 2);
    note.text = "Brighter still";
    state.GetDisplayStore()->SetMovieMarker(first, note);
    ftrack.ExportNotes();
    EXPECT_EQ(grid.GetRowCount(), 1) << "the other one is there";
}

TEST_F(Ftrack, AfterAnInterruptedWaitTheWindowShowsWhatIsLeftToPublish)
{
    for (const char* const shot : {"sh010", "sh020"}) {
        AddFromSessionFile(shot);
        state.GetDisplayStore()->SetMovieMarker(state.playList.GetPlayList().back(),
                                                FrameMarker("me", shot, "LabelMovie"));
    }
    ftrack.ExportNotes();
    wxTopLevelWindow& window = WaitForWindow("Ftrack Export");
    ShowWindow(window);
    auto& grid = Find<PublishNoteGrid>(window);
    WaitFor([&] { return grid.GetRowCount() == 2; });
    server.Ask("fault hold create.*sh020");
    session.view.LoseConnectionDuring(
        [&] { Click(FindButton(window, "Export")); },
        [&] { return server.Ask("open") == "1" && server.Ask("count create.*sh010") == "1"; });
    WaitFor([&] { return grid.GetRowCount() == 1; });
    EXPECT_FALSE(grid.IsEnabled()) << "what is edited now would be lost";
    state.GetDisplayStore()->SetMovieMarker(state.playList.GetPlayList().back(),
                                            FrameMarker("me", "sh020 and more", "LabelMovie"));
    ftrack.ExportNotes();
    EXPECT_EQ(grid.GetRowCount(), 1) << "what is added now would be taken for published, too";
    const AnswerDialog end("All notes have been exported", "OK");
    server.Ask("heal");
    WaitFor([&] { return end.IsDone(); });
}

TEST_F(Ftrack, AnExportEndsWhenAnotherUserIsSaved)
{
    AddFromSessionFile("sh010");
    state.GetDisplayStore()->SetMovieMarker(state.playList.GetFirstMovieIndex(),
                                            FrameMarker("me", "secret", "LabelMovie"));
    ftrack.ExportNotes();
    wxTopLevelWindow& window = WaitForWindow("Ftrack Export");
    ShowWindow(window);
    WaitFor([&] { return FindButton(window, "Export").IsEnabled(); });
    server.Ask("fault hold create");
    session.view.LoseConnectionDuring([&] { Click(FindButton(window, "Export")); },
                                      [&] { return server.Ask("open") == "1"; });
    ftrack.ShowPreferences();
    wxTopLevelWindow& settings = WaitForWindow("ftrack Preferences");
    ShowWindow(settings);
    static_cast<wxTextCtrl&>(*settings.FindWindow(10436)).SetValue(L"zoe");
    const AnswerDialog told("Not all of the notes could be exported", "OK");
    Click(FindButton(settings, "Save"));
    server.Ask("heal");
    WaitFor([&] { return told.IsDone(); });
    EXPECT_EQ(server.Ask("count secret"), "0");
}

TEST_F(Ftrack, AnotherSessionTakesOverNoEdits)
{
    AddFromSessionFile("sh010");
    state.GetDisplayStore()->SetMovieMarker(state.playList.GetPlayList().back(),
                                            FrameMarker("me", "Brighter", "LabelMovie"));
    ftrack.ExportNotes();
    wxTopLevelWindow& window = WaitForWindow("Ftrack Export");
    ShowWindow(window);
    auto& grid = Find<PublishNoteGrid>(window);
    ClickRegion(grid, 0, PublishNoteGrid::OtherButton);
    auto& text = Find<wxTextCtrl>(WaitForWindow("Ftrack Edit Note"));
    text.SetValue(L"Secret");
    session.controller->GetOperations().ForgetAwaitedItems();
    ftrack.ExportNotes(); // the next session has the same version
    ClickRegion(grid, 0, PublishNoteGrid::OtherButton);
    EXPECT_THAT(FromWx(text.GetValue()), testing::StartsWith("Brighter"));
}

} // namespace
