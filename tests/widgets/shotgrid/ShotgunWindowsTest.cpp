#include "widgets/shotgrid/ShotgunWindows.h"

#include "common/operations/AddMoviesResult.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/AddMovieOptions.h"
#include "common/shotgrid/ShotgunSession.h"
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

#include <gmock/gmock.h>
#include <wx/button.h>
#include <wx/choice.h>
#include <wx/dialog.h>
#include <wx/frame.h>
#include <wx/textctrl.h>

#include <algorithm>

namespace
{

using testing::HasSubstr;

wxTextCtrl& Field(wxWindow& window, int id)
{
    return static_cast<wxTextCtrl&>(*window.FindWindow(id));
}

wxTopLevelWindow& Front(const std::string& title)
{
    wxTopLevelWindow& window = WaitForWindow(title);
    ShowWindow(window);
    return window;
}

void WaitForText(wxWindow& window, const std::string& text, Caller caller = Caller::current())
{
    WaitFor([&] { return GetShownTexts(window).find(text) != std::string::npos; }, caller);
}

void ClickAndConfirm(wxWindow& window, const char* button, const char* message,
                     Caller caller = Caller::current())
{
    const AnswerDialog box(message, "OK", caller);
    Click(FindButton(window, button, caller));
    WaitFor([&] { return box.IsDone(); }, caller);
}

struct ViewWithStatus : ViewWithBusyBox {
    void SetStatusMessage(const std::string& text, int, int, int) override { status = text; }

    std::string status;
};

class ShotGrid : public testing::Test
{
protected:
    ShotGrid()
    {
        CurlHandle::SetCaFile(server["ca"]);
        server.Ask("set films false");
        preferences->DefaultDownloadFolder = home / "downloads";
        preferences->SaveDrawingsFolder = home / "frames";
        preferences->ShotgunUrl = server["url"] + "/";
        preferences->ShotgunUsername = "ida";
        preferences.credentials.passwords.Set(server["url"], "ida", "red");
        session.controller->GetServices().trackers = {&windows};
        session.controller->FinaliseSessionSetup("offline@rooms");
        state.phase = SessionPhase::Local;
        ShowWindow(frame);
    }
    wxTopLevelWindow& Browse()
    {
        windows.ShowBrowser();
        return *(browser = &Front("ShotGrid Viewer"));
    }
    wxTopLevelWindow& LogIn()
    {
        Click(FindButton(Browse(), "Login"));
        WaitForRow("Moth");
        return *browser;
    }
    BrowserListGrid& List() { return Find<BrowserListGrid>(*browser); }
    int WaitForRow(const std::string& name, Caller caller = Caller::current())
    {
        const auto find = [&] {
            return std::ranges::find(List().GetRows(), name, &BrowserListGrid::Row::name);
        };
        WaitFor([&] { return find() != List().GetRows().end(); }, caller);
        return static_cast<int>(find() - List().GetRows().begin());
    }
    void Open(const std::vector<std::string>& names, Caller caller = Caller::current())
    {
        for (const std::string& name : names)
            ClickRegion(List(), WaitForRow(name, caller), BrowserListGrid::Open, -1, caller);
    }
    void Choose(const char* button, std::vector<std::string> path)
    {
        const InPopupMenu menu(std::move(path));
        Click(Find(*browser, button));
        WaitFor([&] { return menu.IsDone(); });
    }
    /// An item with a file, and with a note when it is a Version.
    MovieIndex AddItem(int versionId, const std::string& site = "")
    {
        const std::string name = "film" + std::to_string(state.playList.GetPlayListSize()) + ".mov";
        home.Put(name, "640 360 10 " + name);
        AddMovieOptions options;
        options.trackerIds.shotgunVersionId = versionId;
        options.trackerIds.shotgunProjectId = versionId == -1 ? -1 : 1;
        options.trackerIds.shotgunSource = site.empty() ? server["url"] : site;
        session.controller->GetOperations().AddMovies(home / name, options, {});
        FrameMarker note;
        note.text = "Brighter";
        state.GetDisplayStore()->SetMovieMarker(state.playList.GetPlayList().back(), note);
        return state.playList.GetPlayList().back();
    }

