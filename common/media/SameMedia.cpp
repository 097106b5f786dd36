#include "common/media/SameMedia.h"

#include "common/foundations/ComposeText.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/FileReader.h"
#include "common/foundations/Files.h"
#include "common/foundations/FrameNumber.h"
#include "common/foundations/NumberedNames.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/foundations/Worker.h"
#include "common/media/MediaFiles.h"
#include "common/media/MediaOnDisk.h"
#include "common/media/Namesakes.h"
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

/// The names of two frames differ in more than their numbers.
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

/// The item has no file here, but had one, or somebody else has it.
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

/// Numbered boards and documents may lie beside it.
bool IsStill(const MovieListEntry& item)
{
    return item.durationScale == 1 || item.remoteInfo.durationScale == 1;
}

/// All frames of a sequence together take as much room as those of no other one. When each takes the same, as
/// uncompressed ones do, this only tells how many there are. Nothing when nobody has told the size.
std::optional<bool> HaveToldSize(const MovieListEntry& item, const SequenceFiles& files)
{
    const RemoteMovieInfo& told = item.remoteInfo;
    const bool wasHere = told.fileSize == 0 && item.HasSharedMedia();
    const int count = wasHere ? item.totalFrames : told.totalFrames;
    const int64_t size = wasHere ? item.fileSize : told.fileSize;
    if (size == 0 || count < 2)
        return {};
    const bool isSame = files.GetSize(count) == size, isCompressed = size != count * files.GetSize(1);
    return !isSame || isCompressed ? std::optional(isSame) : std::nullopt;
}

Likeness ToLikeness(bool isSame)
{
    return isSame ? Likeness::Same : Likeness::Other;
}

Likeness CompareNames(const MovieListEntry& one, const MovieListEntry& other)
{
    return HaveOtherNames(one, other) || HaveOtherSequenceNames(one, other) ? Likeness::Other
                                                                            : Likeness::Named;
}

/// Whether the file is that of an item which is missing here and has its fingerprint. The strongest evidence
/// comes first. Where the others have the item, or it was here, its film may only have been painted over or
/// rendered on since. A sequence has the fingerprint and the hash of its first frame alone, which may be
/// black in each shot. In doubt the file is another one: whoever misses a film is told, and locates it by
/// hand, but nobody would notice that somebody sees another shot than everybody else.
Likeness CompareFile(const MovieListEntry& item, const MovieListEntry& file)
{
    const std::string& path = file.fullPathFileName;
    if (path == item.remoteInfo.fullPathFileName)
        return Likeness::Same;
    const int frames = CountKnownFrames(item);
    const SequenceFiles files = FindFiles(path, frames);
    const bool isSequence = HasPictureExtension(path) && !IsStill(item) && (frames > 1 || files.Has(1));
    const bool isWhole = item.fullHash.empty() || GetWholeFileHash(path) == item.fullHash;
    if (!isWhole || (!isSequence && !item.fullHash.empty()))
        return ToLikeness(isWhole);
    const bool isVague = isSequence || IsFingerprintVague(item) || IsFingerprintVague(file);
    if (!isVague || path == item.missingFilePath)
        return Likeness::Same;
    if (const std::optional<bool> isSame = isSequence ? HaveToldSize(item, files) : std::nullopt)
        return ToLikeness(*isSame);
    return CountSharedNames(item, path) < 0 ? Likeness::Other : CompareNames(item, file);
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
    return IsStill(item) ? 0 : item.GetWholeFrameCount();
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

std::optional<FramesSize> MeasureFrames(const std::string& path, int count,
                                        const std::function<bool()>& isStopped)
{
    const auto measure = [=]() -> std::optional<FramesSize> {
        const SequenceFiles files = FindFiles(path, count);
        FramesSize size{count, 0};
        for (int frame = 0; frame < count; ++frame) {
            // Of what is not opened a network disk may tell the size of a minute ago.
            size.bytes += FileReader(files.GetPath(frame)).GetSize();
            if (IsReadingLeft())
                return FramesSize();
        }
        if (FileReader(path).GetSize() == 0) // the disk has gone meanwhile
            return FramesSize();
        if (IsBeingWritten(files.GetPath(count - 1)))
            return {};
        return size;
    };
    return ReadUnlessSilent({path}, measure, isStopped).value_or(FramesSize());
}

Likeness CompareMedia(MovieListEntry& one, MovieListEntry& other)
{
    const std::string &path = one.fullPathFileName, &otherPath = other.fullPathFileName;
    if (AreTwoOfOneSessionFile(one, other))
        return Likeness::Other;
    if (!path.empty() && path == otherPath)
        return Likeness::Same;
    const bool areHere = !path.empty() && !otherPath.empty(); // else a large film would be read for nothing
    const std::string hash = areHere ? one.GetFullHash() : "";
    const std::string otherHash = areHere ? other.GetFullHash() : "";
    std::vector<std::string> paths = {path, otherPath};
    std::erase(paths, "");
    const auto compare = [hash, otherHash, one = MovieListEntry(one), other = MovieListEntry(other)] {
        if (hash.empty() || otherHash.empty()) {
            const bool isOneHere = !one.fullPathFileName.empty();
            const MovieListEntry &file = isOneHere ? one : other, &missing = isOneHere ? other : one;
            const bool isFile = missing.fullPathFileName.empty() && !file.fullPathFileName.empty() &&
                                ComputeFileFingerprint(file.fullPathFileName) == missing.hash;
            return isFile ? CompareFile(missing, file) : CompareNames(one, other);
        }
        const int known = std::max(CountKnownFrames(one), CountKnownFrames(other));
        return ToLikeness(hash == otherHash &&
                          HaveSameLaterFrames(one.fullPathFileName, other.fullPathFileName, known));
    };
    return ReadUnlessSilent(paths, compare, Worker::IsCallerStopped)
        .value_or(ToLikeness(!hash.empty() && hash == otherHash));
}

bool IsSameMedia(MovieListEntry& one, MovieListEntry& other)
{
    return CompareMedia(one, other) != Likeness::Other;
}
