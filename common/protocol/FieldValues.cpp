/*
 * Turns the raw text of fields into values. The number readers take the longest numeric beginning,
 * give 0 without one and go to a limit or to infinity when it is too big; DecodeText and
 * DecodeHash deliver valid UTF-8.
 */
#include "common/protocol/FieldValues.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Text.h"

#include <charconv>
#include <cmath>
#include <limits>

namespace
{

constexpr std::string_view hashPrefix = "16#";

void SkipWhiteSpace(std::string_view& text)
{
    while (!text.empty() && (text.front() == ' ' || (text.front() >= '\t' && text.front() <= '\r')))
        text.remove_prefix(1);
}

/// "inf" and "nan" begin with a letter.
bool BeginsWithNumber(std::string_view text)
{
    if (text.starts_with('-'))
        text.remove_prefix(1);
    // from_chars would accept "-inf", which fails here; "-.5" passes.
    return !text.empty() && (text.front() == '.' || (text.front() >= '0' && text.front() <= '9'));
}

} // namespace

int64_t ParseLongInt(std::string_view text)
{
    SkipWhiteSpace(text);
    // from_chars knows no plus sign. "+-5" keeps its plus and so gives 0 instead of -5.
    if (text.starts_with('+') && !text.starts_with("+-"))
        text.remove_prefix(1);
    int64_t value = 0;
    const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
    // from_chars leaves the value as it was on overflow, so the sign picks the limit.
    if (result.ec == std::errc::result_out_of_range)
        return text.starts_with('-') ? std::numeric_limits<int64_t>::min()
                                     : std::numeric_limits<int64_t>::max();
    return value;
}

float ParseFloat(std::string_view text)
{
    SkipWhiteSpace(text);
    if (text.starts_with('+') && !text.starts_with("+-"))
        text.remove_prefix(1);
    if (!BeginsWithNumber(text))
        return 0;
    // A double shows what a float cannot hold: 1e39 is above the float maximum of about 3.4e38 and
    // becomes infinite.
    double value = 0;
    const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
    const bool fits =
        result.ec != std::errc::result_out_of_range && std::abs(value) <= std::numeric_limits<float>::max();
    return fits ? static_cast<float>(value) : std::numeric_limits<float>::infinity();
}

std::string_view StripQuotes(std::string_view text)
{
    // A lone quote is both first and last, so the size is checked too.
    const bool isQuoted = text.size() >= 2 && text.front() == '"' && text.back() == '"';
    return isQuoted ? text.substr(1, text.size() - 2) : text;
}

std::string DecodeText(std::string_view field)
{
    return ToValidUtf8(StripQuotes(UrlDecode(field)));
}

bool DecodeHash(std::string_view field, std::string& hash)
{
    if (!field.starts_with(hashPrefix))
        return false;
    hash = ToValidUtf8(field.substr(hashPrefix.size()));
    return true;
}
