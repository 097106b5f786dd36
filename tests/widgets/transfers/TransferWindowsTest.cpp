#include "common/foundations/GuiQueue.h"
#include "common/foundations/Text.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SignalCentre.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/ITransferHost.h"
#include "common/transfer/TransferKinds.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/Look.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/TestHome.h"
#include "tests/support/TransferServers.h"
#include "tests/support/Windows.h"
#include "widgets/controls/Texts.h"
#include "widgets/transfers/FaspexPackageDetails.h"
#include "widgets/transfers/FaspexRecipients.h"
#include "widgets/transfers/RemoteFileBrowser.h"
#include "widgets/transfers/SafeStream.h"
#include "widgets/transfers/TransferManager.h"

#include <gmock/gmock.h>

#include <wx/app.h>
#include <wx/button.h>
#include <wx/choice.h>
#include <wx/grid.h>
#include <wx/listbox.h>
#include <wx/listctrl.h>
#include <wx/textctrl.h>

#include <cstdlib>
#include <deque>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

template <class Control> Control& Find(wxWindow& window, int id)
{
    return dynamic_cast<Control&>(*window.FindWindow(id));
}

/// Presses the button once the caller has returned to the event loop.
void PressLater(wxButton& button)
{
    EXPECT_TRUE(button.IsEnabled());
    wxQueueEvent(&button, new wxCommandEvent(wxEVT_BUTTON, button.GetId()));
}

void Press(wxButton& button)
{
    EXPECT_TRUE(button.IsEnabled());
    wxCommandEvent event(wxEVT_BUTTON, button.GetId());
    button.ProcessWindowEvent(event);
}

/// Goes through modal dialogs that open each other and come back: each step waits for the one that shows its
/// text, acts, and presses a button there.
class Steps : public wxTimer
{
public:
    struct Step {
        std::string text, button;
        std::function<void(wxDialog&)> act = [](wxDialog&) {};
    };
    Steps(std::initializer_list<Step> steps) : steps(steps) { Start(20); }
    ~Steps() override { EXPECT_TRUE(steps.empty()) << steps.front().text; }
    bool AreDone() const { return steps.empty(); }

private:
    void Notify() override
    {
        wxDialog* dialog = nullptr; // the uppermost
        for (wxWindow* const window : wxTopLevelWindows)
            if (auto* const each = dynamic_cast<wxDialog*>(window); each && each->IsModal())
                dialog = each;
        if (steps.empty() || !dialog || !dialog->IsActive())
            return;
        std::string shown = FromWx(dialog->GetTitle()) + GetShownTexts(*dialog);
        ReplaceAll(shown, "\n", " ");
        if (shown.find(steps.front().text) == std::string::npos) {
            if (sinceStep.ElapsedSeconds() > 60)
                dialog->EndModal(wxID_ABORT);
            return;
        }
        steps.front().act(*dialog);
        if (!steps.front().button.empty())
            PressLater(FindButton(*dialog, steps.front().button));
        steps.pop_front();
        sinceStep.Start();
    }

    const DialogsEndByThemselves answeredHere;
    std::deque<Step> steps;
    Stopwatch sinceStep;
};

/// A session off line with the real transfers.
class TransferWindows : public testing::Test, public ITransferHost
{
protected:
    TransferWindows()
    {
        GuiQueue::Start([] { wxTheApp->CallAfter([] { GuiQueue::RunNext(); }); });
        SetTransferHost(this);
        Preferences::GetInstance()->DefaultDownloadFolder = home / "downloads";
        controller->GetServices().makeReceiveStream = MakeReceiveDataStream;
        controller->GetServices().makeSendStream = MakeSendDataStream;
        controller->CreateSessionWindow();
        state.phase = SessionPhase::Local;
    }
    ~TransferWindows() override
    {
        CancelAllTransfers();
        SetTransferHost(nullptr);
        GuiQueue::Stop();
    }

    void PutLong(const std::string& name) const
    {
        home.Put(name, "");
        std::filesystem::resize_file(home / name, uint64_t(3) << 30);
    }

