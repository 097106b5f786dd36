/*
 * Keeps one log-in for each server and one for the proxy in memory, under a single mutex. Getters
 * return copies, so no caller holds a reference into the map after the lock is released. Saved
 * passwords go through `passwords`, outside this mutex.
 */
#include "common/preferences/Credentials.h"

Credentials::Credentials(PasswordCipher& cipher, std::function<void()> save)
    : passwords(cipher, std::move(save))
{
}

void Credentials::RememberCredentials(const std::string& server, const UserPassword& login)
{
    const std::lock_guard lock(mutex);
    remembered[server] = login;
}

std::optional<UserPassword> Credentials::GetRemembered(const std::string& server) const
{
    const std::lock_guard lock(mutex);
    const auto found = remembered.find(server);
    return found == remembered.end() ? std::nullopt : std::optional(found->second);
}

void Credentials::ForgetRemembered()
{
    const std::lock_guard lock(mutex);
    // The proxy's log-in stays.
    remembered.clear();
}

void Credentials::SetProxyCredentials(const std::string& user, const std::string& password)
{
    const std::lock_guard lock(mutex);
    proxy = {user, password};
}

UserPassword Credentials::GetProxyCredentials() const
{
    const std::lock_guard lock(mutex);
    return proxy;
}
