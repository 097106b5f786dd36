// Films are rendered again to their places, and everybody knows them by their fingerprints. What names one by
// its former fingerprint, a link or a sequence, is made to follow.
#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/documents/SessionFileContent.h"

#include <map>
#include <string>

class SessionController;
struct MovieListEntry;

/// The files of a saved session by the fingerprints that they had then.
using SavedMedia = std::map<std::string, std::string>;

/// For an item of a session file. Any thread; reads the named files.
void FollowRenderedMedia(SessionFileContent::Item& item, const SavedMedia& media);

/// The item is the new rendering for everybody, with its fingerprint, its length and its rate. Drawings and
/// notes stay on their frames.
void BecomeRendering(MovieListEntry& item, const MovieListEntry& probed);
/// The others hear of it. `former`: the item before. GUI thread.
void TellRendering(SessionController& controller, const MovieListEntry& former);
/// Only the former media is here, and `who` has the new one. GUI thread.
void TellFormerMedia(SessionController& controller, MovieIndex movie, const std::string& who);
