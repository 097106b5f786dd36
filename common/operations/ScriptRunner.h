#pragma once

#include "common/scripts/UserScript.h"

#include <optional>
#include <string>
#include <vector>

class SessionController;

/// Runs the user's scripts for the open session: picks those that an event calls for and prepares what they
/// are given. It keeps nothing, so make one where it is needed. GUI thread.
///
///     ScriptRunner(controller).RunUserScriptsLater(GoingOnlineEvent);
///
/// A blocking script keeps the caller in the busy box, where the main loop goes on: hold no lock, and no
/// reference into the session or the preferences, across a call.
class ScriptRunner
{
public:
    explicit ScriptRunner(SessionController& controller) : controller(controller) {}

    /// All scripts whose trigger is that event. Without `sessionXml` they get the session as it is now.
    void RunUserScriptsForTriggerEvent(TriggerEvent event, const std::string* sessionXml = nullptr);
    void RunUserScriptsLater(TriggerEvent event);         ///< the same, after what is going on now
    void RunUserScriptFromMenu(const UserScript& script); ///< only while the session is in step
    /// The first of that name, in whatever case and whatever its trigger. False when there is none.
    bool RunUserScriptForURL(const std::string& name, const std::string& url);
    /// Call it once a minute while nothing plays. Nothing is due in a session without media.
    void RunDuePeriodicUserScripts();

private:
    enum class Start { ByUser, ByItself }; ///< nobody is asked for files by what starts by itself
    void RunUserScriptsForEvent(const std::vector<UserScript>& scripts, Start start,
                                const std::string* sessionXml = nullptr, const std::string* url = nullptr);
    std::optional<std::string> SaveFramesAndPdf(const std::vector<UserScript>& scripts, bool mayAsk);
    std::string PrepareSessionXml(const std::vector<UserScript>& scripts, Start start);

    SessionController& controller;
};
