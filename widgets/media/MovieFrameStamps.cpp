// Which frames a film has, and when each one is shown.

#include "common/foundations/Files.h"
#include "common/preferences/Preferences.h"
#include "widgets/media/FfmpegPointers.h"
#include "widgets/media/FilmSource.h"
#include "widgets/media/MovieFile.h"
#include "widgets/media/PictureOrder.h"

extern "C" {
#include <libavutil/intreadwrite.h>
}

#include <algorithm>
#include <fstream>
#include <map>
#include <mutex>
#include <string_view>

namespace
{

/// What was read of long films, for as long as they stay the same. Adding a film, opening it and coming back
/// to it each ask.
class StampMemory
{
public:
    struct Film {
        FrameStamps stamps;
        std::shared_ptr<const PictureOrder> order;
        std::shared_ptr<const AVCodecParameters> picture;
        unsigned pictureStream = 0;
        int64_t keyDelay = 0;
    };

    Film Find(const FileVersion& version)
    {
        const std::lock_guard guard(lock);
        const auto found = known.find(version);
        return found == known.end() ? Film() : found->second;
    }

    void Add(const FileVersion& version, const Film& film)
    {
        constexpr size_t limit = 500;
        const std::lock_guard guard(lock);
        if (known.size() >= limit)
            known.clear();
        known[version] = film;
    }

private:
    std::mutex lock;
    std::map<FileVersion, Film> known;
};

StampMemory& GetStampMemory()
{
    static StampMemory& memory = *new StampMemory;
    return memory;
}

/// The time of the packet's frame, AV_NOPTS_VALUE when it is none that is shown.
int64_t GetStamp(const AVPacket& packet, int stream)
{
    if (packet.stream_index != stream || (packet.flags & AV_PKT_FLAG_DISCARD))
        return AV_NOPTS_VALUE;
    return packet.pts != AV_NOPTS_VALUE ? packet.pts : packet.dts;
}

std::vector<int64_t> Sort(std::vector<int64_t> stamps)
{
    std::ranges::sort(stamps);
    stamps.erase(std::unique(stamps.begin(), stamps.end()), stamps.end());
    return stamps;
}

/// The distance between all neighbours; 0 when they differ.
int64_t GetCommonStep(const std::vector<int64_t>& stamps)
{
    if (stamps.size() < 2)
        return 0;
    const int64_t step = stamps[1] - stamps[0];
    for (size_t index = 2; index < stamps.size(); ++index) {
        if (stamps[index] - stamps[index - 1] != step)
            return 0;
    }
    return step;
}

/// The times in the file's table of contents, in decoding order; empty when it does not name every frame.
std::vector<int64_t> ReadContents(AVStream* stream)
{
    const int count = avformat_index_get_entries_count(stream);
    if (count == 0 || count != stream->nb_frames)
        return {};
    std::vector<int64_t> times;
    times.reserve(count);
    for (int index = 0; index < count; ++index) {
        const AVIndexEntry* entry = avformat_index_get_entry(stream, index);
        if (!(entry->flags & AVINDEX_DISCARD_FRAME))
            times.push_back(entry->timestamp);
    }
    return times;
}

} // namespace

FrameStamps MovieFile::RecallFrameStamps()
{
    const StampMemory::Film film = GetStampMemory().Find(version);
    order = film.order;
    keyDelay = film.keyDelay;
    return film.stamps;
}

std::shared_ptr<const AVCodecParameters> MovieFile::RecallPicture(unsigned stream) const
{
    const StampMemory::Film film = GetStampMemory().Find(version);
    return film.pictureStream == stream ? film.picture : nullptr;
}

void MovieFile::RememberFrameStamps(const FrameStamps& stamps) const
{
    std::shared_ptr<AVCodecParameters> codec(avcodec_parameters_alloc(), FfmpegDeleter());
    if (!codec || avcodec_parameters_copy(codec.get(), picture->codecpar) < 0)
        codec.reset();
    GetStampMemory().Add(version, {stamps, order, codec, static_cast<unsigned>(picture->index), keyDelay});
}

