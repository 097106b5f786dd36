/*
 * Builds XML elements as strings and reads received ones into a TinyXML tree. The text helpers
 * accept null, so lookups can be chained without a check at each step.
 */
#include "common/connection/Xml.h"

#include "common/foundations/Text.h"

#include <tinyxml.h>

#include <algorithm>

namespace
{
bool HasHighBytes(std::string_view text)
{
    return std::any_of(text.begin(), text.end(), [](char c) { return static_cast<signed char>(c) < 0; });
}

/// Older clients send bytes of their code page. Only the pieces that hold some are changed, so that one bad
/// line does not spoil a whole history.
std::string RepairEncoding(const std::string& xml)
{
    std::string repaired;
    repaired.reserve(xml.size());
    for (size_t start = 0; start < xml.size();) {
        // Without a further separator, find gives npos and the minimum makes the piece end with
        // the text: "a<b" is cut into "a<" and "b". The separators are ASCII, so a cut never falls
        // inside a UTF-8 character.
        const size_t end = std::min(xml.find_first_of("<>;\n", start), xml.size() - 1) + 1;
        repaired += ToValidUtf8(std::string_view(xml).substr(start, end - start));
        start = end;
    }
    return repaired;
}
} // namespace

std::string WriteElement(std::string_view name, XmlAttributes attributes, std::string_view content)
{
    std::string result = "<";
    result.reserve(content.size() + 2 * name.size() + 64);
    result += name;
    for (const auto& [attribute, value] : attributes) {
        result += ' ';
        result += attribute;
        result += "=\"";
        // Only values are escaped here. The names and the content go out as they are given.
        result += XmlText(value);
        result += '"';
    }
    if (content.empty())
        return result += "/>";
    result += '>';
    result += content;
    result += "</";
    result += name;
    return result += '>';
}

std::unique_ptr<TiXmlDocument> ParseXmlString(const std::string& text)
{
    auto document = std::make_unique<TiXmlDocument>();
    document->SetTabSize(0); // no counting of lines
    // The repaired copy is a temporary that lives until this whole statement ends, so its c_str()
    // stays valid during Parse. Pure ASCII needs no copy.
    document->Parse(HasHighBytes(text) ? RepairEncoding(text).c_str() : text.c_str(), nullptr,
                    TIXML_ENCODING_UTF8);
    if (document->Error() || !document->RootElement())
        return nullptr;
    return document;
}

std::string TextOrEmpty(const char* attribute)
{
    return attribute ? attribute : "";
}

std::string ElementText(const TiXmlElement* element)
{
    std::string text;
    // Only direct text nodes count; text inside child elements is left out.
    for (const TiXmlNode* node = element ? element->FirstChild() : nullptr; node; node = node->NextSibling())
        if (node->ToText())
            text += node->ValueStr();
    // A null left inside would cut the text short wherever it is used as a C string.
    std::erase(text, '\0'); // from a reference
    return text;
}

std::string ChildElementText(const TiXmlElement* element, const char* name)
{
    return ElementText(element ? element->FirstChildElement(name) : nullptr);
}
