#include "common/scripts/ScriptRun.h"

#include "common/foundations/GuiQueue.h"
#include "common/foundations/IBusyBox.h"
#include "common/foundations/Text.h"
#include "common/scripts/ScriptCommand.h"
#include "common/scripts/ScriptProcess.h"
#include "common/scripts/UserScriptDebugLog.h"

#include <functional>
#include <memory>
#include <utility>

namespace
{

void Log(const std::string& text)
{
    UserScriptDebugLog::GetInstance().Log(text);
}

/// Why it was not started; empty when it was.
std::string LaunchUserScript(const UserScript& script, const ScriptRun& run, std::function<void()> ended)
{
    std::vector<std::string> words = ResolveProgram(SplitCommandLine(script.GetCommand()));
    if (words.empty()) {
        Log("Skipping because command is empty.");
        return "Its command is empty";
    }
    std::string shown = script.GetCommand();
    for (const std::string& argument : run.GetArguments()) {
        words.push_back(argument);
        shown += " \"" + argument + "\"";
    }
    const auto scope = DebugLogScope::ExecutingShellCommandScope(shown);
    const auto onEnd = [ended = std::move(ended)](ScriptInput input) {
        UserScriptDebugLog::GetInstance().ScriptEnded();
        if (input == ScriptInput::LeftUnread) {
            Log("Unable to write before session XML completed");
            Log("Likely cause: Script did not consume stdin before exiting.");
        }
        ended();
    };
    const std::string error = StartScriptProcess(words, run.sessionXml, onEnd);
    if (!error.empty()) {
        Log("Failed to launch script");
        return error;
    }
    for (const char* step : {"Launched script", "Writing session XML", "Closing stdin", "Detaching process"})
        Log(step);
    return "";
}

/// The user's wait for one blocking script.
///
/// An event may start another blocking script meanwhile, and the busy box always closes the uppermost of its
/// boxes. So a box whose script has ended is only closed once it is the uppermost again, and not at all when
/// something else has ended it: the user, for one, since a script may never end.
class ScriptWait
{
public:
    explicit ScriptWait(IBusyBox& busyBox) : busyBox(busyBox) {}

    void Show(const std::string& name)
    {
        ScriptWait* const below = std::exchange(uppermost, this);
        busyBox.Show(IBusyBox::GoOn, "Running Script '" + name + "'");
        uppermost = below;
        RunLater(CloseUppermostIfEnded);
    }

    void OnScriptEnded()
    {
        mustClose = true;
        CloseUppermostIfEnded();
    }

private:
    static void CloseUppermostIfEnded()
    {
        if (uppermost && std::exchange(uppermost->mustClose, false))
            uppermost->busyBox.Close();
    }

    static inline ScriptWait* uppermost = nullptr;
    IBusyBox& busyBox;
    bool mustClose = false;
};

} // namespace

std::vector<std::string> ScriptRun::GetArguments() const
{
    const bool isOnline = session == Session::Online;
    const std::string key = StringToUpper(sessionKey);
    std::vector<std::string> arguments = {"--key=" + (isOnline ? key : "_OFFLINE_"),
                                          "--offline-key=" + (isOnline ? "_ONLINE_" : key)};
    if (!pdfPath.empty())
        arguments.push_back("--pdfPath=" + pdfPath);
    if (!saveFolder.empty())
        arguments.push_back("--save-dir=" + saveFolder);
    if (user)
        arguments.push_back("--user=" + *user);
    arguments.push_back(saveFormat == PictureFormat::Jpeg ? "--save-format=JPEG" : "--save-format=PNG");
    if (url)
        arguments.push_back("--url=" + *url);
    return arguments;
}

std::string RunUserScripts(const std::vector<UserScript>& scripts, const ScriptRun& run, IBusyBox& busyBox)
{
    std::string failures;
    for (const UserScript& script : scripts) {
        const auto scope = DebugLogScope::RunningScriptScope(script);
        const auto wait = std::make_shared<ScriptWait>(busyBox);
        const std::string error = LaunchUserScript(script, run, [wait] { wait->OnScriptEnded(); });
        if (!error.empty())
            failures += (failures.empty() ? "" : " ") +
                        ("The script \"" + script.GetName() + "\" could not be started: " + error + ".");
        else if (script.IsBlocking())
            wait->Show(script.GetName());
    }
    return failures;
}
