#pragma once

#include "widgets/viewing/Hsv.h"

#include <wx/image.h>
#include <wx/window.h>

#include <functional>

/// A square picture of colours, in which the user picks one by pressing or dragging. A marker shows the
/// chosen one.
class ColourArea : public wxWindow
{
public:
    using Picked = std::function<void(Hsv)>;

    void SetColour(Hsv chosen);
    bool AcceptsFocus() const override { return false; }

protected:
    ColourArea(wxWindow* parent, int side, Picked picked, long border);

    virtual wxImage GetPicture(Hsv chosen) const = 0;
    virtual wxPoint GetMarkerPlace(Hsv chosen) const = 0;         ///< its upper left corner
    virtual Hsv GetColourAt(wxPoint place, Hsv chosen) const = 0; ///< also beyond the edges

private:
    void OnPaint(wxPaintEvent& event);
    void OnMouse(wxMouseEvent& event);

    const Picked picked;
    Hsv colour;
};
