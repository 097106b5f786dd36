// User scripts: when they are due, and what they are given.
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"

#include <algorithm>
#include <iterator>

void SessionOperations::RunUserScriptsLater(TriggerEvent event)
{
    RunLater([event, session = controller.weak_from_this()] {
        if (const std::shared_ptr<SessionController> open = session.lock())
            open->GetOperations().RunUserScriptsForTriggerEvent(event);
    });
}

void SessionOperations::RunUserScriptsForTriggerEvent(TriggerEvent event, const std::string* sessionXml)
{
    if (!CHECK_THAT(event != UserTriggeredEvent))
        return;
    const std::vector<UserScript>& all = Preferences::GetInstance().userScripts;
    std::vector<UserScript> due;
    std::copy_if(all.begin(), all.end(), std::back_inserter(due), [&](const UserScript& script) {
        return script.IsTriggerEventEnabled() && script.GetTriggerEvent() == event;
    });
    if (!due.empty())
        RunUserScriptsForEvent(due, event, sessionXml);
}

/// Scripts cannot be started yet. Whoever has set one up reads here why nothing happens.
void SessionOperations::RunUserScriptsForEvent(const std::vector<UserScript>& scripts, TriggerEvent,
                                               const std::string*, const std::string*)
{
    for (const UserScript& script : scripts)
        LogLine("The user script \"" + script.GetName() + "\" is due, but scripts are not run yet.");
}
