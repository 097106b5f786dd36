#pragma once

#include "common/connection/LoginServerSelection.h"
#include "common/foundations/ProxySettings.h"

#include <chrono>
#include <string>

/// All that the connection to the session server depends on. It is handed over as a copy, so the thread that
/// logs in never reads the preferences.
struct ConnectionSettings {
    LoginServerSelection servers;
    std::string serviceDomain = "localhost"; ///< the XMPP domain of the session service
    std::string relay;                       ///< the service's HTTP relay, "host" or "host:port" (80)

    bool useTls = true;
    /// Chain and host name of the server's certificate, on every way there.
    bool checkDomainCertificate = true;
    std::string caFile; ///< the certificates that the chain may end in

    bool useProxy = false;    ///< only by way of `localProxy`
    ProxySettings localProxy; ///< the user's own HTTP proxy
    int preferredMethod = 0;  ///< the ConnectMethod that is tried first: the one that worked last

    /// Servers that compress without TLS may agree with their clients on a byte that is XORed with every byte
    /// of the traffic; 0 is plain compression.
    unsigned char compressionMask = 0;
    std::chrono::milliseconds keepAliveInterval{30'000};
    std::chrono::milliseconds answerLimit{30'000}; ///< for each answer up to the entry of a room

    /// The environment variable QUORVANE_LOGIN_SERVER when it exists, else the selected server.
    std::string GetLoginServerHost() const;
    /// QUORVANE_LOGIN_PORT when it holds a number, else 5068 with TLS and 5069 without.
    int GetLoginServerPort() const;
};
