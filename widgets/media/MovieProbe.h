#pragma once

#include "common/foundations/EncryptionKeys.h"

#include <optional>
#include <string>

class MovieReader;
struct MovieListEntry;

/// Writes into the item what the file is.
void DescribeFilm(const MovieReader& reader, const std::string& path, MovieListEntry& entry);

/// Writes a frame from near the beginning as a PNG of 256 by 144 pixels with black borders.
bool WriteFilmThumbnail(MovieReader& reader, const std::string& path,
                        const std::optional<EncryptionKeys>& keys);
