// Who in the session has the media of an item. GUI thread. Without an item (-1) everybody has it.
#pragma once

#include <set>
#include <string>
#include <vector>

class SessionState;
struct SessionParticipant;

bool HasUserLocatedMovie(const SessionState& state, const std::string& userId, int movie);
int CountParticipantsWithoutMovie(const SessionState& state, int movie);
bool AllParticipantsLocatedMovie(const SessionState& state, int movie);
/// In the order of their user ids.
std::vector<SessionParticipant> GetParticipantsWithoutMovie(const SessionState& state,
                                                            const std::set<std::string>& located);

std::string GetMissingMediaText(const SessionState& state, int movie);    ///< names those who lack it
std::string GetLocationSummaryText(const SessionState& state, int movie); ///< counts them
