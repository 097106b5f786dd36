/*
 * Turns a command line into the words that start a program. SplitCommandLine cuts it at white
 * space and quotes; ResolveProgram then replaces the first word where it is a missing python or
 * COMMAND_PROCESSOR.
 */
#include "common/scripts/ScriptCommand.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"

#include <algorithm>
#include <cstdlib>

#include <unistd.h>

namespace
{

constexpr std::string_view whiteSpace = " \t\n\v\f\r";

bool IsQuote(char character)
{
    return character == '"' || character == '\'';
}

/// Takes the word that `rest` begins with off it, and the character that ends the word.
std::string TakeWord(std::string_view& rest)
{
    // `rest` must not be empty. A quote counts only at the beginning of a word: a"b c" gives a"b
    // and c".
    const bool isQuoted = IsQuote(rest[0]);
    const std::string_view ends = isQuoted ? rest.substr(0, 1) : whiteSpace;
    std::string word;
    size_t at = isQuoted ? 1 : 0;
    for (; at < rest.size() && ends.find(rest[at]) == std::string_view::npos; ++at) {
        // A backslash is dropped only before a quote; elsewhere, as in a\b, it stays.
        if (rest[at] == '\\' && at + 1 < rest.size() && IsQuote(rest[at + 1]))
            ++at;
        word += rest[at];
    }
    // An unclosed quote runs to the end, where there is no closing character left to remove.
    rest.remove_prefix(std::min(at + 1, rest.size()));
    return word;
}

bool IsInstalled(const std::string& program)
{
    const char* const path = std::getenv("PATH");
    return std::ranges::any_of(SplitStringOnAny(path ? path : "", ":"), [&](const std::string& folder) {
        return access(JoinPath(folder, program).c_str(), X_OK) == 0;
    });
}

} // namespace

std::vector<std::string> SplitCommandLine(std::string_view command)
{
    std::vector<std::string> words;
    for (size_t start; (start = command.find_first_not_of(whiteSpace)) != std::string_view::npos;) {
        command.remove_prefix(start);
        words.push_back(TakeWord(command));
    }
    return words;
}

std::vector<std::string> ResolveProgram(std::vector<std::string> words)
{
    if (words.empty())
        return words;
    if (words[0] == "python" && !IsInstalled("python"))
        words[0] = "python3";
    if (words[0] != "COMMAND_PROCESSOR")
        return words;
    words[0] = "/bin/sh";
    // Anything but an absolute path goes to the shell unchanged.
    if (words.size() < 2 || !words[1].starts_with('/'))
        return words;
    // An executable file becomes $0 of the small script and is run by exec, so its own first line
    // picks the interpreter; the remaining words arrive as "$@". A file that is not executable is
    // read by /bin/sh itself.
    if (access(words[1].c_str(), F_OK) != 0)
        words.erase(words.begin()); // so that starting it tells what is wrong
    else if (access(words[1].c_str(), X_OK) == 0)
        words.insert(words.begin() + 1, {"-c", R"(exec "$0" "$@")"});
    return words;
}
