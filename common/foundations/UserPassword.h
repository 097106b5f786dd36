#pragma once

#include <string>

/// What somebody typed to get in somewhere.
struct UserPassword {
    std::string user;
    std::string password;

    bool operator==(const UserPassword&) const = default;
};
