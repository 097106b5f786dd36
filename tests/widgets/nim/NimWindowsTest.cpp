#include "widgets/nim/NimWindows.h"

#include "common/annotations/DisplayStore.h"
#include "common/annotations/LineDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/FrameSaving.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/AddMovieOptions.h"
#include "common/transfer/FileTransferAccount.h"
#include "tests/peers/Peer.h"
#include "tests/support/Grids.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/TestHome.h"
#include "tests/support/ViewWithBusyBox.h"
#include "tests/support/Windows.h"
#include "widgets/controls/Texts.h"
#include "widgets/nim/NIMReviewListGrid.h"

#include <gmock/gmock.h>
#include <wx/button.h>
#include <wx/dialog.h>
#include <wx/frame.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <filesystem>

using testing::HasSubstr;

namespace
{

class NimWindowsTest : public testing::Test
{
protected:
    NimWindowsTest()
    {
        CurlHandle::SetCaFile(server["ca"]);
        Preferences::GetInstance()->DefaultDownloadFolder = home / "downloads";
        Preferences::GetInstance()->SaveDrawingsFolder = home / "frames";
        WriteNimPreferences({"", server["url"] + "/", "ida"});
        session.controller->FinaliseSessionSetup("offline@rooms");
        state.phase = SessionPhase::Local;
        ShowWindow(frame);
    }
    NIMReviewListGrid& Browse()
    {
        nim.ShowBrowser();
        wxTopLevelWindow& browser = WaitForWindow("Jobs");
        ShowWindow(browser);
        return Find<NIMReviewListGrid>(browser);
    }
    static int WaitForRow(NIMReviewListGrid& list, const std::string& name)
    {
        const auto find = [&] { return std::ranges::find(list.GetRecords(), name, &NIMRecord::name); };
        WaitFor([&] { return find() != list.GetRecords().end(); });
        return static_cast<int>(find() - list.GetRecords().begin());
    }
    static void Open(NIMReviewListGrid& list, const std::vector<std::string>& names)
    {
        for (const std::string& name : names)
            ClickCell(list, WaitForRow(list, name), 0);
    }
    MovieIndex AddDaily()
    {
        NIMReviewListGrid& list = Browse();
        Open(list, {"Lantern", "Shows", "Episode 1", "sh10", "Animation"});
        ClickRegion(list, WaitForRow(list, "sh10 anim v2 & retime.mp4"), NIMReviewListGrid::Add);
        WaitFor([&] { return state.playList.GetPlayListSize() == 1; });
        EXPECT_THAT(list.GetClickRegions(1), testing::IsEmpty()) << "the button has gone";
        list.GetParent()->Close();
        return state.playList.GetFirstMovieIndex();
    }

    TestHome home;
    Peer server{{"nim-server"}};
    HeadlessSession<RecordingCommunication, ViewWithBusyBox> session{"offline@rooms"};
    SessionState& state = *session.controller->GetState();
    wxFrame frame{nullptr, wxID_ANY, L"Session"};
    NimWindows nim{&frame, *session.controller};
};

} // namespace

TEST_F(NimWindowsTest, ServerAndKeyAreAskedForAndKeptOnceTheyWork)
{
    WriteNimPreferences({"", "", ""});
    server.Ask("set key true");
    const auto answerKey = [](const char* key, bool isRepeated) {
        return [=](wxDialog& dialog) {
            EXPECT_EQ(GetShownTexts(dialog).find("Invalid or expired") != std::string::npos, isRepeated);
            EXPECT_EQ(ReadNimPreferences().key, "");
            Find<wxTextCtrl>(dialog).SetValue(ToWx(key));
            Click(FindButton(dialog, "OK"));
        };
    };
    const InDialog setup([&](wxDialog& dialog) {
        Find<wxTextCtrl>(dialog, "Hostname:").SetValue(ToWx(server["url"] + "/some/page"));
        Find<wxTextCtrl>(dialog, "Username:").SetValue(L"ida ");
        Click(FindButton(dialog, "OK"));
    });
    const InDialog wrong(answerKey("wrong", false));
    const InDialog right(answerKey("nim-key-of-ida", true));
    WaitForRow(Browse(), "Orchard");
    EXPECT_EQ(ReadNimPreferences(), (NimSettings{"nim-key-of-ida", server["url"] + "/", "ida"}));
}

TEST_F(NimWindowsTest, AWrongNameThatHasNoJobsCanBeCorrected)
{
    WriteNimPreferences({"", server["url"] + "/", "nobody"});
    {
        const AnswerDialog message("You are not assigned to any jobs", "OK");
        nim.ShowBrowser();
        WaitFor([&] { return message.IsDone(); });
    }
    const InDialog setup([](wxDialog& dialog) {
        Find<wxTextCtrl>(dialog, "Username:").SetValue(L"ida");
        Click(FindButton(dialog, "OK"));
    });
    WaitForRow(Browse(), "Orchard");
    EXPECT_EQ(ReadNimPreferences().user, "ida");
}

