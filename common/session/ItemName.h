#pragma once

#include "common/annotations/MovieIndex.h"

#include <string>
#include <string_view>

class OrderedMovieList;
struct MovieListEntry;

/// The name for an item from one that a peer or a session file gave. It is cut as by LocalFileName, except
/// that a tracker's "sh010\comp v1" stays whole: the part after the backslash is the same for many shots.
std::string ToItemName(std::string_view text);

/// " (v001)" for an item when another one has the same file name: the folder in which they differ, if
/// possible where everybody looks for them. It takes several to tell apart what a camera numbers anew each
/// day: " (Day1/Drone)". In one folder it is the name of the file here, such as " (clip (1).mov)" after a
/// second download. Else nothing.
std::string GetFolderToTellApart(const OrderedMovieList& playList, const MovieListEntry& item);

/// What users read for an item: its name, with that folder. Nothing when the item is gone.
std::string GetNameToTellApart(const OrderedMovieList& playList, MovieIndex movie);
