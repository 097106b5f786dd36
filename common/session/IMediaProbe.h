#pragma once

#include "common/session/MediaKind.h"

#include <string>

struct MovieListEntry;

/// What was found out about a file.
struct MediaInfo {
    MediaKind mediaKind = MediaKind_Unknown;
    int width = 0, height = 0;
    int frameCount = 0;
};

/// Tries which back-end can play a file. Any thread; one probe at a time runs.
class IMediaProbe
{
public:
    virtual ~IMediaProbe() = default;

    /// Writes into the item what the file is, its kind among that, and the item's thumbnail, which for a
    /// film follows later. Its lastDisplayedFrame only if new items begin at another than the first. False,
    /// with the item untouched, when no back-end can play it.
    virtual bool Probe(const std::string& path, MovieListEntry& item) = 0;
    /// Somebody looks for this thumbnail, which is not there yet.
    virtual void HurryThumbnail(const std::string& /*thumbnailPath*/) {}
};
