/*
 * Finds, saves and removes transfer accounts and keeps the saved passwords in step with them.
 * Accounts with the same key share one password, so it is dropped only when no other account still
 * needs it. Saving writes the form into an account, stores the password under the resulting key
 * and only then forgets the one under the former key. Passwords stand in two places, a list by
 * server and user and the credentials remembered for a server, and both are updated.
 */
#include "widgets/preferences/StoredAccounts.h"

#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/transfer/S3Account.h"
#include "widgets/preferences/AccountForm.h"

#include <algorithm>
#include <optional>

namespace
{

// Holds copies of the strings, so a key taken before an account is changed still names the old
// entry.
struct PasswordKey {
    std::string server, user;

    bool operator==(const PasswordKey&) const = default;
};

PasswordKey GetKey(const FileTransferAccount& account)
{
    if (const auto* s3 = dynamic_cast<const S3Account*>(&account))
        return {s3->bucket, s3->keyId};
    return {account.url.GetServerAddress(), account.url.user};
}

/// `except` does not count as a user of the password.
void ForgetPassword(Preferences& preferences, const PasswordKey& key, const FileTransferAccount* except)
{
    // Accounts are compared by address, so `except` may still be in the list, with its old key or
    // a new one.
    if (std::ranges::any_of(preferences.accounts, [&](const auto& other) {
            return other.get() != except && GetKey(*other) == key;
        }))
        return;
    Credentials& credentials = preferences.credentials;
    credentials.passwords.Remove(key.server, key.user);
    // Only one user is remembered for a server. If it is this one, the name stays and the password
    // becomes empty; another user's entry is left alone.
    if (const std::optional<UserPassword> known = credentials.GetRemembered(key.server);
        known && known->user == key.user)
        credentials.RememberCredentials(key.server, {key.user, ""});
}

/// False when the form has nothing to store. The Aspera kinds also store an empty password.
bool StorePassword(Credentials& credentials, const AccountForm& form, const FileTransferAccount& account)
{
    // The account must already have been written from the form, because both the key and the
    // password in its URL are read from it.
    const PasswordKey key = GetKey(account);
    const bool mayBeEmpty = form.type == AccountType::Aspera || form.type == AccountType::Faspex;
    const std::string& password = form.type == AccountType::S3 ? form.secret : account.url.password;
    // False leaves an older entry where it is; SaveAccount then has it forgotten.
    if (key.user.empty() || (password.empty() && !mayBeEmpty))
        return false;
    credentials.passwords.Set(key.server, key.user, password);
    if (form.type != AccountType::S3)
        credentials.RememberCredentials(key.server, {key.user, password});
    return true;
}

/// Servers, names and keys often have a blank behind them that was copied, too.
AccountForm WithoutPastedBlanks(AccountForm form)
{
    for (std::string* text : {&form.server, &form.userName, &form.bucket, &form.region, &form.keyId,
                              &form.secret, &form.faspexHost, &form.faspexUserName})
        *text = TrimWhiteSpace(*text);
    return form;
}

std::shared_ptr<FileTransferAccount> MakeAccount(AccountType type)
{
    // Indexed by AccountType, so the order has to follow that enumeration.
    constexpr const char* schemes[] = {"ftp", "sftp", "fasp", "faspex", "s3", "http"};
    return MakeAccountForScheme(schemes[static_cast<int>(type)]);
}

} // namespace

std::shared_ptr<FileTransferAccount> FindAccount(const Preferences& preferences, const std::string& name)
{
    const auto found = std::ranges::find(preferences.accounts, name, &FileTransferAccount::name);
    return found == preferences.accounts.end() ? nullptr : *found;
}

std::string FindSavedPassword(const FileTransferAccount& account, const SavedPasswordList& passwords)
{
    PasswordKey key = GetKey(account);
    std::string password;
    // Without a user name there is no entry to look for, and the result is empty.
    if (!key.user.empty())
        passwords.GetWithUser(key.server, key.user, password);
    return password;
}

std::string ProposeAccountName(const Preferences& preferences)
{
    for (int number = 1; number < 30; ++number)
        if (std::string name = "New Account" + std::to_string(number); !FindAccount(preferences, name))
            return name;
    return "";
}

void SaveAccount(Preferences& preferences, const AccountForm& typed)
{
    AccountForm form = WithoutPastedBlanks(typed);
    form.SpreadAddress();
    const std::shared_ptr<FileTransferAccount> current = FindAccount(preferences, form.name);
    std::shared_ptr<FileTransferAccount> account = MakeAccount(form.type);
    // The string_view makes this a comparison of the text, not of pointers. An account of the same
    // type is changed in place, so others who hold it see the change.
    if (current && std::string_view(current->GetTypeName()) == account->GetTypeName()) {
        account = current;
    } else {
        if (current)
            RemoveAccount(preferences, current);
        preferences.accounts.push_back(account);
    }
    // Has to be read before Write, which may change the server or the user.
    const PasswordKey before = GetKey(*account);
    form.Write(*account);
    const bool isStored = StorePassword(preferences.credentials, form, *account);
    // When the user changes from "a" to "b", the password is stored under "b" and the entry of "a"
    // goes. An emptied FTP password isn't stored, so its entry goes although the key is the same.
    // A new account has no former entry.
    if (account == current && (!isStored || before != GetKey(*account)))
        ForgetPassword(preferences, before, account.get());
}

void RemoveAccount(Preferences& preferences, const std::shared_ptr<FileTransferAccount>& account)
{
    ForgetPassword(preferences, GetKey(*account), account.get());
    // Erases with a copy of the pointer, because `account` may refer to the very element of the
    // list that is being overwritten.
    std::erase(preferences.accounts, std::shared_ptr(account));
}

void DeleteAllPasswords(Preferences& preferences)
{
    preferences.credentials.passwords.Clear();
    preferences.credentials.ForgetRemembered();
    preferences.credentials.SetProxyCredentials("", "");
    preferences->ProxyUsername.clear();
    preferences->ftrackApiKey.clear();
    preferences->ShotgunApiKey.clear();
    for (const std::shared_ptr<FileTransferAccount>& account : preferences.accounts) {
        account->url.password.clear();
        if (auto* const s3 = dynamic_cast<S3Account*>(account.get()))
            s3->secretAccessKey.clear();
    }
    // Comes last, so that the file is written without the passwords cleared above. The accounts
    // themselves stay.
    preferences.Save();
}
