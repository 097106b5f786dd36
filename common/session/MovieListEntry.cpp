#include "common/session/MovieListEntry.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/session/IMediaProbe.h"
#include "common/session/WholeFileHashes.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/IDataStream.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <string_view>

namespace
{

int TakeRegistrationSerial()
{
    static std::atomic<int> next = 0;
    return next++;
}

template <class List> bool Contains(const List& list, std::string_view text)
{
    return std::find(std::begin(list), std::end(list), text) != std::end(list);
}

constexpr std::string_view mediaExtensions[] = {
    ".pdf", ".jpg", ".jpeg", ".jp2", ".png", ".tiff", ".tif", ".bmp", ".gif", ".pcx", ".tga",
    ".psd", ".exr", ".dpx",  ".cin", ".sgi", ".pct",  ".dv",  ".mov", ".flc", ".mp4", ".m4v",
    ".3g2", ".3gp", ".qt",   ".avi", ".wmv", ".asf",  ".ref", ".mpg", ".mxf"};

constexpr std::string_view stillExtensions[] = {"jpg", "jpeg", "jp2", "png", "tiff", "tif",
                                                "bmp", "gif",  "pcx", "tga", "psd",  "pdf",
                                                "exr", "dpx",  "cin", "qt",  "sgi"};

constexpr std::string_view demoMedia[] = {"test_video_1.mov", "test_video_2.mov", "Blackboard.png",
                                          "kitten.mp4",       "Whiteboard.png",   "test_pdf.pdf",
                                          "test_image.jpg"};

} // namespace

MovieListEntry::MovieListEntry()
    : registrationSerial(TakeRegistrationSerial()), transferAccount(std::make_shared<FTPAccount>())
{
    movieMask->awaitingSavedMask = true;
}

MovieListEntry::MovieListEntry(const MovieListEntry&) = default;
MovieListEntry::MovieListEntry(MovieListEntry&&) noexcept = default;
MovieListEntry& MovieListEntry::operator=(const MovieListEntry&) = default;
MovieListEntry& MovieListEntry::operator=(MovieListEntry&&) noexcept = default;
MovieListEntry::~MovieListEntry() = default;

// -- Files

void MovieListEntry::SetFullPath(const std::string& path)
{
    fullPathFileName = path;
    fileName = GetFileNameFromPath(path);
    CHECK_THAT(!fileName.empty());
}

void MovieListEntry::LoseFile()
{
    if (!fullPathFileName.empty())
        missingFilePath = std::exchange(fullPathFileName, "");
}

const std::string& MovieListEntry::GetLastPath() const
{
    return fullPathFileName.empty() ? missingFilePath : fullPathFileName;
}

void MovieListEntry::ComputeHash()
{
    if (fullPathFileName.empty())
        return;
    copy = {ReadMediaContent(fullPathFileName)};
    SetContent(copy);
}

MediaContent MovieListEntry::GetContent() const
{
    MediaContent content{hash, fullHash, age};
    if (mediaKind == MediaKind_ImageSequence)
        content.frames = {remoteInfo.totalFrames, remoteInfo.fileSize};
    return content;
}

void MovieListEntry::SetContent(const MediaContent& content)
{
    if (content.age.placed != 0 || !content.IsSameAs(GetContent()))
        age = content.age;
    if (hash != content.hash)
        sequenceCrc.clear();
    if (hash != content.hash || !content.fullHash.empty())
        fullHash = content.fullHash;
    hash = content.hash;
    UpdateSequenceCrc();
}

void MovieListEntry::SetRenderedContent(const MediaContent& content)
{
    const MediaContent former = GetContent();
    SetContent(content);
    RememberFormerContent(former);
}

void MovieListEntry::RememberFormerContent(const MediaContent& former)
{
    if (!former.hash.empty() && !HadContent(former))
        formerContents.push_back({former.hash, former.fullHash, former.age});
    const MediaContent present = GetContent(); // which may have been there before
    std::erase_if(formerContents, [&](const MediaContent& content) { return content.IsSameAs(present); });
}

