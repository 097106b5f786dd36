#pragma once

#include <wx/event.h>
#include <wx/timer.h>

#include <functional>

class wxWindow;

/// Tells when a window in which one types has lost the focus. Where the toolkit reports that, the desktop may
/// only have taken the keyboard for a moment, because another layout was chosen or the volume turned: typing
/// goes on then.
class FocusLoss : public wxEvtHandler
{
public:
    FocusLoss(wxWindow& window, std::function<void()> lost);

private:
    void OnFocus(wxFocusEvent& event);
    void OnFocusLost(wxFocusEvent& event);
    void Check();

    wxWindow& window;
    const std::function<void()> lost;
    wxTimer lent; ///< runs until the desktop gives the keyboard back
};
