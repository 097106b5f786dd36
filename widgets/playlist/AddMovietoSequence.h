#pragma once

#include "common/annotations/MovieIndex.h"
#include "widgets/boxes/QuorvaneDialog.h"

#include <vector>

class MovieGrid;
class SessionFrame;

/// Asks for films that are to join a sequence. It changes nothing itself.
class AddMovietoSequence : public QuorvaneDialog
{
public:
    /// `films`: those that the sequence has already are not offered.
    AddMovietoSequence(wxWindow* parent, SessionFrame& frame, const std::vector<MovieIndex>& films);

    /// After ShowModal has given wxID_OK. The user is told when some have left or could not be read yet.
    std::vector<MovieIndex> GetChosenFilms() const;

private:
    SessionFrame& frame;
    MovieGrid* list;
};
