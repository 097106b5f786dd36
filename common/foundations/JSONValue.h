#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

/// A JSON value by itself, copied and moved like a text. Objects are sorted by key.
class JSONValue
{
public:
    using Array = std::vector<JSONValue>;
    using Object = std::map<std::string, JSONValue, std::less<>>;

    JSONValue() = default;
    JSONValue(std::nullptr_t) {}
    JSONValue(bool value) : value(value) {}
    JSONValue(int value) : value(static_cast<double>(value)) {}
    JSONValue(double value) : value(value) {}
    JSONValue(const char* text) : value(std::string(text)) {} // a literal would become a bool
    JSONValue(std::string text) : value(std::move(text)) {}
    JSONValue(std::string_view text) : value(std::string(text)) {}
    JSONValue(Array array) : value(std::move(array)) {}
    JSONValue(Object object) : value(std::move(object)) {}
    // Defined in the source file, so that they are compiled only once.
    JSONValue(const JSONValue&);
    JSONValue(JSONValue&&) noexcept;
    JSONValue& operator=(const JSONValue&);
    JSONValue& operator=(JSONValue&&) noexcept;
    ~JSONValue();

    /// One complete value with nothing but white space around it, else nothing. A repeated key keeps its last
    /// value; more than 200 levels are refused.
    static std::optional<JSONValue> Parse(std::string_view text);

    /// Without white space. Whole numbers in full, others in the shortest form that reads back the same; NaN
    /// and infinities as null.
    std::string Serialize() const;

    static std::string EscapeString(std::string_view text); ///< in quotes

    const JSONValue* Child(std::string_view name) const; ///< null when absent or when this is no object

    // Empty, 0 or false for a value of another kind.
    const Object& GetObject() const;
    const Array& GetArray() const;
    const std::string& GetString() const;
    double GetNumber() const;
    bool GetBool() const;
    int GetInt() const; ///< cuts the fraction off and keeps to 32 bits

    bool IsNull() const { return std::holds_alternative<std::monostate>(value); }
    bool IsObject() const { return std::holds_alternative<Object>(value); }
    bool IsArray() const { return std::holds_alternative<Array>(value); }
    bool IsString() const { return std::holds_alternative<std::string>(value); }
    bool IsNumber() const { return std::holds_alternative<double>(value); }
    bool IsBool() const { return std::holds_alternative<bool>(value); }

    bool operator==(const JSONValue& other) const;

private:
    std::variant<std::monostate, bool, double, std::string, Array, Object> value;
};

std::string GetJSONString(const JSONValue* value); ///< the text; empty for null and other kinds
int GetJSONIntFromString(const JSONValue* value);  ///< -1 when the text is empty
JSONValue MakeJSONStringArray(const std::vector<std::string>& texts);
