/*
 * Shows one of three pictures and turns a press with a release inside it into a queued
 * wxEVT_BUTTON. The mouse handler keeps two flags: `raised` only chooses the picture, while `held`
 * decides whether a release counts. It ends with Refresh, and OnPaint then draws what the flags
 * say.
 */
#include "widgets/controls/BitmapButton.h"

#include "widgets/controls/ResourceBase.h"

#include <wx/dcclient.h>
#include <wx/toplevel.h>

BitmapButton::BitmapButton(wxWindow* parent, int id, const wxBitmap& normal, const wxPoint& position,
                           const wxSize& size)
    : wxWindow(parent, id, position, size, wxBORDER_NONE), normal(normal)
{
    Bind(wxEVT_PAINT, &BitmapButton::OnPaint, this);
    // The second press of a quick pair comes as a double click instead of a down event; without
    // those types every other fast click would be lost.
    for (const auto& type :
         {wxEVT_LEFT_DOWN, wxEVT_LEFT_UP, wxEVT_LEFT_DCLICK, wxEVT_MIDDLE_DOWN, wxEVT_MIDDLE_UP,
          wxEVT_MIDDLE_DCLICK, wxEVT_RIGHT_DOWN, wxEVT_RIGHT_UP, wxEVT_RIGHT_DCLICK, wxEVT_LEAVE_WINDOW})
        Bind(type, &BitmapButton::OnMouseEvent, this);
    SetInitialSize(size);
}

void BitmapButton::SetBitmapSelected(const wxBitmap& bitmap)
{
    selected = bitmap;
    Refresh();
}

void BitmapButton::SetBitmapDisabled(const wxBitmap& bitmap)
{
    disabled = bitmap;
    Refresh();
}

void BitmapButton::DoEnable(bool enable)
{
    wxWindow::DoEnable(enable);
    // A press under way is dropped, so its release posts nothing.
    raised = true;
    held = false;
    Refresh();
}

wxSize BitmapButton::DoGetBestClientSize() const
{
    return normal.IsOk() ? normal.GetLogicalSize() : wxSize(16, 16);
}

void BitmapButton::PostClick()
{
    auto* click = new wxCommandEvent(wxEVT_BUTTON, GetId());
    click->SetEventObject(this);
    GetEventHandler()->QueueEvent(click);
}

void BitmapButton::OnPaint(wxPaintEvent&)
{
    wxPaintDC dc(this);
    const wxBitmap bitmap = ResourceBase::InCurrentTheme(!IsEnabled() ? disabled
                                                         : raised     ? normal
                                                                      : selected);
    if (!bitmap.IsOk())
        return;
    const wxSize room = GetSize();
    dc.DrawBitmap(bitmap, (room.x - bitmap.GetLogicalWidth()) / 2, (room.y - bitmap.GetLogicalHeight()) / 2);
}

void BitmapButton::OnMouseEvent(wxMouseEvent& event)
{
    const bool release = event.ButtonUp();
    // Leaving raises the picture but keeps `held`, so a pointer that comes back before the release
    // still clicks. The release is tested before `held` is cleared below.
    raised = release || event.Leaving();
    if (release && held && wxRect(GetSize()).Contains(event.GetPosition()))
        PostClick();
    if (!event.Leaving()) {
        held = !release;
        wxGetTopLevelParent(this)->SetFocus();
    }
    Refresh();
}
