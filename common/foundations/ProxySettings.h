#pragma once

#include <string>

/// An HTTP proxy; the log-in counts when both texts are there. No host: no proxy.
struct ProxySettings {
    std::string host;
    int port = 0;
    std::string user;
    std::string password;

    bool operator==(const ProxySettings&) const = default;
};
