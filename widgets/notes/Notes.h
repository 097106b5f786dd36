// Reading and writing the notes that the user types. They stay with this user: nothing is sent.
#pragma once

#include "common/annotations/MovieIndex.h"

#include <string>

class SessionState;

/// What a note is about: a frame of an item; without a frame the item; without an item the session.
struct NoteTarget {
    MovieIndex movie;
    int frame = -1;

    bool operator==(const NoteTarget&) const = default;
};

std::string GetNoteText(SessionState& state, const NoteTarget& target);

/// Stores the text without the white space at its end, and marks the session as unsaved. A frame's note keeps
/// its author and its picture. Nothing happens when the note says that already, or when the item has left the
/// session.
void StoreNoteText(SessionState& state, const NoteTarget& target, const std::string& text);
