#pragma once

#include "widgets/controls/BitmapButton.h"

#include <wx/timer.h>

/// A BitmapButton that clicks when the left mouse button goes down, and not at its release. While the button
/// is held it clicks again and again: after 300 ms, then after 135, 120, 105 ... down to every 30 ms.
class ContinuousBitmapButton : public BitmapButton
{
public:
    ContinuousBitmapButton(wxWindow* parent, int id, const wxBitmap& normal,
                           const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize);
    ~ContinuousBitmapButton() override;

private:
    void Start();
    void Stop();
    void OnTick();

    wxTimer timer;
    int interval = 0; ///< ticks between two clicks
    int ticksToClick = 0;
};
