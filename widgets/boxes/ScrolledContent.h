#pragma once

#include <wx/scrolwin.h>

/// What a dialog holds when it may be higher than a screen. Put it into the dialog's column so that it takes
/// all the room there, and call FitDialog when it is filled and whenever its height has changed.
class ScrolledContent : public wxScrolledWindow
{
public:
    explicit ScrolledContent(wxWindow* dialog);

    /// On a low screen the content scrolls, also with the wheel over a slider, and a dialog that has grown
    /// moves up.
    void FitDialog();
};
