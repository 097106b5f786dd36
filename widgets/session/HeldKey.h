#pragma once

#include <wx/eventfilter.h>

class wxKeyEvent;

/// Tells a key that is held down from one that is pressed again: the toolkit leaves its own sign of that
/// undefined for the events that shortcuts come by.
class HeldKey : private wxEventFilter
{
public:
    HeldKey();
    ~HeldKey() override;

    /// Once for each press: true when the key was not let go since the last one.
    bool Press(const wxKeyEvent& event);

private:
    int FilterEvent(wxEvent& event) override;

    int key = 0;
};
