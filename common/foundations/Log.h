// The diagnostic log and the program's internal checks. Passwords, keys, cookies and signed links are never
// logged.
#pragma once

#include <string_view>

void LogLine(std::string_view text); ///< one line with the time to standard error; any thread

/// For a catch block: logs the exception that is being handled.
void LogException(std::string_view where);

/// Logs a failed internal check and returns the condition, so that the caller leaves the operation instead of
/// going on with a bad value. Use the macro: `if (!CHECK_THAT(list.IsMovieIndexValid(movie))) return;`
bool Check(bool condition, const char* expression, const char* source, int line);

#define CHECK_THAT(condition) Check(static_cast<bool>(condition), #condition, __FILE__, __LINE__)
