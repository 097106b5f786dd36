#include "widgets/media/MovieProbe.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"
#include "widgets/media/FrameConverter.h"
#include "widgets/media/ImageFile.h"
#include "widgets/media/MediaFFMpeg.h"
#include "widgets/media/MovieReader.h"

#include <algorithm>
#include <cmath>

/// Writes no thumbnail: LateThumbnails does. Not so for an encrypted film, which would have to be deciphered
/// into memory once more.
bool MediaFFMpeg::Probe(const std::string& path, MovieListEntry& entry)
{
    // A decoding thread for each processor takes longer to start than one needs for a frame.
    MovieReader film(IsEncrypted() ? 0 : 1);
    if (!film.Open(path, GetKeys()))
        return false;
    if (IsEncrypted() && !WriteFilmThumbnail(film, entry.thumbnailPath, GetKeys()))
        return false;
    DescribeFilm(film, path, entry);
    entry.isCutOff = film.IsCutOff();
    return true;
}

void DescribeFilm(const MovieReader& reader, const std::string& path, MovieListEntry& entry)
{
    const int count = reader.GetFrameCount();
    const bool isPicture = count == 1 && reader.GetDuration() < 0;
    const int64_t duration =
        reader.GetDuration() < 0 ? std::llround(reader.GetFrameTime(count)) : reader.GetDuration();
    const double rate = isPicture ? 1 : reader.GetFrameRate();
    entry.durationScale = 1000;
    entry.duration = isPicture ? 1 : static_cast<int>(std::min<int64_t>(duration, INT32_MAX));
    entry.framesPerSecond = static_cast<float>(rate);
    entry.frameDuration = rate > 0 ? static_cast<int>(1000 / rate) : 1;
    entry.fileSize = GetFileSize(path);
    entry.codecName = ToValidUtf8(reader.GetCodecName());
    entry.startTimecode = ToValidUtf8(reader.GetStartTimecode());
    entry.hasEvenSound = reader.HasEvenSound();
    entry.width = reader.GetWidth();
    entry.height = reader.GetHeight();
    entry.totalFrames = entry.probedFrameCount = count;
    if (entry.inFrame == -1 || entry.outFrame == -1) {
        entry.inFrame = 0;
        entry.outFrame = entry.totalFrames - 1;
    }
    if (entry.ocioColourSpace == "default")
        entry.ocioColourSpace = "sRGB";
    std::vector<int64_t> times(static_cast<size_t>(entry.totalFrames));
    for (int frame = 0; frame < entry.totalFrames; ++frame)
        times[static_cast<size_t>(frame)] = std::llround(reader.GetFrameTime(frame));
    entry.frameTimes = std::move(times);
}

int GetThumbnailFrameIndex(const MovieReader& reader)
{
    const int wanted = Preferences::GetInstance()->ThumbnailFrameIndex;
    const int last = reader.GetFrameCount() - 1;
    return wanted >= 0 && wanted < last ? wanted : last;
}

MediaFrameBuffer MakeThumbnailPixels(const MovieReader& reader, const MovieFrame& frame)
{
    if (!frame)
        return {};
    // The converter makes a large frame smaller much faster than FreeImage does.
    constexpr int wideEnough = 1024;
    FrameConverter::Options size{reader.GetWidth(), reader.GetHeight()};
    size.quarterTurns = reader.GetQuarterTurns();
    while (size.width > wideEnough && size.width % 2 == 0 && size.height % 2 == 0) {
        size.width /= 2;
        size.height /= 2;
    }
    return FrameConverter(size).Convert(frame.index, frame.picture);
}

bool WriteFilmThumbnail(MovieReader& reader, const std::string& path,
                        const std::optional<EncryptionKeys>& keys)
{
    const MediaFrameBuffer pixels =
        MakeThumbnailPixels(reader, reader.Glimpse(GetThumbnailFrameIndex(reader)));
    if (!pixels)
        return false;
    // A folder that is full or gone is no fault of the film.
    WriteBorderedThumbnail(pixels, path, keys);
    return true;
}
