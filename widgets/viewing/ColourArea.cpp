#include "widgets/viewing/ColourArea.h"

#include <wx/bitmap.h>
#include <wx/dcclient.h>
#include <wx/graphics.h>

#include <utility>

ColourArea::ColourArea(wxWindow* parent, int side, Picked picked, long border)
    : wxWindow(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, border), picked(std::move(picked))
{
    SetMinClientSize(wxSize(side, side));
    Bind(wxEVT_PAINT, &ColourArea::OnPaint, this);
    for (const auto& type : {wxEVT_LEFT_DOWN, wxEVT_LEFT_DCLICK, wxEVT_MOTION, wxEVT_LEFT_UP})
        Bind(type, &ColourArea::OnMouse, this);
    // The drag ends with the capture. The toolkit only insists that somebody listens.
    Bind(wxEVT_MOUSE_CAPTURE_LOST, [](wxMouseCaptureLostEvent&) {});
}

void ColourArea::SetColour(Hsv chosen)
{
    colour = chosen;
    Refresh();
}

void ColourArea::OnPaint(wxPaintEvent&)
{
    wxPaintDC dc(this);
    // The graphics context enlarges smoothly on a screen of double scale.
    const wxImage picture = GetPicture(colour);
    dc.GetGraphicsContext()->DrawBitmap(wxBitmap(picture), 0, 0, picture.GetWidth(), picture.GetHeight());
    dc.SetPen(*wxBLACK_PEN);
    dc.SetBrush(*wxWHITE_BRUSH);
    dc.DrawRectangle(GetMarkerPlace(colour), wxSize(3, 3));
}

void ColourArea::OnMouse(wxMouseEvent& event)
{
    if ((event.LeftDown() || event.LeftDClick()) && !HasCapture())
        CaptureMouse();
    if (!HasCapture())
        return;
    if (event.LeftUp())
        ReleaseMouse();
    picked(GetColourAt(event.GetPosition(), colour));
}
