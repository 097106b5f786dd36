// What the windows for sequences work out. No windows; GUI thread.
#pragma once

#include "common/annotations/MovieIndex.h"

#include <optional>
#include <string>
#include <vector>

class OrderedMovieList;

/// The file name of a sequence says what it plays (GetSequenceMembers). `name`: as the user typed it.
std::string MakeSequenceFileName(const std::string& name, const std::vector<std::string>& members);

/// The items of the current group without its sequences.
std::vector<MovieIndex> GetListedMedia(const OrderedMovieList& playList, const std::string& searchText = "");

/// The films of the current group that the sequence has not got yet. Only an item with its file is known to
/// be one: look for the files before.
std::vector<MovieIndex> GetSequenceCandidates(const OrderedMovieList& playList,
                                              const std::vector<MovieIndex>& films,
                                              const std::string& searchText);

/// The items with the members of each sequence in its place, and every item only once.
std::vector<MovieIndex> ExpandSequences(const OrderedMovieList& playList,
                                        const std::vector<MovieIndex>& movies);

/// A typed handle: -1 for an empty text. Nothing for a text that is no count of frames, and when the two
/// handles together would leave no frame.
std::optional<int> ParseHandle(const std::string& text, int otherHandle, int frameCount);
