#include "widgets/controls/QuorvaneSlider.h"

#include "widgets/controls/Theme.h"

#include <wx/dcbuffer.h>

#include <algorithm>
#include <cstdint>

namespace
{

struct Colours {
    wxColour selection, groove, outline, boundary, drawing, playhead;
};

Colours GetColours(const wxColour& ground, bool enabled)
{
    if (IsDark(ground)) {
        return {enabled ? wxColour(104, 104, 84) : wxColour(84, 84, 84),
                enabled ? wxColour(66, 66, 56) : wxColour(64, 64, 64),
                {125, 130, 108},
                {255, 130, 120},
                {222, 228, 180},
                *wxWHITE};
    }
    return {enabled ? wxColour(192, 192, 166) : wxColour(153, 153, 153),
            enabled ? wxColour(153, 153, 133) : wxColour(128, 128, 128),
            {140, 145, 120},
            {150, 31, 23},
            {89, 94, 69},
            *wxBLACK};
}

/// A triangle over a stem. Rectangles, since lines end in half pixels.
void DrawPlayhead(wxDC& dc, int x)
{
    for (int row = 0; row < 5; ++row)
        dc.DrawRectangle(x - 5 + row, row, 11 - 2 * row, 1);
    dc.DrawRectangle(x, 4, 1, 9);
}

} // namespace

QuorvaneSlider::QuorvaneSlider(wxWindow* parent, int id, const wxPoint& position, const wxSize& size)
    : wxWindow(parent, id, position, size, wxFULL_REPAINT_ON_RESIZE | wxBORDER_NONE)
{
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    Bind(wxEVT_PAINT, &QuorvaneSlider::OnPaint, this);
    const auto press = [this](wxMouseEvent& event) {
        if (!IsEnabled() || dragging)
            return;
        CaptureMouse();
        dragging = true;
        Seek(event.GetX());
        if (dragged)
            dragged(Drag::Press);
    };
    Bind(wxEVT_LEFT_DOWN, press);
    Bind(wxEVT_LEFT_DCLICK, press);
    Bind(wxEVT_MOTION, [this](wxMouseEvent& event) {
        if (!dragging)
            return;
        Seek(event.GetX());
        if (dragged)
            dragged(Drag::Move);
    });
    Bind(wxEVT_LEFT_UP, [this](wxMouseEvent& event) {
        if (!dragging)
            return;
        Seek(event.GetX());
        EndDrag();
    });
    // A box that opens meanwhile takes the mouse away, and no release follows.
    Bind(wxEVT_MOUSE_CAPTURE_LOST, [this](wxMouseCaptureLostEvent&) { EndDrag(); });
}

QuorvaneSlider::~QuorvaneSlider()
{
    if (HasCapture())
        ReleaseMouse();
}

void QuorvaneSlider::DoEnable(bool enable)
{
    wxWindow::DoEnable(enable);
    if (!enable)
        EndDrag(); // the mouse's release would no longer come
    Refresh(false);
}

void QuorvaneSlider::EndDrag()
{
    if (!dragging)
        return;
    dragging = false;
    if (HasCapture())
        ReleaseMouse();
    if (dragged)
        dragged(Drag::Release);
}

template <class Value> void QuorvaneSlider::Change(Value& member, Value changed)
{
    if (member == changed)
        return;
    member = std::move(changed);
    Refresh(false);
}

void QuorvaneSlider::SetRange(int newMinimum, int newMaximum)
{
    Change(minimum, newMinimum);
    Change(maximum, newMaximum);
}

void QuorvaneSlider::SetSelection(int start, int end)
{
    Change(selectionStart, start);
    Change(selectionEnd, end);
}

void QuorvaneSlider::SetPlayRangeOnly(bool only)
{
    Change(playRangeOnly, only);
}

void QuorvaneSlider::SetValue(int newValue)
{
    Change(value, std::max(minimum, std::min(newValue, maximum)));
}

void QuorvaneSlider::SetMarks(Marks changed)
{
    Change(marks, std::move(changed));
}

float QuorvaneSlider::GetSpeedAfterDrag(float speed, bool looping) const
{
    const bool atStart = playRangeOnly ? value <= selectionStart : value == minimum;
    const bool atEnd = playRangeOnly ? value >= selectionEnd : value == maximum;
    const bool runsOut = (speed > 0 && atEnd) || (speed < 0 && atStart);
    return runsOut && !looping ? 0 : speed;
}

void QuorvaneSlider::Seek(int x)
{
    const int room = GetClientSize().x - 8;
    if (room < 0)
        return;
    const double share = room == 0 ? 0 : static_cast<double>(std::clamp(x - 4, 0, room)) / room;
    SetValue(static_cast<int>((static_cast<double>(maximum) - minimum) * share + minimum + 0.5));
}

void QuorvaneSlider::OnPaint(wxPaintEvent&)
{
    wxAutoBufferedPaintDC dc(this);
    const int width = GetClientSize().x;
    const Colours colours = GetColours(GetGround(*this), IsEnabled());
    dc.SetBackground(GetParent()->GetBackgroundColour());
    dc.Clear();
    dc.SetPen(colours.outline);
    dc.SetBrush(colours.groove);
    dc.DrawRectangle(5, 3, width - 10, 10);
    const int64_t range = static_cast<int64_t>(maximum) - minimum;
    if (range <= 0)
        return;

    const auto place = [&](int64_t steps) { return static_cast<int>(steps * (width - 11) / range) + 5; };
    const auto mark = [&](int frame, int top, int height) {
        dc.DrawRectangle(place(static_cast<int64_t>(frame) - minimum + 1), top, 1, height);
    };
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(colours.selection);
    if (!playRangeOnly)
        dc.DrawRectangle(6, 4, width - 12, 5);
    const int start = std::max(place(selectionStart - minimum), 6);
    const int end = std::min(place(selectionEnd - minimum), width - 6);
    if (end > start)
        dc.DrawRectangle(start, 4, end - start, 8);

    dc.SetBrush(colours.boundary);
    for (const int frame : marks.boundaries)
        mark(frame, -3, 22);
    dc.SetBrush(colours.drawing);
    for (const int frame : marks.drawings)
        mark(frame, 4, 8);
    dc.SetBrush(colours.playhead);
    DrawPlayhead(dc, std::min(std::max(place(value - minimum), 5), width - 6));
}