TEST_F(NimWindowsTest, BackGoesUpAndALateListIsNotShownUnderAnother)
{
    NIMReviewListGrid& list = Browse();
    wxButton& back = FindButton(*list.GetParent(), "Back");
    EXPECT_FALSE(back.IsEnabled());
    server.Ask("fault hold getShows");
    Open(list, {"Lantern", "Shows"});
    WaitFor([&] { return server.Ask("open") == "1"; });
    Click(back);
    server.Ask("heal");
    Open(list, {"Assets"});
    WaitForRow(list, "Street lamp");
    WaitFor([&] { return server.Ask("count icons/20") == "2"; });
    Open(list, {"Moth", "Model"});
    WaitForRow(list, "moth turntable.mp4");
    for (const char* name : {"Model", "Moth", "Shows", "Orchard"}) {
        Click(back);
        WaitForRow(list, name);
    }
    EXPECT_EQ(server.Ask("count icons/20"), "2") << "each picture is fetched once";
}

TEST_F(NimWindowsTest, ADailyComesInWithItsIdsAndItsNotesGoBack)
{
    const MovieIndex movie = AddDaily();
    const MovieListEntry item = state.playList.GetEntry(movie);
    EXPECT_EQ(std::pair(item.trackerIds.nimDailiesId, item.trackerIds.nimTaskId), std::pair(402, 301));
    EXPECT_EQ(item.transferAccount->url.fileName, "sh10 anim v2 & retime.mp4");
    EXPECT_EQ(session.streams.size(), 1u) << "it is being downloaded";
    {
        const AnswerDialog nothing("There is nothing to export back to NIM.", "OK");
        nim.ExportNotes();
    }

    state.GetDisplayStore()->SetMovieMarker(movie, FrameMarker("me", "Too dark", "LabelMovie"));
    nim.ExportNotes();
    wxTopLevelWindow& window = WaitForWindow("Nim Export");
    ShowWindow(window);
    wxButton& button = FindButton(window, "Export");
    WaitFor([&] { return button.IsEnabled() && window.IsActive(); }); // the dailies have been looked up
    server.Ask("fault body 'upload|getTaskDailies' times=2 'value=[{\"error\":\"API Key Expired.\"}]'");
    {
        const AnswerDialog end("The site says: API Key Expired.", "OK");
        const InDialog question([](wxDialog& dialog) {
            Find<wxTextCtrl>(dialog).SetValue(L"nim-key-of-ida");
            Click(FindButton(dialog, "OK"));
        });
        Click(button);
        WaitFor([&] { return question.IsDone(); });
    }
    server.Ask("fault hangup upload times=1");
    for (const char* message : {"Not all of the notes", "All notes have been exported"}) {
        WaitFor([&] { return button.IsEnabled() && window.IsActive(); });
        EXPECT_THAT(GetShownTexts(window), HasSubstr("1 new notes will be published."));
        const AnswerDialog end(message, "OK");
        Click(button);
        WaitFor([&] { return end.IsDone(); });
    }
    EXPECT_THAT(server.Ask("notes"), HasSubstr("Too dark"));

    server.Ask("fault html getTaskDailies");
    nim.ExportNotes();
    WaitFor([&] { return GetShownTexts(window).find("Not all of these dailies") != std::string::npos; });
    EXPECT_FALSE(button.IsEnabled());
}

