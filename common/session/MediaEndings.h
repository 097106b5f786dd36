// What the ending of a file's name tells of it. Any thread.
#pragma once

#include <string>
#include <vector>

const std::vector<std::string>& GetSupportedMediaExtensions(); ///< in lower case
bool HasPictureExtension(const std::string& path); ///< of those that can be frames of an image sequence
/// The fingerprint covers the length and both ends of a file. Uncompressed pictures of one size, such as
/// boards, scans and their later versions, have the same one when their borders are empty.
bool MayBeUncompressedPicture(const std::string& path);
