#pragma once

#include <wx/control.h>
#include <wx/timer.h>

/// A text that acts as a button: a press posts wxEVT_BUTTON with its id and stresses the text for half a
/// second. Its foreground colour is the one for light ground, and follows the theme. As a link it also has
/// the hand pointer, is underlined under the pointer, and can be reached and pressed by keyboard.
class ClickableStaticText : public wxControl
{
public:
    enum class Kind { Text, Link };

    /// Styles: wxALIGN_RIGHT, wxALIGN_CENTRE_HORIZONTAL, wxST_NO_AUTORESIZE.
    ClickableStaticText(wxWindow* parent, int id, const wxString& label, Kind kind = Kind::Link,
                        const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                        long style = 0);

    void SetLabel(const wxString& label) override; ///< "&" stands for itself
    bool SetFont(const wxFont& font) override;

    bool AcceptsFocus() const override { return false; }
    bool AcceptsFocusFromKeyboard() const override { return kind == Kind::Link && IsThisEnabled(); }

protected:
    wxSize DoGetBestClientSize() const override;

private:
    void OnPaint(wxPaintEvent& event);
    void OnKeyDown(wxKeyEvent& event);
    void Press();
    void Hover(bool inside);

    const Kind kind;
    wxTimer feedback; ///< runs while the text is stressed
    bool underlined = false;
};
