#include "widgets/preferences/PreferencesDialog.h"

#include "common/foundations/Files.h"
#include "common/graphics/VideoOutput.h"
#include "common/preferences/IPreferencesStore.h"
#include "common/preferences/Preferences.h"
#include "common/scripts/UserScript.h"
#include "common/transfer/FileTransferAccount.h"
#include "tests/common/preferences/MemoryStore.h"
#include "tests/peers/Peer.h"
#include "tests/support/SavedPassword.h"
#include "tests/support/StubApplication.h"
#include "tests/support/TestHome.h"
#include "tests/support/Windows.h"
#include "widgets/controls/Texts.h"
#include "widgets/preferences/PreferencesHost.h"
#include "widgets/preferences/ScriptsPage.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/display.h>
#include <wx/frame.h>
#include <wx/listctrl.h>
#include <wx/radiobox.h>
#include <wx/slider.h>
#include <wx/textctrl.h>
#include <wx/toolbar.h>

using Page = PreferencesDialog::Page;
using Settings = ApplicationPreferences;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

class PreferencesTest : public testing::Test
{
protected:
    PreferencesTest()
    {
        preferences.changed = [this](Affects affected) { changes.push_back(affected); };
    }
    ~PreferencesTest() override { delete PreferencesDialog::instance.get(); }

    static PreferencesDialog& Dialog() { return *PreferencesDialog::instance; }
    /// Modeless, also on the Connection page.
    void Open(Page page)
    {
        PreferencesDialog::instance = new PreferencesDialog(nullptr, page);
        Dialog().ShowPage(page);
        ShowWindow(Dialog());
    }
    static void Choose(Page page)
    {
        wxCommandEvent event(wxEVT_TOOL, int(page));
        Find<wxToolBar>(Dialog()).HandleWindowEvent(event);
    }
    /// Waits until the dialog has taken the size of its page, so that the control is where it seems to be.
    static void Press(const std::string& name)
    {
        WaitFor([] { return Dialog().IsActive() && Dialog().GetSize() == Dialog().GetMinSize(); });
        wxWindow& control = Find<wxControl>(Dialog(), name);
        Click(control, {10, control.GetSize().y / 2});
    }
    static void Enter(const std::string& name, const std::string& text)
    {
        wxTextCtrl& field = Find<wxTextCtrl>(Dialog(), name);
        field.SetValue(ToWx(text));
        field.MarkDirty();
    }

    const TestHome home;
    StubApplication application;
    Preferences& preferences = Preferences::GetInstance();
    std::vector<Affects> changes;
    /// Never destroyed: the preferences write into it until the process ends.
    static inline MemoryStore& store = *new MemoryStore;

    int CountSaves()
    {
        preferences.Flush();
        return store.writes;
    }
};

} // namespace

TEST_F(PreferencesTest, PagesAreSavedWhenTheyAreLeftAndFillingThemChangesNothing)
{
    preferences.Load(store);
    Open(Page::General);
    int expected = CountSaves();
    for (const Page page :
         {Page::Drawings, Page::Connection, Page::FileTransfers, Page::Scripts, Page::Debug, Page::General}) {
        Choose(page);
        Choose(page);
        EXPECT_EQ(CountSaves(), ++expected);
        EXPECT_LE(Dialog().GetMinSize().y, 720) << "page " << int(page) << " fits a small screen";
    }
    ShowPreferencesDialog(nullptr, Page::Scripts);
    EXPECT_EQ(CountSaves(), ++expected);
    EXPECT_TRUE(Find<wxToolBar>(Dialog()).GetToolState(int(Page::Scripts))) << "the shown page is marked";
    WaitFor([] { return Dialog().IsActive(); });
    Type(WXK_ESCAPE);
    WaitFor([] { return !Dialog().IsShown(); });
    EXPECT_EQ(CountSaves(), expected + 1);
    EXPECT_THAT(changes, testing::IsEmpty());
}

