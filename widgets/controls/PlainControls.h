// Labels and choices with fixed texts of the program, which are translated here.
#pragma once

#include <initializer_list>
#include <string_view>

class wxChoice;
class wxStaticText;
class wxWindow;

wxStaticText* MakeLabel(wxWindow* parent, std::string_view text); ///< "&" stands for itself

/// The first entry is chosen. The name is what a screen reader calls the control.
wxChoice* MakeChoice(wxWindow* parent, std::string_view name, std::initializer_list<const char*> entries);
