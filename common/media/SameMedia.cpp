#include "common/media/SameMedia.h"

#include "common/foundations/ComposeText.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/FrameNumber.h"
#include "common/foundations/NumberedNames.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/foundations/Worker.h"
#include "common/media/MediaFiles.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"
#include "common/session/WholeFileHashes.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

namespace
{

/// Nothing for what cannot be a frame of an image sequence.
std::optional<NumberedName> FindFrame(const std::string& path)
{
    const std::string pattern = Preferences::GetInstance()->FramePlaybackRegEX;
    return HasPictureExtension(path) ? FindFrameNumber(GetFileNameFromPath(path), pattern) : std::nullopt;
}

/// `knownFrames`: of the item that the file belongs to, or may belong to.
SequenceFiles FindFiles(const std::string& path, int knownFrames)
{
    const std::string pattern = Preferences::GetInstance()->FramePlaybackRegEX;
    return {path, pattern, knownFrames};
}

/// The fingerprint of an uncompressed picture misses what lies in its middle, so one frame is compared whole.
bool HaveSameLaterFrames(const std::string& path, const std::string& otherPath, int knownFrames)
{
    if (!HasPictureExtension(path) || !HasPictureExtension(otherPath))
        return true;
    const SequenceFiles frames = FindFiles(path, knownFrames), others = FindFiles(otherPath, knownFrames);
    int count = 1;
    for (; !IsReadingLeft(); ++count) {
        const bool isThere = frames.Has(count);
        if (isThere != others.Has(count))
            return false;
        if (!isThere)
            break;
        if (ComputeFileFingerprint(frames.GetPath(count)) != ComputeFileFingerprint(others.GetPath(count)))
            return false;
    }
    return count == 1 ||
           GetWholeFileHash(frames.GetPath(count / 2)) == GetWholeFileHash(others.GetPath(count / 2));
}

bool IsSinglePicture(const MovieListEntry& item)
{
    const std::string& path = item.fullPathFileName;
    return !path.empty() && IsReadable(path) && !FindFiles(path, CountKnownFrames(item)).Has(1);
}

/// In more than the number.
bool HaveOtherSequenceNames(const MovieListEntry& one, const MovieListEntry& other)
{
    const std::optional<NumberedName> name = FindFrame(ComposeText(one.fileName)),
                                      otherName = FindFrame(ComposeText(other.fileName));
    return name && otherName && (name->before != otherName->before || name->after != otherName->after) &&
           !IsSinglePicture(one) && !IsSinglePicture(other);
}

/// A session file has both: boards, versions of a shot, or a reel in two languages, which whoever saved it
/// could tell apart. They stay two when one file was copied or moved over the other: each has notes of its
/// own. Whoever had none of their files has saved no path. Only a film that two people have added at the same
/// time is in it twice.
bool AreTwoOfOneSessionFile(const MovieListEntry& one, const MovieListEntry& other)
{
    return one.fileMovieIndex != -1 && other.fileMovieIndex != -1 &&
           one.fileMovieIndex != other.fileMovieIndex;
}

/// Whether a file has the content of media that is missing here. That is known of a small picture, which the
/// fingerprint covers, and when the others have told the hash of the whole. What lies where they have it may
/// only have been painted over since. An enciphered file has another fingerprint.
std::optional<bool> HoldsMediaOf(const MovieListEntry& missing, const MovieListEntry& file)
{
    constexpr int64_t coveredSize = 2048;
    const std::string& path = file.fullPathFileName;
    if (!missing.fullPathFileName.empty() || path.empty() || ComputeFileFingerprint(path) != missing.hash)
        return {};
    if (path == missing.remoteInfo.fullPathFileName ||
        (HasPictureExtension(path) && GetFileSize(path) <= coveredSize))
        return true;
    return missing.fullHash.empty() ? std::nullopt
                                    : std::optional(GetWholeFileHash(path) == missing.fullHash);
}

/// The item's own name, and those that its file has or had here and has elsewhere.
std::vector<std::string> CollectNames(const MovieListEntry& item)
{
    std::vector<std::string> names = {item.fileName};
    for (const std::string& path :
         {item.fullPathFileName, item.missingFilePath, item.remoteInfo.fullPathFileName})
        if (!path.empty())
            names.push_back(GetFileNameFromPath(path));
    return names;
}

/// It was here, or is elsewhere.
bool IsFileMissing(const MovieListEntry& item)
{
    return item.fullPathFileName.empty() &&
           !(item.missingFilePath.empty() && item.remoteInfo.fullPathFileName.empty());
}

/// Where the fingerprint says little, or neither file is here to tell its worth, only their names tell media
/// apart.
bool HaveOtherNames(const MovieListEntry& one, const MovieListEntry& other)
{
    const bool areMissing = IsFileMissing(one) && IsFileMissing(other);
    if (!(areMissing || IsFingerprintVague(one) || IsFingerprintVague(other)) ||
        one.transferAccount->randomNames || other.transferAccount->randomNames)
        return false;
    const std::vector<std::string> names = CollectNames(one), otherNames = CollectNames(other);
    return std::ranges::none_of(names, [&](const std::string& name) {
        return std::ranges::any_of(otherNames, [&](const std::string& otherName) {
            return IsNamedFor(name, otherName) || IsNamedFor(otherName, name);
        });
    });
}

} // namespace

