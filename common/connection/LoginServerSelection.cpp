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
    const bool isOne = !host.empty() && !host.ends_with(".example"); // such a name only stands for one
    return usePrimary && isOne && host != GetDefaultLoginServerHost();
}
