#include "common/application/ApplicationInterface.h"
#include "tests/common/application/TestProgram.h"
#include "tests/support/Look.h"
#include "tests/support/Windows.h"
#include "widgets/controls/Texts.h"
#include "widgets/login/GuestAuthentication.h"
#include "widgets/login/OfflineLoginDialog.h"
#include "widgets/login/ProxyAuthenticate.h"
#include "widgets/login/ProxyServerDetails.h"
#include "widgets/login/SessionManagerFrame.h"

#include <gtest/gtest.h>

#include <wx/app.h>
#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/textctrl.h>

#include <cstdlib>
#include <memory>

namespace
{

template <class Control> Control& Find(wxWindow& window, int id)
{
    return dynamic_cast<Control&>(*window.FindWindow(id));
}

/// A key that ends the dialog.
void EndBy(int key, wxDialog& dialog)
{
    Type(key);
    EXPECT_TRUE(WaitFor([&] { return !dialog.IsModal(); }));
}

class LoginWindows : public testing::Test
{
protected:
    LoginWindows() { App().preferences->ServiceWebUrl = "https://127.0.0.1:1"; } // nobody answers

    OfflineLoginDialog::Choice Run(const std::function<void(wxDialog&)>& act, const std::string& user = "",
                                   const OfflineLoginDialog::Remembered& remembered = {})
    {
        start = std::make_unique<OfflineLoginDialog>(nullptr);
        const InDialog inDialog(act);
        return start->RunModal(user, remembered);
    }

    TestProgram program{1, [] { wxTheApp->CallAfter([] { GuiQueue::RunNext(); }); }};
    std::unique_ptr<OfflineLoginDialog> start;
};

} // namespace

TEST_F(LoginWindows, AKeyJoinsASession)
{
    const auto choice = Run([](wxDialog& dialog) {
        Look(dialog, "start");
        EXPECT_FALSE(FindButton(dialog, "Continue").IsEnabled());
        TypeText(" a1b2 ");
        EXPECT_TRUE(FindButton(dialog, "Continue").IsEnabled());
        EndBy(WXK_RETURN, dialog);
    });
    EXPECT_EQ(choice, OfflineLoginDialog::JoinSession);
    EXPECT_EQ(start->GetResolvedSessionKey(), "a1b2") << "the service did not answer: the server decides";
    EXPECT_EQ(program.TakeShown(), "Checking session key...");
}

TEST_F(LoginWindows, AnAccountCreatesASession)
{
    const auto logOn = [](wxDialog& dialog) {
        Click(*dialog.FindWindow(10005)); // selects the choice
        TypeText("anna");
        Type(WXK_TAB);
        TypeText("red");
        Click(*dialog.FindWindow(10094));
        EndBy(WXK_RETURN, dialog);
    };
    EXPECT_EQ(Run(logOn), OfflineLoginDialog::LogOn);
    EXPECT_EQ(start->GetUserName() + " " + start->GetPassword(), "anna red");

    // The password was kept for her alone.
    App().preferences->LastLogon = "anna";
    const auto expectPassword = [](const char* expected) {
        return [expected](wxDialog& dialog) {
            EXPECT_EQ(Find<wxTextCtrl>(dialog, 10006).GetValue(), wxString::FromUTF8(expected));
            EndBy(WXK_ESCAPE, dialog);
        };
    };
    EXPECT_EQ(Run(expectPassword("red")), OfflineLoginDialog::Cancel);
    EXPECT_EQ(Run(expectPassword(""), "ben"), OfflineLoginDialog::Cancel);
    EXPECT_EQ(Run(expectPassword("typed"), "", {true, "", "typed"}), OfflineLoginDialog::Cancel);

    const auto forget = [](wxDialog& dialog) {
        Click(*dialog.FindWindow(10094));
        EXPECT_FALSE(Find<wxCheckBox>(dialog, 10094).GetValue());
        Click(FindButton(dialog, "Continue"));
    };
    EXPECT_EQ(Run(forget, "anna"), OfflineLoginDialog::LogOn);
    EXPECT_TRUE(App().credentials.passwords.GetEntries().empty());
}

TEST_F(LoginWindows, TheStartDialogGivesWay)
{
    const auto choice = Run([this](wxDialog& dialog) {
        program.whileBusy = [this] { start->EndFromOutside(); };
        TypeText("a1b2");
        EndBy(WXK_RETURN, dialog);
    });
    EXPECT_EQ(choice, OfflineLoginDialog::EndedFromOutside);
}