TEST_F(NimWindowsTest, CollectingTheNotesAnewSendsNoneTwice)
{
    const MovieIndex movie = AddDaily();
    state.AddDisplayEntry(movie, 3, std::make_unique<LineDisplayEntry>("me", 0.5f, 0.5f, 255, 2.0f));
    state.GetDisplayStore()->SetFrameMarker(movie, 3, FrameMarker("me", "Brighter", "LabelFrame"));
    state.GetDisplayStore()->SetMovieMarker(movie, FrameMarker("me", "Too dark", "LabelMovie"));
    const auto collect = [&]() -> wxTopLevelWindow& {
        const AnswerDialog warning("Not all drawings could be saved", "OK"); // the film is still to come
        nim.ExportNotes();
        EXPECT_TRUE(warning.IsDone());
        return WaitForWindow("Nim Export");
    };
    wxTopLevelWindow& window = collect();
    ShowWindow(window);
    wxButton& button = FindButton(window, "Export");
    const auto publish = [&](const std::string& message) {
        WaitFor([&] { return button.IsEnabled() && window.IsActive(); });
        const AnswerDialog end(message, "OK");
        Click(button);
        WaitFor([&] { return end.IsDone(); });
    };
    server.Ask("fault hangup upload.*Movie times=1");
    publish("Not all of the notes");
    collect();
    EXPECT_THAT(GetShownTexts(window), HasSubstr("1 new notes will be published."));
    publish("All notes have been exported");
    EXPECT_EQ(server.Ask("count upload"), "3");

    collect();
    EXPECT_THAT(GetShownTexts(window), HasSubstr("0 new notes will be published."));
    state.GetDisplayStore()->SetMovieMarker(movie, FrameMarker("me", "Still too dark", "LabelMovie"));
    collect();
    EXPECT_THAT(GetShownTexts(window), HasSubstr("1 new notes will be published."));
    WaitFor([&] { return button.IsEnabled() && window.IsActive(); });
    server.Ask("fault hold upload.*Movie");
    const InDialog wait([&](wxDialog& box) {
        WaitFor([&] { return server.Ask("open") == "1"; });
        Click(FindButton(box, "Stop Waiting")); // the review goes on
    });
    Click(button);
    WaitFor([&] { return wait.IsDone(); });
    {
        const AnswerDialog quit("Notes are still being exported.", "Don't Quit");
        EXPECT_FALSE(frame.Close());
    }
    collect();
    const AnswerDialog end("All notes have been exported", "OK");
    server.Ask("heal");
    WaitFor([&] { return end.IsDone(); });
    EXPECT_FALSE(button.IsEnabled()) << "what is on its way would go out again";
}

TEST_F(NimWindowsTest, ADrawingThatWasPublishedIsNoNewNote)
{
    const MovieIndex movie = AddDaily();
    StoredItem(state.playList, movie).fullPathFileName = home.Put("daily.mov", "9 9 9");
    state.AddDisplayEntry(movie, 3, std::make_unique<LineDisplayEntry>("me", 0.5f, 0.5f, 255, 2.0f));
    nim.ExportNotes();
    wxTopLevelWindow& window = WaitForWindow("Nim Export");
    ShowWindow(window);
    wxButton& button = FindButton(window, "Export");
    WaitFor([&] { return button.IsEnabled() && window.IsActive(); });
    const AnswerDialog end("All notes have been exported", "OK");
    Click(button);
    WaitFor([&] { return end.IsDone(); });
    ASSERT_EQ( // for a PDF
        FrameSaving(*session.controller).SaveAllAnnotatedAndMarkedFramesInPlaylist(false, {}).images.size(),
        1u);
    nim.ExportNotes();
    EXPECT_THAT(GetShownTexts(window), HasSubstr("0 new notes"));

    // The next morning, at another computer, there is nothing to show of it.
    const std::string film = std::exchange(StoredItem(state.playList, movie).fullPathFileName, "");
    for (const std::string& picture : ListDirectory(home / "frames"))
        std::filesystem::remove_all(picture);
    const AnswerDialog nothing("No notes are new since the last export to NIM.", "OK");
    nim.ExportNotes();
    EXPECT_TRUE(nothing.IsDone());

    StoredItem(state.playList, movie).fullPathFileName = film;
    state.AddDisplayEntry(movie, 3, std::make_unique<LineDisplayEntry>("me", 0.1f, 0.5f, 255, 2.0f));
    nim.ExportNotes();
    EXPECT_THAT(GetShownTexts(window), HasSubstr("1 new notes"));
}

