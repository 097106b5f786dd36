#pragma once

#include "common/foundations/EncryptionKeys.h"
#include "widgets/media/MediaFrameBuffer.h"

#include <functional>
#include <optional>
#include <string>

class MovieReader;
struct MovieListEntry;

/// Writes into the item what the file is.
void DescribeFilm(const MovieReader& reader, const std::string& path, MovieListEntry& entry);

/// Probing a large film writes no thumbnail: LateThumbnails does. Not so for an encrypted film, which
/// would have to be deciphered into memory once more.
bool GetsLateThumbnail(const MovieListEntry& entry);

/// The frame near the beginning that stands for the film, perhaps made smaller. Empty when none can be
/// decoded, or when `cancelled` says so on the way.
MediaFrameBuffer ReadThumbnailFrame(MovieReader& reader, const std::function<bool()>& cancelled = {});
/// Writes that frame as a PNG of 256 by 144 pixels with black borders.
bool WriteFilmThumbnail(MovieReader& reader, const std::string& path,
                        const std::optional<EncryptionKeys>& keys);
