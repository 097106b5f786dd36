// The file "quorvane.ref" in the temporary folder: it tells the player of a sequence which films to play.
#pragma once

#include <vector>

struct MovieListEntry;

/// Lists the files and the numbers of these items, in this order. False when it could not be written; an
/// earlier file stays as it was then.
bool SaveReferenceFile(const std::vector<MovieListEntry>& members);
