#include "widgets/media/MediaFFMpegPlayAll.h"

#include "common/session/OrderedMovieList.h"
#include "widgets/media/MovieProbe.h"
#include "widgets/media/MovieReader.h"

#include <algorithm>
#include <cmath>

MediaFFMpegPlayAll::MediaFFMpegPlayAll(EncryptionKeys keys) : memberKeys(std::move(keys)) {}

static void Describe(MovieListEntry& entry, const std::vector<int64_t>& times)
{
    const int last = std::max(static_cast<int>(times.size()) - 1, 0);
    const bool isWhole = entry.PlaysWhole() || entry.inFrame > last; // the selection was cut away
    entry.frameTimes = times;
    entry.totalFrames = static_cast<int>(times.size());
    entry.durationScale = 1000;
    entry.inFrame = isWhole ? 0 : entry.inFrame;
    entry.outFrame = isWhole ? last : std::min(entry.outFrame, last);
}

bool MediaFFMpegPlayAll::Probe(const std::string&, MovieListEntry& entry)
{
    std::vector<int64_t> times;
    double end = 0;
    for (const SequenceMember& member : entry.members) {
        MovieReader film;
        const std::optional<EncryptionKeys> keys =
            film.Open(member.path, {}) ? std::nullopt : std::optional(memberKeys);
        MovieReader encrypted;
        MovieReader& readable = keys ? encrypted : film;
        if (keys && !encrypted.Open(member.path, keys))
            continue;
        MovieListEntry item;
        DescribeFilm(readable, member.path, item);
        if (times.empty()) {
            entry.width = item.width;
            entry.height = item.height;
            entry.framesPerSecond = item.framesPerSecond;
            entry.startTimecode = item.startTimecode;
        }
        for (int frame = 0; frame < item.totalFrames; ++frame)
            times.push_back(std::llround(end + readable.GetFrameTime(frame)));
        end += readable.GetFrameTime(item.totalFrames);
    }
    entry.fileSize = 0;
    entry.duration = 0;
    Describe(entry, times);
    entry.probedFrameCount = entry.totalFrames;
    return !entry.members.empty();
}

void MediaFFMpegPlayAll::Open(const std::string&, int frame, const MediaOpenOptions& options,
                              MovieListEntry& entry)
{
    Begin(options);
    parts = {};
    for (const SequenceMember& member : entry.members) {
        MovieListEntry item;
        if (options.playList && options.playList->IsMovieIndexValid(member.movieIndex))
            item = options.playList->GetEntry(member.movieIndex);
        const bool isEncrypted = item.mediaKind == MediaKind_EncryptedMovie;
        Cut cut;
        const auto withoutHandles = [&](const MovieListEntry& film) {
            return cut = {std::max(film.inHandle, 0), film.CountWithoutHandles(CountFrames(film, options))};
        };
        if (!AddFilm(member.path, isEncrypted ? std::optional(memberKeys) : std::nullopt, options, item,
                     withoutHandles))
            continue;
        if (parts.parts.empty())
            entry.startTimecode = item.startTimecode;
        parts.parts.push_back({member.movieIndex, cut.frameCount, cut.first});
    }
    if (parts.parts.empty())
        return;
    Describe(entry, GetFrameTimes());
    Start(frame);
    SetFrameRange(entry.inFrame, entry.outFrame);
    entry.width = GetWidth();
    entry.height = GetHeight();
    entry.framesPerSecond = GetFrameRate();
}
