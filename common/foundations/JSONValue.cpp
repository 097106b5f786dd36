#include "common/foundations/JSONValue.h"

#include "common/foundations/Text.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <climits>
#include <cmath>

namespace
{

constexpr int deepestLevel = 200;

/// Reads one text from its beginning to its end. Every step is false when the text is no JSON.
class Parser
{
public:
    explicit Parser(std::string_view text) : text(text) {}

    bool ReadDocument(JSONValue& value)
    {
        if (!ReadValue(value, 0))
            return false;
        SkipBlanks();
        return text.empty();
    }

private:
    void SkipBlanks() { text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size())); }

    bool Take(std::string_view expected)
    {
        if (!text.starts_with(expected))
            return false;
        text.remove_prefix(expected.size());
        return true;
    }

    bool TakeMark(char mark)
    {
        SkipBlanks();
        return Take({&mark, 1});
    }

    bool ReadValue(JSONValue& value, int level)
    {
        SkipBlanks();
        if (text.empty())
            return false;
        switch (text.front()) {
        case '{':
            return level < deepestLevel && ReadObject(value, level + 1);
        case '[':
            return level < deepestLevel && ReadArray(value, level + 1);
        case '"': {
            std::string content;
            if (!ReadString(content))
                return false;
            value = std::move(content);
            return true;
        }
        case 't':
            value = true;
            return Take("true");
        case 'f':
            value = false;
            return Take("false");
        case 'n':
            value = nullptr;
            return Take("null");
        default:
            return ReadNumber(value);
        }
    }

    bool ReadObject(JSONValue& value, int level)
    {
        JSONValue::Object object;
        Take("{");
        if (!TakeMark('}')) {
            do {
                std::string name;
                JSONValue member;
                SkipBlanks();
                if (!ReadString(name) || !TakeMark(':') || !ReadValue(member, level))
                    return false;
                object.insert_or_assign(std::move(name), std::move(member));
            } while (TakeMark(','));
            if (!TakeMark('}'))
                return false;
        }
        value = std::move(object);
        return true;
    }

    bool ReadArray(JSONValue& value, int level)
    {
        JSONValue::Array array;
        Take("[");
        if (!TakeMark(']')) {
            do {
                if (!ReadValue(array.emplace_back(), level))
                    return false;
            } while (TakeMark(','));
            if (!TakeMark(']'))
                return false;
        }
        value = std::move(array);
        return true;
    }

    bool ReadString(std::string& content)
    {
        if (!Take("\""))
            return false;
        while (true) {
            const auto special = std::find_if(text.begin(), text.end(), [](unsigned char character) {
                return character == '"' || character == '\\' || character < 32;
            });
            const auto length = static_cast<size_t>(special - text.begin());
            content += text.substr(0, length);
            text.remove_prefix(length);
            if (Take("\""))
                return true;
            if (!Take("\\") || !ReadEscape(content))
                return false;
        }
    }

    bool ReadEscape(std::string& content)
    {
        constexpr std::string_view names = "\"\\/bfnrt", meanings = "\"\\/\b\f\n\r\t";
        if (text.empty())
            return false;
        const char name = text.front();
        text.remove_prefix(1);
        if (name == 'u')
            return ReadCodes(content);
        const size_t found = names.find(name);
        if (found == std::string_view::npos)
            return false;
        content += meanings[found];
        return true;
    }

    /// The four digits of one character, or a pair of them.
    bool ReadCodes(std::string& content)
    {
        char32_t character;
        if (!ReadCode(character))
            return false;
        if (character >= 0xD800 && character < 0xDC00) {
            const std::string_view before = text;
            char32_t second;
            if (Take("\\u") && ReadCode(second) && second >= 0xDC00 && second < 0xE000)
                character = 0x10000 + ((character - 0xD800) << 10) + (second - 0xDC00);
            else
                text = before; // half a pair becomes U+FFFD below
        }
        content += FromCharacters({&character, 1});
        return true;
    }

    bool ReadCode(char32_t& code)
    {
        constexpr size_t length = 4;
        if (text.size() < length || !std::all_of(text.begin(), text.begin() + length,
                                                 [](unsigned char digit) { return std::isxdigit(digit); }))
            return false;
        uint32_t number = 0;
        std::from_chars(text.data(), text.data() + length, number, 16);
        text.remove_prefix(length);
        code = number;
        return true;
    }

    size_t CountDigits(size_t from) const
    {
        return std::min(text.find_first_not_of("0123456789", from), text.size()) - from;
    }

    bool ReadNumber(JSONValue& value)
    {
        size_t length = text.starts_with('-') ? 1 : 0;
        const size_t digits = CountDigits(length);
        if (digits == 0 || (digits > 1 && text[length] == '0'))
            return false;
        length += digits;
        if (length < text.size() && text[length] == '.') {
            const size_t decimals = CountDigits(length + 1);
            if (decimals == 0)
                return false;
            length += 1 + decimals;
        }
        if (length < text.size() && (text[length] | 0x20) == 'e') {
            ++length;
            if (length < text.size() && (text[length] == '-' || text[length] == '+'))
                ++length;
            const size_t exponent = CountDigits(length);
            if (exponent == 0)
                return false;
            length += exponent;
        }
        double number = 0;
        if (!ParseNumber(text.substr(0, length), number)) // it is larger than all that can be held
            number = text.starts_with('-') ? -HUGE_VAL : HUGE_VAL;
        text.remove_prefix(length);
        value = number;
        return true;
    }

    std::string_view text;
};

} // namespace

