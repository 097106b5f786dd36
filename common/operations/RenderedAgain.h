// Films are rendered again to their places, and everybody knows them by their fingerprints. What names one by
// its former fingerprint, a link or a sequence, is made to follow.
#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/documents/SessionFileContent.h"

#include <map>
#include <string>

class SessionController;
struct MovieListEntry;

/// Where everybody's media lay when a session was saved.
struct MediaPlace {
    MediaPlace(const std::string& path, const SessionFileContent::Item& item);

    std::string path;
    std::string itemName;
    MediaContent saved; ///< everybody's media then
    /// Disks often have the same folders, and this user may have had a proxy or the former media there. Its
    /// fingerprint says nothing about everybody's media.
    std::string standInHash;
    MediaContent present; ///< if the session knows it; else the file tells it
};

/// The places by the fingerprints that the media had then, and by the hashes of whole files.
using SavedMedia = std::map<std::string, MediaPlace>;

/// A film was moved over that of another item ("mv v3.mov latest.mov"), or is rendered there now. What lies
/// at the place, with that fingerprint or hash of its whole file, is another item's, and the one that was
/// saved is gone. Any thread.
bool IsFilmOfAnother(const MediaPlace& place, const std::string& presentHash, const SavedMedia& media);

/// For an item of a session file. Any thread; reads the named files.
void FollowRenderedMedia(SessionFileContent::Item& item, const SavedMedia& media);

/// The item is the new rendering for everybody, with its fingerprint, its length and its rate. Drawings and
/// notes stay on their frames.
void BecomeRendering(MovieListEntry& item, const MovieListEntry& probed);
/// The others hear of it. `former`: the items before. Of a long sequence many films may be new, and it gets
/// one name for all of them. GUI thread.
void TellRenderings(SessionController& controller, const std::vector<MovieListEntry>& former);
/// What is here is no longer everybody's. GUI thread.
void WithdrawCopy(SessionController& controller, MovieIndex movie);
/// Only the former media is here, and somebody else has the new one. It is fetched if it lies on a server.
/// GUI thread.
void TellFormerMedia(SessionController& controller, MovieIndex movie);
