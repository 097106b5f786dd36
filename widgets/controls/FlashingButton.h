#pragma once

#include <wx/bmpbuttn.h>
#include <wx/timer.h>

/// A button with a picture that can alternate with a second one to call for attention.
class FlashingButton : public wxBitmapButton
{
public:
    FlashingButton(wxWindow* parent, int id, const wxBitmap& bitmap,
                   const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                   long style = 0);

    /// To be called before the first StartFlashing; the picture that is shown stays until then.
    void SetFlashBitmaps(const wxBitmap& first, const wxBitmap& second, int periodInMs);
    void StartFlashing(); ///< nothing when it flashes already
    void StopFlashing();  ///< the first picture stays

private:
    void OnTick();

    wxBitmap first, second;
    int period = 200;
    bool showSecond = false; ///< at the next tick
    wxTimer timer;
};
