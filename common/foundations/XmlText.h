#pragma once

#include <string>
#include <string_view>

/// The text with its special characters as references, for the content of elements and for attributes. What
/// XML cannot hold is left out, since readers refuse the whole over it: control characters, and bytes that
/// are no UTF-8 (these are read as Windows-1252).
std::string XmlText(std::string_view text);
