#pragma once

#include "common/session/MediaContent.h"

#include <functional>
#include <optional>
#include <string>

struct MovieListEntry;

enum class Likeness {
    Other,
    Named, ///< only the names speak for it
    Same
};

/// Whether two items with one fingerprint are the same media. An image sequence has that of its first frame,
/// and a fade in from black begins like many others, or a new version like the one before: so the frames
/// behind it are compared too. Where one of the two has no file here, what the others have told of it counts:
/// its place, its size and its names.
///
/// Any thread. Reads whole files, unless their hashes are known.
Likeness CompareMedia(MovieListEntry& one, MovieListEntry& other);
bool IsSameMedia(MovieListEntry& one, MovieListEntry& other); ///< the names may suffice

/// Films that begin alike, such as with a black frame, have the same fingerprint when all frames take the
/// same room. So have the versions of a reel in several languages when its sound does.
bool IsFingerprintVague(const MovieListEntry& item);
bool MayHideOtherPictures(const MovieListEntry& item); ///< the fingerprint, and not only another sound

/// The frames of an image sequence, also of one that is missing here. 0 for what counts its pages or layers.
int CountKnownFrames(const MovieListEntry& item);
/// Whether the file is the first frame of an image sequence, perhaps of one with so many. Any thread.
bool BeginsImageSequence(const std::string& path, int knownFrames);
/// The frames of the image sequence that begins with the file, of which `known` are known to be there.
int CountSequenceFrames(const std::string& path, int known);
/// What is there of so many frames of the image sequence that begins with the file. Nothing while the last
/// one is being written. Asks the disk for each frame, on any thread but the GUI thread.
std::optional<FramesSize> MeasureFrames(
    const std::string& path, int count, const std::function<bool()>& isStopped = [] { return false; });
