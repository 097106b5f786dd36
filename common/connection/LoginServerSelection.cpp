#include "common/connection/LoginServerSelection.h"

const std::string& LoginServerSelection::GetDefaultLoginServerHost() const
{
    if (usingDefaultServers)
        return defaultServers[usePrimary ? 0 : 1];
    return usePrimary ? primaryAlternateServer : secondaryAlternateServer;
}

bool LoginServerSelection::HasSecondServer() const
{
    LoginServerSelection second = *this;
    second.usePrimary = false;
    const std::string& host = second.GetDefaultLoginServerHost();
    return usePrimary && !host.empty() && host != GetDefaultLoginServerHost();
}
