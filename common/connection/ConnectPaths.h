// The three ways to the log-in server.
#pragma once

#include <memory>
#include <string>

class ConnectionData;
struct ConnectionSettings;

enum ConnectMethod {
    ConnectDirect = 0,
    ConnectViaProxy = 1,     ///< through the service's own HTTP relay
    ConnectViaLocalProxy = 2 ///< through the user's HTTP proxy
};

/// The method for attempt 0, 1 or 2 of a log-in: first the preferred one.
ConnectMethod ConnectByMode(int preferredMethod, int attempt);

struct ConnectResult {
    std::shared_ptr<ConnectionData> connection; ///< ready for use, or empty
    std::string failure;                        ///< why there is none
    bool proxyLoginRequired = false; ///< the user's proxy refused the credentials: another way makes no sense
};
ConnectResult OpenConnection(ConnectMethod method, const ConnectionSettings& settings);