JSONValue::JSONValue(const JSONValue&) = default;
JSONValue::JSONValue(JSONValue&&) noexcept = default;
JSONValue& JSONValue::operator=(const JSONValue&) = default;
JSONValue& JSONValue::operator=(JSONValue&&) noexcept = default;
JSONValue::~JSONValue() = default;
bool JSONValue::operator==(const JSONValue& other) const = default;

std::optional<JSONValue> JSONValue::Parse(std::string_view text)
{
    const std::string valid = ToValidUtf8(text);
    JSONValue value;
    if (!Parser(valid).ReadDocument(value))
        return std::nullopt;
    return value;
}

std::string JSONValue::Serialize() const
{
    if (IsBool())
        return GetBool() ? "true" : "false";
    if (IsNumber())
        return std::isfinite(GetNumber()) ? FormatShortest(GetNumber()) : "null";
    if (IsString())
        return EscapeString(GetString());
    if (IsArray()) {
        std::string text = "[";
        for (const JSONValue& item : GetArray())
            text.append(text.size() > 1 ? "," : "").append(item.Serialize());
        return text + "]";
    }
    if (IsObject()) {
        std::string text = "{";
        for (const auto& [name, member] : GetObject())
            text.append(text.size() > 1 ? "," : "")
                .append(EscapeString(name))
                .append(":")
                .append(member.Serialize());
        return text + "}";
    }
    return "null";
}

std::string JSONValue::EscapeString(std::string_view text)
{
    constexpr std::string_view special = "\"\\/\b\f\n\r\t", names = "\"\\/bfnrt";
    std::string escaped = "\"";
    for (char character : text) {
        const size_t found = special.find(character);
        if (found != std::string_view::npos)
            escaped.append({'\\', names[found]});
        else if (static_cast<unsigned char>(character) < 32)
            escaped += FormatText("\\u%04x", static_cast<unsigned>(character));
        else
            escaped += character;
    }
    return escaped + "\"";
}

const JSONValue* JSONValue::Child(std::string_view name) const
{
    const Object& members = GetObject();
    const auto found = members.find(name);
    return found == members.end() ? nullptr : &found->second;
}

const JSONValue::Object& JSONValue::GetObject() const
{
    static const Object none;
    const auto* object = std::get_if<Object>(&value);
    return object ? *object : none;
}

const JSONValue::Array& JSONValue::GetArray() const
{
    static const Array none;
    const auto* array = std::get_if<Array>(&value);
    return array ? *array : none;
}

const std::string& JSONValue::GetString() const
{
    static const std::string none;
    const auto* text = std::get_if<std::string>(&value);
    return text ? *text : none;
}

double JSONValue::GetNumber() const
{
    const auto* number = std::get_if<double>(&value);
    return number ? *number : 0;
}

bool JSONValue::GetBool() const
{
    const auto* truth = std::get_if<bool>(&value);
    return truth && *truth;
}

int JSONValue::GetInt() const
{
    const double number = GetNumber();
    return std::isnan(number) ? 0 : static_cast<int>(std::clamp<double>(number, INT_MIN, INT_MAX));
}

std::string GetJSONString(const JSONValue* value)
{
    return value ? value->GetString() : "";
}

int GetJSONIntFromString(const JSONValue* value)
{
    const std::string text = GetJSONString(value);
    return text.empty() ? -1 : ParseInt(text);
}

JSONValue MakeJSONStringArray(const std::vector<std::string>& texts)
{
    return JSONValue::Array(texts.begin(), texts.end());
}