    TransferSettings Settings() override
    {
        TransferSettings settings;
        settings.tempFolder = home / "";
        settings.hostKeyFile = home / "host-keys";
        return settings;
    }
    bool FillSavedLogin(FileTransferAccount&) override { return false; }
    bool GetUrlCredentials(FileTransferAccount& account) override
    {
        account.url.password = askPassword();
        return true;
    }
    void LoginAccepted(const URL&) override {}
    void StreamStatusChanged(std::weak_ptr<IDataStream> stream) override { signals.DataStreamStatus(stream); }
    void DataTransferred(std::weak_ptr<IDataStream> stream) override { signals.DataTransferred(stream); }
    void BrowserStatusChanged(std::shared_ptr<IRemoteBrowser> browser) override
    {
        signals.RemoteBrowserStatus(browser);
    }
    void AccountChanged(std::shared_ptr<FileTransferAccount>, std::shared_ptr<FileTransferAccount>) override
    {
    }
    void FaspexPackageReady() override { FaspexPackageDetails::OnPackageReady(); }
    void FaspexInvalidUsers(std::vector<std::string> users) override
    {
        FaspexPackageDetails::OnFaspexInvalidUsers(users);
    }
    void AddressBookReady(std::vector<FaspexAddressBookEntry> entries) override
    {
        FaspexPackageDetails::OnAddressBookReady(entries);
    }

    const TestHome home;
    HeadlessSession<RecordingCommunication> session{"key@rooms"};
    const std::shared_ptr<SessionController> controller = session.controller;
    SessionState& state = *controller->GetState();
    SignalCentre& signals = SignalCentre::GetInstance();
    std::function<std::string()> askPassword;
};

TEST_F(TransferWindows, TheManagerActsOnTheTransfersThatItsRowsShow)
{
    const FileServers servers(home / "server");
    const auto start = [&](const std::string& name) {
        PutLong("server/slow/" + name);
        const auto account = servers.MakeAccount("ftp", "slow/" + name);
        if (name == "reel 3.mov") // as from a typed address
            account->name.clear();
        controller->GetOperations().AddRemoteMovie(name, account, {});
        return state.downloads.back().transferStream;
    };
    const std::vector streams = {start("reel 1.mov"), start("reel 2.mov"), start("reel 3.mov")};
    TransferManager manager(nullptr, controller);
    ShowWindow(manager);
    wxGrid& grid = Find<wxGrid>(manager, 10224);
    const auto cell = [&](int row, int column) { return FromWx(grid.GetCellValue(row, column)); };
    const auto click = [&](int row) {
        Click(*grid.GetGridWindow(), grid.CellToRect(row, 1).GetPosition() + wxPoint(5, 5));
    };
    EXPECT_EQ(cell(1, 0) + "|" + cell(1, 1), "Studio ftp|reel 2.mov");
    EXPECT_EQ(cell(2, 0), "localhost");
    EXPECT_FALSE(FindButton(manager, "Pause").IsEnabled());
    ASSERT_TRUE(WaitFor([&] { return cell(1, 3) == "Transferring"; }));

    const int width = grid.GetColSize(1);
    EXPECT_GT(width, grid.GetTextExtent(L"PROJ_sq010_sh0100_comp_v002.mov").x + 5)
        << "the shot would be left out";
    manager.SetSize(manager.GetSize() + wxSize(100, 0));
    EXPECT_TRUE(WaitFor([&] { return grid.GetColSize(1) == width + 100; })) << "the files take the room";

    click(1);
    ASSERT_TRUE(WaitFor([&] { return FindButton(manager, "Pause").IsEnabled(); }));
    grid.SetCellValue(0, 0, L"not built anew");
    const Stopwatch watched;
    for (int change = 0; change < 3; ++change)
        ASSERT_TRUE(WaitFor([&, before = cell(1, 2)] { return cell(1, 2) != before; }));
    EXPECT_GT(watched.GetElapsedMs(), 1900) << "one refresh a second";
    EXPECT_EQ(cell(0, 0), "not built anew");
    Press(FindButton(manager, "Pause"));
    ASSERT_TRUE(WaitFor([&] { return cell(1, 3) == "Paused"; }));
    Look(manager, "transfer-manager");
    Press(FindButton(manager, "Resume"));
    EXPECT_EQ(streams[1]->GetStatusText(), "Transferring");

    std::swap(state.downloads[1], state.downloads[2]); // the list changes behind the rows
    Press(FindButton(manager, "Cancel"));
    ASSERT_TRUE(WaitFor([&] { return cell(2, 3) == "Cancelled"; }));
    EXPECT_EQ(streams[1]->GetStatusText(), "Cancelled");
    EXPECT_FALSE(streams[2]->IsFinished());
    EXPECT_TRUE(grid.IsInSelection(2, 0)) << "the selection goes with its transfer";
    click(2);
    EXPECT_TRUE(WaitFor([&] { return !FindButton(manager, "Cancel").IsEnabled(); }));

    manager.Hide();
    const AnswerDialog question("Transfer Manager", "Close");
    ShowTransferManager(nullptr, controller);
    EXPECT_EQ(state.downloads.size(), 2u);
}