    TestHome home;
    Peer server{{"shotgrid-server"}};
    Preferences& preferences = Preferences::GetInstance();
    HeadlessSession<RecordingCommunication, ViewWithStatus> session{"offline@rooms"};
    SessionState& state = *session.controller->GetState();
    wxFrame frame{nullptr, wxID_ANY, L"Session"};
    ShotgunWindows windows{&frame, *session.controller};
    wxTopLevelWindow* browser = nullptr;
};

TEST_F(ShotGrid, ALoginWithACodeAndNobodyElsesPassword)
{
    preferences->ShotgunApiKey = "secret";
    wxWindow& window = Browse();
    EXPECT_EQ(FromWx(Field(window, 10350).GetValue()), "red");
    Field(window, 10349).SetValue(L"noor");
    EXPECT_TRUE(Field(window, 10350).IsEmpty());
    preferences->ShotgunUsername = "noor";
    ChooseItem(Find<wxChoice>(window), "API Key");
    ChooseItem(Find<wxChoice>(window), "Username");
    EXPECT_TRUE(Field(window, 10350).IsEmpty());

    Field(window, 10348).SetValue(L"http://localhost");
    ClickAndConfirm(window, "Login", "Protocol error");
    Field(window, 10348).SetValue(ToWx(server["url"] + "/ ")); // as it comes when more is copied
    Field(window, 10349).SetValue(L"noor ");
    Click(FindButton(window, "Login"));
    WaitForText(window, "Authentication error...");
    Field(window, 10350).SetValue(L"green");
    {
        const AnswerDialog cancel("6-digit code", "Cancel");
        Click(FindButton(window, "Login"));
        WaitForText(window, "Connection failed...");
    }
    const InDialog code([](wxDialog& dialog) {
        TypeText("3141592");
        Click(FindButton(dialog, "OK"));
    });
    Click(FindButton(window, "Login"));
    WaitForRow("Moth");
}

TEST_F(ShotGrid, BackBringsBackSearchPageAndEntity)
{
    preferences->ShotgunEntitiesPerPage = 8;
    wxWindow& window = LogIn();
    Open({"Moth", "Versions"});
    WaitForText(window, "Page 1/8");
    Field(window, 10364).SetValue(L"an");
    Field(window, 10364).SetValue(L"anim");
    WaitForText(window, "Page 1/3");
    EXPECT_EQ(server.Ask("count contains"), "1");
    Click(*window.FindWindow(10003));
    Open({"sh100_anim"});
    WaitForText(window, "Take 30");
    Click(FindButton(window, "Shot:sh100"));
    Open({"sh100_comp"});
    WaitForText(window, "Take 10");

    Click(Find(window, "Back"));
    WaitForRow("sh100_light");
    EXPECT_EQ(List().GetRowCount(), 2);
    Click(Find(window, "Back"));
    WaitForText(window, "Take 30");
    Click(Find(window, "Back"));
    WaitForText(window, "Page 2/3");
    EXPECT_EQ(FromWx(Field(window, 10364).GetValue()), "anim");

    Choose("Search and sort", {"Search by Status", "Approved"});
    WaitForRow("sh200_light");
    EXPECT_EQ(FromWx(Field(window, 10364).GetHint()), "Status");
    Click(Find(window, "Back"));
    Open({"Versions"});
    Field(window, 10364).SetValue(L"sh010");
    WaitForRow("sh010_anim");
    Field(window, 10364).SetValue(L"");
    WaitForText(window, "Page 1/8");
    server.Ask("fault html read");
    Click(*window.FindWindow(10003));
    WaitForText(window, "Error updating page");
}

TEST_F(ShotGrid, ButtonsInRowsAddAndPicturesOfNotesOpen)
{
    wxWindow& window = LogIn();
    Open({"Moth", "Playlists"});
    ClickRegion(List(), WaitForRow("Client review"), BrowserListGrid::Add);
    WaitFor([&] { return state.playList.GetGroupMovieIndexes("Client review", true).size() == 3; });
    Open({"Everything"});
    ClickRegion(List(), WaitForRow("sh200_anim"), BrowserListGrid::Add);
    WaitFor([&] { return state.playList.ContainsShotgunVersion(40); });
    ClickRegion(List(), WaitForRow("sh200_anim"), BrowserListGrid::Add);
    WaitForText(window, "The session has this version already");
    Open({"sh010_comp"});
    ClickRegion(Find<NoteThreadGrid>(window), 2, 0, 1);
    WaitForWindow("ShotGrid Frame Viewer");
    WaitFor([&] { return server.Ask("count GET./storage/files.*review.11") == "1"; });
}

TEST_F(ShotGrid, FiveThousandVersionsAreSearchedWithoutTheSite)
{
    server.Ask("grow Version 4940");
    wxWindow& window = LogIn();
    Open({"Moth", "Versions"});
    WaitForText(window, "Page 1/67");
    Choose("Menu", {"Preferences"});
    wxWindow& settings = Front("ShotGrid Preferences");
    ChooseItem(Find<wxChoice>(settings), "All Results");
    Click(FindButton(settings, "Save"));
    WaitFor([&] { return List().GetRowCount() == 5000; });
    const std::string queries = server.Ask("count api3");
    Field(window, 10364).SetValue(L"CROWD001");
    WaitFor([&] { return List().GetRowCount() == 10; });
    EXPECT_EQ(server.Ask("count api3"), queries);
}

TEST_F(ShotGrid, LinksWaitForTheLoginUnlessTheBrowserIsClosed)
{
    windows.Open("Version", {"9"});
    Front("ShotGrid Viewer").Close();
    windows.Open("Version", {"7", "5", "6"});
    wxTopLevelWindow& window = Front("ShotGrid Viewer");
    EXPECT_THAT(GetShownTexts(window), HasSubstr("You need to login"));
    server.Ask(R"(fault delay 'values":.7]' value=0.3)");
    Click(FindButton(window, "Login"));
    WaitFor([&] { return state.playList.GetPlayListSize() == 3; });
    for (int position = 0; const int id : {7, 5, 6})
        EXPECT_EQ(state.playList.GetLockedEntry(state.playList.GetPlayList().at(position++))
                      ->trackerIds.shotgunVersionId,
                  id);
    EXPECT_FALSE(window.IsShown());
}

TEST_F(ShotGrid, PlaylistsFromALinkComeWithTheirGroups)
{
    LogIn().Close();
    windows.Open("Playlist", {"1", "1", "3"});
    for (const char* const name : {"Dailies", "Client review"})
        WaitFor([&] { return state.playList.GetGroupMovieIndexes(name, true).size() == 3; });
}

TEST_F(ShotGrid, NotesAreAddressedAndPublishedAndFailedOnesStay)
{
    AddItem(2);
    AddItem(3);
    const MovieIndex removed = AddItem(4);
    const MovieIndex elsewhere = AddItem(5, "https://elsewhere.example.org");
    windows.PublishNotes();
    state.playList.RemoveMovies({removed});
    ClickAndConfirm(Front("ShotGrid Viewer"), "Login", "cross domain error");
    wxTopLevelWindow& window = Front("ShotGrid Preview and Publish");
    WaitFor([&] { return GetShownTexts(window).find("Updating") == std::string::npos; });
    EXPECT_THAT(GetShownTexts(window), HasSubstr("2 new notes will be created."));
    auto& grid = Find<PublishNoteGrid>(window);
    {
        const InPopupMenu menu({"In Progress"});
        ClickRegion(grid, 1, PublishNoteGrid::Status);
        WaitFor([&] { return menu.IsDone(); });
    }
    {
        const InDialog all([](wxDialog& dialog) { ClickRegion(Find<RegionGrid>(dialog), 0, 0); });
        const InDialog one([](wxDialog& dialog) {
            ClickCell(Find<RegionGrid>(dialog), 0, 0); // cannot be taken off a single note
            ClickRegion(Find<RegionGrid>(dialog), 4, 0);
        });
        Click(FindButton(window, "Link Users To All Notes"));
        WaitFor([&] { return all.IsDone(); });
        ClickRegion(grid, 1, PublishNoteGrid::OtherButton, 1);
        WaitFor([&] { return one.IsDone(); });
    }
    ClickRegion(grid, 1, PublishNoteGrid::OtherButton, 0);
    wxWindow& editor = Front("ShotGrid Edit Note");
    Find<wxTextCtrl>(editor).SetValue(L"Darker");
    Click(FindButton(editor, "Save"));

    server.Ask(R"(fault body create.*Darker times=1 'value={"exception":true,"message":"Not in May"}')");
    ClickAndConfirm(window, "Publish", "The site says: Not in May");
    WaitForText(window, "1 new note will be created.");
    server.Ask("fault cut create.*Darker times=1");
    ClickAndConfirm(window, "Publish", "could not be published");
    ClickAndConfirm(window, "Publish", "All notes have been successfully published");
    WaitFor([&] { return !window.IsShown(); });
    EXPECT_EQ(server.Ask("count '\"create\"'"), "3");
    EXPECT_THAT(server.Ask("find Note addressings_to content=Darker"),
                testing::ContainsRegex("Ida Berg.*Lighting"));
    EXPECT_THAT(server.Ask("find Version sg_status_list id=3"), HasSubstr("wip"));
    for (const MovieIndex movie : {state.playList.GetFirstMovieIndex(), elsewhere}) {
        session.controller->GetOperations().SelectMovie(movie);
        EXPECT_EQ(windows.CanViewCurrentMovie(), movie != elsewhere)
            << "its number is another Version's here";
    }
}

TEST_F(ShotGrid, WhatWasTypedIntoTheEditorIsPublishedWithoutSaveToo)
{
    AddItem(2);
    AddItem(3);
    LogIn().Close();
    server.Ask("fault delay view_by value=0.5");
    windows.PublishNotes();
    wxTopLevelWindow& window = Front("ShotGrid Preview and Publish");
    EXPECT_FALSE(FindButton(window, "Publish").IsEnabled()) << "the notes' shots are not known yet";
    WaitFor([&] { return FindButton(window, "Publish").IsEnabled(); });
    for (int row = 0; const wchar_t* const text : {L"Darker", L"Warmer"}) {
        ClickRegion(Find<PublishNoteGrid>(window), row++, PublishNoteGrid::OtherButton, 0);
        Find<wxTextCtrl>(Front("ShotGrid Edit Note")).SetValue(text);
    }
    windows.PublishNotes(); // to see what the session has got since
    WaitFor([&] { return FindButton(window, "Publish").IsEnabled(); });
    ClickAndConfirm(window, "Publish", "All notes have been successfully published");
    for (const std::string text : {"Darker", "Warmer"})
        EXPECT_THAT(server.Ask("find Note note_links content=" + text), HasSubstr("Shot"));
}

TEST_F(ShotGrid, ALoginThatNobodyAskedForComesOnceAndLeavesTheKeyboardAlone)
{
    preferences->ShotgunUsername = "";
    auto& text = *new wxTextCtrl(&frame, wxID_ANY);
    text.SetFocus();
    windows.Fetch(AddItem(2), AskedBy::Program);
    wxTopLevelWindow& window = WaitForWindow("ShotGrid Viewer");
    RunFor(500);
    TypeText("the moon");
    WaitFor([&] { return FromWx(text.GetValue()) == "the moon"; });
    window.Close();
    windows.Fetch(AddItem(3), AskedBy::Program);
    EXPECT_FALSE(window.IsShown());
    windows.Fetch(AddItem(4), AskedBy::User);
    EXPECT_TRUE(window.IsShown());
    window.Close();
    windows.ForgetSession(); // another one begins
    windows.Fetch(AddItem(5), AskedBy::Program);
    EXPECT_TRUE(window.IsShown());
    windows.ForgetSession();
    EXPECT_FALSE(window.IsShown()) << "it was asked for by what is gone";
}

TEST_F(ShotGrid, SavedPreferencesReachTheOpenLoginPanel)
{
    wxWindow& window = Browse();
    windows.ShowPreferences();
    wxWindow& settings = Front("ShotGrid Preferences");
    Field(settings, 10374).SetValue(L"noor");
    Field(settings, 10375).SetValue(L"green");
    Click(FindButton(settings, "Save"));
    WaitFor([&] { return FromWx(Field(window, 10349).GetValue()) == "noor"; });
    EXPECT_EQ(FromWx(Field(window, 10350).GetValue()), "green");
}

TEST_F(ShotGrid, HostedAddressesAreUpdatedOnceAtATime)
{
    LogIn();
    AddItem(1);
    server.Ask("fault hold read");
    windows.ShowPreferences();
    wxTopLevelWindow& window = Front("ShotGrid Preferences");
    wxButton& update = FindButton(window, "Update Hosted Urls");
    const AnswerDialog box("All the Urls for hosted files have been updated.", "OK");
    Click(update);
    WaitFor([&] { return !update.IsEnabled(); });
    server.Ask("heal");
    WaitFor([&] { return box.IsDone(); });
    EXPECT_TRUE(update.IsEnabled());
}

TEST_F(ShotGrid, UpdatingHostedAddressesAsksForTheLoginEachTime)
{
    AddItem(1);
    windows.ShowPreferences();
    for (int time = 0; time < 2; ++time) {
        Click(FindButton(Front("ShotGrid Preferences"), "Update Hosted Urls"));
        WaitForWindow("ShotGrid Viewer").Close();
    }
}

TEST_F(ShotGrid, AnExpiredDesktopTokenEndsAPublishWithOneMessageAndKeepsTheNotes)
{
    home.Put(".shotgun/localhost/authentication.yml",
             "{current_user: ida, users: [{login: ida, session_token: 0a1b2c3d}]}");
    preferences->ShotgunConnectViaDesktopApp = true;
    for (const int id : {2, 3, 4})
        AddItem(id);
    LogIn();
    windows.PublishNotes();
    wxTopLevelWindow& window = Front("ShotGrid Preview and Publish");
    WaitFor([&] { return GetShownTexts(window).find("Updating") == std::string::npos; });
    ClickRegion(Find<PublishNoteGrid>(window), 0, PublishNoteGrid::OtherButton, 0);
    Find<wxTextCtrl>(Front("ShotGrid Edit Note")).SetValue(L"Darker");
    server.Ask("expire");
    ClickAndConfirm(window, "Publish", "Error connecting to ShotGrid");
    WaitFor([&] { return !session.view.box.IsShowing() && browser->IsShown(); });
    EXPECT_FALSE(window.IsShown() || ShotgunSession::GetInstance().loggedIn);
    home.Put(".shotgun/localhost/authentication.yml",
             "{current_user: ida, users: [{login: ida, session_token: 4d3c2b1a}]}");
    server.Ask("renew 4d3c2b1a"); // the user logs in to the application again
    Click(FindButton(*browser, "Login"));
    WaitFor([&] { return window.IsShown(); });
    WaitFor([&] { return FindButton(window, "Publish").IsEnabled(); });
    ClickAndConfirm(window, "Publish", "All notes have been successfully published");
    EXPECT_THAT(server.Ask("find Note content"), HasSubstr("Darker"));
}

TEST_F(ShotGrid, WhatAnotherSessionOrAnExpiredLoginHasKeptAwayIsMissedAloud)
{
    LogIn().Close();
    server.Ask("fault hold read");
    windows.Open("Version", {"7", "8"});
    session.controller->GetOperations().ForgetAwaitedItems();
    session.controller->GetState()->phase = SessionPhase::Replaying; // each item there has a text of its own
    RunFor(50);
    EXPECT_EQ(session.view.status, "");
    session.controller->GetState()->phase = SessionPhase::Local;
    windows.OnPlaylistChanged();
    EXPECT_THAT(session.view.status, HasSubstr("could not be added"));
    session.view.status.clear();
    server.Ask("heal");

    server.Ask("expire");
    windows.Open("Version", {"7", "8"});
    WaitFor([&] { return browser->IsShown(); });
    EXPECT_THAT(session.view.status, HasSubstr("could not be added"));
}

TEST_F(ShotGrid, AnExpiredLoginIsAskedForAnewAndTheNotesStayAsTheyWereEdited)
{
    AddItem(2);
    LogIn().Close();
    windows.PublishNotes();
    wxTopLevelWindow& window = Front("ShotGrid Preview and Publish");
    const auto waitForVersion = [&] {
        WaitFor([&] { return GetShownTexts(window).find("Updating") == std::string::npos; });
    };
    waitForVersion();
    ClickRegion(Find<PublishNoteGrid>(window), 0, PublishNoteGrid::OtherButton, 0);
    wxWindow& editor = Front("ShotGrid Edit Note");
    Find<wxTextCtrl>(editor).SetValue(L"Darker");
    Click(FindButton(editor, "Save"));
    server.Ask("expire");
    Click(FindButton(window, "Publish"));
    WaitFor([&] { return browser->IsShown() && !session.view.box.IsShowing(); });
    EXPECT_THAT(GetShownTexts(*browser), HasSubstr("You need to login"));
    WaitFor([&] { return browser->IsActive(); }); // else the password would run shortcuts of the session
    browser->Close();                             // to look for the password
    windows.PublishNotes();
    Click(FindButton(*browser, "Login"));
    WaitFor([&] { return window.IsShown() && !browser->IsShown(); });
    waitForVersion();
    ClickAndConfirm(window, "Publish", "All notes have been successfully published");
    EXPECT_THAT(server.Ask("find Note content"), HasSubstr("Darker"));
}

TEST_F(ShotGrid, AfterAnInterruptedWaitThePreviewShowsWhatIsLeftToPublish)
{
    AddItem(2);
    AddItem(3);
    StoredItem(state.playList, state.playList.GetPlayList()[1]).trackerIds.shotgunPlayListId = 1;
    LogIn().Close();
    windows.PublishNotes();
    wxTopLevelWindow& window = Front("ShotGrid Preview and Publish");
    WaitFor([&] { return FindButton(window, "Publish").IsEnabled(); });
    auto& grid = Find<PublishNoteGrid>(window);
    server.Ask("fault hold create.*Playlist");
    session.view.LoseConnectionDuring(
        [&] { Click(FindButton(window, "Publish")); },
        [&] { return server.Ask("open") == "1" && server.Ask("count '\"create\"'") == "2"; });
    WaitFor([&] { return grid.GetRowCount() == 1; });
    EXPECT_FALSE(grid.IsEnabled());
    const AnswerDialog end("All notes have been successfully published", "OK");
    server.Ask("heal");
    WaitFor([&] { return end.IsDone(); });
}

TEST_F(ShotGrid, APublishThatIsNoLongerWaitedForComesBackWhenItsLoginEnds)
{
    AddItem(2);
    LogIn().Close();
    windows.PublishNotes();
    wxTopLevelWindow& window = Front("ShotGrid Preview and Publish");
    const auto stopWaiting = [&] {
        WaitFor([&] { return FindButton(window, "Publish").IsEnabled(); });
        server.Ask("fault hold '\"create\"'");
        session.view.LoseConnectionDuring([&] { Click(FindButton(window, "Publish")); },
                                          [&] { return server.Ask("open") == "1"; });
        window.Close();
    };
    stopWaiting();
    server.Ask("expire");
    server.Ask("heal");
    bool isOtherBoxLeft = false;
    session.view.LoseConnectionDuring(
        [&] { session.view.box.Show(IBusyBox::GoOn, "Something else"); },
        [&] { return isOtherBoxLeft = !ShotgunSession::GetInstance().loggedIn; });
    EXPECT_TRUE(isOtherBoxLeft);
    WaitFor([&] { return browser->IsShown(); });
    Click(FindButton(*browser, "Login"));
    WaitFor([&] { return window.IsShown(); });

    stopWaiting();
    windows.ShowBrowser();
    const AnswerDialog told("could not be published", "OK");
    Choose("Menu", {"Logout"});
    WaitFor([&] { return told.IsDone(); });
}

TEST_F(ShotGrid, AnotherSessionTakesOverNeitherEditsNorAComparison)
{
    const MovieIndex movie = AddItem(2);
    LogIn();
    windows.PublishNotes();
    wxTopLevelWindow& window = Front("ShotGrid Preview and Publish");
    ClickRegion(Find<PublishNoteGrid>(window), 0, PublishNoteGrid::OtherButton, 0);
    Find<wxTextCtrl>(Front("ShotGrid Edit Note")).SetValue(L"Secret");
    windows.ChooseForCompare(movie);
    Open({"Moth", "Versions"});
    const int row = WaitForRow("sh010_comp");
    EXPECT_EQ(List().GetRows().at(row).addLabel, "Add and Compare");

    session.controller->GetOperations().ForgetAwaitedItems();
    state.playList.Clear();
    windows.OnPlaylistChanged();
    EXPECT_EQ(List().GetRows().at(row).addLabel, "Add to Session");
    state.nextMovieIndex = movie;
    ASSERT_EQ(AddItem(2), movie);
    windows.PublishNotes();
    ClickRegion(Find<PublishNoteGrid>(window), 0, PublishNoteGrid::OtherButton, 0);
    EXPECT_EQ(FromWx(Find<wxTextCtrl>(Front("ShotGrid Edit Note")).GetValue()), "Brighter\n\n");
}

TEST_F(ShotGrid, ANewVersionBelongsToTheItemThatItWasMadeFor)
{
    const MovieIndex first = AddItem(-1), second = AddItem(-1);
    server.Ask(R"(change Project 2 '{"name":"Moth"}')");
    LogIn();
    session.controller->GetOperations().SelectMovie(first);
    windows.AddCurrentMovie();
    wxTopLevelWindow& window = Front("ShotGrid Create Version");
    Find<wxChoice>(window).SetSelection(1);
    server.Ask(R"(fault body '"create"' times=1 value='{"exception":true}')");
    ClickAndConfirm(window, "Create", "Error creating version in ShotGrid");
    server.Ask("fault hangup '\"create\"' times=1");
    ClickAndConfirm(window, "Create", "Look there before you create it again.");

    server.Ask("fault hold '\"create\"'");
    Click(FindButton(window, "Create"));
    WaitFor([&] { return server.Ask("open") == "1"; });
    session.controller->GetOperations().SelectMovie(second);
    windows.AddCurrentMovie();
    const AnswerDialog created("A new version has been created", "OK");
    server.Ask("heal");
    WaitFor([&] { return created.IsDone(); });
    EXPECT_EQ(state.playList.GetEntry(first).trackerIds.shotgunVersionId, 62);
    EXPECT_EQ(state.playList.GetEntry(first).trackerIds.shotgunProjectId, 2);
    EXPECT_TRUE(windows.CanAddCurrentMovie());
    window.Close();

    ShowWindow(*browser);
    Open({"Moth", "Versions", "sh200_light"});
    WaitForText(*browser, "Take 60");
    const AnswerDialog sure("Are you sure", "Yes"), linked("is now linked", "OK");
    Choose("Menu", {"Link this version with current Quorvane movie"});
    WaitFor([&] { return linked.IsDone(); });
    EXPECT_EQ(state.playList.GetEntry(second).trackerIds.shotgunVersionId, 60);
}

} // namespace
