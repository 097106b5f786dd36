#pragma once

#include <string>

/// What was found out about a file.
struct MediaInfo {
    int mediaKind = 0; ///< MediaKind
    int width = 0, height = 0;
    int frameCount = 0;
};

/// What the probe has to know of the item.
struct MediaProbeOptions {
    bool isReferenceFile = false;
    bool mayBeSequence = true; ///< the file's neighbours may belong to it: the item has no URL
    std::string thumbnailPath; ///< a picture of 256 by 144 is written there
};

/// Tries which back-end can play a file. Any thread; one probe at a time runs.
class IMediaProbe
{
public:
    virtual ~IMediaProbe() = default;

    /// False when none can.
    virtual bool Probe(const std::string& path, const MediaProbeOptions& options, MediaInfo& info) = 0;
};
