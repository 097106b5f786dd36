#pragma once

#include <wx/panel.h>

#include <functional>

class wxButton;
class wxStaticText;

/// "Page 3" between two arrows.
class Pager : public wxPanel
{
public:
    /// `turn` gets -1 for the previous page and 1 for the next.
    Pager(wxWindow* parent, std::function<void(int step)> turn);

    void SetPage(int number, bool hasNext); ///< from 1; an arrow that leads nowhere is disabled
    void SetPageOf(int number, int count);  ///< "Page 3/7"

private:
    wxButton* previousPageButton;
    wxStaticText* pageText;
    wxButton* nextPageButton;
};
