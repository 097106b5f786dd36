// What the disks have of the session's media. A disk that has fallen silent is not waited for. Any thread.
#pragma once

#include "common/foundations/EncryptionKeys.h"
#include "common/session/MediaContent.h"

#include <optional>
#include <string>

struct MovieListEntry;

/// Empty also when the disk has fallen silent: the file may be found elsewhere.
std::string ReadFingerprint(const std::string& path, const std::optional<EncryptionKeys>& keys = {});
MediaContent ReadContent(const std::string& path);
/// Of the item's file: it is not the one that was looked at. False also for one that cannot be read in time.
bool IsAnotherFile(const MovieListEntry& item);
/// A film that is still being copied can look whole to whoever only reads its beginning.
bool IsBeingWritten(const std::string& path);
/// A drive that does not answer may still have the file. Nobody is to wait long for it here: whoever reads
/// the file has ways to. `hasCopy`: another copy could take its place. Then the file counts as gone when its
/// disk has had the time to wake up. `withFolder`: only if its folder has gone, too. An image
/// sequence may lack its first frame.
bool HasGone(const std::string& path, bool withFolder, bool hasCopy);
/// Others may write there, too: the file system is none of those that a computer's own disks have.
bool IsOnSharedDisk(const std::string& path);
bool AreOnOneDisk(const std::string& one, const std::string& other); ///< false when one is not there
/// How many names both paths have at their ends: "v001/comp.0001.png" are two. The disks that people share
/// have other names on each computer, but the same folders.
int CountSameNames(const std::string& one, const std::string& other);
/// How many names at the end of the path are those of where the item's file is known to be or to have been.
int CountKnownNames(const MovieListEntry& item, const std::string& path);
/// Where the others have the item's file, or where it was here.
const std::string& GetKnownPlace(const MovieListEntry& item);
/// Media often travels with its session file, on a memory stick or in a copied folder. There its path ends as
/// that one did; the longest such end counts. Empty when nothing with that content lies there, nor for an
/// image sequence whose folder has another name.
std::string FindBeside(const std::string& sessionFile, const std::string& path, const MediaContent& content);
