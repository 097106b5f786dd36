#include "widgets/media/PictureOrder.h"

#include "widgets/media/FfmpegPointers.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <span>

namespace
{

/// One frame: one packet, or one for each of its two fields.
struct Picture {
    int period = 0; ///< the numbers begin again in each
    int number = 0;
    size_t firstPacket = 0;
    size_t packetCount = 1;
    bool isShown = true;

    bool operator<(const Picture& other) const ///< it is shown earlier
    {
        return std::tie(period, number) < std::tie(other.period, other.number);
    }
};

/// Reads the pictures' numbers out of their headers, without decoding them.
class PictureCounter
{
public:
    explicit PictureCounter(const AVStream& stream)
        : isMpegVideo(PictureOrder::IsMpegVideo(stream)),
          parser(av_parser_init(stream.codecpar->codec_id), &av_parser_close),
          codec(avcodec_alloc_context3(nullptr))
    {
        if (parser && codec && avcodec_parameters_to_context(codec.get(), stream.codecpar) >= 0)
            parser->flags |= PARSER_FLAG_COMPLETE_FRAMES;
        else
            parser.reset();
    }
    explicit operator bool() const { return parser != nullptr; }

    /// True when decoding can begin with the packet.
    bool Add(const AVPacket& packet, size_t place)
    {
        uint8_t* data = nullptr;
        int size = 0;
        av_parser_parse2(parser.get(), codec.get(), &data, &size, packet.data, packet.size, AV_NOPTS_VALUE,
                         AV_NOPTS_VALUE, -1);
        const AVPictureStructure structure = parser->picture_structure;
        const bool isField =
            structure == AV_PICTURE_STRUCTURE_TOP_FIELD || structure == AV_PICTURE_STRUCTURE_BOTTOM_FIELD;
        if (isField && firstField != AV_PICTURE_STRUCTURE_UNKNOWN && firstField != structure &&
            codec->codec_id == AV_CODEC_ID_H264) {
            firstField = AV_PICTURE_STRUCTURE_UNKNOWN;
            ++pictures.back().packetCount;
            return false;
        }
        firstField = isField ? structure : AV_PICTURE_STRUCTURE_UNKNOWN;
        const bool isKey = packet.flags & AV_PKT_FLAG_KEY;
        const int number = isMpegVideo ? CountMpegVideo() : parser->output_picture_number;
        if (pictures.empty() || ((isKey || parser->key_frame == 1) && number <= highest)) {
            ++period;
            highest = number;
        }
        highest = std::max(highest, number);
        pictures.push_back({period, number, place, 1, !(packet.flags & AV_PKT_FLAG_DISCARD)});
        return isKey;
    }

    /// That of the last picture.
    void TellSize(AVCodecParameters& parameters) const
    {
        if (!parser || parser->width <= 0 || parser->height <= 0)
            return;
        parameters.width = parser->width;
        parameters.height = parser->height;
    }

    std::vector<Picture> pictures; ///< in the order of decoding

private:
    /// Each picture that others are made from is shown after those between it and the one before.
    int CountMpegVideo()
    {
        if (parser->pict_type == AV_PICTURE_TYPE_B)
            return highest - 1;
        return highest + 2;
    }

