#include "common/preferences/SavedPasswordList.h"

#include "common/preferences/PasswordCipher.h"

#include <algorithm>

namespace
{

auto IsOf(const std::string& server, const std::string& username)
{
    return [&](const SavedPasswordList::Entry& entry) {
        return entry.server == server && entry.username == username;
    };
}

} // namespace

SavedPasswordList::SavedPasswordList(PasswordCipher& cipher, std::function<void()> save)
    : cipher(cipher), save(std::move(save))
{
}

void SavedPasswordList::AddStored(const std::string& server, const std::string& username,
                                  const std::string& enciphered)
{
    const std::lock_guard lock(mutex);
    if (!server.empty() && !username.empty() && std::ranges::none_of(entries, IsOf(server, username)))
        entries.push_back({server, username, enciphered});
}

bool SavedPasswordList::Set(const std::string& server, const std::string& username,
                            const std::string& password)
{
    const std::optional<std::string> enciphered = cipher.Encipher(password);
    if (!enciphered)
        return false;
    {
        const std::lock_guard lock(mutex);
        std::erase_if(entries, IsOf(server, username));
        entries.push_back({server, username, *enciphered});
    }
    save();
    return true;
}

/// An entry that cannot be deciphered counts as absent, so that the caller asks for the password.
std::optional<UserPassword> SavedPasswordList::Find(const std::string& server,
                                                    const std::string& username) const
{
    for (const Entry& entry : GetEntries()) {
        if (entry.server != server || (!username.empty() && entry.username != username))
            continue;
        if (std::optional<std::string> password = cipher.Decipher(entry.encipheredPassword))
            return UserPassword{entry.username, std::move(*password)};
    }
    return std::nullopt;
}

bool SavedPasswordList::GetWithUser(const std::string& server, std::string& username,
                                    std::string& password) const
{
    const std::optional<UserPassword> found = Find(server, username);
    if (!found)
        return false;
    username = found->user;
    password = found->password;
    return true;
}

bool SavedPasswordList::Remove(const std::string& server, const std::string& username)
{
    const std::lock_guard lock(mutex);
    return std::erase_if(entries, IsOf(server, username)) > 0;
}

void SavedPasswordList::Clear()
{
    const std::lock_guard lock(mutex);
    entries.clear();
}

std::vector<SavedPasswordList::Entry> SavedPasswordList::GetEntries() const
{
    const std::lock_guard lock(mutex);
    return entries;
}
