#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

#include <string>
#include <vector>

class MovieGrid;
class SessionFrame;

/// Asks for films that are to join a sequence. It changes nothing itself.
class AddMovietoSequence : public QuorvaneDialog
{
public:
    /// The members that the sequence has already are not offered.
    AddMovietoSequence(wxWindow* parent, SessionFrame& frame, const std::vector<std::string>& members);

    /// After ShowModal has given wxID_OK: the chosen films that are still in the session, as a sequence names
    /// them.
    std::vector<std::string> GetChosenMembers() const;

private:
    SessionFrame& frame;
    MovieGrid* list;
};
