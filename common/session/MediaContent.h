#pragma once

#include <cstdint>
#include <string>

/// Since when a file has been what it is, in seconds; 0: not known.
struct FileAge {
    double placed = 0;  ///< it was put into its place or last written there; a copy has its own time
    double written = 0; ///< mostly a copy keeps the time of its original

    bool operator==(const FileAge&) const = default;
    /// Both times tell it: what a slow line brings late is no newer for that.
    bool IsBefore(const FileAge& other) const;
};

/// So many frames of an image sequence together, from the first one on.
struct FramesSize {
    int count = 0;
    int64_t bytes = 0; ///< 0: not known

    bool operator==(const FramesSize&) const = default;
};

/// What a media file holds, as far as that can be told apart without a look at the pictures.
struct MediaContent {
    std::string hash;     ///< the fingerprint (ComputeFileFingerprint); empty: nothing is known
    std::string fullHash; ///< SHA-1 of the whole file; empty: not known
    FileAge age;          ///< of the file that it was read from
    /// The hashes of an image sequence are those of its first frame, which stays as it is when only later
    /// ones are rendered again. More frames are no other content.
    FramesSize frames;

    /// As far as both are known.
    bool IsSameAs(const MediaContent& other) const;
};

/// The copy of an item's media on this computer. It stays known while its file is away.
struct MediaCopy : MediaContent {
    /// Everybody's media for which the user has accepted a file with other content, such as a proxy. Nothing
    /// has to be done when everybody gets new media: the copy was not accepted for that.
    MediaContent acceptedFor;
};

FileAge GetFileAge(const std::string& path); ///< not known when it can't be read

/// A picture that may be uncompressed is read whole, and of other files only the fingerprint. Any thread.
MediaContent ReadMediaContent(const std::string& path);
