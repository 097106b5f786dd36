#pragma once

#include <atomic>
#include <memory>

class FASPEXAccount;

/// Fetches an account's address book in the background, as long as it lives. The fetch ends in the host's
/// AddressBookReady, after a failure with an empty list. GUI thread.
class FASPEXAddressBook
{
public:
    explicit FASPEXAddressBook(const std::shared_ptr<FASPEXAccount>& account);
    ~FASPEXAddressBook(); ///< nothing is reported afterwards
    FASPEXAddressBook(const FASPEXAddressBook&) = delete;
    FASPEXAddressBook& operator=(const FASPEXAddressBook&) = delete;

private:
    const std::shared_ptr<std::atomic<bool>> isDropped = std::make_shared<std::atomic<bool>>(false);
};