    const bool isMpegVideo;
    std::unique_ptr<AVCodecParserContext, decltype(&av_parser_close)> parser;
    CodecPointer codec;
    AVPictureStructure firstField = AV_PICTURE_STRUCTURE_UNKNOWN; ///< which waits for the second one
    int period = 0;
    int highest = 0;
};

/// The times of showing, when the file tells one for every picture.
std::vector<int64_t> CollectToldStamps(const std::vector<PictureOrder::Packet>& packets,
                                       const std::vector<Picture>& pictures)
{
    std::vector<int64_t> stamps;
    for (const Picture& picture : pictures)
        stamps.push_back(packets[picture.firstPacket].stamp);
    std::ranges::sort(stamps);
    const bool isWhole = std::ranges::adjacent_find(stamps) == stamps.end() && !stamps.empty() &&
                         stamps.front() != AV_NOPTS_VALUE;
    return isWhole ? stamps : std::vector<int64_t>();
}

/// The times of decoding serve when every picture has one: they keep the pauses of the film. Next best are
/// those of showing. Without either the frames follow each other at the film's rate.
std::vector<int64_t> MakeStamps(const AVStream& stream, double frameRate,
                                const std::vector<PictureOrder::Packet>& packets,
                                const std::vector<Picture>& pictures)
{
    std::vector<int64_t> stamps;
    for (const Picture& picture : pictures) {
        const int64_t time = packets[picture.firstPacket].decodingTime;
        if (time != AV_NOPTS_VALUE && (stamps.empty() || time > stamps.back()))
            stamps.push_back(time);
    }
    if (stamps.size() != pictures.size())
        stamps = CollectToldStamps(packets, pictures);
    const bool hasAll = stamps.size() == pictures.size();
    const int64_t first = stamps.empty() ? 0 : stamps.front();
    const int64_t start = stream.start_time == AV_NOPTS_VALUE ? first : stream.start_time;
    const double step = std::max(1 / av_q2d(stream.time_base) / (frameRate > 0 ? frameRate : 25), 1.0);
    stamps.resize(pictures.size());
    for (size_t frame = 0; frame < stamps.size(); ++frame)
        stamps[frame] = start + (hasAll ? stamps[frame] - first : std::llround(double(frame) * step));
    return stamps;
}

/// Puts the pictures into the order in which they are shown. An edit list hides a span of time. Where the
/// file tells only when pictures are decoded, FFmpeg hides those decoded in that span, not those shown in it.
void SortPictures(const AVStream& stream, const std::vector<PictureOrder::Packet>& packets,
                  std::vector<Picture>& pictures)
{
    std::vector<bool> shown;
    for (const Picture& picture : pictures)
        shown.push_back(picture.isShown);
    std::stable_sort(pictures.begin(), pictures.end());
    const bool hasTimesOfDecoding = std::ranges::is_sorted(packets, {}, &PictureOrder::Packet::stamp);
    if (!hasTimesOfDecoding)
        return;
    // The times of a bare stream begin before 0 by as many pictures as are decoded ahead: none is hidden.
    const auto first = std::ranges::find(shown, true);
    if (first - shown.begin() <= stream.codecpar->video_delay)
        std::fill(shown.begin(), first, true);
    for (size_t frame = 0; frame < pictures.size(); ++frame)
        pictures[frame].isShown = shown[frame];
}

int64_t GetStep(const AVStream& stream, double frameRate)
{
    return std::max<int64_t>(std::llround(1 / av_q2d(stream.time_base) / (frameRate > 0 ? frameRate : 25)),
                             1);
}

} // namespace

bool PictureOrder::CanBeFound(const AVStream& stream)
{
    return stream.codecpar->codec_id == AV_CODEC_ID_H264 || stream.codecpar->codec_id == AV_CODEC_ID_HEVC;
}

bool PictureOrder::IsMpegVideo(const AVStream& stream)
{
    return stream.codecpar->codec_id == AV_CODEC_ID_MPEG2VIDEO ||
           stream.codecpar->codec_id == AV_CODEC_ID_MPEG1VIDEO;
}

bool PictureOrder::IsGuessed(const AVStream& stream, const AVPacket& packet)
{
    return packet.stream_index == stream.index && IsMpegVideo(stream) && packet.pos < 0;
}

