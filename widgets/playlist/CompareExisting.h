#pragma once

#include "common/annotations/MovieIndex.h"
#include "widgets/boxes/QuorvaneDialog.h"

class MovieGrid;
class SessionFrame;

/// Asks for the item that is to be shown beside another one. It changes nothing itself.
class CompareExisting : public QuorvaneDialog
{
public:
    CompareExisting(wxWindow* parent, SessionFrame& frame, MovieIndex left);

    /// After ShowModal has given wxID_OK. The item may have left the session meanwhile.
    MovieIndex GetChosenMovie() const;

private:
    void OnSelectionChanged();

    MovieGrid* list;
    wxButton* compare;
};
