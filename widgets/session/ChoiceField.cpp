#include "widgets/session/ChoiceField.h"

#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Theme.h"

#include <wx/control.h>
#include <wx/dcbuffer.h>
#include <wx/settings.h>

namespace
{

constexpr int padding = 6;

} // namespace

ChoiceField::ChoiceField(wxWindow* parent, int id, const wxSize& size)
    : wxWindow(parent, id, wxDefaultPosition, size, wxBORDER_NONE | wxFULL_REPAINT_ON_RESIZE),
      arrow(ResourceBase::BitmapFromResource("../Images/Selector.png"))
{
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    SetMinSize(size);
    Bind(wxEVT_PAINT, &ChoiceField::OnPaint, this);
    Bind(wxEVT_ENTER_WINDOW, [this](wxMouseEvent&) { Hover(true); });
    Bind(wxEVT_LEAVE_WINDOW, [this](wxMouseEvent&) { Hover(false); });
    Bind(wxEVT_LEFT_UP, [this](wxMouseEvent&) {
        Hover(false); // the menu takes the pointer, and its leaving is never told
        auto* press = new wxCommandEvent(wxEVT_BUTTON, GetId());
        press->SetEventObject(this);
        GetEventHandler()->QueueEvent(press); // a menu must not open inside a mouse event
    });
}

void ChoiceField::SetText(const wxString& changed)
{
    if (text == changed)
        return;
    text = changed;
    SetToolTip(text);
    Refresh();
}

void ChoiceField::SetPicture(const wxBitmap& changed)
{
    picture = changed;
    Refresh();
}

void ChoiceField::DoEnable(bool enable)
{
    wxWindow::DoEnable(enable);
    hovered = false;
    Refresh();
}

void ChoiceField::Hover(bool inside)
{
    hovered = inside && IsEnabled();
    Refresh();
}

void ChoiceField::OnPaint(wxPaintEvent&)
{
    wxAutoBufferedPaintDC dc(this);
    const wxColour ground = GetGround(*this);
    const wxColour ink =
        wxSystemSettings::GetColour(IsEnabled() ? wxSYS_COLOUR_BTNTEXT : wxSYS_COLOUR_GRAYTEXT);
    dc.SetBackground(ground);
    dc.Clear();
    const wxSize size = GetClientSize();
    dc.SetPen(Mix(ground, ink, IsEnabled() ? 0.3 : 0.15));
    const double lighter = IsDark(ground) ? (hovered ? 0.14 : 0.06) : (hovered ? 0.9 : 0.5);
    dc.SetBrush(Mix(ground, *wxWHITE, lighter));
    dc.DrawRoundedRectangle(0, 0, size.x, size.y, 3);

    arrow = ResourceBase::InCurrentTheme(arrow);
    picture = ResourceBase::InCurrentTheme(picture);
    const int arrowLeft = size.x - padding - arrow.GetLogicalSize().x;
    dc.DrawBitmap(IsEnabled() ? arrow : arrow.ConvertToDisabled(), arrowLeft,
                  (size.y - arrow.GetLogicalSize().y) / 2);
    if (picture.IsOk()) {
        dc.DrawBitmap(IsEnabled() ? picture : picture.ConvertToDisabled(), padding,
                      (size.y - picture.GetLogicalSize().y) / 2);
        return;
    }
    dc.SetFont(GetFont());
    dc.SetTextForeground(ink);
    const wxString shown = wxControl::Ellipsize(text, dc, wxELLIPSIZE_MIDDLE, arrowLeft - 2 * padding);
    dc.DrawText(shown, padding, (size.y - dc.GetCharHeight()) / 2);
}