bool PictureOrder::IsToldWrongly(AVStream& stream, const ReadPacket& readPacket)
{
    if (!CanBeFound(stream))
        return false;
    AVCodecParameters& codec = *stream.codecpar;
    const bool mayHaveHalves =
        codec.codec_id == AV_CODEC_ID_H264 && codec.field_order != AV_FIELD_PROGRESSIVE;
    bool hasTimesOfDecoding = codec.video_delay > 0; // as far as one has seen
    int64_t latest = AV_NOPTS_VALUE;
    constexpr size_t enough = 100;
    constexpr int64_t mostBytes = 16 << 20; // cameras that store whole pictures store large ones
    int64_t bytes = 0;
    PictureCounter counter(stream);
    const std::vector<Picture>& pictures = counter.pictures;
    const PacketPointer packet(av_packet_alloc());
    for (; counter && (mayHaveHalves || hasTimesOfDecoding) && pictures.size() < enough &&
           bytes < mostBytes && readPacket(*packet);
         av_packet_unref(packet.get())) {
        bytes += packet->size;
        if (packet->stream_index != stream.index)
            continue;
        counter.Add(*packet, 0);
        if (pictures.size() == 1)
            counter.TellSize(codec);
        if (pictures.back().packetCount > 1)
            return true;
        hasTimesOfDecoding = hasTimesOfDecoding && packet->pts > latest;
        latest = packet->pts;
        if (hasTimesOfDecoding && pictures.size() > 1 && pictures.back() < pictures.end()[-2])
            return true;
    }
    return false;
}

/// A part may begin with the packet that came last in the one before, where it was hidden. Elsewhere the time
/// is no mark: FFmpeg may count it anew after a jump.
PictureOrder::Marks PictureOrder::GetMarks(const AVPacket& packet) const
{
    return {packet.pos, packet.size, (packet.flags & AV_PKT_FLAG_DISCARD) != 0, hasCuts ? packet.dts : 0};
}

/// A packet without a position in the file cannot be recognised: it is known by those before it.
void PictureOrder::AddPlace(const AVPacket& packet)
{
    const auto [entry, isNew] = places.try_emplace(GetMarks(packet), packets.size());
    if (!isNew || packet.pos < 0)
        entry->second.reset();
}

int64_t PictureOrder::Follow(const AVPacket& packet, const AVStream& stream, double rate)
{
    if (packets.empty())
        return packet.dts == AV_NOPTS_VALUE ? 0 : packet.dts;
    const int64_t last = packets.back().stamp;
    const int64_t step = packet.duration > 0 ? packet.duration : GetStep(stream, rate);
    if (packet.pos < 0 || packet.dts == AV_NOPTS_VALUE)
        return last + step;
    const int64_t told = packet.dts + (parts.empty() ? 0 : parts.back().shift);
    if (BeginsAgain(stream, rate, last, told)) {
        parts.push_back({packets.size(), packet.pos, last + step - packet.dts});
        return last + step;
    }
    return std::max(told, last + std::max<int64_t>(step / 2, 1));
}

std::shared_ptr<const PictureOrder> PictureOrder::Find(const AVStream& stream, double frameRate,
                                                       const ReadPacket& readPacket)
{
    const auto order = std::make_shared<PictureOrder>();
    std::vector<Packet>& packets = order->packets;
    PictureCounter counter(stream);
    const PacketPointer packet(av_packet_alloc());
    for (; counter && readPacket(*packet); av_packet_unref(packet.get())) {
        if (packet->stream_index != stream.index)
            continue;
        order->AddPlace(*packet);
        const bool isKey = counter.Add(*packet, packets.size());
        if (IsMpegVideo(stream)) // the file tells too few times, so jumps go by position
            packets.push_back({packet->pos, AV_NOPTS_VALUE, packet->size, isKey,
                               order->Follow(*packet, stream, frameRate)});
        else
            packets.push_back({packet->pos, packet->dts, packet->size, isKey, packet->pts});
    }

    std::vector<Picture>& pictures = counter.pictures;
    std::vector<int64_t> stamps = MakeStamps(stream, frameRate, packets, pictures);
    SortPictures(stream, packets, pictures);
    // The film's start is that of the first picture which an edit list leaves.
    const auto firstShown = std::ranges::find(pictures, true, &Picture::isShown);
    if (firstShown != pictures.end()) {
        const int64_t hidden = stamps[static_cast<size_t>(firstShown - pictures.begin())] - stamps.front();
        std::ranges::for_each(stamps, [hidden](int64_t& stamp) { stamp -= hidden; });
    }
    for (size_t frame = 0; frame < pictures.size(); ++frame) {
        for (size_t field = 0; field < pictures[frame].packetCount; ++field) {
            Packet& packet = packets[pictures[frame].firstPacket + field];
            packet.stamp = stamps[frame];
            packet.isHidden = !pictures[frame].isShown;
        }
        if (pictures[frame].isShown)
            order->stamps.push_back(stamps[frame]);
    }
    order->frameRate = frameRate;
    const bool hasHalves = packets.size() > pictures.size();
    if (hasHalves && order->stamps.size() > 1) {
        const double seconds =
            double(order->stamps.back() - order->stamps.front()) * av_q2d(stream.time_base);
        const double measured = double(order->stamps.size() - 1) / seconds;
        if (measured < 0.75 * frameRate)
            order->frameRate = frameRate / 2;
    }
    return order;
}

