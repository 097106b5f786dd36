#pragma once

/// What the media of an item is, by the back-end that plays it.
enum MediaKind : int {
    MediaKind_Unknown = 0, ///< not probed
    MediaKind_Image = 2,
    MediaKind_EncryptedImage = 3,
    MediaKind_Exr = 4,
    MediaKind_EncryptedExr = 5,
    MediaKind_Movie = 7, ///< also a reference file, which plays several items as one
    MediaKind_EncryptedMovie = 8,
    MediaKind_Pdf = 9,
    MediaKind_EncryptedPdf = 10,
    MediaKind_ImageSequence = 11
};

bool IsEncryptedKind(MediaKind mediaKind);