std::vector<int64_t> MovieFile::ReadFrameStamps()
{
    std::vector<int64_t> stamps = FindFrameStamps();
    // An MXF film that is still being recorded or copied has no index. FFmpeg then estimates the place of a
    // frame, and names the one that it comes to as if it were exact: the film seems to end elsewhere.
    if (IsMxf() && !order && !stamps.empty() && !(SeekTo(stamps.back()) && EndsWith(stamps.back())))
        stamps = PictureOrder::IsMpegVideo(*picture) ? FindPictureOrder() : JoinParts();
    if (std::string_view(format->iformat->name).starts_with("mov") &&
        PictureOrder::EndsWithRounding(*picture, GetFrameRate(), stamps))
        stamps.pop_back();
    // What lies behind a picture, such as a small copy of it, is no second frame.
    if (std::string_view(format->iformat->name).ends_with("_pipe") && !stamps.empty())
        stamps.resize(1);
    return stamps;
}

bool MovieFile::EndsWith(int64_t lastStamp)
{
    int64_t latest = AV_NOPTS_VALUE;
    const PacketPointer packet(av_packet_alloc());
    for (; latest <= lastStamp && ReadPacket(*packet); av_packet_unref(packet.get()))
        latest = std::max(latest, GetStamp(*packet, picture->index));
    return latest == lastStamp;
}

/// The head of a film may name another size than its pictures have. Those of ProRes begin with their length,
/// a mark, three other numbers and their size. A single one may be damaged there: it takes two to contradict
/// the head.
void MovieFile::TakeSizeOfProRes()
{
    constexpr int mark = 4, size = 16, end = 20;
    constexpr int patience = 100; // damaged ones
    AVCodecParameters& codec = *picture->codecpar;
    uint32_t last = static_cast<uint32_t>(codec.width) << 16 | static_cast<uint32_t>(codec.height);
    const PacketPointer packet(av_packet_alloc());
    for (int count = 0; count < patience && ReadStoredPacket(*packet); av_packet_unref(packet.get())) {
        if (packet->stream_index != picture->index)
            continue;
        ++count;
        if (packet->size < end || AV_RL32(packet->data + mark) != MKTAG('i', 'c', 'p', 'f'))
            continue;
        const uint32_t told = AV_RB32(packet->data + size);
        if (told == last) {
            codec.width = static_cast<int>(told >> 16);
            codec.height = static_cast<int>(told & 0xffff);
            return;
        }
        last = told;
    }
}

std::vector<int64_t> MovieFile::FindFrameStamps()
{
    order.reset();
    const std::string_view kind = format->iformat->name;
    if ((kind == "avi" || kind == "asf") && picture->codecpar->video_delay > 0 &&
        PictureOrder::CanBeFound(*picture))
        return FindPictureOrder();
    // MPEG program streams tell the times of some pictures only. FFmpeg guesses the others from those before.
    if (kind == "mpeg" && PictureOrder::IsMpegVideo(*picture))
        return FindPictureOrder();
    SeekToStart();
    if (picture->codecpar->codec_id == AV_CODEC_ID_PRORES)
        TakeSizeOfProRes();
    if (PictureOrder::IsToldWrongly(*picture, [this](AVPacket& packet) { return ReadStoredPacket(packet); }))
        return FindPictureOrder();
    if (kind.starts_with("mov") && PictureOrder::HasCuts(*picture, GetFrameRate()))
        return FollowCuts();

    const bool steady = av_cmp_q(picture->avg_frame_rate, picture->r_frame_rate) == 0 &&
                        !Preferences::GetInstance()->DisableFastInterestingTimes;
    const std::vector<int64_t> contents = steady ? ReadContents(picture) : std::vector<int64_t>();
    const int64_t step = GetCommonStep(contents);
    if (step <= 0)
        return CollectAllStamps();

    // The table has the times of decoding. A few frames tell how those of showing lie to them.
    const size_t count = contents.size();
    const size_t sampleSize = std::min<size_t>(picture->codecpar->video_delay == 0 ? 1 : 48, count);
    std::vector<int64_t> sample = CollectStamps(sampleSize);
    constexpr size_t longestDelay = 16;
    if (sampleSize > 1 && sampleSize < count && sample.size() > longestDelay)
        sample.resize(sample.size() - longestDelay); // between the last ones some may still be missing
    if (sample.empty() || (sample.size() > 1 && GetCommonStep(sample) != step))
        return CollectAllStamps();
    std::vector<int64_t> stamps(count);
    for (size_t index = 0; index < count; ++index)
        stamps[index] = sample[0] + static_cast<int64_t>(index) * step;
    if (picture->codecpar->video_delay == 0 || IsCutOff(stamps.back())) // the rest may still be copied
        return stamps;
    // A film that was cut without being encoded again may lack some pictures before its last ones. Only these
    // are read: the key frame before them may be the first of the film.
    const int64_t nearEnd = contents[count - std::min(count, longestDelay + 1)];
    const bool isThere = av_seek_frame(format, picture->index, nearEnd, AVSEEK_FLAG_ANY) >= 0;
    return isThere && EndsWith(stamps.back()) ? stamps : CollectAllStamps();
}