bool MovieListEntry::HadContent(const MediaContent& content) const
{
    return std::ranges::any_of(formerContents,
                               [&](const MediaContent& former) { return former.IsSameAs(content); });
}

std::string GetSequenceCrc(const std::string& hash)
{
    return hash.empty() ? "" : FormatText("%X", Crc32c(hash));
}

void MovieListEntry::UpdateSequenceCrc()
{
    if (sequenceCrc.empty())
        sequenceCrc = GetSequenceCrc(hash);
}

std::string MovieListEntry::GetFullHash()
{
    if (copy.fullHash.empty())
        copy.fullHash = GetWholeFileHash(fullPathFileName, true);
    if (HasSharedMedia() && !copy.fullHash.empty()) // its disk may be silent
        fullHash = copy.fullHash;
    return copy.fullHash;
}

std::vector<std::string> MovieListEntry::ListPlaces(const std::string& path) const
{
    std::set<std::string> places = {path};
    for (const SequenceMember& member : members)
        places.insert(GetParentDirectory(member.path));
    return {places.begin(), places.end()};
}

bool MovieListEntry::GetMediaInfo(IMediaProbe& probe, const std::string& path, MediaInfo& info)
{
    constexpr size_t longestPath = 254; // in characters: a letter of another script takes two bytes or more
    if (mediaKind != MediaKind_Unknown) {
        info = {mediaKind, width, height, totalFrames};
        return true;
    }
    const bool isFile = !IsRefFile();
    if (path.empty() || (isFile && ToCharacters(path).size() > longestPath))
        return false;

    // A new item has no index yet, and two versions of a shot may begin alike. What is rendered again gets
    // another thumbnail. The item's own name may be as long as the disk allows. A sequence has that of its
    // first film.
    const std::string& content = copy.fullHash.empty() ? copy.hash : copy.fullHash;
    const std::string numbers = FormatText("_%d_%d", registrationSerial, movieIndex.ToNumber());
    thumbnailPath =
        IsRefFile() ? "" : JoinPath(GetTempDirectory(), LocalFileName(content + numbers + ".png"));
    const bool playsAll = inFrame <= 0 && outFrame >= 0 && outFrame == totalFrames - 1;
    const auto read = [path, isFile, probed = *this, &probe]() mutable {
        const bool isRead = (!isFile || IsReadable(path)) && probe.Probe(path, probed);
        return isRead ? std::optional(std::move(probed)) : std::nullopt;
    };
    std::optional<MovieListEntry> probed = ReadUnlessSilent(ListPlaces(path), read).value_or(std::nullopt);
    if (!probed)
        return false;
    *this = *std::move(probed);
    if (playsAll) // it may have been rendered again, longer
        outFrame = totalFrames - 1;
    info = {mediaKind, width, height, totalFrames};
    return true;
}

bool MovieListEntry::HasURL() const
{
    const FileTransferAccount& account = *transferAccount;
    const URL& address = account.url.IsEmpty() ? account.savedUrl : account.url;
    // A tracker may offer a film that was made of the item's frames. That is not where these are.
    const std::string offered = StringToLower(GetFileExtension(address.fileName));
    return !address.IsEmpty() && (offered.empty() || offered == StringToLower(GetFileExtension(fileName)));
}

bool MovieListEntry::IsArriving() const
{
    return transferStream && !transferHandled && !transferStream->IsSend() &&
           transferStream->GetStatus(transferFileIndex) == DataStreamStatus::Finished;
}

// -- Names and kinds

std::string MovieListEntry::GetDisplayName() const
{
    return IsRefFile() ? fileName.substr(0, fileName.find(".ref")) : fileName;
}

