// Names and kinds of the files that a session is made of. Any thread.
#pragma once

#include "common/session/MediaEndings.h"

#include <string>
#include <vector>

/// True also for a name without an extension: then only the content tells.
bool HasMediaExtension(const std::string& path);
/// The program's own demo media gets a new name each time, so that nobody's copy is replaced.
std::string GetLocalDownloadName(const std::string& name);
/// Session files and protocol lines hold UTF-8, and names on a disk need not. This finds the file that the
/// path was made from; when there is none, the path comes back as it is.
std::string FindPathOnDisk(const std::string& path);
bool IsSessionFile(const std::string& path); ///< by its name
std::string SessionNameFromPath(const std::string& path);
std::string NewNoteThumbnailPath();
/// The members in the file name of a sequence, "Dailies.ref9F3A02C1,47B0E5D2.ref", in the order in which they
/// are played. They are given by their `sequenceCrc` (OrderedMovieList::GetNameInSequences).
std::vector<std::string> GetSequenceMembers(const std::string& fileName);
/// The file name with these members. A name without any gets them, too.
std::string WithSequenceMembers(const std::string& fileName, const std::vector<std::string>& members);
