#pragma once

#include <wx/bitmap.h>
#include <wx/window.h>

/// A field with what is chosen, a text or a picture, and an arrow beside it. A press posts wxEVT_BUTTON with
/// its id: whoever gets it opens a menu.
class ChoiceField : public wxWindow
{
public:
    ChoiceField(wxWindow* parent, int id, const wxSize& size);

    void SetText(const wxString& text); ///< cut in the middle where it is too long
    void SetPicture(const wxBitmap& picture);

    bool AcceptsFocus() const override { return false; }

protected:
    void DoEnable(bool enable) override;

private:
    void OnPaint(wxPaintEvent& event);
    void Hover(bool inside);

    wxBitmap arrow;
    wxString text;
    wxBitmap picture;
    bool hovered = false;
};
