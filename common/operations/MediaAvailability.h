// Who in the session has the media of an item. GUI thread. Without an item (MovieIndex_Invalid) everybody has
// it.
#pragma once

#include "common/annotations/MovieIndex.h"

#include <set>
#include <string>
#include <vector>

class SessionController;
class SessionState;
struct SessionParticipant;

bool HasUserLocatedMovie(const SessionState& state, const std::string& userId, MovieIndex movie);
int CountParticipantsWithoutMovie(const SessionState& state, MovieIndex movie);
/// In the order of their user ids.
std::vector<SessionParticipant> GetParticipantsWithoutMovie(const SessionState& state,
                                                            const std::set<std::string>& located);

/// Everybody is told whether this user has the item's media, if they believe something else.
void TellWhetherHere(SessionController& controller, MovieIndex movie);
/// This user has it where the others have theirs, though nobody has opened it here yet.
void TellThatSeen(SessionController& controller, MovieIndex movie);

std::string GetMissingMediaText(const SessionState& state, MovieIndex movie);    ///< names those who lack it
std::string GetLocationSummaryText(const SessionState& state, MovieIndex movie); ///< counts them