/// Also a colleague to whom the file was given.
TEST_F(NimWindowsTest, WhoeverOpensTheSavedSessionSendsOnlyWhatIsNew)
{
    const MovieIndex movie = AddDaily();
    StoredItem(state.playList, movie).fullPathFileName = home.Put("daily.mov", "9 9 9");
    const auto draw = [](SessionState& drawn, MovieIndex item, int frame) {
        drawn.AddDisplayEntry(item, frame,
                              std::make_unique<LineDisplayEntry>("me", 0.1234567f, 0.5f, 255, 2.0f));
    };
    draw(state, movie, 3);
    draw(state, movie, 5);
    for (const char* text : {"", "Warmer & \"brighter\",\n  please "}) // an empty box is in no file
        state.AddDisplayEntry(movie, 5,
                              std::make_unique<TextDisplayEntry>(
                                  "me", QVBox2<float>(0.1234567f, 0.9f, 0.4f, 0.6f), 0, 255, text));
    state.GetDisplayStore()->SetFrameMarker(movie, 3, FrameMarker("me", " One\n\nTwo\n", "LabelFrame"));
    state.GetDisplayStore()->SetMovieMarker(movie, FrameMarker("me", "Too dark\n", "LabelMovie"));
    nim.ExportNotes();
    wxTopLevelWindow& window = WaitForWindow("Nim Export");
    ShowWindow(window);
    EXPECT_THAT(GetShownTexts(window), HasSubstr("3 new notes"));
    state.MarkSaved();
    wxButton& button = FindButton(window, "Export");
    WaitFor([&] { return button.IsEnabled() && window.IsActive(); });
    const AnswerDialog end("All notes have been exported", "OK");
    Click(button);
    WaitFor([&] { return end.IsDone(); });
    EXPECT_FALSE(state.IsSaved()) << "else nobody would be asked whether to save it";
    window.Destroy();
    ASSERT_TRUE(session.controller->GetOperations().SaveSession(home / "review.qvj"));

    HeadlessSession<RecordingCommunication, ViewWithBusyBox> next{"offline@rooms"};
    SessionState& opened = *next.controller->GetState();
    next.controller->FinaliseSessionSetup("offline@rooms");
    opened.phase = SessionPhase::Local;
    ASSERT_EQ(next.controller->GetOperations().OpenSessionFile(home / "review.qvj"), SessionFileResult::Read);
    WaitFor([&] { return opened.playList.GetPlayListSize() == 1; });
    const MovieIndex again = opened.playList.GetFirstMovieIndex();
    NimWindows others{&frame, *next.controller};
    others.ExportNotes();
    wxTopLevelWindow& second = WaitForWindow("Nim Export");
    EXPECT_THAT(GetShownTexts(second), HasSubstr("0 new notes"));
    const std::string film = std::exchange(StoredItem(opened.playList, again).fullPathFileName, "");
    for (const std::string& picture : ListDirectory(home / "frames"))
        std::filesystem::remove_all(picture);
    others.ExportNotes(); // the film is still to come, but nothing needs it
    EXPECT_THAT(GetShownTexts(second), HasSubstr("0 new notes"));
    StoredItem(opened.playList, again).fullPathFileName = film;
    draw(opened, again, 3);
    others.ExportNotes();
    EXPECT_THAT(GetShownTexts(second), HasSubstr("1 new notes"));
    for (const IDisplayEntry* const drawing : opened.GetDisplayStore()->GetFrameEntries(again, 5))
        ChangeTextBox(*next.controller, drawing->objectId, [](TextDisplayEntry& note) { note.box.x1 = 0; });
    others.ExportNotes();
    EXPECT_THAT(GetShownTexts(second), HasSubstr("2 new notes")) << "it had lain on something else";
}

TEST_F(NimWindowsTest, TheFilesOfOtherItemsAreNotAskedForWhenNotesAreSent)
{
    const MovieIndex daily = AddDaily();
    session.controller->GetOperations().AddMovies(home.Put("colleague.mov", "10 10 5"), {}, {});
    ASSERT_EQ(state.playList.GetPlayListSize(), 2);
    for (const MovieIndex movie : state.playList.GetPlayList()) {
        state.AddDisplayEntry(movie, 3, std::make_unique<LineDisplayEntry>("me", 0.5f, 0.5f, 255, 2.0f));
        StoredItem(state.playList, movie).fullPathFileName =
            movie == daily ? home.Put("daily.mov", "9 9 9") : "";
    }
    std::filesystem::remove(home / "colleague.mov");
    nim.ExportNotes();
    WaitForWindow("Nim Export");
    EXPECT_THAT(session.view.wantedFiles, testing::IsEmpty());
}

TEST_F(NimWindowsTest, ADailyThatAColleagueHasAddedCanBeMadeOnesOwn)
{
    const MovieIndex movie = AddDaily();
    StoredItem(state.playList, movie).trackerIds.nimDailiesId = -1; // the session's lines don't tell it
    EXPECT_EQ(AddDaily(), movie);
    EXPECT_EQ(state.playList.GetLockedEntry(movie)->trackerIds.nimDailiesId, 402);
}

TEST_F(NimWindowsTest, ABrowserThatGetsNoAnswerSaysSoAndAnExpiredKeyIsAskedForAnew)
{
    NIMReviewListGrid& list = Browse();
    Open(list, {"Lantern"});
    server.Ask("fault html getShows times=1");
    Open(list, {"Shows"});
    WaitFor(
        [&] { return GetShownTexts(*list.GetParent()).find("Error updating page") != std::string::npos; });
    Click(FindButton(*list.GetParent(), "Back"));
    server.Ask("fault body getShows times=1 'value=[{\"error\":\"API Key Expired.\"}]'");
    const InDialog question([&](wxDialog& dialog) {
        Find<wxTextCtrl>(dialog).SetValue(L"nim-key-of-ida");
        Click(FindButton(dialog, "OK"));
    });
    Open(list, {"Shows", "Episode 1"});
    WaitForRow(list, "sh10");
    EXPECT_EQ(GetShownTexts(*list.GetParent()).find("Error"), std::string::npos);
}
