#include "widgets/session/HeldKey.h"

#include <wx/event.h>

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
    const std::pair<int, int> pressed(event.GetKeyCode(), event.GetUnicodeKey());
    return std::exchange(key, pressed) == pressed;
}

/// Another program may get the release once no window of this one is active.
int HeldKey::FilterEvent(wxEvent& event)
{
    if (event.GetEventType() == wxEVT_KEY_UP || event.GetEventType() == wxEVT_ACTIVATE)
        key.reset();
    return Event_Skip;
}
