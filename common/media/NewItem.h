#pragma once

#include "common/media/FileMatch.h"

#include <string>
#include <vector>

class IMediaProbe;
struct AddMovieOptions;

/// What a file and its options make, should the session not have that media yet.
struct NewItem {
    std::string path;        ///< as it is on the disk, also when there is no such file
    std::string fingerprint; ///< the options', or else the file's
    MovieListEntry entry;
    bool canBeAdded = false; ///< with its file, or without one where that is allowed
    FileMatch match;         ///< whether the session has it
};

/// The path that a shortcut or a session file means. Any thread.
std::string ResolveMediaPath(const std::string& given);

/// Does all the reading that a new item needs, and knows nothing of the session. The path is resolved, or
/// empty. Any thread.
NewItem ReadNewItem(const std::string& path, const AddMovieOptions& options, IMediaProbe& probe);

/// The same for a path that is given. Nobody waits for a silent disk: there the file counts as missing.
NewItem ReadNewItemUnlessSilent(const std::string& given, const AddMovieOptions& options, IMediaProbe& probe);

/// The item without a look at the disk: its file counts as missing.
MovieListEntry DescribeNewItem(const std::string& path, const AddMovieOptions& options);

/// Somebody has chosen it; it is not the one that its file begins with.
bool HasChosenColourSpace(const MovieListEntry& item);

/// Gives an item of the session the colour space and the look that this user had saved for it. The others do
/// not send them, so they are lost when a session is joined again. What the user has chosen since then stays.
void RestoreProfile(MovieListEntry& item, const AddMovieOptions& options);

/// Where the other item has its colour space, look and LUT file for all, the item takes them.
void TakeSharedProfile(MovieListEntry& item, const MovieListEntry& other);
