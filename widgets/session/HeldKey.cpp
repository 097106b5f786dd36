#include "widgets/session/HeldKey.h"

#include <wx/event.h>

#include <utility>

HeldKey::HeldKey()
{
    wxEvtHandler::AddFilter(this);
}

HeldKey::~HeldKey()
{
    wxEvtHandler::RemoveFilter(this);
}

bool HeldKey::Press(const wxKeyEvent& event)
{
    return std::exchange(key, event.GetKeyCode()) == event.GetKeyCode();
}

/// Another program may get the release once no window of this one is active.
int HeldKey::FilterEvent(wxEvent& event)
{
    if (event.GetEventType() == wxEVT_KEY_UP || event.GetEventType() == wxEVT_ACTIVATE)
        key = 0;
    return Event_Skip;
}
