#pragma once

#include <memory>

class MediaBase;
struct EncryptionKeys;

/// The back-end that serves a kind of media (MediaKind); none for a kind that cannot be shown. `forExport`:
/// frames are fetched one by one, and a reference file counts as a film.
std::unique_ptr<MediaBase> MakeMedia(int kind, bool refFile, bool forExport, const EncryptionKeys& keys);
