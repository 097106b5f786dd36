// Smaller copies of films, which only their names and lengths tell. But films often have one name in a folder
// for each shot or version, "sh110/comp.mov" and "sh120/comp.mov", and nobody would notice that somebody
// looks at another one than everybody else. So the folders have to fit, too. Any thread.
#pragma once

#include <optional>
#include <string>

struct MovieListEntry;

/// How many words of its folders a file has in common with one elsewhere. The copies may lie in other
/// folders, on more or fewer levels. Nothing when these name another shot or version, as "SH_0120" does for
/// "SH_0110".
std::optional<int> CountLikeWords(const std::string& there, const std::string& path);

/// How much speaks for a file being a copy of the item's film; -1: it is none. `file`: any item that has it.
int RateCopy(const MovieListEntry& item, const MovieListEntry& file);
/// The length and the proportions of the picture, as far as the others have told them.
bool HasShapeOf(const MovieListEntry& item, const MovieListEntry& file);

/// They are different films, so a copy belongs to the one for which more speaks.
bool AreDifferentFilms(const MovieListEntry& one, const MovieListEntry& other);
