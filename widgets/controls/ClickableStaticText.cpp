#include "widgets/controls/ClickableStaticText.h"

#include "widgets/controls/Theme.h"

#include <wx/dcclient.h>
#include <wx/renderer.h>
#include <wx/settings.h>
#include <wx/stattext.h>

namespace
{

wxColour GetPressedColour(const wxColour& colour, const wxColour& ground)
{
    return Mix(colour, IsDark(ground) ? *wxWHITE : *wxBLACK, 0.75);
}

} // namespace

ClickableStaticText::ClickableStaticText(wxWindow* parent, int id, const wxString& label, Kind kind,
                                         const wxPoint& position, const wxSize& size, long style)
    : wxControl(parent, id, position, size, style | wxBORDER_NONE), kind(kind)
{
    if (kind == Kind::Link)
        SetCursor(wxCURSOR_HAND);
    Bind(wxEVT_PAINT, &ClickableStaticText::OnPaint, this);
    Bind(wxEVT_LEFT_DOWN, [this](wxMouseEvent&) { Press(); });
    Bind(wxEVT_LEFT_DCLICK, [this](wxMouseEvent&) { Press(); });
    Bind(wxEVT_ENTER_WINDOW, [this](wxMouseEvent&) { Hover(true); });
    Bind(wxEVT_LEAVE_WINDOW, [this](wxMouseEvent&) { Hover(false); });
    Bind(wxEVT_KEY_DOWN, &ClickableStaticText::OnKeyDown, this);
    const auto repaint = [this](wxFocusEvent& event) {
        Refresh();
        event.Skip();
    };
    Bind(wxEVT_SET_FOCUS, repaint);
    Bind(wxEVT_KILL_FOCUS, repaint);
    feedback.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { Refresh(); });
    SetLabelText(label);
    SetInitialSize(size);
}

void ClickableStaticText::SetLabel(const wxString& label)
{
    if (label == GetLabel())
        return;
    wxControl::SetLabel(label);
    InvalidateBestSize();
    if (!HasFlag(wxST_NO_AUTORESIZE))
        SetSize(GetBestSize());
    Refresh();
}

bool ClickableStaticText::SetFont(const wxFont& font)
{
    if (!wxControl::SetFont(font))
        return false;
    InvalidateBestSize();
    if (!HasFlag(wxST_NO_AUTORESIZE))
        SetInitialSize();
    Refresh();
    return true;
}

wxSize ClickableStaticText::DoGetBestClientSize() const
{
    wxClientDC dc(const_cast<ClickableStaticText*>(this));
    dc.SetFont(GetFont());
    return dc.GetMultiLineTextExtent(GetLabelText());
}

void ClickableStaticText::OnPaint(wxPaintEvent&)
{
    wxPaintDC dc(this);
    wxFont font = GetFont();
    font.SetUnderlined(underlined);
    dc.SetFont(font);
    const wxColour ground = GetGround(*this);
    const wxColour colour = IsEnabled() ? ReadableOn(ground, GetForegroundColour())
                                        : wxSystemSettings::GetColour(wxSYS_COLOUR_GRAYTEXT);
    dc.SetTextForeground(feedback.IsRunning() ? GetPressedColour(colour, ground) : colour);
    const wxRect room(GetClientSize());
    dc.DrawLabel(GetLabelText(), room, GetWindowStyle() & wxALIGN_MASK);
    if (HasFocus())
        wxRendererNative::Get().DrawFocusRect(this, dc, room);
}

void ClickableStaticText::OnKeyDown(wxKeyEvent& event)
{
    const int key = event.GetKeyCode();
    if (key == WXK_SPACE || key == WXK_RETURN || key == WXK_NUMPAD_ENTER)
        Press();
    else
        event.Skip();
}

void ClickableStaticText::Press()
{
    auto* click = new wxCommandEvent(wxEVT_BUTTON, GetId());
    click->SetEventObject(this);
    GetEventHandler()->QueueEvent(click);
    feedback.StartOnce(500);
    Refresh();
}

void ClickableStaticText::Hover(bool inside)
{
    underlined = inside && kind == Kind::Link;
    Refresh();
}
