#include "common/scripts/UserScript.h"

#include <algorithm>
#include <tuple>

void UserScript::SetPeriodicTime(int minutes)
{
    periodicTime = std::clamp(minutes, 1, 59);
}

void UserScript::SetTriggerEventEnabled(bool value)
{
    triggerEventEnabled = value;
    LockDrawings();
}

void UserScript::SetTriggerEvent(TriggerEvent event)
{
    triggerEvent = event;
    LockDrawings();
    if (event == PeriodicEvent)
        StampLastRunTime();
}

void UserScript::SetDrawingsScope(MediaScope scope)
{
    if (!drawingsScopeLocked)
        drawingsScope = scope;
}

void UserScript::LockDrawings()
{
    drawingsScopeLocked = triggerEventEnabled && triggerEvent == SavedSessionEvent;
    if (drawingsScopeLocked)
        drawingsScope = AllMediaFilesScope;
}

bool UserScript::operator==(const UserScript& other) const
{
    const auto fields = [](const UserScript& script) {
        return std::tie(script.name, script.command, script.subMenuName, script.triggerEventEnabled,
                        script.triggerEvent, script.drawingsScope, script.saveFramesScope,
                        script.periodicTime, script.blocking, script.includePDF,
                        script.addToIntegrationsMenu);
    };
    return fields(*this) == fields(other);
}
