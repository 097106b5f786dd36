#include "common/transfer/ServerVisit.h"

#include <chrono>
#include <map>
#include <mutex>
#include <optional>

namespace
{
using Clock = std::chrono::steady_clock;
}

struct ServerVisit::Door {
    std::mutex mutex;
    std::optional<UserPassword> accepted; ///< the last log-in that the server has not refused
    const ServerVisit* trial = nullptr;   ///< who is trying another one
    int visits = 0;
    int room = 0; ///< for so many visits, until then
    Clock::time_point roomUntil;
    Clock::time_point lastEnd; ///< of a visit

    bool IsOpenFor(const UserPassword& login) const
    {
        constexpr std::chrono::seconds untilNoticed(1); // by the server: that somebody has left
        const Clock::time_point now = Clock::now();
        const bool isFull = now < roomUntil && (visits >= room || now < lastEnd + untilNoticed);
        return !isFull && (!trial || accepted == login);
    }
};

/// It stays for the rest of the run.
ServerVisit::Door& ServerVisit::FindDoor(const std::string& server)
{
    static std::mutex& mutex = *new std::mutex;
    static auto& doors = *new std::map<std::string, Door>;
    const std::lock_guard lock(mutex);
    return doors[server];
}

bool ServerVisit::IsWelcome(const std::string& server, const UserPassword& login)
{
    Door& door = FindDoor(server);
    const std::lock_guard lock(door.mutex);
    return door.IsOpenFor(login);
}

ServerVisit::ServerVisit(const std::string& server, const UserPassword& login) : door(FindDoor(server))
{
    const std::lock_guard lock(door.mutex);
    hasPlace = door.IsOpenFor(login);
    if (!hasPlace)
        return;
    ++door.visits;
    if (door.accepted != login)
        door.trial = this;
}

ServerVisit::~ServerVisit()
{
    const std::lock_guard lock(door.mutex);
    if (hasPlace) {
        --door.visits;
        door.lastEnd = Clock::now();
    }
    if (door.trial == this)
        door.trial = nullptr;
}

void ServerVisit::TellAccepted(const UserPassword& login)
{
    const std::lock_guard lock(door.mutex);
    door.accepted = login;
    if (door.trial == this)
        door.trial = nullptr;
}

bool ServerVisit::TellRefused(const UserPassword& login)
{
    const std::lock_guard lock(door.mutex);
    if (door.accepted == login)
        door.accepted.reset();
    if (!door.trial)
        door.trial = this;
    return door.trial == this;
}

void ServerVisit::TellFull()
{
    constexpr std::chrono::seconds tryAgain(10);
    const std::lock_guard lock(door.mutex);
    door.room = door.visits - 1;
    door.roomUntil = Clock::now() + tryAgain;
}
