#include "widgets/media/MediaProbe.h"

#include "common/foundations/EncryptionKeys.h"
#include "common/foundations/Files.h"
#include "common/session/MovieListEntry.h"
#include "widgets/media/MakeMedia.h"
#include "widgets/media/MediaBase.h"
#include "widgets/media/MovieProbe.h"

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
    if (isPlayedAs(MediaKind_Exr) || isPlayedAs(MediaKind_Image) || isPlayedAs(MediaKind_Movie) ||
        (item.IsRefFile() && isPlayedAs(MediaKind_Movie, true)) || isPlayedAs(MediaKind_Pdf))
        return true;
    if (keys == EncryptionKeys()) // not an encrypted session
        return false;

    // Films come first, since each attempt deciphers the whole file. But FFmpeg reads pictures too.
    const MovieListEntry untouched = item;
    const bool isFilm = isPlayedAs(MediaKind_EncryptedMovie);
    if (isFilm && item.totalFrames > 1)
        return true;
    item = untouched;
    return isPlayedAs(MediaKind_EncryptedExr) || isPlayedAs(MediaKind_EncryptedImage) ||
           isPlayedAs(isFilm ? MediaKind_EncryptedMovie : MediaKind_EncryptedPdf);
}

MediaProbe::MediaProbe(GetKeys getKeys, std::function<void()> onLateThumbnail)
    : getKeys(std::move(getKeys)), lateThumbnails(std::move(onLateThumbnail))
{
}

MediaProbe::~MediaProbe() = default;

bool MediaProbe::Probe(const std::string& path, MovieListEntry& item)
{
    const std::lock_guard guard(mutex);
    // A search tries several files for one item. The thumbnail must be that of the last one.
    lateThumbnails.Cancel(item.thumbnailPath);
    if (!TryBackEnds(path, item, getKeys()))
        return false;
    if (item.mediaKind != MediaKind_ImageSequence && !item.IsRefFile()) // these are more than one file
        item.fileSize = GetFileSize(path);
    if (GetsLateThumbnail(item) && !item.thumbnailPath.empty())
        lateThumbnails.Add(path, item.thumbnailPath);
    return true;
}
