/*
 * Builds the document in one string as the calls come in. Open leaves its start tag unfinished so
 * that Attribute can still add to it; the next Open or Text ends it, and Close turns it into " />"
 * when neither came. The stack of open levels supplies the names for the closing tags.
 */
#include "common/documents/XmlWriter.h"

#include "common/foundations/XmlText.h"

#include <charconv>

XmlWriter::XmlWriter(bool indented) : indented(indented), xml("<?xml version=\"1.0\" encoding=\"UTF-8\" ?>")
{
}

void XmlWriter::Open(std::string_view name)
{
    EndTag();
    // A line break within a text would become part of it.
    if (open.empty() || !open.back().hasText)
        BreakLine();
    if (!open.empty())
        open.back().hasChildren = true;
    xml += '<';
    xml += name;
    open.push_back({std::string(name)});
    inTag = true;
}

void XmlWriter::Attribute(std::string_view name, std::string_view value)
{
    xml += ' ';
    xml += name;
    xml += "=\"";
    xml += XmlText(value);
    xml += '"';
}

void XmlWriter::Attribute(std::string_view name, double value)
{
    char digits[32];
    // Rounds to six significant digits: 0.1234567 becomes 0.123457, and 1234567 becomes
    // 1.23457e+06.
    const auto end = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::general, 6);
    Attribute(name, std::string_view(digits, static_cast<size_t>(end.ptr - digits)));
}

void XmlWriter::Attribute(std::string_view name, int value)
{
    Attribute(name, std::string_view(std::to_string(value)));
}

void XmlWriter::Text(std::string_view text)
{
    // An empty text leaves the start tag unfinished, so the element can still close as " />".
    if (text.empty())
        return;
    EndTag();
    open.back().hasText = true;
    xml += XmlText(text);
}

void XmlWriter::Close()
{
    const Level level = std::move(open.back());
    open.pop_back();
    if (inTag) {
        xml += " />";
        inTag = false;
        return;
    }
    if (level.hasChildren && !level.hasText)
        BreakLine();
    xml += "</";
    xml += level.name;
    xml += '>';
}

void XmlWriter::TextElement(std::string_view name, std::string_view text)
{
    Open(name);
    Text(text);
    Close();
}

void XmlWriter::EndTag()
{
    if (inTag)
        xml += '>';
    inTag = false;
}

void XmlWriter::BreakLine()
{
    if (!indented)
        return;
    xml += '\n';
    // Open breaks the line before it pushes its level and Close after it has popped it, so both
    // tags of an element with two ancestors get 8 spaces.
    xml.append(4 * open.size(), ' ');
}
