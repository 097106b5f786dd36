#include "common/foundations/Text.h"

#include "common/foundations/ComposeText.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <cerrno>
#include <charconv>
#include <climits>
#include <clocale>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cwctype>
#include <sys/random.h>

namespace
{

bool IsControl(char character)
{
    const auto byte = static_cast<unsigned char>(character);
    return byte < 32 || byte == 127;
}

bool IsBlank(char character)
{
    return character == ' ' || (character >= '\t' && character <= '\r');
}

/// Knows the letters of all scripts, while the process stays in the C locale.
locale_t UnicodeLocale()
{
    static const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return locale;
}

/// Numbers keep their point in it, whatever locale somebody has given the process.
locale_t PlainLocale()
{
    static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
    return locale;
}

/// The character at the front of the text, and its length in bytes; 0 when no valid one stands there.
size_t DecodeCharacter(std::string_view text, char32_t& character)
{
    const auto lead = static_cast<unsigned char>(text[0]);
    if (lead < 0x80) {
        character = lead;
        return 1;
    }
    const size_t length = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
    if (lead < 0xC2 || lead > 0xF4 || text.size() < length)
        return 0;
    character = lead & (0x7F >> length);
    for (size_t i = 1; i < length; ++i) {
        const auto next = static_cast<unsigned char>(text[i]);
        if ((next & 0xC0) != 0x80)
            return 0;
        character = character << 6 | (next & 0x3F);
    }
    const bool overlong = (length == 3 && character < 0x800) || (length == 4 && character < 0x10000);
    const bool surrogate = character >= 0xD800 && character < 0xE000;
    return overlong || surrogate || character > 0x10FFFF ? 0 : length;
}

void AppendCharacter(std::string& text, char32_t character)
{
    if (character > 0x10FFFF || (character >= 0xD800 && character < 0xE000))
        character = 0xFFFD;
    if (character < 0x80) {
        text += static_cast<char>(character);
        return;
    }
    const int following = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
    const int lead = 0xFF00 >> (following + 1); // its low byte: as many ones as the character has bytes
    text += static_cast<char>((lead & 0xFF) | character >> (6 * following));
    for (int i = following - 1; i >= 0; --i)
        text += static_cast<char>(0x80 | (character >> (6 * i) & 0x3F));
}

/// What Windows-1252 has from 0x80 to 0x9F. The five codes that it leaves free stay the controls they are.
constexpr std::array<char32_t, 32> windows1252 = {
    0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x8D,   0x017D, 0x8F,   0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};

template <class Keep> std::string Filter(std::string_view text, Keep keep)
{
    std::string result;
    std::copy_if(text.begin(), text.end(), std::back_inserter(result), keep);
    return result;
}

void FillRandom(void* data, size_t size)
{
    auto* position = static_cast<char*>(data);
    while (size > 0) {
        const ssize_t count = getrandom(position, size, 0);
        if (count < 0 && errno != EINTR)
            std::abort(); // secrets are made of this: nothing else may take its place
        if (count > 0) {
            position += count;
            size -= static_cast<size_t>(count);
        }
    }
}

} // namespace

std::string StringToLower(std::string_view text)
{
    std::string result(text);
    for (char& character : result)
        if (character >= 'A' && character <= 'Z')
            character += 'a' - 'A';
    return result;
}

std::string StringToUpper(std::string_view text)
{
    std::string result(text);
    for (char& character : result)
        if (character >= 'a' && character <= 'z')
            character -= 'a' - 'A';
    return result;
}

std::string FoldCase(std::string_view text)
{
    const bool isAscii = std::ranges::none_of(text, [](char each) { return each & 0x80; });
    const locale_t locale = UnicodeLocale();
    if (isAscii || !locale)
        return StringToUpper(text);
    std::u32string characters = ToCharacters(ComposeText(text));
    for (char32_t& character : characters) {
        character = static_cast<char32_t>(towupper_l(static_cast<wint_t>(character), locale));
        if (character == U'\u0130') // "i" is to find the Turkish "İ", as "ı" finds "I"
            character = U'I';
    }
    return FromCharacters(characters);
}

