#pragma once

#include <wx/textctrl.h>

#include <climits>
#include <functional>
#include <string>

/// A field for a text of several lines that Enter finishes; Alt+Enter breaks the line. Of what is typed or
/// pasted it takes as much as fits, and beeps for the rest.
class MultiLineInput : public wxTextCtrl
{
public:
    MultiLineInput(wxWindow* parent, int id, int mostCharacters = INT_MAX,
                   const wxSize& size = wxDefaultSize);
    ~MultiLineInput() override;

    std::function<void()> entered;

    std::string GetText() const;
    /// Raises no event and cuts nothing off. The caret stays where it is when the text is the same.
    void ShowText(const std::string& text);

private:
    const int mostCharacters;
    bool limited = true;
};
