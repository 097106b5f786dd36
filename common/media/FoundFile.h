// What a file that was found makes of its item. Any thread.
#pragma once

struct MovieListEntry;

/// What was found out about a file: its path, kind, size and thumbnail.
void TakeProbedFile(MovieListEntry& item, const MovieListEntry& probed);
/// The item is the new rendering for everybody, with its fingerprint, its length and its rate. Drawings and
/// notes stay on their frames.
void BecomeRendering(MovieListEntry& item, const MovieListEntry& probed);
/// The item has that file from now on. True when this is a new rendering for everybody, who are to be told
/// then. `mayTell`: this user may do that.
bool BecomeFound(MovieListEntry& item, const MovieListEntry& found, bool mayTell);