std::vector<std::string> SplitString(std::string_view text, char separator)
{
    std::vector<std::string> pieces;
    size_t begin = 0;
    for (size_t end; (end = text.find(separator, begin)) != std::string_view::npos; begin = end + 1)
        pieces.emplace_back(text.substr(begin, end - begin));
    pieces.emplace_back(text.substr(begin));
    return pieces;
}

std::vector<std::string> SplitStringOnAny(std::string_view text, std::string_view separators)
{
    std::vector<std::string> pieces;
    size_t begin = text.find_first_not_of(separators);
    while (begin != std::string_view::npos) {
        const size_t end = std::min(text.find_first_of(separators, begin), text.size());
        pieces.emplace_back(text.substr(begin, end - begin));
        begin = text.find_first_not_of(separators, end);
    }
    return pieces;
}

int ReplaceAll(std::string& text, std::string_view from, std::string_view to)
{
    if (from.empty() || from == to)
        return -1;
    std::string result;
    int count = 0;
    size_t begin = 0;
    for (size_t found; (found = text.find(from, begin)) != std::string::npos; begin = found + from.size()) {
        result.append(text, begin, found - begin).append(to);
        ++count;
    }
    if (count > 0)
        text = result.append(text, begin);
    return count;
}

std::string TrimWhiteSpace(std::string_view text)
{
    while (!text.empty() && IsBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && IsBlank(text.back()))
        text.remove_suffix(1);
    return std::string(text);
}

std::string SanitizeFileName(std::string_view text)
{
    std::string result(text);
    for (char& character : result)
        if (IsControl(character) ||
            std::string_view(". <>:/\\?#*|").find(character) != std::string_view::npos)
            character = '_';
    return result;
}

std::string CleanFileName(std::string_view text)
{
    constexpr std::string_view forbidden = "\\/:[]<>,';.\"?|";
    return Filter(text, [&](char c) { return !IsControl(c) && forbidden.find(c) == std::string_view::npos; });
}

std::string LocalFileName(std::string_view text)
{
    const size_t separator = text.find_last_of("/\\");
    if (separator != std::string_view::npos)
        text.remove_prefix(separator + 1);
    std::string name = Filter(text, [](char c) { return !IsControl(c); });
    return name == "." || name == ".." ? "" : name;
}

bool HasVisibleText(std::string_view text)
{
    const std::u32string characters = ToCharacters(text);
    return std::any_of(characters.begin(), characters.end(), [](char32_t c) {
        if (c < 0x80)
            return c > 32 && c != 127;
        const bool hardBlank = c == 0xA0 || c == 0x2007 || c == 0x202F;
        const locale_t locale = UnicodeLocale();
        const auto wide = static_cast<wint_t>(c);
        return !hardBlank && !(locale && (iswspace_l(wide, locale) || iswcntrl_l(wide, locale)));
    });
}

std::string FilterPrintable(std::string_view text, bool dropBlanks)
{
    return Filter(text, [=](char c) { return c >= (dropBlanks ? 33 : 32) && c <= 122; });
}

int ParseInt(std::string_view text)
{
    while (!text.empty() && IsBlank(text.front()))
        text.remove_prefix(1);
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+'))
        text.remove_prefix(1);
    int64_t value = 0;
    for (char character : text) {
        if (character < '0' || character > '9')
            break;
        value = std::min<int64_t>(value * 10 + (character - '0'), int64_t(INT_MAX) + 1);
    }
    return static_cast<int>(negative ? -value : std::min<int64_t>(value, INT_MAX));
}

bool ParseNumber(std::string_view text, double& value)
{
    if (text.starts_with('+') && !text.starts_with("+-"))
        text.remove_prefix(1);
    double number = 0;
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, number);
    if (error == std::errc::result_out_of_range) // nearly 0 is a number, too
        number = strtod_l(std::string(text).c_str(), nullptr, PlainLocale());
    else if (error != std::errc())
        return false;
    if (stop != end || !std::isfinite(number))
        return false;
    value = number;
    return true;
}

