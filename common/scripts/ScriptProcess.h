// Scripts as child processes. Nothing here waits for a script: its input is a file in memory that it reads at
// its own pace, and a thread for each script takes whatever it prints.
#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

enum class ScriptInput { Consumed, LeftUnread };

/// Starts the program `arguments[0]` in the home folder, with `input` and then the end of file on its
/// standard input. `ended` is called on the GUI thread once the process is gone and its output has been
/// taken. Returns why it could not be started, and then never calls `ended`; empty when it has been.
std::string StartScriptProcess(const std::vector<std::string>& arguments, std::string_view input,
                               std::function<void(ScriptInput)> ended);

/// For the environment of the scripts that are started from now on. That of this program stays as it is,
/// since other threads read it. With an empty value, scripts get what stands there. Any thread.
void SetScriptVariable(const std::string& name, const std::string& value);

/// So many bytes of unread output are kept, and as many of errors. Of more than that the oldest are dropped.
constexpr size_t ScriptOutputLimit = 256 * 1024;

/// What all scripts have printed since the last call, as valid UTF-8: first their standard output, then their
/// standard error.
std::string GetScriptOutput();

/// At the program's end. Scripts that still run, such as those of a session saved on the way out, would be
/// ended by the next line that they print; after this they run to their end, and what they print is
/// discarded.
void ReleaseRunningScripts();
