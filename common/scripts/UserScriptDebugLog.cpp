#include "common/scripts/UserScriptDebugLog.h"

#include <array>
#include <utility>

namespace
{

std::string EventName(TriggerEvent event)
{
    static constexpr std::array names = {"selected from menu",        "going online",
                                         "changed active media file", "saved session",
                                         "run to handle URL",         "periodically"};
    return names.at(event);
}

std::string ScopeName(MediaScope scope)
{
    static constexpr std::array names = {"no media files", "current media file", "all media files"};
    return names.at(scope);
}

} // namespace

UserScriptDebugLog& UserScriptDebugLog::GetInstance()
{
    static auto* const log = new UserScriptDebugLog; // never destroyed: threads may log to the very end
    return *log;
}

void UserScriptDebugLog::Log(const std::string& text)
{
    const std::lock_guard lock(mutex);
    if (std::exchange(afterDone, false))
        LogVerbatim("\n");
    LogVerbatim(text + "\n");
}

void UserScriptDebugLog::LogVerbatim(const std::string& text)
{
    const std::lock_guard lock(mutex);
    if (recording)
        TextLogged(text);
}

void UserScriptDebugLog::LogDone()
{
    const std::lock_guard lock(mutex);
    LogVerbatim("Done\n");
    afterDone = true;
}

DebugLogScope::DebugLogScope(const std::string& opening)
{
    UserScriptDebugLog::GetInstance().Log(opening);
}

DebugLogScope::~DebugLogScope()
{
    UserScriptDebugLog::GetInstance().LogDone();
}

DebugLogScope DebugLogScope::EventTriggeredScope(TriggerEvent event)
{
    return DebugLogScope("Event triggered: " + EventName(event));
}

DebugLogScope DebugLogScope::HandlingURLScope(const std::string& url)
{
    return DebugLogScope("Handling URL: " + url);
}

DebugLogScope DebugLogScope::MenuScriptScope()
{
    return DebugLogScope("Script " + EventName(UserTriggeredEvent));
}

DebugLogScope DebugLogScope::SavingFramesScope(MediaScope media)
{
    return DebugLogScope("Saving frames on " + ScopeName(media));
}

DebugLogScope DebugLogScope::PreparingSessionXMLScope(MediaScope drawings)
{
    return DebugLogScope("Preparing session XML file, including drawings from " + ScopeName(drawings));
}

DebugLogScope DebugLogScope::RunningScriptScope(const UserScript& script)
{
    return DebugLogScope("Running script: " + script.GetName());
}

DebugLogScope DebugLogScope::ExecutingShellCommandScope(const std::string& commandLine)
{
    return DebugLogScope("Executing shell command: " + commandLine);
}

DebugLogScope DebugLogScope::SessionUserDataScope()
{
    return DebugLogScope("Replacing user data for session");
}

DebugLogScope DebugLogScope::MovieUserDataScope(const std::string& fileName)
{
    return DebugLogScope("Replacing user data for movie: " + fileName);
}

void LogSessionUserData(const std::string& text)
{
    const auto scope = DebugLogScope::SessionUserDataScope();
    UserScriptDebugLog::GetInstance().LogVerbatim(text);
}

void LogMovieUserData(const std::string& fileName, const std::string& text)
{
    const auto scope = DebugLogScope::MovieUserDataScope(fileName);
    UserScriptDebugLog::GetInstance().LogVerbatim(text);
}