bool PictureOrder::HasMpegClock(const AVStream& stream)
{
    constexpr int clockBits = 33;
    return stream.pts_wrap_bits == clockBits;
}

bool PictureOrder::BeginsAgain(const AVStream& stream, double frameRate, int64_t latest, int64_t time)
{
    if (!HasMpegClock(stream) || latest == AV_NOPTS_VALUE || time == AV_NOPTS_VALUE)
        return false;
    const int64_t tolerance = 17 * GetStep(stream, frameRate); // FFmpeg guesses times that are not told
    const int64_t longestPause = av_rescale_q(3600, {1, 1}, stream.time_base);
    return time < latest - tolerance || time > latest + longestPause;
}

std::shared_ptr<const PictureOrder> PictureOrder::Join(const AVStream& stream, double frameRate,
                                                       const ReadPacket& readPacket)
{
    const auto order = std::make_shared<PictureOrder>();
    std::vector<Packet>& packets = order->packets;
    std::vector<Part>& parts = order->parts;
    int64_t latest = AV_NOPTS_VALUE;
    for (const PacketPointer packet(av_packet_alloc()); readPacket(*packet); av_packet_unref(packet.get())) {
        if (packet->stream_index != stream.index)
            continue;
        order->AddPlace(*packet);
        int64_t stamp = packet->pts != AV_NOPTS_VALUE ? packet->pts : packet->dts;
        if (stamp == AV_NOPTS_VALUE)
            stamp = packets.empty() ? 0 : packets.back().stamp + GetStep(stream, frameRate);
        if (parts.empty() || BeginsAgain(stream, frameRate, latest, packet->dts)) {
            parts.push_back({packets.size(), packet->pos, 0});
            latest = packet->dts;
        }
        latest = std::max(latest, packet->dts); // the smallest number stands for an unknown time
        // Only the place in the file tells the parts apart, so no time is kept for jumps.
        const bool isKey = packet->flags & AV_PKT_FLAG_KEY;
        packets.push_back({packet->pos, AV_NOPTS_VALUE, packet->size, isKey, stamp});
    }

    for (size_t part = 0; part < parts.size(); ++part) {
        const auto begin = packets.begin() + static_cast<ptrdiff_t>(parts[part].firstPacket);
        const auto end = part + 1 < parts.size()
                             ? packets.begin() + static_cast<ptrdiff_t>(parts[part + 1].firstPacket)
                             : packets.end();
        if (part > 0) {
            const int64_t first = std::min_element(begin, end, [](const Packet& one, const Packet& other) {
                                      return one.stamp < other.stamp;
                                  })->stamp;
            parts[part].shift = order->stamps.back() + GetStep(stream, frameRate) - first;
        }
        const size_t before = order->stamps.size();
        for (auto packet = begin; packet != end; ++packet)
            order->stamps.push_back(packet->stamp += parts[part].shift);
        std::sort(order->stamps.begin() + static_cast<ptrdiff_t>(before), order->stamps.end());
    }
    const auto repeated = std::ranges::unique(order->stamps);
    order->stamps.erase(repeated.begin(), repeated.end());
    order->frameRate = frameRate;
    return order;
}

