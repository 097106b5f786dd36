#include "widgets/controls/ContinuousBitmapButton.h"

#include <algorithm>

ContinuousBitmapButton::ContinuousBitmapButton(wxWindow* parent, int id, const wxBitmap& normal,
                                               const wxPoint& position, const wxSize& size)
    : BitmapButton(parent, id, normal, position, size)
{
    // All of them go on to the plain button.
    const auto start = [this](wxMouseEvent& event) {
        Start();
        event.Skip();
    };
    Bind(wxEVT_LEFT_DOWN, start);
    Bind(wxEVT_LEFT_DCLICK, start);
    Bind(wxEVT_LEFT_UP, [this](wxMouseEvent& event) {
        Stop();
        ForgetPress(); // one press is one step
        event.Skip();
    });
    Bind(wxEVT_MOUSE_CAPTURE_LOST, [this](wxMouseCaptureLostEvent&) { timer.Stop(); });
    timer.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { OnTick(); });
}

ContinuousBitmapButton::~ContinuousBitmapButton()
{
    Stop();
}

void ContinuousBitmapButton::Start()
{
    if (!HasCapture())
        CaptureMouse();
    PostClick();
    interval = 10;
    ticksToClick = 20; // longer than a calm click takes
    timer.Start(15);
}

void ContinuousBitmapButton::Stop()
{
    timer.Stop();
    if (HasCapture())
        ReleaseMouse();
}

void ContinuousBitmapButton::OnTick()
{
    if (!IsEnabled() || !IsShownOnScreen()) {
        Stop();
        return;
    }
    if (--ticksToClick > 0)
        return;
    interval = std::max(interval - 1, 2);
    ticksToClick = interval;
    PostClick();
}
