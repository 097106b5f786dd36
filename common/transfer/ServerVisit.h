#pragma once

#include "common/foundations/UserPassword.h"

#include <string>

/// A place at a server for one transfer or listing. Any thread.
///
/// Servers take so many connections and no more, and they lock out who sends a wrong password several times.
/// So nobody comes while a server is full, and a log-in that it has not accepted yet is tried by one at a
/// time.
class ServerVisit
{
public:
    /// `server`: the address that URL::GetServerAddress gives. It is not full, and nobody tries a log-in
    /// there unless this one is known to be good.
    static bool IsWelcome(const std::string& server, const UserPassword& login);

    /// Takes a place if this log-in is welcome now.
    ServerVisit(const std::string& server, const UserPassword& login);
    ~ServerVisit();
    ServerVisit(const ServerVisit&) = delete;
    ServerVisit& operator=(const ServerVisit&) = delete;
    bool HasPlace() const { return hasPlace; }

    /// The server has let us in: others can follow with the same log-in.
    void TellAccepted(const UserPassword& login);
    /// The server has refused the log-in. True when it is up to us to find a better one, and the others wait
    /// for it; false when somebody else is at it.
    bool TellRefused(const UserPassword& login);
    /// The server takes no further connection. One more is tried when another visit ends, or after a while.
    void TellFull();

private:
    struct Door;
    static Door& FindDoor(const std::string& server);

    Door& door;
    bool hasPlace = false;
};