TEST_F(PreferencesTest, AHigherPageStaysOnTheScreen)
{
    Open(Page::Scripts);
    const int screen = wxDisplay(&Dialog()).GetClientArea().GetBottom();
    const auto getBottom = [] { return Dialog().GetScreenRect().GetBottom(); };
    Dialog().Move(100, screen - Dialog().GetSize().y - 5);
    WaitFor([&] { return getBottom() > screen - 20; });
    const int height = Dialog().GetSize().y;
    Choose(Page::General);
    WaitFor([&] { return Dialog().GetSize().y > height; });
    RunFor(300);
    EXPECT_LE(getBottom(), screen);
}

TEST_F(PreferencesTest, AnotherParentGetsAnotherDialogUnlessThisOneIsRunning)
{
    wxFrame other(nullptr, wxID_ANY, L"other");
    {
        const InDialog modal([&](wxDialog& running) {
            ShowPreferencesDialog(&other, Page::Scripts);
            EXPECT_EQ(&Dialog(), &running);
            EXPECT_TRUE(FindButton(running, "Debug Log").IsShownOnScreen());
        });
        ShowPreferencesDialog(nullptr, Page::Connection);
    }
    ShowPreferencesDialog(&other, Page::General);
    EXPECT_EQ(Dialog().GetParent(), &other);
}

TEST_F(PreferencesTest, SwitchesActAtOnce)
{
    const struct {
        const char* label;
        bool Settings::*setting;
        Affects change;
    } cases[] = {
        {"Display thumbnail of frame:", &Settings::DisplayThumbnails, Affects::Views},
        {"Automatically save session every", &Settings::AutoSave, Affects::TimersAndLayout},
        {"Disable screen saver whilst Quorvane is running", &Settings::DisableScreenSaver,
         Affects::TimersAndLayout},
        {"Use Classic Interface", &Settings::UseClassicInterface, Affects::TimersAndLayout},
        {"Use Classic Notes Interface", &Settings::UseClassicNotes, Affects::Views},
    };
    Open(Page::General);
    for (const auto& each : cases) {
        Press(each.label);
        EXPECT_NE(preferences.Copy().*each.setting, Settings().*each.setting) << each.label;
        EXPECT_THAT(std::exchange(changes, {}), ElementsAre(each.change)) << each.label;
    }
}

TEST_F(PreferencesTest, ANewDialogShowsThatTheCardRuns)
{
    struct Card : IVideoOutputCard {
        std::vector<Mode> Modes() override { return {{"PAL", 720, 576, 0.04}, {"HD", 1920, 1080, 0.04}}; }
        bool Start(const Mode&) override { return true; }
        bool Schedule(const std::vector<unsigned char>&, double) override { return true; }
        void Stop() override {}
    };
    VideoOutput output(std::make_unique<Card>());
    output.SetMode(1);
    output.StartOutput();
    preferencesHost.videoOutput = &output;
    Open(Page::General);
    EXPECT_TRUE(Find<wxCheckBox>(Dialog(), "Use Blackmagic card").GetValue());
    EXPECT_EQ(Find<wxChoice>(Dialog(), "Mode:").GetSelection(), 1);
    Press("Use Blackmagic card");
    EXPECT_FALSE(output.IsRunning());
}

TEST_F(PreferencesTest, TheScaleIsTakenWhenThePageIsLeftAndStaysInItsRange)
{
    Open(Page::Drawings);
    for (const auto& [text, stored] : {std::pair("0.1", 0.1f),
                                       {"2", 2.0f},
                                       {"1.5x", 1.5f},
                                       {"1,5", 1.5f},
                                       {"2.0001", 0.0f},
                                       {"abc", 0.0f}}) {
        preferences->SaveDrawingScale = 1;
        Choose(Page::Drawings);
        Enter("Saved Frame Scale:", text);
        std::optional<AnswerDialog> refusal;
        if (stored == 0)
            refusal.emplace("Invalid Scale Value!", "OK");
        Choose(Page::Debug);
        EXPECT_EQ(preferences.Copy().SaveDrawingScale, stored == 0 ? 1 : stored) << text;
    }
}