/// Files round the length of a part, mostly to 1/600 of a second, so that the frame behind its end may seem
/// to be shown for a moment.
static int64_t GetShortestTime(const AVStream& stream, double frameRate)
{
    constexpr AVRational longestRounding{1, 500};
    return std::min(GetStep(stream, frameRate) / 8, av_rescale_q(1, longestRounding, stream.time_base));
}

/// FFmpeg lists the packets part by part: first those from which its first picture is made, last some that
/// are of no use. So its times go back where a part begins. Between key frames only one too many tells of it.
static bool IsCut(const PictureOrder::Packet& before, const PictureOrder::Packet& next, int64_t shortest)
{
    const int64_t step = next.decodingTime - before.decodingTime;
    return ((before.isHidden || next.isHidden) && step <= 0) ||
           (before.isKey && next.isKey && step < shortest);
}

/// Where nothing was cut, a film at a variable rate may well have frames shorter than GetShortestTime.
static bool IsWhole(AVStream& stream)
{
    const int count = avformat_index_get_entries_count(&stream);
    const AVIndexEntry* const last = avformat_index_get_entry(&stream, count - 1);
    const bool isEndHidden = last && (last->flags & AVINDEX_DISCARD_FRAME);
    return !isEndHidden && (stream.nb_frames == 0 || stream.nb_frames == count);
}

bool PictureOrder::EndsWithRounding(AVStream& stream, double frameRate, const std::vector<int64_t>& stamps)
{
    if (stamps.size() < 2 || stream.duration == AV_NOPTS_VALUE || IsWhole(stream))
        return false;
    const int64_t lastTime = stream.duration - stamps.back(); // the sound may begin before the first
    return lastTime > 0 && lastTime < GetShortestTime(stream, frameRate);
}

bool PictureOrder::HasCuts(AVStream& stream, double frameRate)
{
    std::optional<Packet> before;
    const int64_t shortest = IsWhole(stream) ? 0 : GetShortestTime(stream, frameRate);
    for (int index = 0; index < avformat_index_get_entries_count(&stream); ++index) {
        const AVIndexEntry& entry = *avformat_index_get_entry(&stream, index);
        const Packet next{entry.pos,  entry.timestamp,
                          entry.size, (entry.flags & AVINDEX_KEYFRAME) != 0,
                          0,          (entry.flags & AVINDEX_DISCARD_FRAME) != 0};
        if (before && IsCut(*before, next, shortest))
            return true;
        before = next;
    }
    return false;
}

/// How many pictures a decoder has to hold back to give them out in order.
static int MeasureDelay(std::span<const PictureOrder::Packet> part)
{
    std::vector<int64_t> stamps;
    std::ranges::transform(part, std::back_inserter(stamps), &PictureOrder::Packet::stamp);
    std::ranges::sort(stamps);
    ptrdiff_t delay = 0;
    for (size_t place = 0; place < part.size(); ++place) {
        const auto turn = std::ranges::lower_bound(stamps, part[place].stamp) - stamps.begin();
        delay = std::max(delay, static_cast<ptrdiff_t>(place) - turn);
    }
    return static_cast<int>(delay);
}

/// Gives the packets of one part the times at which their pictures are shown. FFmpeg lets each part begin
/// with the decoding of its first picture instead. `delay` lies between the two in the first part.
static void PlacePart(std::span<PictureOrder::Packet> part, std::optional<int64_t>& delay)
{
    using Packet = PictureOrder::Packet;
    auto shown = part | std::views::filter([](const Packet& packet) { return !packet.isHidden; });
    const Packet* const last = shown.empty() ? nullptr : &shown.back();
    const Packet begin = last ? shown.front() : Packet();
    const int64_t first = last ? std::ranges::min(shown, {}, &Packet::stamp).stamp : 0;
    if (last && !delay)
        delay = first - begin.decodingTime;
    for (Packet& packet : part) {
        if (!last || &packet > last) {
            packet.isKey = false;
            packet.stamp = AV_NOPTS_VALUE;
            continue;
        }
        packet.decodingTime = std::max(packet.stamp, begin.stamp); // by which FFmpeg finds the place
        packet.stamp = begin.decodingTime + *delay + std::max<int64_t>(packet.stamp - first, 0);
    }
}