std::string MovieListEntry::GetNameWithoutMediaExtension() const
{
    const std::string name = GetDisplayName();
    const size_t dot = name.rfind('.');
    return dot != std::string::npos && Contains(mediaExtensions, std::string_view(name).substr(dot))
               ? name.substr(0, dot)
               : name;
}

bool MovieListEntry::IsRefFile() const
{
    return fileName.ends_with(".ref");
}

bool MovieListEntry::IsDemoMedia() const
{
    return Contains(demoMedia, fileName);
}

bool MovieListEntry::IsMovie() const
{
    return mediaKind == MediaKind_Movie || mediaKind == MediaKind_EncryptedMovie;
}

bool MovieListEntry::IsMovieOrSequence() const
{
    return IsMovie() || mediaKind == MediaKind_ImageSequence;
}

bool MovieListEntry::IsMovieFileForPackage() const
{
    return !fullPathFileName.empty() && IsMovieOrSequence() && !IsRefFile() && !packageExcluded &&
           !Contains(stillExtensions, GetFileExtension(fullPathFileName));
}

const char* MovieListEntry::GetColourSpaceOfFile() const
{
    const std::string& missing = missingFilePath.empty() ? fileName : missingFilePath;
    const bool isExr =
        codecName.empty() ? StringToLower(GetFileExtension(missing)) == "exr" : codecName == "EXR";
    return isExr ? "linear" : "sRGB";
}

// -- Play range

bool MovieListEntry::HasAcceptedCopy() const
{
    const bool isOfOneSize = copy.hash == hash; // an uncompressed picture that was painted over
    return !copy.hash.empty() && !isOfOneSize && copy.acceptedFor.IsSameAs(GetContent());
}

void MovieListEntry::AcceptCopy(const MediaContent& content)
{
    copy = {content};
    if (!HasSharedMedia())
        copy.acceptedFor = {hash, fullHash, age};
}

bool MovieListEntry::HasDifferingMedia() const
{
    return !fullPathFileName.empty() && !copy.hash.empty() && !HasSharedMedia() && !HasAcceptedCopy();
}

/// Opening may find more frames than probing had announced, but a copy that had more from the start is
/// another one: the others lack its last frames. Stills are announced with one frame. Sequences have been cut
/// since they were announced.
int MovieListEntry::GetWholeFrameCount() const
{
    const int announced = remoteInfo.totalFrames;
    if (IsRefFile() && totalFrames > 0)
        return totalFrames;
    const bool isLongerCopy = announced > 1 && probedFrameCount > announced;
    return isLongerCopy ? announced : std::max(totalFrames, announced);
}

int MovieListEntry::GetFirstPlayFrame() const
{
    return playOnlyRange ? std::max(inFrame, 0) : 0;
}

int MovieListEntry::GetLastPlayFrame() const
{
    return playOnlyRange && outFrame >= 0 ? outFrame : GetWholeFrameCount() - 1;
}

int MovieListEntry::GetFrameBeside(int frame) const
{
    return std::min(frame, std::max(totalFrames - 1, 0));
}

bool MovieListEntry::PlaysWhole() const
{
    return inFrame <= 0 && (outFrame == -1 || outFrame >= totalFrames - 1);
}

int MovieListEntry::CountWithoutHandles(int frameCount) const
{
    return std::max(frameCount - std::max(inHandle, 0) - std::max(outHandle, 0), 1);
}

void MovieListEntry::ClampPlayRange()
{
    inFrame = std::min(inFrame, GetWholeFrameCount() - 1);
    outFrame = std::min(outFrame, GetWholeFrameCount() - 1);
}

// -- Texts of lists

int MovieListEntry::GetListStatus(MovieIndex currentMovieIndex) const
{
    if (movieIndex == currentMovieIndex)
        return 1;
    return located ? 2 : 0;
}

std::string MovieListEntry::GetDurationText() const
{
    return totalFrames == 0 ? "" : FormatTimeHMS(duration, durationScale);
}
