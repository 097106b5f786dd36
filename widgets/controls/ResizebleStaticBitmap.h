#pragma once

#include <wx/bitmap.h>
#include <wx/image.h>
#include <wx/timer.h>
#include <wx/window.h>

/// A picture that is shown as large as fits, its ratio kept, in the middle of the control. While the control
/// is resized it scales fast, and half a second later once more in high quality.
class ResizebleStaticBitmap : public wxWindow
{
public:
    /// With the default size the control is as large as the bitmap.
    ResizebleStaticBitmap(wxWindow* parent, int id, const wxBitmap& bitmap = wxBitmap(),
                          const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                          long style = 0);

    void SetImage(const wxImage& image);
    void SetScaleQuality(int quality); ///< 0 normal, anything else high
    void RescaleToSize(const wxSize& size);

    /// Set before the picture: a black margin in place of the window's background.
    bool opaque = false;

    bool AcceptsFocus() const override { return false; }

protected:
    wxSize DoGetBestClientSize() const override;

private:
    void OnPaint(wxPaintEvent& event);
    void Rescale();

    wxImage source;
    wxBitmap scaled;
    wxSize area;
    int quality = 0;
    wxTimer refine;
};
