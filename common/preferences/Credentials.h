#pragma once

#include "common/foundations/UserPassword.h"
#include "common/preferences/SavedPasswordList.h"

#include <map>
#include <mutex>
#include <optional>
#include <string>

/// Saved passwords, and those that are remembered for this run only. Any thread.
class Credentials
{
public:
    /// As SavedPasswordList.
    Credentials(PasswordCipher& cipher, std::function<void()> save);

    SavedPasswordList passwords;

    /// For this run only; replaces an earlier pair of the server.
    void RememberCredentials(const std::string& server, const UserPassword& login);
    std::optional<UserPassword> GetRemembered(const std::string& server) const;
    void ForgetRemembered();

    /// The log-in of the local proxy (Preferences::GetProxySettings).
    void SetProxyCredentials(const std::string& user, const std::string& password);
    UserPassword GetProxyCredentials() const;

private:
    mutable std::mutex mutex;
    std::map<std::string, UserPassword> remembered;
    UserPassword proxy;
};
