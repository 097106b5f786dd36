#pragma once

#include <wx/textctrl.h>

/// A text field that posts wxEVT_TEXT with its id also when it gains or loses the keyboard focus. Receivers
/// read the text and `HasFocus` themselves.
class FocusAwareTextCtrl : public wxTextCtrl
{
public:
    FocusAwareTextCtrl(wxWindow* parent, int id, const wxString& text = wxString(),
                       const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                       long style = 0);
};
