#pragma once

#include "common/annotations/MovieIndex.h"

#include <map>
#include <string>
#include <vector>

class OrderedMovieList;
class SessionController;
class SessionState;
struct MovieListEntry;
struct SequenceMember;
struct SequenceParts;

/// The films that the file name of a sequence means, MovieIndex_Invalid for one that has left the session.
/// `former`: what some items were before, for a name from then. Any thread.
std::vector<MovieIndex> GetSequenceFilms(const OrderedMovieList& playList, const std::string& fileName,
                                         const std::map<MovieIndex, MovieListEntry>& former = {});
/// The films that a sequence with this file name plays. Members without a file are looked for, without
/// asking the user. Empty while one is missing or still being downloaded. GUI thread.
std::vector<SequenceMember> FindSequenceMembers(SessionController& controller, const std::string& fileName);
/// The sequence's name tells these films to everybody, in the place of its present ones. It stays if it means
/// them by what they are now. `former`: some of them, as they were. GUI thread.
void NameSequenceMembers(SessionController& controller, MovieIndex sequence,
                         const std::vector<MovieIndex>& films,
                         const std::map<MovieIndex, MovieListEntry>& former = {});
/// All sequences go on playing the films that they had before these changed, and all get one name for many
/// new films. GUI thread.
void KeepSequenceMembers(SessionController& controller, const std::vector<MovieListEntry>& former);
/// The file of the item's small picture. A sequence whose films are new has that of the first one, until the
/// user has looked at it. Any thread.
std::string GetThumbnailPath(const OrderedMovieList& playList, const MovieListEntry& item);
/// What a sequence with this file name plays, also when its films are missing here. Empty when the length of
/// one is not known.
SequenceParts GetSequenceParts(const SessionState& state, const std::string& fileName);
/// Before the sequence is opened: notes these films in the item. False when there are none: the sequence is
/// missing then.
bool UpdateSequenceMembers(SessionController& controller, MovieIndex sequence);
