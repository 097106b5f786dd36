#include "common/operations/ScriptRunner.h"
#include "common/preferences/Preferences.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/SessionFrame.h"

#include <string>
#include <utility>
#include <vector>

namespace
{

enum class ScriptMenu { RunScript, Integrations };

/// Scripts that handle links are in neither menu.
std::vector<SessionFrame::MenuItem> GetScriptItems(SessionFrame& frame, ScriptMenu menu)
{
    std::vector<SessionFrame::MenuItem> items;
    for (const UserScript& script : Preferences::GetInstance().userScripts) {
        if (script.GetTriggerEvent() == HandleURLEvent ||
            script.IsInIntegrationsMenu() != (menu == ScriptMenu::Integrations))
            continue;
        SessionFrame::MenuItem item;
        item.label = script.GetName().empty() ? FromWx(Translated("(untitled script)")) : script.GetName();
        item.run = [&frame, script] {
            ScriptRunner(*frame.GetSessionController()).RunUserScriptFromMenu(script);
        };
        if (menu == ScriptMenu::Integrations)
            item.submenu = script.GetSubMenuName();
        items.push_back(std::move(item));
    }
    if (items.empty() && menu == ScriptMenu::RunScript)
        items.push_back({FromWx(Translated("No scripts configured")), [] {}, CommandState{false}, ""});
    return items;
}

} // namespace

void AttachScriptCommands(SessionFrame& frame)
{
    frame.AttachMenu(Command_RunScriptMenu,
                     [&frame] { return GetScriptItems(frame, ScriptMenu::RunScript); });
    frame.AttachMenu(Command_IntegrationsMenu,
                     [&frame] { return GetScriptItems(frame, ScriptMenu::Integrations); });
}
