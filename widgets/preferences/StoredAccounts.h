// The user's transfer accounts together with their saved passwords. A password is saved under the server's
// address and the user name, an S3 secret under the bucket and the key id. GUI thread.
#pragma once

#include <memory>
#include <string>

class FileTransferAccount;
class Preferences;
class SavedPasswordList;
struct AccountForm;

std::shared_ptr<FileTransferAccount> FindAccount(const Preferences& preferences, const std::string& name);
std::string FindSavedPassword(const FileTransferAccount& account, const SavedPasswordList& passwords);

/// "New Account1" or the next one that is free; empty after 29.
std::string ProposeAccountName(const Preferences& preferences);

/// Changes the account of the form's name in its place. When there is none, or it is of another type, a new
/// one is appended, and the other one removed.
void SaveAccount(Preferences& preferences, const AccountForm& typed);

/// Its password goes with it, unless another account uses that too.
void RemoveAccount(Preferences& preferences, const std::shared_ptr<FileTransferAccount>& account);

/// Every password and secret, in the file and in memory.
void DeleteAllPasswords(Preferences& preferences);