class Browser : public TransferWindows
{
protected:
    void Open(const std::shared_ptr<FileTransferAccount>& account)
    {
        dialog = std::make_unique<RemoteFileBrowser>(nullptr, controller, *account);
        ShowWindow(*dialog);
    }
    wxListView& List() { return Find<wxListView>(*dialog, 10000); }
    wxButton& Button(int id) { return Find<wxButton>(*dialog, id); }
    std::string Path() { return FromWx(Find<wxTextCtrl>(*dialog, 10214).GetValue()); }
    /// The names in the list, once it is there.
    std::vector<std::string> Listed()
    {
        WaitFor([&] { return Button(browse).IsEnabled(); });
        std::vector<std::string> names;
        for (long row = 0; row < List().GetItemCount(); ++row)
            names.push_back(FromWx(List().GetItemText(row)));
        return names;
    }
    void Select(const std::vector<std::string>& names)
    {
        for (long row = 0; const std::string& name : Listed())
            List().Select(row++, std::ranges::find(names, name) != names.end());
    }
    void GoTo(const std::string& path)
    {
        Listed();
        Find<wxTextCtrl>(*dialog, 10214).ChangeValue(ToWx(path));
        for (long row = List().GetFirstSelected(); row >= 0; row = List().GetNextSelected(row))
            List().Select(row, false);
        Press(Button(browse));
        Listed();
    }
    void SortBy(int column)
    {
        Listed();
        wxListEvent event(wxEVT_LIST_COL_CLICK, List().GetId());
        event.SetColumn(column);
        List().ProcessWindowEvent(event);
    }

    enum { back = 10004, forward = 10005, browse = 10007, remove = 10230, cancel = 10189, download = 10190 };
    FileServers servers{home / "server"};
    std::unique_ptr<RemoteFileBrowser> dialog;
};

