#include "tests/support/RecordedScriptLog.h"
#include "tests/support/SessionWindow.h"
#include "widgets/controls/Texts.h"

#include <wx/menu.h>

#include <string>
#include <vector>

namespace
{

class ScriptMenus : public SessionWindow
{
protected:
    wxMenu& Open(const wxString& title)
    {
        wxMenu& menu = *frame->GetMenuBar()->GetMenu(frame->GetMenuBar()->FindMenu(title));
        wxMenuEvent event(wxEVT_MENU_OPEN, 0, &menu);
        frame->ProcessWindowEvent(event);
        return menu;
    }
    wxMenuItem& OpenRunScript() { return *Open(L"Session").FindItem(Command_RunScriptMenu); }

    /// The enabled items of scripts, and the submenus that have such.
    static std::string Describe(const wxMenu& menu)
    {
        std::string text;
        for (const wxMenuItem* item : menu.GetMenuItems()) {
            const std::string label = FromWx(item->GetItemLabelText());
            if (!item->IsEnabled())
                continue;
            if (item->IsSubMenu() && !Describe(*item->GetSubMenu()).empty())
                text += label + "[" + Describe(*item->GetSubMenu()) + "]";
            else if (item->GetId() >= Command_FirstDynamic && item->GetId() <= Command_LastDynamic)
                text += label + ";";
        }
        return text;
    }
    void AddIntegration(const std::string& name, const std::string& submenu,
                        TriggerEvent event = UserTriggeredEvent)
    {
        scripts.push_back(MakeScript(name, "", event));
        scripts.back().SetAddToIntegrationsMenu(true);
        scripts.back().SetSubMenuName(submenu);
    }

    std::vector<UserScript>& scripts = Preferences::GetInstance().userScripts;
};

} // namespace

TEST_F(ScriptMenus, ShowTheScriptsAsTheyAreNow)
{
    const size_t ownItems = Open(L"Integrations").GetMenuItemCount();
    scripts = {MakeScript("A & B", ""), MakeScript("link", "", HandleURLEvent), MakeScript("", "")};
    AddIntegration("one", "Review");
    AddIntegration("plain", "");
    AddIntegration("two", "Review");
    AddIntegration("link", "", HandleURLEvent);
    AddIntegration("three", "NIM");
    Open(L"Integrations");
    EXPECT_EQ(Describe(Open(L"Integrations")), "NIM[three;]Review[one;two;]plain;");
    const wxMenu& menu = *OpenRunScript().GetSubMenu();
    EXPECT_EQ(Describe(menu), "A & B;(untitled script);");

    const RecordedScriptLog log;
    frame->ProcessCommand(menu.FindItemByPosition(0)->GetId());
    EXPECT_THAT(log.text, testing::HasSubstr("Running script: A & B\n"));

    scripts.clear();
    EXPECT_EQ(Describe(Open(L"Integrations")), "");
    EXPECT_EQ(Open(L"Integrations").GetMenuItemCount(), ownItems);
    EXPECT_TRUE(OpenRunScript().IsEnabled());
    EXPECT_EQ(Describe(menu), "");
    EXPECT_EQ(FromWx(menu.FindItemByPosition(0)->GetItemLabelText()), "No scripts configured");
}
