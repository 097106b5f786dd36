#include "common/session/MediaContent.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/session/WholeFileHashes.h"

#include <algorithm>
#include <string_view>

bool MediaContent::IsSameAs(const MediaContent& other) const
{
    return !hash.empty() && hash == other.hash &&
           (fullHash.empty() || other.fullHash.empty() || fullHash == other.fullHash);
}

bool MayBeUncompressedPicture(const std::string& path)
{
    constexpr std::string_view extensions[] = {"tif", "tiff", "psd", "tga", "bmp", "dpx", "cin", "sgi"};
    return std::ranges::count(extensions, StringToLower(GetFileExtension(path))) > 0;
}

MediaContent ReadMediaContent(const std::string& path)
{
    const std::string hash = ComputeFileFingerprint(path);
    return {hash, !hash.empty() && MayBeUncompressedPicture(path) ? GetWholeFileHash(path) : ""};
}
