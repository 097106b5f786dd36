#include "widgets/controls/FocusAwareTextCtrl.h"

FocusAwareTextCtrl::FocusAwareTextCtrl(wxWindow* parent, int id, const wxString& text,
                                       const wxPoint& position, const wxSize& size, long style)
    : wxTextCtrl(parent, id, text, position, size, style)
{
    const auto report = [this](wxFocusEvent& event) {
        auto* changed = new wxCommandEvent(wxEVT_TEXT, GetId());
        changed->SetEventObject(this);
        GetEventHandler()->QueueEvent(changed);
        event.Skip();
    };
    Bind(wxEVT_SET_FOCUS, report);
    Bind(wxEVT_KILL_FOCUS, report);
}
