#pragma once

#include "common/scripts/UserScriptDebugLog.h"

#include <string>

/// Records the scripts' log for as long as it lives, and counts the scripts that end.
struct RecordedScriptLog {
    RecordedScriptLog() { log.SetRecording(true); }
    ~RecordedScriptLog() { log.SetRecording(false); }

    std::string text;
    int endedScripts = 0;

    UserScriptDebugLog& log = UserScriptDebugLog::GetInstance();
    boost::signals2::scoped_connection logged =
        log.TextLogged.connect([this](const std::string& more) { text += more; });
    boost::signals2::scoped_connection ended = log.ScriptEnded.connect([this] { ++endedScripts; });
};

inline UserScript MakeScript(const std::string& name, const std::string& command,
                             TriggerEvent event = UserTriggeredEvent)
{
    UserScript script;
    script.SetName(name);
    script.SetCommand(command);
    if (event != UserTriggeredEvent) {
        script.SetTriggerEventEnabled(true);
        script.SetTriggerEvent(event);
    }
    return script;
}
