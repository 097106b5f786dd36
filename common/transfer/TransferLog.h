// The log on the desktop that users can ask for when a server gives trouble.
#pragma once

#include <string>
#include <string_view>

/// Any thread. Appends each line of `text` with the time and `subject`. Lines that may hold a password, a key
/// or a cookie are left out, and so are the queries of addresses.
void WriteTransferLog(const std::string& desktopFolder, const std::string& subject, std::string_view text);
