// Files and paths. Paths use "/"; names from outside pass LocalFileName (Text.h) before they are joined to
// one.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// -- Questions

bool FileExists(const std::string& path); ///< anything is there; an error counts as false
/// A regular file (with the flag also a directory) that this user may read. Nothing is opened: a named pipe
/// from a session file would block.
bool IsReadable(const std::string& path, bool directoriesAllowed = false);
bool IsReadableDirectory(const std::string& path);
int64_t GetFileSize(const std::string& path); ///< 0 when it cannot be read

// -- Contents

std::optional<std::string> ReadWholeFile(const std::string& path);

/// The file is afterwards the new one, whole, or still the old one: a sibling is written, synced, closed with
/// every step checked, and renamed over the path. False for empty data and for any failure.
bool WriteWholeFile(const std::string& path, std::string_view data);
/// The same for a file that only this user may read (mode 0600).
bool WritePrivateFile(const std::string& path, std::string_view data);

std::string ReadFileAsBase64(const std::string& path); ///< empty when unreadable
/// For a file that is only needed until the program ends: nothing waits for the disk.
bool WriteBase64File(const std::string& path, std::string_view base64);

// -- Folders

/// Makes what is missing; true when the folder is there afterwards.
bool MakeDirectories(const std::string& path);
/// Full paths without "." and "..", in the system's order; empty on an error.
std::vector<std::string> ListDirectory(const std::string& path);
/// Links resolved, so that walks over folders can remember where they have been; empty when there is nothing.
std::string GetRealPath(const std::string& path);

// -- Parts of a path

/// What follows the last "/" or "\": peers send Windows paths.
std::string GetFileNameFromPath(std::string_view path);
/// What stands before the last "/" or "\"; "/" for a file in the root, else may be empty.
std::string GetParentDirectory(std::string_view path);
std::string GetFileExtension(std::string_view path); ///< after the last dot of the file name, as written
/// One "/" between them; empty when either is empty, so that an unknown folder never becomes the root.
std::string JoinPath(std::string_view folder, std::string_view name);

/// The target of a desktop entry of the type Link that names a local file; nothing for any other path.
std::optional<std::string> ResolveShortcut(const std::string& path);
