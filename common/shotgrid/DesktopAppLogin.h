// The log-in that ShotGrid's desktop application keeps on this computer.
#pragma once

#include <string>

struct DesktopLogin {
    std::string token, login; ///< both empty when there is none
};

/// Where the application keeps the log-in to the site with this address.
std::string GetDesktopAppLoginPath(const std::string& host);
DesktopLogin ReadDesktopAppLogin(const std::string& path); ///< that of the file's current user
