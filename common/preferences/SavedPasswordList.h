#pragma once

#include "common/foundations/UserPassword.h"

#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

class PasswordCipher;

/// The passwords that the user asked the program to remember, each under a server, or a fixed name, and a
/// user name. Kept enciphered, in memory too. Any thread.
///
/// Names in use: "LoginPassword" with the user name "LoginPassword" for the session service, "proxy" with the
/// proxy's user name, else the address of a server (URL::GetServerAddress).
class SavedPasswordList
{
public:
    struct Entry {
        std::string server, username, encipheredPassword;
    };

    /// `save` writes the settings; it is called without any lock.
    SavedPasswordList(PasswordCipher& cipher, std::function<void()> save);

    /// For loading: appends an entry as it was stored, unless the server or user name is empty or there is
    /// one for both.
    void AddStored(const std::string& server, const std::string& username, const std::string& enciphered);

    /// Puts the password at the end, in place of an earlier one for both, and saves. False, with the old one
    /// kept, when it cannot be enciphered.
    bool Set(const std::string& server, const std::string& username, const std::string& password);

    /// The password of a user; an empty user name takes the first and is told whose it is. False, and no
    /// change, when there is none that can be deciphered.
    bool GetWithUser(const std::string& server, std::string& username, std::string& password) const;

    bool Remove(const std::string& server, const std::string& username); ///< does not save
    void Clear();                                                        ///< does not save

    std::vector<Entry> GetEntries() const; ///< for saving, in order

private:
    std::optional<UserPassword> Find(const std::string& server, const std::string& username) const;

    PasswordCipher& cipher;
    const std::function<void()> save;
    mutable std::mutex mutex;
    std::vector<Entry> entries;
};
