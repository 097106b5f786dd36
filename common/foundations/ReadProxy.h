#pragma once

#include "common/foundations/ProxySettings.h"

/// As somebody enters it: a proxy is often named by an address, such as "http://gate:3128/" or "gate:3128".
/// The port in it is the one meant, without one it is the other. 0 stands for one that no server can have.
ProxySettings ReadProxy(const std::string& server, int port);
