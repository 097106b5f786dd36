#pragma once

#include "common/scripts/UserScript.h"

#include <boost/signals2/signal.hpp>

#include <atomic>
#include <mutex>
#include <string>

/// Tells the user, line by line, what the program does for their scripts. There is one; any thread may log.
/// Nothing is kept: what is logged while nobody records is lost.
class UserScriptDebugLog
{
public:
    static UserScriptDebugLog& GetInstance();

    void SetRecording(bool on) { recording = on; } ///< on while the log's window is shown
    void Log(const std::string& text);             ///< one line
    void LogVerbatim(const std::string& text);     ///< with nothing added

    /// Each text as it is to be shown, line breaks included. Called on the thread that logs.
    boost::signals2::signal<void(const std::string&)> TextLogged;
    /// A script has ended, and GetScriptOutput has its last words. Called on the GUI thread.
    boost::signals2::signal<void()> ScriptEnded;

private:
    friend class DebugLogScope;
    UserScriptDebugLog() = default;
    void LogDone();

    std::recursive_mutex mutex; ///< a listener may log
    std::atomic<bool> recording = false;
    bool afterDone = false;
};

/// One step in the log: its opening line at once, and "Done" when the object ends. An empty line sets what
/// follows apart from a run of "Done" lines.
///
///     const auto scope = DebugLogScope::RunningScriptScope(script);
class [[nodiscard]] DebugLogScope
{
public:
    static DebugLogScope EventTriggeredScope(TriggerEvent event);
    static DebugLogScope HandlingURLScope(const std::string& url);
    static DebugLogScope MenuScriptScope();
    static DebugLogScope SavingFramesScope(MediaScope media);
    static DebugLogScope PreparingSessionXMLScope(MediaScope drawings);
    static DebugLogScope RunningScriptScope(const UserScript& script);
    static DebugLogScope ExecutingShellCommandScope(const std::string& commandLine);
    static DebugLogScope SessionUserDataScope();
    static DebugLogScope MovieUserDataScope(const std::string& fileName);

    ~DebugLogScope();
    DebugLogScope(const DebugLogScope&) = delete;
    DebugLogScope& operator=(const DebugLogScope&) = delete;

private:
    explicit DebugLogScope(const std::string& opening);
};

// User data is how scripts mark a session and its items, so each replacement is a step in their log.
void LogSessionUserData(const std::string& text);
void LogMovieUserData(const std::string& fileName, const std::string& text);
