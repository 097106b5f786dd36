#include "common/foundations/XmlText.h"

#include "common/foundations/Text.h"

#include <algorithm>

std::string XmlText(std::string_view text)
{
    std::string valid;
    if (std::any_of(text.begin(), text.end(), [](char c) { return static_cast<signed char>(c) < 0; })) {
        valid = ToValidUtf8(text);
        ReplaceAll(valid, "\xEF\xBF\xBE", "");
        ReplaceAll(valid, "\xEF\xBF\xBF", "");
        text = valid;
    }
    std::string result;
    result.reserve(text.size() + text.size() / 8);
    for (const char c : text)
        switch (c) {
        case '&':
            result += "&amp;";
            break;
        case '<':
            result += "&lt;";
            break;
        case '>':
            result += "&gt;";
            break;
        case '"':
            result += "&quot;";
            break;
        case '\'':
            result += "&apos;";
            break;
        case '\t':
            result += "&#x09;";
            break;
        case '\n':
            result += "&#x0A;";
            break;
        case '\r': // as itself it would arrive as a line feed
            result += "&#x0D;";
            break;
        default:
            if (static_cast<unsigned char>(c) >= ' ')
                result += c;
        }
    return result;
}
