#include "widgets/controls/ResizebleStaticBitmap.h"

#include <wx/dcbuffer.h>

#include <algorithm>

ResizebleStaticBitmap::ResizebleStaticBitmap(wxWindow* parent, int id, const wxBitmap& bitmap,
                                             const wxPoint& position, const wxSize& size, long style)
    : wxWindow(parent, id, position, size, style | wxBORDER_NONE | wxFULL_REPAINT_ON_RESIZE)
{
    if (bitmap.IsOk())
        source = bitmap.ConvertToImage();
    Bind(wxEVT_PAINT, &ResizebleStaticBitmap::OnPaint, this);
    Bind(wxEVT_SIZE, [this](wxSizeEvent& event) {
        quality = 0;
        RescaleToSize(GetClientSize());
        event.Skip();
    });
    refine.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { SetScaleQuality(1); });
    SetInitialSize(size);
    RescaleToSize(GetClientSize());
}

void ResizebleStaticBitmap::SetImage(const wxImage& image)
{
    source = image.IsOk() ? image.Copy() : image;
    area = GetClientSize();
    Rescale();
}

void ResizebleStaticBitmap::SetScaleQuality(int changed)
{
    if ((changed != 0) == (quality != 0))
        return;
    quality = changed;
    Rescale();
}

void ResizebleStaticBitmap::RescaleToSize(const wxSize& size)
{
    if (size == area && scaled.IsOk())
        return;
    area = size;
    Rescale();
}

wxSize ResizebleStaticBitmap::DoGetBestClientSize() const
{
    return source.IsOk() ? source.GetSize() : wxSize(1, 1);
}

void ResizebleStaticBitmap::Rescale()
{
    scaled = wxBitmap();
    refine.Stop();
    Refresh();
    if (!source.IsOk() || area.x <= 0 || area.y <= 0)
        return;
    // Scaled for the screen's own pixels, of which several may make up one of the toolkit's.
    const double density = GetContentScaleFactor();
    const double factor = density * std::min(static_cast<double>(area.x) / source.GetWidth(),
                                             static_cast<double>(area.y) / source.GetHeight());
    const auto side = [factor](int length) { return std::max(1, static_cast<int>(length * factor + 0.5)); };
    scaled = wxBitmap(source.Scale(side(source.GetWidth()), side(source.GetHeight()),
                                   quality ? wxIMAGE_QUALITY_HIGH : wxIMAGE_QUALITY_NORMAL),
                      wxBITMAP_SCREEN_DEPTH, density);
    if (!quality)
        refine.StartOnce(500);
}

void ResizebleStaticBitmap::OnPaint(wxPaintEvent&)
{
    wxPaintDC dc(this);
    if (opaque) {
        dc.SetBackground(*wxBLACK_BRUSH);
        dc.Clear();
    }
    if (!scaled.IsOk())
        return;
    const wxSize room = GetClientSize();
    dc.DrawBitmap(scaled, (room.x - scaled.GetLogicalWidth()) / 2, (room.y - scaled.GetLogicalHeight()) / 2);
}
