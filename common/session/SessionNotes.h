// Notes stay with the user who typed them, so whatever throws them away has to ask first.
#pragma once

#include "common/annotations/MovieIndex.h"

#include <string>

class SessionState;

/// It has an item or a note on the session: something that is worth a file.
bool HasItemsOrNote(SessionState& state);

/// The item's own note and those on its frames as one plain text. Empty when nothing was written.
std::string ListNotes(SessionState& state, MovieIndex movie);
