// The entries of a folder from what servers send. "." and ".." are left out, and so are names that hold a "/"
// or a control character.
#pragma once

#include "common/transfer/IRemoteBrowser.h"

#include <ctime>
#include <string_view>
#include <vector>

/// FTP's MLSD: "type=file;size=12;modify=20240131120000; name".
std::vector<RemoteFileEntry> ParseMachineListing(std::string_view text);

/// Lines as "ls -l" writes them, from SFTP and from FTP's LIST. A time without a year is the last such one.
std::vector<RemoteFileEntry> ParseLongListing(std::string_view text, time_t now);

/// The name of one entry of a folder, which can be put into a path or a command as it is.
bool IsPlainRemoteName(std::string_view name);
