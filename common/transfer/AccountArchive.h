// Transfer accounts as texts: in protocol lines, session files and preferences. Passwords are not in them.
#pragma once

#include <memory>
#include <string>

class FileTransferAccount;

/// A text archive of the account with its class.
std::string WriteAccount(const std::shared_ptr<FileTransferAccount>& account);

/// Reads what a stranger may have written: throws std::runtime_error for anything but one whole account of a
/// known class, takes no more memory than the text is long, and brings numbers and texts into their bounds.
std::shared_ptr<FileTransferAccount> ReadAccount(const std::string& text);
