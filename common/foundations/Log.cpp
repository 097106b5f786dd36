/*
 * Writes diagnostic lines to standard error. LogException and Check only compose a text and pass
 * it to LogLine, which puts the local time before it and turns control characters into spaces. So
 * each call gives one line, whatever the text contains.
 */
#include "common/foundations/Log.h"

#include "common/foundations/Text.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <exception>

void LogLine(std::string_view text)
{
    const auto now = std::chrono::system_clock::now();
    const std::time_t seconds = std::chrono::system_clock::to_time_t(now);
    const auto sinceEpoch = std::chrono::duration_cast<std::chrono::milliseconds>(now.time_since_epoch());
    std::tm local{};
    localtime_r(&seconds, &local);
    std::string line = FormatText("%04d-%02d-%02d %02d:%02d:%02d.%03d ", local.tm_year + 1900,
                                  local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec,
                                  static_cast<int>(sinceEpoch.count() % 1000));
    line += text;
    // A text from a peer must not look like lines of our own.
    std::replace_if(
        line.begin(), line.end(), [](unsigned char c) { return c < 32 || c == 127; }, ' ');
    // Added after the replacement, which would have made it a space.
    line += '\n';
    std::fwrite(line.data(), 1, line.size(), stderr);
}

void LogException(std::string_view where)
{
    std::string line(where);
    try {
        // Throws the handled exception again to learn its type; outside a catch block this would
        // end the program.
        throw;
    } catch (const std::exception& exception) {
        line.append(": ").append(exception.what());
    } catch (...) {
        line += ": unknown exception";
    }
    LogLine(line);
}

bool Check(bool condition, const char* expression, const char* source, int line)
{
    if (!condition) {
        std::string_view file = source;
        // Without a slash find_last_of gives npos, and npos + 1 is 0, so the whole name stays.
        file.remove_prefix(file.find_last_of('/') + 1);
        LogLine(FormatText("Check failed: \"%s\" in %s, line %d", expression, file.data(), line));
    }
    return condition;
}
