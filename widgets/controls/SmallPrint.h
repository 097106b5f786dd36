#pragma once

#include <string_view>

class wxStaticText;
class wxWindow;

/// A remark in small letters, translated, in lines of at most `width` pixels at 96 dots per inch.
wxStaticText* MakeSmallPrint(wxWindow* parent, std::string_view text, int width);
