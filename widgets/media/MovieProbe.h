#pragma once

#include "common/foundations/EncryptionKeys.h"
#include "widgets/media/MediaFrameBuffer.h"

#include <functional>
#include <optional>
#include <string>

class MovieReader;
struct MovieFrame;
struct MovieListEntry;

/// Writes into the item what the file is.
void DescribeFilm(const MovieReader& reader, const std::string& path, MovieListEntry& entry);

/// The frame near the beginning that stands for the film.
int GetThumbnailFrameIndex(const MovieReader& reader);
/// A frame of that film, perhaps made smaller. Empty without a frame.
MediaFrameBuffer MakeThumbnailPixels(const MovieReader& reader, const MovieFrame& frame);
/// Writes that frame as a PNG of 256 by 144 pixels with black borders.
bool WriteFilmThumbnail(MovieReader& reader, const std::string& path,
                        const std::optional<EncryptionKeys>& keys);
