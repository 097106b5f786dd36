#pragma once

#include "common/annotations/MovieIndex.h"

#include <string>
#include <vector>

class SessionController;
class SessionState;
struct SequenceMember;
struct SequenceParts;

/// The films that a sequence with this file name plays. Members without a file are looked for, without
/// asking the user. Empty while one is missing or still being downloaded. GUI thread.
std::vector<SequenceMember> FindSequenceMembers(SessionController& controller, const std::string& fileName);
/// How the names of sequences tell the item (OrderedMovieList::GetNameInSequences). Of two with one
/// file name that begin alike, the later one is read whole for that. Empty when it can't be, or the user does
/// not want to wait. GUI thread.
std::string NameSequenceMember(SessionController& controller, MovieIndex movie);
/// What a sequence with this file name plays, also when its films are missing here. Empty when the length of
/// one is not known.
SequenceParts GetSequenceParts(const SessionState& state, const std::string& fileName);
/// Before the sequence is opened: notes these films in the item. False when there are none: the sequence is
/// missing then.
bool UpdateSequenceMembers(SessionController& controller, MovieIndex sequence);
