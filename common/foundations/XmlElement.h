#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// The tree with which XML files and replies are read:
///
///     const XmlElement root = XmlElement::Parse(text);
///     const int width = root.GetChild("format").GetInt("width");
///
/// A stranger may have written the text. What must be there and is not, or is no number
/// where one must stand, throws an XmlFault with the reason.
struct XmlElement {
    std::string name;
    std::vector<std::pair<std::string, std::string>> attributes;
    std::string text; ///< what stands before the first child, unless that is only indentation
    std::vector<XmlElement> children;

    /// The root of one whole document; throws an XmlFault. Declarations of types, nesting of more than 200
    /// levels and millions of tiny elements are refused.
    static XmlElement Parse(std::string_view document);

    const std::string* FindAttribute(std::string_view attribute) const; ///< null when absent
    const XmlElement* FindChild(std::string_view child) const;          ///< the first one; null when absent
    const std::string& GetAttribute(std::string_view attribute) const;
    const XmlElement& GetChild(std::string_view child) const;
    const std::string& GetText() const; ///< a fault when it is empty

    float GetFloat(std::string_view attribute) const;
    float GetFloat(std::string_view attribute, float absent) const;
    int GetInt(std::string_view attribute) const; ///< held below the limits of int, so +1 and -1 are safe
    int GetInt(std::string_view attribute, int absent) const;
    /// The attribute "value" of the child.
    float GetChildFloat(std::string_view child) const { return GetChild(child).GetFloat("value"); }
    /// Empty when it is absent.
    std::string GetTextAttribute(std::string_view attribute) const;
    bool IsAttribute(std::string_view attribute, std::string_view value) const;
};

class XmlFault : public std::runtime_error
{
public:
    using std::runtime_error::runtime_error;
};

/// A number at the start of a text, behind blanks; nothing when there is none or it is not finite.
std::optional<double> ReadLeadingNumber(std::string_view text);