TEST_F(Browser, ItWalksThroughAwkwardNames)
{
    for (const char* name : {"a b/in a b", "50%/x?y/in x?y", "é"})
        home.Put(std::string("server/") + name, "");
    PutLong("server/big.mov");
    Open(servers.MakeAccount("ftp", ""));
    SortBy(0);
    SortBy(0);
    EXPECT_THAT(Listed(), ElementsAre("é", "big.mov", "a b", "50%"));
    SortBy(1);
    EXPECT_EQ(FromWx(List().GetItemText(0, 1)), "3.00 GB");
    Select({"big.mov"});
    Look(*dialog, "remote-browser");
    EXPECT_FALSE(Button(back).IsEnabled());

    Select({"50%"});
    EXPECT_FALSE(Button(download).IsEnabled());
    Press(Button(browse));
    EXPECT_THAT(Listed(), ElementsAre("x?y"));
    wxRect row;
    List().GetItemRect(0, row);
    Click(List(), row.GetPosition() + wxPoint(30, row.height / 2));
    WaitFor([&] { return List().GetFirstSelected() == 0; });
    Type(WXK_RETURN);
    WaitFor([&] { return Path() == "/50%/x?y/"; });
    Listed();
    Press(Button(browse)); // by the text of the field
    EXPECT_THAT(Listed(), ElementsAre("in x?y"));

    Press(Button(back));
    Listed();
    EXPECT_EQ(Path(), "/50%/");
    EXPECT_TRUE(Button(forward).IsEnabled());
    Click(Find<wxTextCtrl>(*dialog, 10214));
    Type('A', wxMOD_CONTROL);
    TypeText("a b");
    Type(WXK_RETURN);
    WaitFor([&] { return Path() == "/a b/"; });
    EXPECT_THAT(Listed(), ElementsAre("in a b"));
    EXPECT_FALSE(Button(forward).IsEnabled());

    const std::shared_ptr<IRemoteBrowser> other = CreateRemoteBrowser(servers.MakeAccount("ftp", "50%/"));
    other->Refresh();
    WaitFor([&] { return other->GetStatus() == RemoteBrowserStatus::Listed; });
    signals.RemoteBrowserStatus(other);
    EXPECT_THAT(Listed(), ElementsAre("in a b")) << "another browser's listing is not shown";

    Find<wxTextCtrl>(*dialog, 10214).ChangeValue(L"/nowhere");
    Press(Button(browse));
    EXPECT_TRUE(Listed().empty());
    EXPECT_THAT(GetShownTexts(*dialog), HasSubstr("Error...The folder is not on the server"));
}

TEST_F(Browser, ALinkLeadsToAFolderOrAFile)
{
    home.Put("server/2031/film.mov", "10 10 5");
    std::filesystem::create_directory_symlink("2031", home / "server/current");
    std::filesystem::create_symlink("2031/film.mov", home / "server/latest.mov");
    for (const char* kind : {"ftp", "sftp"}) {
        SCOPED_TRACE(kind);
        Open(servers.MakeAccount(kind, ""));
        Select({"current"});
        Press(Button(browse));
        EXPECT_TRUE(WaitFor([&] { return Listed() == std::vector<std::string>{"film.mov"}; }));
        EXPECT_THAT(Path(), testing::EndsWith("/current/"));
        Press(Button(back));
        Listed();

        const std::string top = Path();
        GoTo(top + "2031");
        GoTo(top); // where the history has it already
        Select({"latest.mov"});
        servers.Ask("stop");
        Press(Button(browse));
        ASSERT_TRUE(WaitFor([&] { return Button(browse).IsEnabled() && Path() == top; }));
        EXPECT_THAT(GetShownTexts(*dialog), HasSubstr("Error...")) << "that doesn't make it a file";
        EXPECT_TRUE(dialog->IsShown());
        servers.Ask("cut");
        Press(Button(browse));
        Select({"latest.mov"});
        Press(Button(browse));
        EXPECT_TRUE(WaitFor([&] { return !dialog->IsShown(); }));
        EXPECT_EQ(state.downloads.back().transferAccount->url.GetPath(), top + "latest.mov");
    }
}

TEST_F(Browser, ItCanBeLeftWhileTheServerIsSilent)
{
    const std::shared_ptr<FileTransferAccount> silent = servers.MakeAccount("ftp", "");
    silent->url.port = ParseInt(servers["silent"]);
    Open(silent);
    WaitFor([&] { return GetShownTexts(*dialog) == "Connecting...\n"; });
    Press(Button(cancel));
    EXPECT_FALSE(dialog->IsShown());

    home.Put("server/one", "");
    Open(servers.MakeAccount("ftp", "")); // it does not have to wait for the end of the other
    EXPECT_THAT(Listed(), ElementsAre("one"));
}

TEST_F(Browser, DeletingMayAskForALogInWhileTheWindowLives)
{
    for (const char* name : {"one", "two"})
        home.Put(std::string("server/") + name, "");
    Open(servers.MakeAccount("sftp", ""));
    Select({"one"});
    servers.Ask("password new");
    int questions = 0;
    askPassword = [&] {
        ++questions;
        WaitFor([&] { return GetShownTexts(*dialog) == "Authorizing...\n"; });
        return "new";
    };
    for (const char* answer : {"No", "Yes"}) {
        EXPECT_EQ(Listed().size(), 2u);
        const AnswerDialog question("Delete files.", answer);
        Press(Button(remove));
    }
    EXPECT_THAT(Listed(), ElementsAre("two"));
    EXPECT_EQ(questions, 1);
}

