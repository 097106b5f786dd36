#pragma once

#include <memory>

class MediaBase;
struct EncryptionKeys;

/// The kinds of media that a probe finds, as items, session files and other participants know them.
enum MediaKind {
    MediaKind_None = 0,
    MediaKind_Still = 2,
    MediaKind_EncryptedStill = 3,
    MediaKind_Exr = 4,
    MediaKind_EncryptedExr = 5,
    MediaKind_Movie = 7, ///< also a reference file, which plays several films as one
    MediaKind_EncryptedMovie = 8,
    MediaKind_Pdf = 9,
    MediaKind_EncryptedPdf = 10,
    MediaKind_Sequence = 11,
};

/// The back-end that serves a kind of media; none for a kind that cannot be shown. `forExport`: frames are
/// fetched one by one, and a reference file counts as a film.
std::unique_ptr<MediaBase> MakeMedia(int kind, bool refFile, bool forExport, const EncryptionKeys& keys);
