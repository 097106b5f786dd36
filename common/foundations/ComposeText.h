#pragma once

#include <string>
#include <string_view>

/// The same text with as few characters as possible. Macs write "é" in names of files as "e" and an accent,
/// and each Korean syllable as its letters. What people take for the same name is the same afterwards.
std::string ComposeText(std::string_view text);

/// Whether both are the same once composed. For comparing a name with thousands of others.
bool IsSameName(std::string_view one, std::string_view other);
