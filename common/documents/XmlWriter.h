#pragma once

#include <string>
#include <string_view>
#include <vector>

/// Writes an XML document from its first element to its last. Attributes come before the text, the text
/// before the children. Numbers have a point and up to six digits, whatever the locale.
class XmlWriter
{
public:
    explicit XmlWriter(bool indented);

    void Open(std::string_view name);
    void Attribute(std::string_view name, std::string_view value);
    void Attribute(std::string_view name, const char* value) { Attribute(name, std::string_view(value)); }
    void Attribute(std::string_view name, double value);
    void Attribute(std::string_view name, int value);
    void Text(std::string_view text);
    void Close();

    /// An element with nothing but this text, or this attribute "value".
    void TextElement(std::string_view name, std::string_view text);
    template <class Value> void ValueElement(std::string_view name, Value value)
    {
        Open(name);
        Attribute("value", value);
        Close();
    }

    std::string Take() { return std::move(xml); }

private:
    void EndTag();
    void BreakLine();

    struct Level {
        std::string name;
        bool hasText = false;
        bool hasChildren = false;
    };

    const bool indented;
    std::string xml;
    std::vector<Level> open;
    bool inTag = false;
};
