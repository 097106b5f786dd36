#pragma once

#include <wx/choice.h>

/// A choice that also posts wxEVT_BUTTON with its id when it is pressed; its list opens as usual.
class ClickableChoice : public wxChoice
{
public:
    ClickableChoice(wxWindow* parent, int id, const wxArrayString& choices,
                    const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize);
};