std::string FormatFixed(double value, int decimals)
{
    std::array<char, 512> buffer; // the largest number has 309 digits
    decimals = std::clamp(decimals, 0, 100);
    const auto [end, error] = std::to_chars(buffer.data(), buffer.data() + buffer.size(), value,
                                            std::chars_format::fixed, decimals);
    return {buffer.data(), end};
}

std::string FormatShortest(double value)
{
    if (value == 0)
        return "0"; // never "-0"
    std::array<char, 512> buffer;
    char* const limit = buffer.data() + buffer.size();
    const bool whole = std::isfinite(value) && value == std::trunc(value);
    const auto [end, error] = whole ? std::to_chars(buffer.data(), limit, value, std::chars_format::fixed)
                                    : std::to_chars(buffer.data(), limit, value);
    return {buffer.data(), end};
}

std::string FormatByteSize(int64_t bytes)
{
    if (bytes == 0)
        return "Zero KB";
    double size = static_cast<double>(bytes) / 1024;
    const char* unit = "KB";
    for (const char* larger : {"MB", "GB", "TB"}) {
        if (size < 1024)
            break;
        size /= 1024;
        unit = larger;
    }
    return FormatFixed(size, 2) + " " + unit;
}

std::string FormatText(const char* format, ...)
{
    const locale_t previous = uselocale(PlainLocale());
    va_list arguments, again;
    va_start(arguments, format);
    va_copy(again, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, arguments);
    std::string text(static_cast<size_t>(std::max(length, 0)), '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    va_end(arguments);
    uselocale(previous);
    return text;
}

std::string RandomAlphanumericString(size_t length)
{
    constexpr std::string_view characters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    std::string text(length, '\0');
    for (char& character : text)
        character = characters[RandomNumber(characters.size())];
    return text;
}

uint32_t RandomNumber(uint32_t limit)
{
    if (limit == 0)
        return 0;
    // Numbers of the last, incomplete round would favour the small results.
    const uint64_t rounds = (uint64_t(1) << 32) / limit * limit;
    uint32_t number;
    do
        FillRandom(&number, sizeof number);
    while (number >= rounds);
    return number % limit;
}

std::string ToValidUtf8(std::string_view text)
{
    char32_t character;
    size_t position = 0;
    while (position < text.size()) {
        const size_t length = DecodeCharacter(text.substr(position), character);
        if (length == 0)
            break;
        position += length;
    }
    if (position == text.size())
        return std::string(text);

    std::string result;
    for (char c : text) {
        const auto byte = static_cast<unsigned char>(c);
        AppendCharacter(result, byte >= 0x80 && byte < 0xA0 ? windows1252[byte - 0x80] : byte);
    }
    return result;
}

std::string CutToLength(std::string_view text, size_t length)
{
    length = std::min(length, text.size());
    while (length > 0 && length < text.size() && (text[length] & 0xC0) == 0x80)
        --length;
    return std::string(text.substr(0, length));
}

std::string ToWindows1252(std::string_view text)
{
    std::string result;
    for (char32_t character : ToCharacters(text)) {
        const auto found = std::find(windows1252.begin(), windows1252.end(), character);
        if (found != windows1252.end())
            result += static_cast<char>(0x80 + (found - windows1252.begin()));
        else
            result += character < 0x80 || (character >= 0xA0 && character <= 0xFF)
                          ? static_cast<char>(character)
                          : '?';
    }
    return result;
}

std::u32string ToCharacters(std::string_view text)
{
    std::u32string characters;
    characters.reserve(text.size());
    while (!text.empty()) {
        char32_t character;
        size_t length = DecodeCharacter(text, character);
        if (length == 0) {
            character = 0xFFFD;
            length = 1;
        }
        characters += character;
        text.remove_prefix(length);
    }
    return characters;
}

std::string FromCharacters(std::u32string_view characters)
{
    std::string text;
    text.reserve(characters.size());
    for (char32_t character : characters)
        AppendCharacter(text, character);
    return text;
}
