// The list of the account's sessions, with the program's session and a server behind it.
#include "common/operations/Rights.h"
#include "tests/common/application/TestProgram.h"
#include "tests/support/SessionServer.h"
#include "tests/support/Windows.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/Texts.h"
#include "widgets/login/SessionManagerFrame.h"

#include <gtest/gtest.h>

#include <wx/app.h>
#include <wx/button.h>
#include <wx/dialog.h>
#include <wx/textctrl.h>

namespace
{

class SessionManager : public testing::Test
{
protected:
    SessionManager()
    {
        App().preferences->ServiceWebUrl = "https://127.0.0.1:1"; // nobody answers
        program.manager = CreateSessionManagerView();
        program.AddItem("film");
        EXPECT_TRUE(program.session.LogIn("anna", "red"));
        WaitUntilLive();
    }

    void WaitUntilLive()
    {
        WaitFor([&] { return program.state->phase == SessionPhase::Live; });
        EXPECT_FALSE(program.manager->IsShown());
    }

    /// Then the list of sessions comes up.
    void EndSession()
    {
        server.Command("close " + program.state->sessionKey);
        WaitFor([&] { return program.manager->IsShown(); });
    }

    void WaitForText(const std::string& text)
    {
        WaitFor([&] { return GetShownTexts(Window()).find(text) != std::string::npos; });
    }
    wxFrame& Window() { return dynamic_cast<wxFrame&>(*program.manager); }
    wxButton& Create() { return FindButton(Window(), "Create"); }

    SessionServer server{{"anna red"}};
    TestProgram program{server.GetPort("plain"), [] { wxTheApp->CallAfter([] { GuiQueue::RunNext(); }); }};
};

} // namespace

TEST_F(SessionManager, TellsWhyARoomIsRefusedAndTriesAgain)
{
    EndSession();
    const std::pair<std::string, std::string> refusals[] = {
        {"full", "All seats of your account are in use."},
        {"unknown", "Please try again."},
        {"666", "All seats of your account are in use."},
    };
    for (const auto& [how, reason] : refusals) {
        SCOPED_TRACE(how);
        WaitFor([&] { return Create().IsEnabled(); });
        server.Command("refuse join " + how);
        Click(Create());
        WaitForText("Sorry, the session could not be created.\n" + reason);
        EXPECT_EQ(program.state->phase, SessionPhase::Closed);
        EXPECT_FALSE(MayChangePlaylist(*program.state)) << "what is added would be lost";
    }
    server.Command("allow join");
    WaitFor([&] { return Create().IsEnabled(); });
    Click(Create());
    WaitUntilLive();
    EXPECT_EQ(program.GetItems(), "film ");
    EXPECT_FALSE(program.session.IsGuest());
}

TEST_F(SessionManager, WaitsForTheEndOfAQuestionAndCanThenBeUsed)
{
    {
        const InDialog question([&](wxDialog& box) {
            server.Command("close " + program.state->sessionKey);
            WaitFor([&] { return program.state->phase == SessionPhase::Closed; });
            RunFor(500);
            EXPECT_FALSE(program.manager->IsShown()) << "it would hide the box";
            Click(FindButton(box, "OK"));
        });
        QuorvaneMessageBox("Here it is.", "Question");
    }
    WaitFor([&] { return program.manager->IsShown() && Create().IsEnabled(); });
}

TEST_F(SessionManager, CreatesNothingWithoutAKey)
{
    const std::pair<std::string, std::string> refusals[] = {
        {"403", "All seats of your account are in use."},
        {"403", "All seats of your account are in use."}, // the second time too
        {"500", "Sorry, the server has refused the session."},
    };
    for (const auto& [code, text] : refusals) {
        SCOPED_TRACE(code);
        server.Command("refuse key " + code);
        EndSession();
        WaitForText(text);
        EXPECT_FALSE(Create().IsEnabled());
        server.Command("allow key");
        program.session.RequestNewSessionKey(); // as after each change in the list
        EXPECT_FALSE(Create().IsEnabled()) << "it has not come yet";
        WaitFor([&] { return Create().IsEnabled(); });
        EXPECT_EQ(GetShownTexts(Window()).find("All seats"), std::string::npos);
        Click(Create());
        WaitUntilLive();
    }
}

TEST_F(SessionManager, SaysInABoxWhatTheUserMustDoFirst)
{
    for (const char* const code : {"402", "405"}) {
        SCOPED_TRACE(code);
        server.Command(std::string("refuse key ") + code);
        bool isTold = false;
        const InDialog told([&](wxDialog& dialog) {
            isTold = true;
            dialog.EndModal(wxID_CANCEL);
        });
        EndSession();
        WaitFor([&] { return isTold; });
        EXPECT_FALSE(Create().IsEnabled());
        server.Command("allow key");
        program.session.RequestNewSessionKey();
        WaitFor([&] { return Create().IsEnabled(); });
        Click(Create());
        WaitUntilLive();
    }
}

TEST_F(SessionManager, TellsThatAKeyIsUnknown)
{
    EndSession();
    Click(Find<wxTextCtrl>(Window()));
    TypeText("nokey");
    program.answer = IApplication::FirstButton;
    program.whileAsked = [&] { // that can take as long as media is being added
        EXPECT_FALSE(FindButton(Window(), "Join").IsEnabled() || Create().IsEnabled());
    };
    Click(FindButton(Window(), "Join"));
    WaitForText("Invalid Session Key.");
    EXPECT_EQ(program.GetItems(), "film ");
    TypeText("other"); // without a click
    EXPECT_EQ(FromWx(Find<wxTextCtrl>(Window()).GetValue()), "other");
}

TEST_F(SessionManager, KeepsTellingThatTheConnectionWasLostBesideAQuestion)
{
    EndSession();
    Click(Find<wxTextCtrl>(Window()));
    TypeText("key");
    program.answer = IApplication::FirstButton;
    program.whileAsked = [&] {
        server.Command("kill");
        WaitForText("Disconnected from server...");
    };
    Click(FindButton(Window(), "Join"));
    WaitForText("Disconnected from server...");
}

TEST_F(SessionManager, GoesWithTheConnection)
{
    EndSession();
    program.session.LeaveSession(true);
    EXPECT_FALSE(program.manager->IsShown());
    EXPECT_FALSE(program.manager->HasSession(program.state->sessionKey));
}