TEST_F(LoginWindows, AGuestTriesAgain)
{
    App().preferences->LastGuestAuthenticationUserName = "zoë";
    GuestAuthentication dialog(nullptr, "managed");
    const InDialog inDialog([](wxDialog& guest) {
        TypeText("secret"); // the name is there
        Type(WXK_RETURN);
        const auto isTold = [&] {
            return GetShownTexts(guest).find("could not be reached") != std::string::npos;
        };
        EXPECT_TRUE(WaitFor(isTold));
        Look(guest, "guest");
        EXPECT_TRUE(FindButton(guest, "Log In").IsEnabled());
        EndBy(WXK_ESCAPE, guest);
    });
    EXPECT_EQ(dialog.ShowModal(), wxID_CANCEL);
}

TEST_F(LoginWindows, TheProxyIsAskedAboutAndSetUp)
{
    App().preferences->LocalProxy = "proxy.studio";
    App().preferences->LocalProxyPort = 3128;
    App().preferences->ProxyUsername = "anna";
    App().credentials.SetProxyCredentials("anna", "old");
    {
        ProxyAuthenticate dialog;
        const InDialog inDialog([](wxDialog& proxy) {
            Look(proxy, "proxy");
            EXPECT_NE(GetShownTexts(proxy).find("proxy.studio:3128"), std::string::npos);
            Type('A', wxMOD_CONTROL);
            TypeText("new");
            EndBy(WXK_RETURN, proxy);
        });
        EXPECT_EQ(dialog.ShowModal(), wxID_OK);
        EXPECT_EQ(dialog.GetLogin(), (UserPassword{"anna", "new"}));
    }
    ProxyServerDetails dialog(nullptr);
    const InDialog inDialog([](wxDialog& details) {
        const auto fields = details.GetChildren();
        Look(details, "details");
        for (wxWindow* child : fields)
            if (auto* box = dynamic_cast<wxCheckBox*>(child))
                Click(*box);
        std::vector<wxTextCtrl*> texts;
        for (wxWindow* child : fields)
            if (auto* field = dynamic_cast<wxTextCtrl*>(child))
                texts.push_back(field);
        texts.front()->SetValue(L"http://gate/");
        texts.back()->SetValue(L"8080x");
        EndBy(WXK_RETURN, details);
    });
    EXPECT_EQ(dialog.ShowModal(), wxID_OK);
    EXPECT_EQ(App().preferences->LocalProxy, "gate");
    EXPECT_EQ(App().preferences->LocalProxyPort, 8080);
    EXPECT_TRUE(App().preferences->UseProxy);
}

TEST_F(LoginWindows, TheListOfSessionsSaysWhatIsPossible)
{
    auto frame = std::make_unique<SessionManagerFrame>();
    ISessionManagerView& view = *frame;
    view.AddSession({"a1b2", "Morning", 2});
    view.AddSession({"a1b2", "again", 9});
    view.AddSession({"c3d4", "Evening", 1});
    view.UpdateSession({"c3d4", "Evening cut", 3});
    view.Show(nullptr);
    Click(Find<wxTextCtrl>(*frame)); // it leaves the keyboard where it is
    EXPECT_TRUE(WaitFor([&] { return frame->IsActive(); }));
    EXPECT_NE(GetShownTexts(*frame).find("5 seats in use"), std::string::npos);
    wxWindow& content = *frame->GetChildren().front();
    wxButton& join = FindButton(content, "Join");
    EXPECT_FALSE(join.IsEnabled());
    EXPECT_FALSE(FindButton(content, "Create").IsEnabled()) << "no key was granted";
    TypeText("other");
    EXPECT_TRUE(join.IsEnabled());
    {
        const InDialog inDialog([](wxDialog& alert) { EndBy(WXK_RETURN, alert); });
        view.ShowSessionAlreadyRunning();
    }
    EXPECT_FALSE(join.IsEnabled()) << "only those of the account";
    Look(*frame, "manager");
    view.RefreshControls();
    EXPECT_TRUE(join.IsEnabled());
    view.ShowInvalidSessionKey();
    EXPECT_NE(GetShownTexts(*frame).find("Invalid Session Key."), std::string::npos);
    view.ShowDisconnected();
    EXPECT_FALSE(join.IsEnabled());
    Type(WXK_ESCAPE);
    EXPECT_TRUE(WaitFor([&] { return !view.IsShown(); }));
}