TEST_F(PreferencesTest, TheGammaSliderStaysWhereItIsPut)
{
    Open(Page::Drawings);
    wxSlider& slider = Find<wxSlider>(Dialog());
    for (int place = -100; place <= 100; ++place) {
        slider.SetValue(place);
        wxCommandEvent event(wxEVT_SLIDER);
        slider.HandleWindowEvent(event);
        ASSERT_EQ(slider.GetValue(), place);
    }
    EXPECT_THAT(GetShownTexts(Dialog()), HasSubstr("\n2.7\n"));
    Press("1.8->2.2");
    EXPECT_EQ(slider.GetValue(), -20);
    EXPECT_THAT(GetShownTexts(Dialog()), HasSubstr("\n0.8\n"));
    EXPECT_EQ(changes, std::vector(202, Affects::Colours));
}

TEST_F(PreferencesTest, ClearedDirectoriesAreNoLongerKnownToTheNextStart)
{
    const std::string films = home.Put("data/quorvane/films", "where they are");
    preferences->SavedSearchDir = {"/films"};
    Open(Page::Debug);
    const AnswerDialog question("Delete cached directories?", "OK"), restart("Restart Required...", "OK");
    Press("Clear cached directories");
    EXPECT_FALSE(FileExists(films));
    EXPECT_THAT(preferences.Copy().SavedSearchDir, testing::IsEmpty());
}

TEST_F(PreferencesTest, AProxyLogInIsStoredAndBlanksRemoveIt)
{
    Open(Page::Connection);
    Press("Connect via a proxy server:");
    Enter("Proxy server", "gate "); // pasted
    Enter("Port:", "3128");
    Enter("Username:", "ann ");
    Enter("Password:", "secret");
    Press("Connect in China"); // must not wipe what was typed
    Choose(Page::Debug);
    EXPECT_EQ(preferences.GetProxySettings(), (ProxySettings{"gate", 3128, "ann", "secret"}));
    EXPECT_EQ(GetSavedPassword(preferences.credentials.passwords, "proxy"), "secret");

    Choose(Page::Connection);
    EXPECT_TRUE(Find<wxCheckBox>(Dialog(), "Use Alternate Server").GetValue());
    EXPECT_EQ(preferences.Copy().SecondayAlternateServer, Settings().ServiceChinaServer2);
    for (const char* field : {"Username:", "Password:", "Port:", "Primary"})
        Enter(field, "");
    const AnswerDialog server("Invalid alternate server!", "OK");
    const AnswerDialog proxy("Invalid proxy server settings!", "OK");
    Choose(Page::Debug);
    EXPECT_EQ(preferences.credentials.GetProxyCredentials(), UserPassword());
    EXPECT_THAT(preferences.credentials.passwords.GetEntries(), testing::IsEmpty());
    EXPECT_FALSE(preferences.Copy().UseProxy);
    EXPECT_TRUE(preferences.Copy().UsingDefaultServers);
}

TEST_F(PreferencesTest, AProxyMayBePastedAsAnAddress)
{
    Open(Page::Connection);
    Press("Connect via a proxy server:");
    const struct {
        const char *host, *port;
        ProxySettings stored;
    } cases[] = {{"http://gate.studio:3128/", "0", {"gate.studio", 3128}},
                 {"gate:8080", "3128", {"gate", 8080}},
                 {"http://gate:80", "3128", {"gate", 80}},
                 {"http://gate", "3128", {"gate", 3128}},
                 {"2001:db8::1", "3128", {"2001:db8::1", 3128}}};
    for (const auto& [host, port, stored] : cases) {
        Enter("Proxy server", host);
        Enter("Port:", port);
        Choose(Page::Debug);
        EXPECT_EQ(preferences.GetProxySettings(), stored) << host;
        Choose(Page::Connection);
    }
}

TEST_F(PreferencesTest, AProxyThatIsBeingTypedStaysWhenABoxLeadsToThePage)
{
    Open(Page::Connection);
    Press("Connect via a proxy server:");
    Enter("Proxy server", " gate "); // as it was copied from a letter
    Enter("Port:", "3128");
    preferences.credentials.SetProxyCredentials("ann", "secret"); // somebody has logged in beside the page
    {
        const InDialog modal([](wxDialog& running) { running.Close(); });
        ShowPreferencesDialog(nullptr, Page::Connection);
    }
    EXPECT_EQ(preferences.GetProxySettings(), (ProxySettings{"gate", 3128, "ann", "secret"}));
}