bool IsFingerprintVague(const MovieListEntry& item)
{
    return item.hasEvenSound || MayHideOtherPictures(item);
}

bool MayHideOtherPictures(const MovieListEntry& item)
{
    constexpr std::string_view films[] = {"DNxHD", "ncompressed", "raw video", "DV (Digital Video)"};
    const std::string codec = item.codecName.empty() ? item.remoteInfo.codecName : item.codecName;
    const auto isCodec = [&](std::string_view name) { return codec.find(name) != codec.npos; };
    return MayBeUncompressedPicture(item.fileName) || std::ranges::any_of(films, isCodec);
}

int CountKnownFrames(const MovieListEntry& item)
{
    const bool isStill = item.durationScale == 1 || item.remoteInfo.durationScale == 1;
    return isStill ? 0 : item.GetWholeFrameCount();
}

bool BeginsImageSequence(const std::string& path, int knownFrames)
{
    const auto hasSecondFrame = [=] { return FindFiles(path, knownFrames).Has(1); };
    return HasPictureExtension(path) && ReadUnlessSilent({path}, hasSecondFrame).value_or(false);
}

int CountSequenceFrames(const std::string& path, int known)
{
    const auto count = [path, known]() mutable {
        const SequenceFiles files = FindFiles(path, known);
        while (!IsReadingLeft() && files.Has(known))
            ++known;
        return known;
    };
    return ReadUnlessSilent({path}, count).value_or(known);
}

bool IsSameMedia(MovieListEntry& one, MovieListEntry& other)
{
    const std::string &path = one.fullPathFileName, &otherPath = other.fullPathFileName;
    if (AreTwoOfOneSessionFile(one, other))
        return false;
    if (!path.empty() && path == otherPath)
        return true;
    const bool areHere = !path.empty() && !otherPath.empty(); // else a large film would be read for nothing
    const std::string hash = areHere ? one.GetFullHash() : "";
    const std::string otherHash = areHere ? other.GetFullHash() : "";
    std::vector<std::string> paths = {path, otherPath};
    std::erase(paths, "");
    const auto compare = [hash, otherHash, one = MovieListEntry(one), other = MovieListEntry(other)] {
        if (hash.empty() || otherHash.empty()) {
            const std::optional<bool> isSame =
                one.fullPathFileName.empty() ? HoldsMediaOf(one, other) : HoldsMediaOf(other, one);
            return isSame.value_or(!HaveOtherNames(one, other)) && !HaveOtherSequenceNames(one, other);
        }
        const int known = std::max(CountKnownFrames(one), CountKnownFrames(other));
        return hash == otherHash && HaveSameLaterFrames(one.fullPathFileName, other.fullPathFileName, known);
    };
    return ReadUnlessSilent(paths, compare, Worker::IsCallerStopped)
        .value_or(!hash.empty() && hash == otherHash);
}
