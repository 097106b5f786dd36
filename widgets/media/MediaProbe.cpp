#include "widgets/media/MediaProbe.h"

#include "common/foundations/EncryptionKeys.h"
#include "common/foundations/Files.h"
#include "common/session/MovieListEntry.h"
#include "widgets/media/MakeMedia.h"
#include "widgets/media/MediaBase.h"
#include "widgets/media/MovieReader.h"

#include <cstdio>

static bool TryBackEnds(const std::string& path, MovieListEntry& item, const EncryptionKeys& keys)
{
    const auto isPlayedAs = [&](MediaKind kind, bool refFile = false) {
        const std::unique_ptr<MediaBase> media = MakeMedia(kind, refFile, false, keys);
        if (!media || !media->Probe(path, item))
            return false;
        item.mediaKind = kind;
        return true;
    };

    // Only the one file of an item is transferred: it has no neighbours elsewhere.
    if (!item.HasURL() && isPlayedAs(MediaKind_ImageSequence))
        return true;
    // Films come last: FFmpeg finds something to show in the middle of other files, too.
    if (isPlayedAs(MediaKind_Exr) || isPlayedAs(MediaKind_Image) || isPlayedAs(MediaKind_Pdf) ||
        isPlayedAs(MediaKind_Movie) || (item.IsRefFile() && isPlayedAs(MediaKind_Movie, true)))
        return true;
    if (keys == EncryptionKeys()) // not an encrypted session
        return false;

    // Films come before pictures, since each attempt deciphers the whole file. But FFmpeg reads pictures too.
    if (isPlayedAs(MediaKind_EncryptedPdf))
        return true;
    const MovieListEntry untouched = item;
    const bool isFilm = isPlayedAs(MediaKind_EncryptedMovie);
    if (isFilm && item.totalFrames > 1)
        return true;
    item = untouched;
    return isPlayedAs(MediaKind_EncryptedExr) || isPlayedAs(MediaKind_EncryptedImage) ||
           (isFilm && isPlayedAs(MediaKind_EncryptedMovie));
}

MediaProbe::MediaProbe(GetKeys getKeys, std::function<void()> onLateThumbnail)
    : getKeys(std::move(getKeys)), lateThumbnails(std::move(onLateThumbnail))
{
}

MediaProbe::~MediaProbe() = default;

bool MediaProbe::Probe(const std::string& path, MovieListEntry& item)
{
    const std::string thumbnailPath = item.thumbnailPath;
    const uint64_t number = TakeNumber();
    // The thumbnail's own name may be as long as the system allows.
    const std::string ownName = "probe-" + std::to_string(number) + ".png";
    const std::string ownPath =
        thumbnailPath.empty() ? "" : JoinPath(GetParentDirectory(thumbnailPath), ownName);
    item.thumbnailPath = ownPath;
    const bool isMedia = TryBackEnds(path, item, getKeys());
    item.thumbnailPath = thumbnailPath;
    if (!isMedia) {
        std::remove(ownPath.c_str());
        return false;
    }
    if (item.mediaKind != MediaKind_ImageSequence && !item.IsRefFile()) // these are more than one file
        item.fileSize = GetFileSize(path);

    const std::lock_guard guard(mutex);
    uint64_t& writer = writers[thumbnailPath];
    if (number < writer) {
        std::remove(ownPath.c_str());
        return true;
    }
    writer = number;
    lateThumbnails.Cancel(thumbnailPath);
    std::rename(ownPath.c_str(), thumbnailPath.c_str());
    if (item.mediaKind == MediaKind_Movie && !item.IsRefFile() && !thumbnailPath.empty())
        lateThumbnails.Add(path, thumbnailPath, MovieReader::IsLarge(item.width, item.height));
    return true;
}

void MediaProbe::HurryThumbnail(const std::string& thumbnailPath)
{
    lateThumbnails.Hurry(thumbnailPath);
}

uint64_t MediaProbe::TakeNumber()
{
    const std::lock_guard guard(mutex);
    return ++lastNumber;
}
