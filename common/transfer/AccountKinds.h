// Which class of account belongs to a scheme.
#pragma once

#include <memory>
#include <string_view>

class FileTransferAccount;

/// An empty account of the scheme's class, null for an unknown scheme. Case does not matter.
std::shared_ptr<FileTransferAccount> MakeAccountForScheme(std::string_view scheme);
