#pragma once

#include <optional>
#include <string>

class MovieWindow;
struct EncryptionKeys;

/// Writes what the window shows, with its drawings, as a PNG of 256 × 144; of two compared items the one of
/// that eye. With keys the file is enciphered. False when there is nothing to see, or the frame that was
/// asked for has not arrived yet. GUI thread.
bool WriteThumbnailImage(MovieWindow& window, int eye, const std::string& path,
                         const std::optional<EncryptionKeys>& keys);
