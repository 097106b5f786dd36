// From the command that the user has typed for a script to a program and its arguments. No shell ever reads
// the command, so nothing in it or in the arguments is expanded.
#pragma once

#include <string>
#include <string_view>
#include <vector>

/// Words end at white space. One that begins with a single or a double quote ends at the next such quote. A
/// backslash before a quote stands for that quote; every other backslash stands for itself.
std::vector<std::string> SplitCommandLine(std::string_view command);

/// Resolves the two program words that dropped files get and that a system may lack:
/// - "COMMAND_PROCESSOR" is the system's shell. It starts the file that follows when that is executable, so
///   that its "#!" line counts, and else reads it as a shell script.
/// - "python" is "python3" where only that is installed.
std::vector<std::string> ResolveProgram(std::vector<std::string> words);
