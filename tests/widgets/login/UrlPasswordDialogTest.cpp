#include "widgets/login/UrlPasswordDialog.h"

#include "common/foundations/URL.h"
#include "common/preferences/Preferences.h"
#include "tests/support/TestHome.h"
#include "tests/support/Windows.h"
#include "widgets/controls/Texts.h"

#include <gmock/gmock.h>

#include <wx/button.h>

#include <cstdlib>

TEST(UrlPasswordDialog, EnterAcceptsOnlyAWholeLogIn)
{
    const TestHome home;
    const std::string typed = "akeyofaservicecanbelongerthanmostpasswords";
    const InDialog act([&](wxDialog& dialog) {
        if (const char* folder = std::getenv("LOOK")) {
            RunFor(300);
            Grab(dialog).SaveFile(ToWx(std::string(folder) + "/url-login.png"), wxBITMAP_TYPE_PNG);
        }
        EXPECT_THAT(GetShownTexts(dialog), testing::HasSubstr("https://studio.example/in/Мой фильм.mov\n"));
        EXPECT_TRUE(FindButton(dialog, "OK").IsEnabled());
        Type(WXK_DELETE);
        EXPECT_TRUE(WaitFor([&] { return !FindButton(dialog, "OK").IsEnabled(); }));
        Type(WXK_RETURN); // on to the check box
        Type(WXK_SPACE);
        EXPECT_TRUE(WaitFor([] { return Preferences::GetInstance()->saveUsernamePassword; }));
        Type(WXK_TAB, wxMOD_SHIFT);
        TypeText(typed);
        Type(WXK_RETURN);
        WaitFor([&] { return !dialog.IsModal(); });
    });
    EXPECT_EQ(AskUrlLogin(URL("https://anna:old@studio.example/in/"
                              "%D0%9C%D0%BE%D0%B9%20%D1%84%D0%B8%D0%BB%D1%8C%D0%BC.mov?key=secret")),
              (UserPassword{"anna", typed}));
}

TEST(UrlPasswordDialog, ALongPasswordIsKeptAndAPastedBlankIsNot)
{
    const UserPassword login{"anna", std::string(50, 'x')};
    const InDialog act([&](wxDialog& dialog) {
        EXPECT_EQ(dynamic_cast<UrlPasswordDialog&>(dialog).GetLogin(), login);
        dialog.Close();
    });
    EXPECT_EQ(AskUrlLogin(URL("ftp://anna%20:" + login.password + "@studio.example/")), std::nullopt);
}
