#include "widgets/controls/ClickableChoice.h"

ClickableChoice::ClickableChoice(wxWindow* parent, int id, const wxArrayString& choices,
                                 const wxPoint& position, const wxSize& size)
    : wxChoice(parent, id, position, size, choices)
{
    Bind(wxEVT_LEFT_DOWN, [this](wxMouseEvent& event) {
        GetEventHandler()->QueueEvent(new wxCommandEvent(wxEVT_BUTTON, GetId()));
        event.Skip();
    });
}
