#pragma once

#include <wx/textctrl.h>

#include <climits>
#include <functional>
#include <string>
#include <vector>

/// A field for a text of several lines that Enter finishes; Alt+Enter breaks the line. Of what is typed or
/// pasted it takes as much as fits, and beeps for the rest. Ctrl+Z and Ctrl+Shift+Z undo and redo what was
/// typed since ShowText, which the toolkit's own field can't.
class MultiLineInput : public wxTextCtrl
{
public:
    MultiLineInput(wxWindow* parent, int id, int mostCharacters = INT_MAX,
                   const wxSize& size = wxDefaultSize);
    ~MultiLineInput() override;

    std::function<void()> entered;
    wxString hint; ///< what the field is for. It is shown as long as nothing is typed

    std::string GetText() const;
    /// Raises no event and cuts nothing off. The caret stays where it is when the text is the same.
    void ShowText(const std::string& text);

private:
    void KeepStep();
    void ShowStep(size_t number);

    const int mostCharacters;
    bool limited = true;
    bool isComposing = false;                ///< an input method shows the beginning of a word
    std::vector<wxString> steps{wxString()}; ///< the texts to go back and forth between
    size_t step = 0;                         ///< the one that is shown
};
