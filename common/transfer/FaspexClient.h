#pragma once

#include "common/foundations/JSONValue.h"
#include "common/transfer/FaspexAddressBookEntry.h"
#include "common/transfer/ServerAccess.h"

#include <string>
#include <vector>

/// The web side of a Faspex service, in version 4 of its interface. On a worker.
class FaspexClient
{
public:
    explicit FaspexClient(const ServerAccess& access);

    TransferResult LogIn(); ///< before all other calls
    /// Sorted by display name.
    TransferResult GetAddressBook(std::vector<FaspexAddressBookEntry>& entries);
    /// A POST of `body`, or a GET when that is null. `path` counts from the service's base address.
    TransferResult Call(const std::string& path, const JSONValue& body, JSONValue& answer);

private:
    const ServerAccess& access;
    std::string base;
    std::string token;
};
