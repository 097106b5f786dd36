// The one border between the program's texts (UTF-8 in std::string) and the toolkit's.
#pragma once

#include <wx/string.h>

#include <string>
#include <string_view>

class wxTextEntry;
class wxWindow;

/// Any text that is not valid UTF-8 is read as Windows-1252, so that it is never lost.
wxString ToWx(std::string_view text);
std::string FromWx(const wxString& text);

/// What somebody typed into the field, without the blanks around it that come along when it is pasted.
std::string GetTyped(const wxTextEntry& field);

/// What is shown for a fixed text of the program: its translation, else the text itself.
wxString Translated(std::string_view text);

/// The text in lines that are no wider than `width` pixels in the window's font. Texts without blanks are
/// broken too: long paths between characters, other scripts by their own rules.
wxString WrapText(const wxWindow& window, const wxString& text, int width);