TEST_F(Browser, ItClosesOnlyWhenSomethingWasAdded)
{
    home.Put("server/50% a?.mov", "10 10 5 a");
    home.Put("server/b.mov", "10 10 5 b");
    state.playList.AddGroup("day");
    state.playList.SetCurrentGroupName("day");
    Open(servers.MakeAccount("ftp", ""));
    Select({"50% a?.mov"});
    Press(Button(download));
    EXPECT_FALSE(dialog->IsShown());
    EXPECT_THAT(state.downloads.at(0).pendingGroupNames, ElementsAre("day"));
    ASSERT_TRUE(WaitFor([&] { return state.playList.GetPlayListSize() == 1; }));
    EXPECT_TRUE(FileExists(home / "downloads/50% a?.mov"));

    Open(servers.MakeAccount("ftp", ""));
    for (const std::vector<std::string>& names :
         {std::vector<std::string>{"50% a?.mov"}, std::vector<std::string>{"50% a?.mov", "b.mov"}}) {
        Select(names);
        const InDialog feedback([](wxDialog& box) { EXPECT_EQ(FromWx(box.GetTitle()), "Add Media"); });
        Press(Button(download));
        EXPECT_EQ(dialog->IsShown(), names.size() == 1);
    }
    EXPECT_TRUE(WaitFor([&] { return state.playList.GetPlayListSize() == 2; }));
}

TEST_F(Browser, NothingIsFetchedForAGuestWhoMayNoLongerAddIt)
{
    home.Put("server/a.mov", "10 10 5 a");
    state.phase = SessionPhase::Live;
    state.isOwner = false;
    Open(servers.MakeAccount("ftp", ""));
    Select({"a.mov"});
    state.guestsLocked = true;
    Press(Button(download));
    EXPECT_TRUE(state.downloads.empty());
    EXPECT_FALSE(dialog->IsShown()) << "the reason stands in the session window";
}

TEST(FaspexRecipients, NamesLeadBackToThePeopleWhoWerePicked)
{
    const std::vector<FaspexAddressBookEntry> book = {
        {"ann1", "Ann", false}, {"ann2", "Ann", false}, {"jsmith", "Smith, John", false}};
    EXPECT_THAT(SplitRecipients("bob, amy;; ;bob"), ElementsAre("amy", "bob"));
    EXPECT_EQ(AddRecipients("zed;", {book[0]}, book), "Ann,zed");
    EXPECT_THAT(ResolveRecipients(AddRecipients("", book, book), book),
                ElementsAre("ann1", "ann2", "jsmith"));
}

