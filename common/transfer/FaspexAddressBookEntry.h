#pragma once

#include <string>

/// Somebody to whom a Faspex package can be sent.
struct FaspexAddressBookEntry {
    std::string userName;
    std::string displayName; ///< a workgroup's begins with "*"
    bool isWorkgroup = false;

    bool operator==(const FaspexAddressBookEntry&) const = default;
};
