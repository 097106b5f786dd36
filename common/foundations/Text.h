// Texts: case, splitting, cleaning, numbers and character sets. All text of the program is UTF-8 in
// std::string. Free functions without state, callable from any thread; they throw nothing.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// -- Case

/// A copy with the letters A to Z as a to z, every other byte unchanged: for addresses, hosts, schemes,
/// extensions.
std::string StringToLower(std::string_view text);
std::string StringToUpper(std::string_view text);

/// Upper case by character, for what people search and sort by name: "É" finds "é".
std::string FoldCase(std::string_view text);

// -- Pieces

/// The pieces between the separators, empty ones included; an empty text gives one empty piece.
std::vector<std::string> SplitString(std::string_view text, char separator);

/// Cut at every character of `separators`, empty pieces dropped.
std::vector<std::string> SplitStringOnAny(std::string_view text, std::string_view separators);

/// Replaces from left to right, going on after each inserted text. The number of replacements; -1 and no
/// change when `from` is empty or equals `to`.
int ReplaceAll(std::string& text, std::string_view from, std::string_view to);

std::string TrimWhiteSpace(std::string_view text);

// -- Names

/// For names of exported files and folders: every dot, blank, control character and < > : / \ ? # * | becomes
/// "_".
std::string SanitizeFileName(std::string_view text);

/// For names of sequences, which travel unencoded between quotes: leaves out \ / : [ ] < > , ' ; . " ? | and
/// control characters.
std::string CleanFileName(std::string_view text);

/// Turns a name that a peer, a server, a URL or a session file gave into the name of a local file: what
/// follows the last "/" or "\", without control characters. Empty for "", "." and "..": the caller then
/// refuses the name.
std::string LocalFileName(std::string_view text);

/// Some character is neither white space nor a control character; letters of every script count.
bool HasVisibleText(std::string_view text);

/// Keeps the bytes 32 (33 with `dropBlanks`) to 122, for lists of tracker fields.
std::string FilterPrintable(std::string_view text, bool dropBlanks);

// -- Numbers

/// Leading white space, a sign, digits, up to the first other character. 0 without a digit; the nearest limit
/// for what 32 bits do not hold.
int ParseInt(std::string_view text);

/// Locale-free: digits with a point. Nothing but the number may stand there; false for infinities and NaN
/// too.
bool ParseNumber(std::string_view text, double& value);

/// As printf's "%.*f" in the C locale, whatever locale the process has.
std::string FormatFixed(double value, int decimals);

/// The shortest text that reads back as the same number, without exponent for whole numbers.
std::string FormatShortest(double value);

/// "Zero KB", "%2.2f KB", "%2.2f MB", "%2.2f GB" or "%2.2f TB", in steps of 1024.
std::string FormatByteSize(int64_t bytes);

/// printf into a text that grows.
std::string FormatText(const char* format, ...) __attribute__((format(printf, 1, 2)));

// -- Random values, from the system's source

std::string RandomAlphanumericString(size_t length);
/// A number from 0 to `limit` - 1, each as likely as any other; 0 for the limit 0.
uint32_t RandomNumber(uint32_t limit);

// -- Character sets

/// A valid UTF-8 text unchanged; any other is read byte by byte as Windows-1252. Every text from a peer, a
/// server or a file passes here before it is stored.
std::string ToValidUtf8(std::string_view text);

/// The beginning of a UTF-8 text, at most so many bytes and without half a character at its end.
std::string CutToLength(std::string_view text, size_t length);

/// For the PDF writer; "?" for characters that the code page lacks.
std::string ToWindows1252(std::string_view text);

/// One element per character, U+FFFD for invalid bytes: for carets, wrapping and cutting.
std::u32string ToCharacters(std::string_view text);
std::string FromCharacters(std::u32string_view characters);