TEST_F(PreferencesTest, WhatIsTypedActsAsSoonAsTheUserTurnsToAnotherWindow)
{
    Open(Page::Connection);
    Press("Connect via a proxy server:");
    Enter("Proxy server", "gate");
    wxFrame other(nullptr, wxID_ANY, L"other");
    ShowWindow(other);
    EXPECT_EQ(std::string(preferences->LocalProxy), "gate");
    EXPECT_FALSE(preferences.Copy().UseProxy) << "it has no port yet";
    Enter("Port:", "3128");
    for (wxTopLevelWindow* window : std::initializer_list<wxTopLevelWindow*>{&Dialog(), &other}) {
        window->Raise();
        WaitFor([&] { return window->IsActive(); });
    }
    EXPECT_TRUE(preferences.Copy().UseProxy);
    EXPECT_EQ(preferences.GetProxySettings(), (ProxySettings{"gate", 3128}));
    Enter("Port:", "65536");
    const AnswerDialog refusal("Invalid proxy server settings!", "OK");
    Dialog().Close();
    EXPECT_FALSE(preferences.Copy().UseProxy);
}

TEST_F(PreferencesTest, TheConnectionTestTellsWhetherTheServerIsThere)
{
    Peer server({"session-server", "--end-with-parent"});
    preferences->ServiceCaFile = server["ca"];
    preferences->ServiceRelay.clear();
    setenv("QUORVANE_LOGIN_SERVER", "localhost", 1);
    Open(Page::Connection);
    EXPECT_THAT(GetShownTexts(Dialog()), HasSubstr("Unknown"));
    for (const auto& [port, result] : {std::pair(std::string("1"), "Failed"), {server["tls"], "Passed"}}) {
        setenv("QUORVANE_LOGIN_PORT", port.c_str(), 1);
        Press("Test Connection");
        const std::string expected = result;
        WaitFor([&] { return GetShownTexts(Dialog()).find(expected) != std::string::npos; });
        EXPECT_EQ(Find(Dialog(), "Click here for help.").IsShown(), expected == "Failed");
    }
}

TEST_F(PreferencesTest, AnEditedAccountIsNotDroppedOrOverwrittenUnasked)
{
    Open(Page::FileTransfers);
    for (const char* server : {"one", "two"}) {
        Press("Add account");
        EXPECT_FALSE(FindButton(Dialog(), "Save").IsEnabled());
        Enter("Server:", server);
        Press("Save");
    }
    ASSERT_EQ(preferences.accounts.size(), 2u);
    EXPECT_EQ(preferences.accounts[1]->name, "New Account2");

    Find<wxListView>(Dialog()).Select(0);
    WaitFor([&] { return FindButton(Dialog(), "Save").IsEnabled(); });
    Enter("Port:", "2121");
    Choose(Page::General);
    wxFrame other(nullptr, wxID_ANY, L"other");
    {
        const InDialog modal([](wxDialog& running) { running.Close(); });
        ShowPreferencesDialog(&other, Page::Connection);
    }
    ShowPreferencesDialog(nullptr, Page::General);
    ShowPreferencesDialog(&other, Page::FileTransfers); // the edit goes on
    {
        const AnswerDialog stay("have not been saved", "Cancel");
        Press("Add account");
    }
    Enter("Account Name:", "New Account2");
    {
        const AnswerDialog keep("Overwrite an existing", "No");
        Press("Save");
    }
    EXPECT_EQ(preferences.accounts[1]->url.host, "two");
    Enter("Account Name:", "New Account1");
    Press("Save");
    EXPECT_EQ(preferences.accounts[0]->url.port, 2121);

    Find<wxListView>(Dialog()).Select(0);
    const AnswerDialog remove("Delete file transfer accounts.", "Yes");
    Press("Remove selected accounts");
    WaitFor([&] { return preferences.accounts.size() == 1; });
    EXPECT_EQ(preferences.accounts[0]->url.host, "two");
}

