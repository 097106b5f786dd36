#pragma once

#include "common/session/MediaKind.h"

#include <memory>

class MediaBase;
struct EncryptionKeys;

/// The back-end that serves a kind of media; none for a kind that cannot be shown. `forExport`: frames
/// are fetched one by one, and a reference file counts as a film.
std::unique_ptr<MediaBase> MakeMedia(MediaKind kind, bool refFile, bool forExport,
                                     const EncryptionKeys& keys);
