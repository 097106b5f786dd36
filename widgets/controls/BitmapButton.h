#pragma once

#include <wx/bitmap.h>
#include <wx/window.h>

/// A button that is nothing but its picture. Every mouse button presses it, and a release over it posts
/// wxEVT_BUTTON with its id, which travels up to the parent. It never keeps the keyboard focus: whoever
/// presses it goes on with the keys of the window around it.
class BitmapButton : public wxWindow
{
public:
    BitmapButton(wxWindow* parent, int id, const wxBitmap& normal,
                 const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize);

    void SetBitmapSelected(const wxBitmap& bitmap); ///< shown while pressed
    void SetBitmapDisabled(const wxBitmap& bitmap);

    bool AcceptsFocus() const override { return false; }

protected:
    wxSize DoGetBestClientSize() const override;
    void DoEnable(bool enable) override;
    void PostClick();
    void ForgetPress() { held = false; } ///< its release posts nothing

private:
    void OnPaint(wxPaintEvent& event);
    void OnMouseEvent(wxMouseEvent& event);

    wxBitmap normal, selected, disabled;
    bool raised = true;
    bool held = false; ///< the mouse button went down on this button
};
