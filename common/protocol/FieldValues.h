// How single fields of a line are read, whatever stands there.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

/// As ParseInt, for 64 bits.
int64_t ParseLongInt(std::string_view text);

/// The longest beginning that is a decimal number, without regard to white space before it; 0 when there is
/// none. Infinite when no float holds it.
float ParseFloat(std::string_view text);

std::string_view StripQuotes(std::string_view text);
std::string DecodeText(std::string_view field); ///< a quoted and encoded text

/// "16#" stands before a hash. False and no change without it.
bool DecodeHash(std::string_view field, std::string& hash);
