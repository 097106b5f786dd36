#include "common/foundations/XmlElement.h"

#include <expat.h>

#include <algorithm>
#include <charconv>
#include <climits>
#include <cmath>
#include <memory>

namespace
{
constexpr size_t levelLimit = 200;
constexpr size_t alwaysAllowed = 5'000'000;
/// Tiny elements take many times their size in memory. In session files each point of a drawing is an
/// element, and longer than that: they open again, however much was drawn.
constexpr size_t leastBytesPerElement = 20;

/// Builds the tree from the parser's calls. Nothing here calls itself, so depth costs no stack.
struct TreeBuilder {
    XML_Parser parser;
    size_t elementLimit;
    XmlElement document; // its one child is the root
    std::vector<XmlElement*> open{&document};
    size_t elements = 0;
    const char* refusal = nullptr;

    void Refuse(const char* reason)
    {
        refusal = reason;
        XML_StopParser(parser, XML_FALSE);
    }

    void Start(const char* name, const char** attributes)
    {
        if (open.size() > levelLimit)
            return Refuse("elements are nested too deeply");
        if (++elements > elementLimit)
            return Refuse("too many elements");
        XmlElement& element = open.back()->children.emplace_back();
        element.name = name;
        for (; *attributes; attributes += 2)
            element.attributes.emplace_back(attributes[0], attributes[1]);
        open.push_back(&element);
    }

    void End()
    {
        XmlElement& element = *open.back();
        if (!element.children.empty() && element.text.find_first_not_of(" \t\r\n") == std::string::npos)
            element.text.clear(); // the children's indentation
        open.pop_back();
    }

    void Text(const char* text, int length)
    {
        if (open.back()->children.empty())
            open.back()->text.append(text, static_cast<size_t>(length));
    }
};

/// The line that the parser has come to.
uint64_t GetLine(XML_Parser parser)
{
#if XML_MAJOR_VERSION > 2 || XML_MINOR_VERSION >= 9
    return XML_GetCurrentLineNumber64(parser);
#else
    return XML_GetCurrentLineNumber(parser);
#endif
}

[[noreturn]] void Missing(const XmlElement& element, const char* what, std::string_view name)
{
    throw XmlFault("<" + element.name + "> lacks its " + what + " \"" + std::string(name) + "\".");
}

double Number(const XmlElement& element, std::string_view attribute)
{
    const std::string& text = element.GetAttribute(attribute);
    const std::optional<double> number = ReadLeadingNumber(text);
    if (!number)
        throw XmlFault("\"" + text + "\" is no number (" + std::string(attribute) + " of <" + element.name +
                       ">).");
    return *number;
}
} // namespace

XmlElement XmlElement::Parse(std::string_view document)
{
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(XML_ParserCreate("UTF-8"),
                                                                              XML_ParserFree);
    const size_t elementLimit = std::max(alwaysAllowed, document.size() / leastBytesPerElement);
    TreeBuilder builder{parser.get(), elementLimit, {}, {}, 0, nullptr};
    builder.open = {&builder.document};
    XML_SetUserData(parser.get(), &builder);
    XML_SetElementHandler(
        parser.get(),
        [](void* data, const char* name, const char** attributes) {
            static_cast<TreeBuilder*>(data)->Start(name, attributes);
        },
        [](void* data, const char*) { static_cast<TreeBuilder*>(data)->End(); });
    XML_SetCharacterDataHandler(parser.get(), [](void* data, const char* text, int length) {
        static_cast<TreeBuilder*>(data)->Text(text, length);
    });
    XML_SetStartDoctypeDeclHandler(parser.get(), [](void* data, const char*, const char*, const char*, int) {
        static_cast<TreeBuilder*>(data)->Refuse("it declares types of its own");
    });

    constexpr size_t step = size_t(1) << 20;
    for (size_t start = 0;; start += step) {
        const std::string_view piece = document.substr(std::min(start, document.size()), step);
        const bool last = start + step >= document.size();
        if (XML_Parse(parser.get(), piece.data(), static_cast<int>(piece.size()), last) != XML_STATUS_OK)
            throw XmlFault(
                "Line " + std::to_string(GetLine(parser.get())) + ": " +
                (builder.refusal ? builder.refusal : XML_ErrorString(XML_GetErrorCode(parser.get()))) + ".");
        if (last)
            return std::move(builder.document.children.front());
    }
}

const std::string* XmlElement::FindAttribute(std::string_view attribute) const
{
    const auto found = std::find_if(attributes.begin(), attributes.end(),
                                    [&](const auto& pair) { return pair.first == attribute; });
    return found == attributes.end() ? nullptr : &found->second;
}

const XmlElement* XmlElement::FindChild(std::string_view child) const
{
    const auto found = std::find_if(children.begin(), children.end(),
                                    [&](const XmlElement& element) { return element.name == child; });
    return found == children.end() ? nullptr : &*found;
}

const std::string& XmlElement::GetAttribute(std::string_view attribute) const
{
    if (const std::string* const value = FindAttribute(attribute))
        return *value;
    Missing(*this, "attribute", attribute);
}

const XmlElement& XmlElement::GetChild(std::string_view child) const
{
    if (const XmlElement* const element = FindChild(child))
        return *element;
    Missing(*this, "element", child);
}

const std::string& XmlElement::GetText() const
{
    if (text.empty())
        throw XmlFault("<" + name + "> has no text.");
    return text;
}

float XmlElement::GetFloat(std::string_view attribute) const
{
    const double number = Number(*this, attribute);
    return static_cast<float>(std::clamp(number, -3e38, 3e38));
}

float XmlElement::GetFloat(std::string_view attribute, float absent) const
{
    return FindAttribute(attribute) ? GetFloat(attribute) : absent;
}

int XmlElement::GetInt(std::string_view attribute) const
{
    return static_cast<int>(std::clamp<double>(Number(*this, attribute), INT_MIN + 1, INT_MAX - 1));
}

int XmlElement::GetInt(std::string_view attribute, int absent) const
{
    return FindAttribute(attribute) ? GetInt(attribute) : absent;
}

std::string XmlElement::GetTextAttribute(std::string_view attribute) const
{
    const std::string* const value = FindAttribute(attribute);
    return value ? *value : "";
}

bool XmlElement::IsAttribute(std::string_view attribute, std::string_view value) const
{
    const std::string* const found = FindAttribute(attribute);
    return found && *found == value;
}

std::optional<double> ReadLeadingNumber(std::string_view text)
{
    const size_t start = text.find_first_not_of(" \t\r\n");
    if (start == std::string_view::npos)
        return std::nullopt;
    text.remove_prefix(start);
    if (text.size() > 1 && text.front() == '+' && text[1] != '-')
        text.remove_prefix(1);
    double number = 0;
    const auto result = std::from_chars(text.data(), text.data() + text.size(), number);
    if (result.ec != std::errc() || !std::isfinite(number))
        return std::nullopt;
    return number;
}