TEST_F(PreferencesTest, TheKeyboardTurnsThePages)
{
    Open(Page::General);
    const auto isOn = [](Page page) { return Find<wxToolBar>(Dialog()).GetToolState(int(page)); };
    Type(WXK_PAGEUP, wxMOD_CONTROL);
    WaitFor([&] { return isOn(Page::Debug); });
    Type(WXK_PAGEDOWN, wxMOD_CONTROL);
    Type(WXK_PAGEDOWN, wxMOD_CONTROL);
    WaitFor([&] { return isOn(Page::Drawings); });
}

TEST_F(PreferencesTest, ADeletedPasswordDoesNotStayInTheAccountThatWasOpen)
{
    Open(Page::FileTransfers);
    Press("Add account");
    Enter("Server:", "one");
    Enter("User Name:", "anna");
    Enter("Password", "red");
    Press("Save");
    Find<wxListView>(Dialog()).Select(0);
    WaitFor([&] { return FindButton(Dialog(), "Save").IsEnabled(); });
    EXPECT_EQ(Find<wxTextCtrl>(Dialog(), "Password").GetValue(), L"red");

    Choose(Page::General);
    const AnswerDialog remove("Deleting all saved passwords.", "OK");
    const AnswerDialog removed("have been deleted", "OK");
    Press("Delete saved passwords");
    WaitFor([&] { return removed.IsDone(); });
    Choose(Page::FileTransfers);
    EXPECT_EQ(Find<wxTextCtrl>(Dialog(), "Password").GetValue(), L"");
}

TEST_F(PreferencesTest, ScriptsAreEditedInTheLiveList)
{
    Open(Page::Scripts);
    std::vector<UserScript>& scripts = preferences.userScripts;
    Find<ScriptsPage>(Dialog()).AddDroppedScripts({"/s/A.py", "/s/B.RB"});
    EXPECT_EQ(scripts.at(0).GetCommand(), R"("python" "/s/A.py")");
    EXPECT_EQ(scripts.at(1).GetCommand(), R"("COMMAND_PROCESSOR" "/s/B.RB")");

    Press("Add script");
    Enter("Name:", "C");
    Press("Trigger on event");
    ChooseItem(Find<wxChoice>(Dialog(), "Event"), "Saving session");
    EXPECT_EQ(scripts.at(2).GetTriggerEvent(), SavedSessionEvent);
    EXPECT_EQ(Find<wxRadioBox>(Dialog()).GetSelection(), AllMediaFilesScope);
    EXPECT_FALSE(Find<wxRadioBox>(Dialog()).IsEnabled());
    EXPECT_EQ(Find<wxRadioBox>(Dialog(), "Save frames for:").GetSelection(), NoMediaFilesScope);

    wxListView& list = Find<wxListView>(Dialog());
    EXPECT_EQ(list.GetItemText(2), L"C");
    list.Select(0);
    Press("Remove selected script");
    EXPECT_EQ(Find<wxTextCtrl>(Dialog(), "Name:").GetValue(), L"B");
    EXPECT_EQ(GetScriptUrl("A/B? c"), "quorvane://script/A%2FB%3F%20c");
}

TEST_F(PreferencesTest, TheYuvRendererNeedsGrading)
{
    const struct {
        const char* label;
        const char* message; ///< before the one about the restart
        bool grading, yuvDisabled;
    } steps[] = {{"Use Colour Grading", "has been disabled", false, true},
                 {"Disable YUV Renderer", "has been enabled", true, false},
                 {"Disable YUV Renderer", nullptr, true, true},
                 {"Use Colour Grading", nullptr, false, true}};
    preferences.Load(store);
    Open(Page::Debug);
    for (const auto& step : steps) {
        const int savesBefore = CountSaves();
        std::optional<AnswerDialog> coupled;
        if (step.message)
            coupled.emplace(step.message, "OK");
        const AnswerDialog restart("Restart Required...", "OK");
        Press(step.label);
        WaitFor([&] { return restart.IsDone(); });
        EXPECT_EQ(preferences.Copy().UseColourGlue, step.grading);
        EXPECT_EQ(Find<wxCheckBox>(Dialog(), "Disable YUV Renderer").GetValue(), step.yuvDisabled);
        EXPECT_GT(CountSaves(), savesBefore);
    }
}