std::vector<int64_t> MovieFile::CollectStamps(size_t limit)
{
    std::vector<int64_t> stamps;
    int64_t latest = AV_NOPTS_VALUE;
    const PacketPointer packet(av_packet_alloc());
    SeekToStart();
    while (stamps.size() < limit && ReadPacket(*packet)) {
        const int64_t stamp = GetStamp(*packet, picture->index);
        const int64_t time = stamp != AV_NOPTS_VALUE ? packet->dts : AV_NOPTS_VALUE;
        if (limit == SIZE_MAX && PictureOrder::BeginsAgain(*picture, GetFrameRate(), latest, time))
            return JoinParts();
        latest = std::max(latest, time); // the smallest number stands for an unknown time
        const bool isUntold = packet->stream_index == picture->index && packet->pts == AV_NOPTS_VALUE &&
                              PictureOrder::CanBeFound(*picture);
        if (limit == SIZE_MAX && (isUntold || PictureOrder::IsGuessed(*picture, *packet)))
            return FindPictureOrder();
        if (stamp != AV_NOPTS_VALUE)
            stamps.push_back(stamp);
        av_packet_unref(packet.get());
    }
    return Sort(std::move(stamps));
}

std::vector<int64_t> MovieFile::CollectAllStamps()
{
    const bool areInHead = !memory && std::string_view(format->iformat->name).starts_with("mov") &&
                           !ReadContents(picture).empty() && !PictureOrder::IsMpegVideo(*picture) &&
                           !Preferences::GetInstance()->DisableFastInterestingTimes;
    const std::vector<int64_t> stamps = areInHead ? ReadStampsFromHead() : std::vector<int64_t>();
    return stamps.empty() ? CollectStamps() : stamps;
}

/// FFmpeg gives the times only with the packets. What is in these does not matter, so it reads zeros there: a
/// long film on a slow disk would keep others waiting for a minute.
std::vector<int64_t> MovieFile::ReadStampsFromHead() const
{
    std::ifstream file(GetPath(), std::ios::binary);
    bool isHeadRead = false;
    FilmSource source(GetFileSize(GetPath()), [&](int64_t place, uint8_t* buffer, int length) {
        if (!isHeadRead)
            return !file.seekg(place).read(reinterpret_cast<char*>(buffer), length).fail();
        std::fill_n(buffer, length, 0);
        return true;
    });
    AVFormatContext* head = avformat_alloc_context();
    if (!head)
        return {};
    head->pb = source.GetIo();
    head->flags |= AVFMT_FLAG_NOPARSE | AVFMT_FLAG_NOFILLIN;
    if (avformat_open_input(&head, nullptr, format->iformat, nullptr) != 0)
        return {};
    isHeadRead = true;
    for (unsigned index = 0; index < head->nb_streams; ++index)
        if (static_cast<int>(index) != picture->index)
            head->streams[index]->discard = AVDISCARD_ALL;

    std::vector<int64_t> stamps;
    const PacketPointer packet(av_packet_alloc());
    for (; av_read_frame(head, packet.get()) == 0; av_packet_unref(packet.get()))
        if (const int64_t stamp = GetStamp(*packet, picture->index); stamp != AV_NOPTS_VALUE)
            stamps.push_back(stamp);
    avformat_close_input(&head);
    return Sort(std::move(stamps));
}

std::vector<int64_t> MovieFile::JoinParts()
{
    SeekToStart();
    order = PictureOrder::Join(*picture, GetFrameRate(),
                               [this](AVPacket& packet) { return ReadStoredPacket(packet); });
    return order->GetStamps();
}

std::vector<int64_t> MovieFile::FollowCuts()
{
    SeekToStart();
    order = PictureOrder::FollowCuts(*picture, GetFrameRate(),
                                     [this](AVPacket& packet) { return ReadStoredPacket(packet); });
    return order->GetStamps();
}

std::vector<int64_t> MovieFile::FindPictureOrder()
{
    SeekToStart();
    order = PictureOrder::Find(*picture, GetFrameRate(),
                               [this](AVPacket& packet) { return ReadStoredPacket(packet); });
    return order->GetStamps();
}
