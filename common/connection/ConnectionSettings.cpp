/*
 * Finds the host and port of the log-in server; both environment variables are read anew at each
 * call and win over the selected server and default ports.
 */
#include "common/connection/ConnectionSettings.h"

#include <cstdio>
#include <cstdlib>

std::string ConnectionSettings::GetLoginServerHost() const
{
    const char* host = std::getenv("QUORVANE_LOGIN_SERVER");
    return host ? host : servers.GetDefaultLoginServerHost();
}

int ConnectionSettings::GetLoginServerPort() const
{
    const char* text = std::getenv("QUORVANE_LOGIN_PORT");
    unsigned port = 0;
    if (text && std::sscanf(text, "%u", &port) == 1)
        return static_cast<int>(port);
    return useTls ? 5068 : 5069;
}
