#pragma once

#include <string>

/// Which of the log-in servers is used: the service's own two or two alternate ones, and of these the first
/// or the second.
struct LoginServerSelection {
    bool usingDefaultServers = true;
    bool accountLogin = true; ///< false for a guest's log-in
    bool usePrimary = true;   ///< turned off for a second attempt; not stored
    std::string primaryAlternateServer;
    std::string secondaryAlternateServer;
    std::string defaultServers[2]; ///< the service's own hosts

    /// The host that is current by the flags above, even when it is empty.
    const std::string& GetDefaultLoginServerHost() const;
    /// Another host is left to try when the first one has failed.
    bool HasSecondServer() const;

    bool operator==(const LoginServerSelection&) const = default;
};