TEST_F(TransferWindows, AFaspexPackageIsCorrectedAndSentAgain)
{
    TransferServices services(home / "server");
    const auto account = services.MakeAccount<FASPEXAccount>("faspex");
    home.Put("film.mov", "10 10 5");
    controller->GetOperations().AddMovieFiles({home / "film.mov"}, false, false, {});
    const MovieIndex movie = state.playList.GetPlayList().at(0);
    StoredItem(state.playList, movie).transferAccount = account;
    const auto upload = [&] { controller->GetOperations().UploadMovies(account->Clone(), {movie}); };
    const auto put = [](int id, const std::string& text) {
        return [=](wxDialog& dialog) { Find<wxTextCtrl>(dialog, id).ChangeValue(ToWx(text)); };
    };
    const auto unlockBy = [&](wxDialog& book, const char* command) {
        EXPECT_FALSE(FindButton(book, "OK").IsEnabled());
        services.Ask(command);
        WaitFor([&] { return FindButton(book, "OK").IsEnabled(); });
    };

    services.Ask("fault address-book=hold");
    const std::string details = "Faspex Package Details";
    Steps steps = {
        {details, "OK", put(10484, "nobody")},
        {"Invalid Faspex settings.", "OK"},
        {details, "+", put(10485, "Просмотр")},
        {"Updating...", "Cancel", [&](wxDialog& book) { unlockBy(book, "fault address-book=500"); }},
        {details, "+", [&](wxDialog&) { services.Ask("fault address-book=hold"); }},
        {"Updating...", "OK",
         [&](wxDialog& book) {
             unlockBy(book, "heal");
             wxListBox& list = Find<wxListBox>(book, 10494);
             for (const int row : {0, 2}) {
                 int y = 2;
                 WaitFor([&] { return list.HitTest(10, y = (y + 2) % 200) == row; });
                 Click(list, wxPoint(10, y + 6));
                 WaitFor([&] { return list.IsSelected(row); });
             }
             Look(book, "faspex-address-book");
         }},
        {details, "OK",
         [&](wxDialog& dialog) {
             EXPECT_EQ(FromWx(Find<wxTextCtrl>(dialog, 10484).GetValue()), "*Grading,jsmith,nobody");
             Look(dialog, "faspex-package");
             services.Ask("fault token=hold");
         }},
        {"Setting up faspex package...", "", [&](wxDialog&) { services.Ask("heal"); }},
        {"nobody", "OK"},
        {details, "OK", put(10484, "*Grading, Ben Blue")},
    };
    FaspexPackageDetails::Send(nullptr, controller, account, upload);
    ASSERT_TRUE(WaitFor([&] { return steps.AreDone() && state.playList.GetEntry(movie).uploaded; }));
    EXPECT_THAT(account->packageRecipients, ElementsAre("grading", "ben"));
    EXPECT_EQ(account->packageTitle, "Просмотр");

    const auto elsewhere =
        std::static_pointer_cast<FASPEXAccount>(CreateAccountForURL(URL("faspex://other/")));
    Steps later = {{details, "", put(10484, "Ben Blue")}, {details, "OK", put(10485, "Title")}};
    FaspexPackageDetails::Send(nullptr, controller, elsewhere, [] {});
    EXPECT_THAT(elsewhere->packageRecipients, ElementsAre("Ben Blue")) << "the book is another server's";
}

TEST_F(TransferWindows, WatermarksAreSetOnceTheTermsAreAccepted)
{
    Preferences& preferences = Preferences::GetInstance();
    for (const int answer : {wxID_CANCEL, wxID_OK}) {
        const InDialog terms([&](wxDialog& dialog) { dialog.EndModal(answer); });
        ShowSafeStreamDialog();
        EXPECT_EQ(bool(SafeStream::instance), answer == wxID_OK);
        EXPECT_EQ(bool(preferences->WatermarkLicenseSeen), answer == wxID_OK);
    }
    SafeStream& window = *SafeStream::instance.Get();
    wxTextCtrl& customText = Find<wxTextCtrl>(Find(window, "Settings"));
    wxTextCtrl& customTemplate = Find<wxTextCtrl>(Find(window, "Custom"));
    EXPECT_FALSE(customText.IsEnabled());
    ChooseItem(Find<wxChoice>(window), "Preset 2");
    customText.SetValue(L"Studio");
    EXPECT_EQ(std::string(preferences->WatermarkCompanyName), "Studio");
    EXPECT_FALSE(FindButton(window, "Reset").IsShown());
    Look(window, "safestream");

    ChooseItem(Find<wxChoice>(window), "Custom");
    customTemplate.SetValue(L"mine");
    for (const char* answer : {"Cancel", "OK"}) {
        EXPECT_EQ(std::string(preferences->WatermarkCustomConfig), "mine");
        const AnswerDialog question("Reset Template", answer);
        Press(FindButton(window, "Reset"));
    }
    EXPECT_THAT(std::string(preferences->WatermarkCustomConfig), HasSubstr("CUSTOMTEXT"));
    Look(window, "safestream-custom");
    window.Close();
    EXPECT_FALSE(window.IsShown());
    EXPECT_EQ(int(preferences->WatermarkConfig2), 3);
}

} // namespace
