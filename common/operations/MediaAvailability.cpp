#include "common/operations/MediaAvailability.h"

#include "common/foundations/Log.h"
#include "common/operations/SessionController.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"

namespace
{

struct Availability {
    std::set<std::string> located;
    bool isHere = false; ///< this client has a file
};

Availability GetAvailability(const SessionState& state, MovieIndex movie)
{
    const LockedEntry item = state.playList.GetLockedEntry(movie);
    if (!CHECK_THAT(item))
        return {};
    const std::set<std::string>& located = item->usersWhoHaveLocatedThis;
    return {located, !item->fullPathFileName.empty() || located.contains(state.ownUserId.Copy())};
}

} // namespace

bool HasUserLocatedMovie(const SessionState& state, const std::string& userId, MovieIndex movie)
{
    return movie == MovieIndex_Invalid || GetAvailability(state, movie).located.contains(userId);
}

int CountParticipantsWithoutMovie(const SessionState& state, MovieIndex movie)
{
    return movie == MovieIndex_Invalid
               ? 0
               : static_cast<int>(
                     GetParticipantsWithoutMovie(state, GetAvailability(state, movie).located).size());
}

std::vector<SessionParticipant> GetParticipantsWithoutMovie(const SessionState& state,
                                                            const std::set<std::string>& located)
{
    const bool isAlone = !state.IsRoomOpen(); // nobody hears any more who has what
    const std::string ownUserId = state.ownUserId.Copy();
    std::vector<SessionParticipant> missing;
    for (const auto& [userId, participant] : state.participants)
        if (!located.contains(userId) && (!isAlone || userId == ownUserId))
            missing.push_back(participant);
    return missing;
}

static void TellWhetherHere(SessionController& controller, MovieIndex movie, bool isSeen)
{
    SessionState& state = *controller.GetState();
    bool isHere = false, isToldHere = false;
    const auto note = [&, own = state.ownUserId.Copy()](MovieListEntry& item) {
        isHere = isSeen || !item.LacksMedia();
        isToldHere = item.usersWhoHaveLocatedThis.contains(own);
        if (isHere)
            item.usersWhoHaveLocatedThis.insert(own);
        else
            item.usersWhoHaveLocatedThis.erase(own);
    };
    state.playList.ChangeEntry(movie, note, EntryChange::Incidental);
    if (isHere && !isToldHere)
        controller.GetSender().SendMovieLocated(controller.GetSessionAddress(), movie);
    else if (!isHere && isToldHere)
        controller.GetSender().SendMovieUnlocated(controller.GetSessionAddress(), movie);
}

void TellWhetherHere(SessionController& controller, MovieIndex movie)
{
    TellWhetherHere(controller, movie, false);
}

void TellThatSeen(SessionController& controller, MovieIndex movie)
{
    TellWhetherHere(controller, movie, true);
}

std::string GetMissingMediaText(const SessionState& state, MovieIndex movie)
{
    if (state.IsOffline())
        return "";
    const std::string ownUserId = state.ownUserId.Copy();
    const Availability availability = GetAvailability(state, movie);
    std::vector<std::string> names; // this user first, then against the order of the user ids
    bool isOwnMissing = !availability.isHere;
    for (const SessionParticipant& participant : GetParticipantsWithoutMovie(state, availability.located))
        if (participant.userName == ownUserId)
            isOwnMissing = true;
        else
            names.insert(names.begin(), state.GetParticipantLabel(participant, ownUserId));
    if (isOwnMissing)
        names.insert(names.begin(), "You");

    switch (names.size()) {
    case 0:
        return "All located.";
    case 1:
        return names[0] + (isOwnMissing ? " are" : " is") + " missing this media file.";
    case 2:
        return names[0] + " and " + names[1] + " are missing this media file.";
    case 3:
        return names[0] + ", " + names[1] + " and " + names[2] + " are missing this media file.";
    default:
        return (names.size() == state.participants.size() ? std::string("Everyone is")
                                                          : std::to_string(names.size()) + " people are") +
               " missing this media file.";
    }
}

std::string GetLocationSummaryText(const SessionState& state, MovieIndex movie)
{
    if (!GetAvailability(state, movie).isHere)
        return "You are missing this media file.";
    const int missing = CountParticipantsWithoutMovie(state, movie);
    if (missing == 0)
        return "All participants have located this media file.";
    if (missing == 1)
        return "One participant has not located this media file.";
    return std::to_string(missing) + " participants have not located this media file.";
}
