#pragma once

#include <string>

class wxTextCtrl;
class wxWindow;

/// A field that shows one of the program's legal texts, by its path among the embedded files, to be read and
/// scrolled with mouse and keyboard.
wxTextCtrl* MakeLegalText(wxWindow* parent, const std::string& path);
