/*
 * Builds one outgoing line: the keyword's name, then the values, each behind a semicolon. The
 * scalar Add overloads take the next kind letter from the keyword's row through Begin, which moves
 * `field` on, so values must come in the row's order. Points, boxes and the like are split into
 * scalars; the two list overloads use up no kind.
 */
#include "common/protocol/WrittenLine.h"

#include "common/annotations/DrawingCamera.h"
#include "common/annotations/FrameIdentifier.h"
#include "common/annotations/Geometry.h"
#include "common/foundations/Encodings.h"
#include "common/protocol/Keywords.h"

#include <charconv>
#include <cmath>

namespace
{

/// Identifiers and hashes are not encoded: what would end the field or the line is left out.
void AppendPlain(std::string& text, const std::string& value)
{
    for (const char c : value)
        if (c != ';' && c != '"' && c != '\r' && c != '\n')
            text += c;
}

template <class Number> void AppendInteger(std::string& text, Number value)
{
    // The longest 64-bit integer has 20 characters.
    char digits[24];
    text.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
}

void AppendFixed(std::string& text, float value, int decimals)
{
    char digits[64]; // 39 before the point
    // An infinity or NaN would come out as a word such as "inf", not as digits.
    const double number = std::isfinite(value) ? value : 0;
    text.append(digits,
                std::to_chars(digits, std::end(digits), number, std::chars_format::fixed, decimals).ptr);
}

} // namespace

WrittenLine::WrittenLine(const Keyword& keyword) : keyword(keyword), text(keyword.name) {}

/// Begins the next field and returns its kind.
char WrittenLine::Begin()
{
    text += ';';
    // With the row "u-p" the second value skips the dash and is written as 'p'. The row must still
    // hold a kind for each scalar.
    field = keyword.fields.find_first_not_of('-', field); // an older form lacks some
    return keyword.fields[field++];
}

void WrittenLine::Add(bool value)
{
    Begin();
    text += value ? '1' : '0';
}

void WrittenLine::Add(int value)
{
    // Kind 'u' writes the same bits without a sign: -1 becomes 4294967295.
    if (Begin() == 'u')
        AppendInteger(text, static_cast<uint32_t>(value));
    else
        AppendInteger(text, value);
}

void WrittenLine::Add(uint32_t value)
{
    Add(static_cast<int>(value));
}

void WrittenLine::Add(int64_t value)
{
    Begin();
    AppendInteger(text, value);
}

void WrittenLine::Add(float value)
{
    const char kind = Begin();
    // Under 'p' exactly 1 gives "1.0", but 0.5 gives "0.50".
    if (kind == 'p' && value == 1)
        text += "1.0";
    else
        AppendFixed(text, value, kind == 'f' ? 6 : kind == 'c' ? 3 : 2);
}

void WrittenLine::Add(const std::string& value)
{
    switch (Begin()) {
    case 't':
        text.append("\"").append(UrlEncode(value, true)).append("\"");
        break;
    case 'd':
        text += '"';
        AppendPlain(text, value);
        text += '"';
        break;
    case 'H':
    case 'h':
        // After "undefined" the empty value adds nothing more.
        text += value.empty() ? "undefined" : "16#";
        AppendPlain(text, value);
        break;
    default:
        // Written as it is, so a semicolon in it would begin another field.
        text += value;
    }
}

void WrittenLine::Add(const std::vector<MovieIndex>& movies)
{
    // Items 3 and 7 give ";3;7"; an empty list adds nothing, not even a semicolon.
    for (const MovieIndex movieIndex : movies) {
        text += ';';
        AppendInteger(text, movieIndex.ToNumber());
    }
}

void WrittenLine::Add(const std::vector<std::string>& items)
{
    for (const std::string& item : items)
        text.append(";").append(item);
}

void WrittenLine::Add(const FrameIdentifier& place)
{
    Add(place.movieIndex);
    Add(place.frame);
}

void WrittenLine::Add(const QVPoint<float>& point)
{
    Add(point.x);
    Add(point.y);
}

void WrittenLine::Add(const QVBox2<float>& box)
{
    Add(box.x1);
    Add(box.y1);
    Add(box.x2);
    Add(box.y2);
}

void WrittenLine::Add(const DrawingCamera& camera)
{
    Add(camera.pitch);
    Add(camera.yaw);
    Add(camera.fov);
}
