#include "common/foundations/ReadProxy.h"

#include "common/foundations/URL.h"

ProxySettings ReadProxy(const std::string& server, int port)
{
    const size_t scheme = server.find("://");
    const std::string place = scheme == std::string::npos ? server : server.substr(scheme + 3);
    const URL address("proxy://" + place); // has no usual port, only the one that is written there
    const int other = port <= 65535 ? port : 0;
    if (address.host.empty()) // as of an IPv6 address without brackets
        return {server, other};
    return {address.host, address.port != 0 ? address.port : other};
}
