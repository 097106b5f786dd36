#include "widgets/controls/FlashingButton.h"

#include "widgets/controls/ResourceBase.h"

FlashingButton::FlashingButton(wxWindow* parent, int id, const wxBitmap& bitmap, const wxPoint& position,
                               const wxSize& size, long style)
    : wxBitmapButton(parent, id, bitmap, position, size, style), first(bitmap), second(bitmap)
{
    timer.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { OnTick(); });
}

void FlashingButton::SetFlashBitmaps(const wxBitmap& firstBitmap, const wxBitmap& secondBitmap,
                                     int periodInMs)
{
    first = firstBitmap;
    second = secondBitmap;
    period = periodInMs;
    showSecond = false;
}

void FlashingButton::StartFlashing()
{
    if (!timer.IsRunning())
        timer.Start(period);
}

void FlashingButton::StopFlashing()
{
    if (!timer.IsRunning())
        return;
    timer.Stop();
    SetBitmapLabel(ResourceBase::InCurrentTheme(first));
}

void FlashingButton::OnTick()
{
    SetBitmapLabel(ResourceBase::InCurrentTheme(showSecond ? second : first));
    showSecond = !showSecond;
}
