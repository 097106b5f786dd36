// The XML of stanzas: what is sent is written as text, what arrives is read as a tree.
#pragma once

#include "common/foundations/XmlText.h"

#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

class TiXmlDocument;
class TiXmlElement;

using XmlAttributes = std::initializer_list<std::pair<std::string_view, std::string_view>>;

/// An element without line breaks. Attributes are plain texts, the content is XML: XmlText or further
/// elements.
std::string WriteElement(std::string_view name, XmlAttributes attributes, std::string_view content = {});

/// Empty when the text is not one whole element. For stanzas that a StanzaReader gave: it has refused what
/// TinyXML would crash on.
std::unique_ptr<TiXmlDocument> ParseXmlString(const std::string& text);

std::string TextOrEmpty(const char* attribute);
std::string ElementText(const TiXmlElement* element); ///< empty for a missing element
std::string ChildElementText(const TiXmlElement* element, const char* name);