std::shared_ptr<const PictureOrder> PictureOrder::FollowCuts(AVStream& stream, double frameRate,
                                                             const ReadPacket& readPacket)
{
    const auto order = std::make_shared<PictureOrder>();
    order->hasCuts = true;
    std::vector<Packet>& packets = order->packets;
    std::vector<Part>& parts = order->parts;
    const int64_t shortest = GetShortestTime(stream, frameRate);
    for (const PacketPointer packet(av_packet_alloc()); readPacket(*packet); av_packet_unref(packet.get())) {
        if (packet->stream_index != stream.index)
            continue;
        order->AddPlace(*packet);
        const Packet next{packet->pos,  packet->dts,
                          packet->size, (packet->flags & AV_PKT_FLAG_KEY) != 0,
                          packet->pts,  (packet->flags & AV_PKT_FLAG_DISCARD) != 0};
        if (packets.empty() || IsCut(packets.back(), next, shortest))
            parts.push_back({packets.size(), packet->pos, 0}); // FFmpeg has moved the sound
        packets.push_back(next);
    }
    std::optional<int64_t> delay;
    stream.codecpar->video_delay = 0; // FFmpeg has taken the cuts for pictures out of order
    for (size_t index = 0; index < parts.size(); ++index) {
        const size_t begin = parts[index].firstPacket;
        const size_t end = index + 1 < parts.size() ? parts[index + 1].firstPacket : packets.size();
        const auto part = std::span(packets).subspan(begin, end - begin);
        stream.codecpar->video_delay = std::max(stream.codecpar->video_delay, MeasureDelay(part));
        PlacePart(part, delay);
    }
    std::erase_if(parts, [&](const Part& part) { return packets[part.firstPacket].stamp == AV_NOPTS_VALUE; });
    for (Packet& packet : packets) {
        packet.isHidden = packet.isHidden || packet.stamp > order->GetEndOfPart(packet.stamp) - shortest;
        if (!packet.isHidden)
            order->stamps.push_back(packet.stamp);
    }
    std::ranges::sort(order->stamps);
    order->frameRate = frameRate;
    return order;
}

bool PictureOrder::BeginsPart(size_t place) const
{
    return packets[place].isKey && std::ranges::binary_search(parts, place, {}, &Part::firstPacket);
}

int64_t PictureOrder::GetEndOfPart(int64_t stamp) const
{
    const auto getStart = [this](const Part& part) { return packets[part.firstPacket].stamp; };
    const auto next = std::ranges::upper_bound(parts, stamp, {}, getStart);
    return next == parts.end() ? INT64_MAX : getStart(*next);
}

void PictureOrder::MoveSound(AVPacket& packet, const AVStream& pictures, const AVStream& sound) const
{
    const auto next = std::ranges::upper_bound(parts, packet.pos, {}, &Part::position);
    if (next == parts.begin())
        return;
    const int64_t shift = av_rescale_q(std::prev(next)->shift, pictures.time_base, sound.time_base);
    for (int64_t* const stamp : {&packet.pts, &packet.dts})
        if (*stamp != AV_NOPTS_VALUE)
            *stamp += shift;
}

std::optional<size_t> PictureOrder::Recognise(const AVPacket& packet) const
{
    const auto found = places.find(GetMarks(packet));
    return found == places.end() ? std::nullopt : found->second;
}

size_t PictureOrder::FindKey(int64_t stamp) const
{
    const auto key = std::find_if(packets.rbegin(), packets.rend(), [stamp](const Packet& packet) {
        return packet.isKey && packet.stamp <= stamp;
    });
    return key == packets.rend() ? 0 : static_cast<size_t>(packets.rend() - key) - 1;
}

size_t PictureOrder::FindLandmark(size_t place) const
{
    while (place > 0 && packets[place].position < 0)
        --place;
    return place;
}
