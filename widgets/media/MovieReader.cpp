#include "widgets/media/MovieReader.h"

#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "widgets/media/FfmpegPointers.h"
#include "widgets/media/PictureBuffers.h"
#include "widgets/media/PictureMemory.h"

extern "C" {
#include <libavutil/cpu.h>
#include <libavutil/imgutils.h>
#include <libavutil/intreadwrite.h>
}

#include <algorithm>
#include <cmath>
#include <malloc.h>
#include <numeric>
#include <utility>

/// What waits between the file and whoever asks for frames.
struct MovieReader::Decoder {
    int threads = 0;
    std::unique_ptr<PictureBuffers> buffers; ///< else FFmpeg's own
    CodecPointer codec;
    FramePointer picture{av_frame_alloc()};

    std::deque<PacketPointer> packets; ///< read ahead
    int64_t packetBytes = 0;
    int firstWhole = 0;  ///< frames before it are made from packets that were left out
    bool hasGap = false; ///< before the first packet, which the decoder must not take for the next one
    bool fileEnded = false;
    bool draining = false; ///< the decoder was told that nothing follows

    /// The last frames, so that the first steps back cost nothing. `next` is the place in it of the frame
    /// that follows the last one given out.
    std::deque<MovieFrame> kept;
    size_t next = 0;
    size_t keep = 0;
    int lastGiven = -1;

    int wantedFrom = 0;                ///< frames before it need not come
    std::optional<int64_t> finalStamp; ///< no packet is decoded after the one of this frame
    int64_t end = INT64_MAX;           ///< what is decoded from this time on is for no wanted frame
    int passage = 0;
    int passageStart = 0;
    int lastKey = 0; ///< given to the decoder, which still holds some frames before it
    int keyBefore = 0;

    void ClearPackets()
    {
        packets.clear();
        packetBytes = 0;
        firstWhole = 0;
        hasGap = false;
        fileEnded = false;
    }
    void ClearFrames()
    {
        kept.clear();
        next = 0;
    }
    void BeginAnew() ///< with the packet that comes next
    {
        hasGap = draining = false;
        if (codec)
            avcodec_flush_buffers(codec.get());
    }
    void Flush()
    {
        ClearPackets();
        ClearFrames();
        ++passage;
        BeginAnew();
    }
};

static bool CanLeaveOutFrames(const AVCodecContext& codec)
{
    return codec.codec_id == AV_CODEC_ID_H264 || codec.codec_id == AV_CODEC_ID_HEVC;
}

static CodecPointer MakeCodec(const AVStream& stream, int threads, PictureBuffers* buffers = nullptr)
{
    const AVCodec* codec = avcodec_find_decoder(stream.codecpar->codec_id);
    if (!codec) {
        LogLine(FormatText("Codec not found. (%s)", avcodec_get_name(stream.codecpar->codec_id)));
        return nullptr;
    }
    CodecPointer context(avcodec_alloc_context3(codec));
    if (!context || avcodec_parameters_to_context(context.get(), stream.codecpar) < 0)
        return nullptr;
    // Left to itself, FFmpeg takes one more; each holds a frame or two.
    context->thread_count = threads > 0 ? threads : std::clamp(av_cpu_count(), 1, 16);
    context->pkt_timebase = stream.time_base;
    if (buffers)
        buffers->Serve(*context);
    return avcodec_open2(context.get(), codec, nullptr) == 0 ? std::move(context) : nullptr;
}

MovieReader::MovieReader(int threads) : decoder(std::make_unique<Decoder>())
{
    decoder->threads = threads;
}

MovieReader::~MovieReader()
{
    Rest();
}

void MovieReader::PrepareForKeptFrames()
{
    Rest();
    decoder->buffers = std::make_unique<PictureBuffers>();
}

// -- The film

bool MovieReader::Open(const std::string& path, const std::optional<EncryptionKeys>& keys, bool rebuildTimes)
{
    if (!file.Open(path, keys))
        return false;
    if (!onSound)
        file.SkipSound();
    stamps = rebuildTimes ? nullptr : file.RecallFrameStamps();
    if (!stamps) { // else it has been decoded before: the threads begin with the first frame that is wanted
        stamps = std::make_shared<const std::vector<int64_t>>(file.ReadFrameStamps());
        // Not earlier: reading the times may correct what the decoder has to know.
        if (!OpenDecoder() || !TrimEnd())
            return false;
        file.RememberFrameStamps(stamps);
    }
    return true;
}

/// Frames at the end of a cut or damaged file cannot be shown: the film ends before them. False when no
/// frame can be decoded at all.
bool MovieReader::TrimEnd()
{
    if (stamps->empty())
        return false;
    if (LooksWholeAtEnd())
        return true;
    LeaveOutMissingEnd();
    const MovieFrame last = Seek(GetFrameCount() - 1);
    if (last && last.index < GetFrameCount() - 1)
        stamps =
            std::make_shared<const std::vector<int64_t>>(stamps->begin(), stamps->begin() + last.index + 1);
    return static_cast<bool>(last);
}

/// A film that has been copied or downloaded only in part often names all of its frames. Decoding towards the
/// last one would take minutes, since it begins far before the place where the file ends.
void MovieReader::LeaveOutMissingEnd()
{
    constexpr int shortRun = 500;
    if (!LandBefore(GetFrameCount() - 1, 0) || GetFrameCount() - decoder->passageStart <= shortRun)
        return;
    int present = 0;
    for (int missing = GetFrameCount(); missing - present > 1;) {
        const int middle = std::midpoint(present, missing);
        (Land((*stamps)[middle], middle) == Landing::Fits ? present : missing) = middle;
    }
    if (!LandBefore(present, 0))
        return;
    int last = present;
    for (auto& packets = decoder->packets; !packets.empty() || ReadOne(); packets.pop_front())
        last = std::max(last, GetIndex(*packets.front()));
    stamps = std::make_shared<const std::vector<int64_t>>(stamps->begin(), stamps->begin() + last + 1);
}

/// Each begins with its length and a mark.
static bool IsWholeProResFrame(const AVPacket& packet)
{
    constexpr int head = 8;
    return packet.size > head && AV_RB32(packet.data) <= static_cast<uint32_t>(packet.size) &&
           AV_RL32(packet.data + 4) == MKTAG('i', 'c', 'p', 'f');
}

/// Decoding the last frame may take hundreds of others, and seconds. It is enough that all their packets are
/// there and that a decoder which leaves out every picture finds nothing wrong in their headers.
bool MovieReader::LooksWholeAtEnd()
{
    const bool isProRes = decoder->codec->codec_id == AV_CODEC_ID_PRORES;
    const CodecPointer checker =
        CanLeaveOutFrames(*decoder->codec) ? MakeCodec(*file.GetPicture(), 1) : nullptr;
    const int last = GetFrameCount() - 1;
    if ((!checker && !isProRes) || !LandBefore(last, 0))
        return false;
    if (checker)
        checker->skip_frame = AVDISCARD_ALL;
    const FramePointer nothing(av_frame_alloc());
    const auto looksWhole = [&](const AVPacket& packet) {
        return isProRes ? IsWholeProResFrame(packet)
                        : avcodec_send_packet(checker.get(), &packet) >= 0 &&
                              avcodec_receive_frame(checker.get(), nothing.get()) == AVERROR(EAGAIN);
    };
    bool hasLast = false;
    for (auto& packets = decoder->packets; !packets.empty() || ReadOne(); packets.pop_front()) {
        const AVPacket& packet = *packets.front();
        if ((packet.flags & AV_PKT_FLAG_CORRUPT) || !looksWhole(packet))
            return false;
        hasLast = hasLast || (GetIndex(packet) == last && !(packet.flags & AV_PKT_FLAG_DISCARD));
    }
    if (hasLast)
        Rest();
    return hasLast;
}

bool MovieReader::OpenDecoder()
{
    decoder->codec = MakeCodec(*file.GetPicture(), decoder->threads, decoder->buffers.get());
    return decoder->codec != nullptr;
}

int MovieReader::GetPassage() const
{
    return decoder->passage;
}

int MovieReader::GetStartOfPassage() const
{
    return decoder->passageStart;
}

void MovieReader::Rest()
{
    decoder->ClearPackets();
    decoder->ClearFrames();
    av_frame_unref(decoder->picture.get());
    if (!decoder->codec)
        return;
    decoder->codec.reset();
    // Each of the decoder's threads had a heap of its own, which would keep the memory of its frames. A
    // single thread decodes on its caller's, and trimming takes longer the more the session holds.
    if (decoder->threads != 1)
        malloc_trim(0);
}

int MovieReader::GetWidth() const
{
    const AVCodecParameters& codec = *file.GetPicture()->codecpar;
    return GetQuarterTurns() % 2 == 0 ? codec.width : codec.height;
}

int MovieReader::GetHeight() const
{
    const AVCodecParameters& codec = *file.GetPicture()->codecpar;
    return GetQuarterTurns() % 2 == 0 ? codec.height : codec.width;
}

bool MovieReader::IsLarge(int width, int height)
{
    return int64_t{width} * height > 4'000'000;
}

int MovieReader::GetPixelFormat() const
{
    return file.GetPicture()->codecpar->format;
}

double MovieReader::GetStartTime() const
{
    return static_cast<double>(stamps->front()) * av_q2d(file.GetPicture()->time_base) * 1000;
}

int MovieReader::GetFrameBytes() const
{
    const AVCodecParameters& codec = *file.GetPicture()->codecpar;
    return av_image_get_buffer_size(static_cast<AVPixelFormat>(codec.format), codec.width, codec.height, 1);
}

std::string MovieReader::GetCodecName() const
{
    const AVCodec* codec = avcodec_find_decoder(file.GetPicture()->codecpar->codec_id);
    return codec && codec->long_name ? codec->long_name : "";
}

double MovieReader::GetFrameRate() const
{
    const double named = file.GetFrameRate();
    const double unit = av_q2d(file.GetPicture()->time_base);
    const double seconds = static_cast<double>(stamps->back() - stamps->front()) * unit;
    if (seconds <= 0)
        return named;
    // Without a constant rate a film may name any. A few pauses in one that has it are no reason to doubt.
    constexpr double tolerance = 1.25;
    const double measured = (GetFrameCount() - 1) / seconds;
    return named > measured * tolerance || named * tolerance < measured ? measured : named;
}

int MovieReader::GetIndex(int64_t stamp) const
{
    const auto next = std::lower_bound(stamps->begin(), stamps->end(), stamp);
    const auto index = static_cast<int>(next - stamps->begin());
    if (index == 0 || (next != stamps->end() && *next - stamp < stamp - next[-1]))
        return index;
    return index - 1;
}

/// What comes after the last whole frame of a cut film is no frame. Nor is what an edit list hides before the
/// first one: some decoders give it out.
bool MovieReader::IsOutside(int64_t stamp) const
{
    const double usualStep = 1 / (GetFrameRate() * av_q2d(file.GetPicture()->time_base));
    if (stamp != AV_NOPTS_VALUE && static_cast<double>(stamp) < stamps->front() - usualStep / 2)
        return true;
    return stamps->size() > 1 && stamp > stamps->back();
}

int MovieReader::GetIndex(const AVPacket& packet) const
{
    return GetIndex(packet.pts != AV_NOPTS_VALUE ? packet.pts : packet.dts);
}

double MovieReader::GetFrameTime(int frame) const
{
    const double unit = av_q2d(file.GetPicture()->time_base) * 1000;
    if (frame < GetFrameCount())
        return static_cast<double>((*stamps)[std::max(frame, 0)] - stamps->front()) * unit;
    const double rate = GetFrameRate();
    return static_cast<double>(stamps->back() - stamps->front()) * unit + (rate > 0 ? 1000 / rate : 1);
}

// -- Packets

/// Takes one packet of the picture into the queue, and the sound's on the way to it.
bool MovieReader::ReadOne()
{
    while (!decoder->fileEnded) {
        PacketPointer packet(av_packet_alloc());
        if (!packet || !file.ReadPacket(*packet)) {
            decoder->fileEnded = true;
        } else if (packet->stream_index == file.GetPicture()->index) {
            decoder->packetBytes += packet->size;
            decoder->packets.push_back(std::move(packet));
            return true;
        } else if (onSound && file.GetSound() && packet->stream_index == file.GetSound()->index) {
            onSound(*packet);
        }
    }
    return false;
}

bool MovieReader::ReadAhead()
{
    // The sound may lie a second behind its pictures in the file. More is read only when it takes little
    // room. Without sound, hardly any need to wait: a late player reads on by itself.
    const bool hasSound = onSound && file.GetSound();
    constexpr size_t enough = 128;
    const size_t enoughLarge = hasSound ? 24 : 2;
    const int64_t largeBytes = hasSound ? 8 << 20 : 2 << 20;
    constexpr int64_t mostBytes = 256 << 20;
    constexpr int atOnce = 12;
    for (int count = 0; count < atOnce; ++count) {
        const size_t wanted = decoder->packetBytes >= largeBytes ? enoughLarge : enough;
        if (decoder->packets.size() >= wanted || decoder->packetBytes >= mostBytes || !ReadOne())
            return false;
    }
    return true;
}

/// Whether the key frame in the packet begins a group of frames that needs none from before it. Asked of
/// H.264 only: other decoders manage open groups by themselves.
static bool BeginsClosedGroup(const AVPacket& packet, const AVCodecParameters& codec)
{
    if (codec.codec_id != AV_CODEC_ID_H264)
        return true;
    constexpr int openSlice = 1, partOfOpenSlice = 2, closedSlice = 5;
    // Each unit in the packet begins with its length or with 0, 0, 1.
    const bool hasLengths = codec.extradata_size > 4 && codec.extradata[0] == 1;
    const int lengthBytes = hasLengths ? (codec.extradata[4] & 3) + 1 : 3;
    for (int64_t at = 0; at + lengthBytes < packet.size;) {
        const uint8_t* const unit = packet.data + at;
        int64_t length = 0;
        for (int byte = 0; byte < lengthBytes; ++byte)
            length = length << 8 | unit[byte];
        if (!hasLengths && length != 1) {
            ++at;
            continue;
        }
        const int kind = unit[lengthBytes] & 31;
        if (kind == openSlice || kind == partOfOpenSlice || kind == closedSlice)
            return kind == closedSlice;
        at += lengthBytes + (hasLengths ? length : 0);
    }
    return false;
}

/// Where an MPEG-4 film has two pictures in one packet, an empty one follows. FFmpeg takes some of them for
/// key frames.
static bool IsEmpty(const AVPacket& packet, const AVCodecParameters& codec)
{
    constexpr int mostBytes = 16;
    return codec.codec_id == AV_CODEC_ID_MPEG4 && packet.size <= mostBytes;
}

/// Frames are stored at most so many places before the one where they are shown.
static constexpr int longestDelay = 17;

/// An H.264 decoder that begins with an open group shortly before the end of the film, or of a part of it,
/// keeps the last pictures to itself when they are stored out of order.
bool MovieReader::CanBeginWith(const AVPacket& packet) const
{
    const AVCodecParameters& codec = *file.GetPicture()->codecpar;
    if (!(packet.flags & AV_PKT_FLAG_KEY) || IsEmpty(packet, codec))
        return false;
    const int end = GetIndex(file.GetEndOfPart(packet.pts));
    return codec.video_delay == 0 || GetIndex(packet) < end - longestDelay ||
           BeginsClosedGroup(packet, codec);
}

/// Leaves out what lies before the last packet from which the frame can be decoded; false for nothing.
bool MovieReader::DropPackets(int frame)
{
    auto& packets = decoder->packets;
    for (size_t place = packets.size(); place-- > 1;) {
        if (GetIndex(*packets[place]) > frame || !CanBeginWith(*packets[place]))
            continue;
        bool isOtherPart = false;
        for (; place > 0; --place) {
            decoder->packetBytes -= packets.front()->size;
            packets.pop_front();
            isOtherPart = isOtherPart || file.BeginsPart(*packets.front());
        }
        decoder->firstWhole = GetIndex(*packets.front());
        const AVCodecParameters& codec = *file.GetPicture()->codecpar;
        // An MPEG-4 decoder may still hold the second picture of a packet.
        decoder->hasGap =
            isOtherPart || codec.codec_id == AV_CODEC_ID_MPEG4 || !BeginsClosedGroup(*packets.front(), codec);
        return true;
    }
    return false;
}

void MovieReader::SkipTo(int frame)
{
    constexpr size_t mostPackets = 24;  // where decoding can't begin anew, they are needed all the same
    constexpr double longestWait = 100; // of a film whose disk is too slow something is to be seen, too
    const Stopwatch reading;
    const auto& packets = decoder->packets;
    decoder->wantedFrom = frame;
    do
        DropPackets(frame);
    while (packets.size() < mostPackets && reading.GetElapsedMs() < longestWait &&
           (packets.empty() || GetIndex(*packets.back()) < frame) && ReadOne());
}

/// Gives the decoder its next packet, or tells it that there is none.
bool MovieReader::Send()
{
    AVCodecContext* codec = decoder->codec.get();
    // An H.264 decoder makes up pictures for those that were left out, and makes the next ones from them. So
    // it gives out what it has, and begins anew.
    const bool mustEnd = std::exchange(decoder->hasGap, false);
    if (mustEnd || decoder->draining || (decoder->packets.empty() && !ReadOne())) {
        if (decoder->draining)
            return false;
        decoder->draining = true;
        return avcodec_send_packet(codec, nullptr) >= 0;
    }
    const PacketPointer packet = std::move(decoder->packets.front());
    decoder->packets.pop_front();
    decoder->packetBytes -= packet->size;
    if (packet->dts >= decoder->end) {
        decoder->ClearPackets();
        decoder->fileEnded = true;
        return Send();
    }
    const bool isLastPart = file.GetEndOfPart(packet->pts) == INT64_MAX;
    if (!isLastPart && (!decoder->packets.empty() || ReadOne()))
        decoder->hasGap = file.BeginsPart(*decoder->packets.front());
    if (packet->pts != AV_NOPTS_VALUE && GetIndex(*packet) < decoder->firstWhole)
        return true;
    // What no other frame needs can be left out on the way to the wanted one.
    const bool isWanted = GetIndex(*packet) >= decoder->wantedFrom || !CanLeaveOutFrames(*codec);
    codec->skip_frame = isWanted ? AVDISCARD_DEFAULT : AVDISCARD_NONREF;
    if (CanBeginWith(*packet))
        decoder->keyBefore = std::exchange(decoder->lastKey, GetIndex(*packet));
    // Not earlier: a film that is only opened has many packets read and few decoded.
    MoveToOwnPages(*packet);
    avcodec_send_packet(codec, packet.get()); // a damaged one is left out
    if (packet->pts == decoder->finalStamp && !(packet->flags & AV_PKT_FLAG_DISCARD)) {
        decoder->ClearPackets();
        decoder->fileEnded = true;
    }
    return true;
}

// -- Frames

MovieFrame MovieReader::Decode()
{
    if (!decoder->codec)
        return {};
    AVFrame* picture = decoder->picture.get();
    constexpr int patience = 1000; // damaged frames in a row
    for (int failures = 0; failures < patience;) {
        const int result = avcodec_receive_frame(decoder->codec.get(), picture);
        if (result == AVERROR_EOF && !decoder->packets.empty()) {
            decoder->BeginAnew(); // behind a gap
            continue;
        }
        if (result == AVERROR_EOF || (result == AVERROR(EAGAIN) && !Send()))
            return {};
        if (result == 0 && picture->width > 0 && !IsOutside(picture->best_effort_timestamp))
            return MakeFrame(*picture);
        if (result != AVERROR(EAGAIN))
            ++failures;
    }
    return {};
}

MovieFrame MovieReader::MakeFrame(const AVFrame& picture) const
{
    MovieFrame frame;
    frame.index = GetIndex(picture.best_effort_timestamp);
    frame.time = GetFrameTime(frame.index);
    frame.duration = GetFrameTime(frame.index + 1) - frame.time;
    frame.passage = decoder->passage;
    const int key = frame.index < decoder->lastKey ? decoder->keyBefore : decoder->lastKey;
    frame.way = std::max(frame.index - key, 0);
    frame.picture = std::shared_ptr<const AVFrame>(av_frame_clone(&picture), FfmpegDeleter());
    return frame;
}

/// How many frames stay for the first steps back.
int MovieReader::CountKept() const
{
    if (IsLarge())
        return 1; // the few that would fit lie ahead of the screen anyway
    constexpr int64_t limit = 64 << 20;
    constexpr int aheadOfScreen = 10; // so few would help nobody to step back
    const int64_t fitting = limit / std::max(GetFrameBytes(), 1);
    return fitting <= aheadOfScreen ? 3 : static_cast<int>(std::min<int64_t>(fitting, 20));
}

MovieFrame MovieReader::Keep(MovieFrame frame)
{
    auto& kept = decoder->kept;
    if (!kept.empty() && kept.back().index + 1 != frame.index)
        kept.clear(); // what is kept has no gaps
    kept.push_back(frame);
    while (kept.size() > decoder->keep)
        kept.pop_front();
    decoder->next = kept.size();
    decoder->lastGiven = frame.index;
    return frame;
}

MovieFrame MovieReader::FindKept(int frame)
{
    const auto& kept = decoder->kept;
    const auto found = std::find_if(kept.begin(), kept.end(),
                                    [frame](const MovieFrame& each) { return each.index == frame; });
    if (found == kept.end())
        return {};
    decoder->next = static_cast<size_t>(found - kept.begin()) + 1;
    decoder->lastGiven = frame;
    return *found;
}

MovieFrame MovieReader::Next()
{
    if (decoder->next < decoder->kept.size()) {
        const MovieFrame& frame = decoder->kept[decoder->next++];
        decoder->lastGiven = frame.index;
        return frame;
    }
    if (!decoder->codec) // after a rest
        return decoder->lastGiven + 1 < GetFrameCount() ? Seek(decoder->lastGiven + 1) : MovieFrame();
    MovieFrame frame = Decode();
    return frame ? Keep(std::move(frame)) : frame;
}

MovieFrame MovieReader::Read(int frame)
{
    return frame == decoder->lastGiven + 1 ? Next() : Seek(frame);
}

bool MovieReader::CanGoOnWith(int frame) const
{
    const auto& kept = decoder->kept;
    return decoder->codec && !kept.empty() && frame >= kept.front().index && frame <= kept.back().index + 1;
}

int MovieReader::FindStart(int frame)
{
    return LandBefore(frame, 0) ? decoder->passageStart : 0;
}

void MovieReader::EndWith(int frame)
{
    decoder->end = frame + 1 < GetFrameCount() ? (*stamps)[frame + 1] : INT64_MAX;
}

// -- Seeking

/// Goes to the place for that time and reads up to the packet from which decoding can begin.
MovieReader::Landing MovieReader::Land(int64_t stamp, int frame)
{
    decoder->Flush();
    if (!(stamp <= stamps->front() ? file.SeekToStart() : file.SeekTo(stamp)))
        return Landing::Nowhere;
    while (ReadOne()) {
        const AVPacket& packet = *decoder->packets.back();
        if (decoder->packets.size() == 1 || (packet.flags & AV_PKT_FLAG_KEY))
            decoder->passageStart = GetIndex(packet);
        if (packet.flags & AV_PKT_FLAG_KEY)
            return GetIndex(packet) <= frame && CanBeginWith(packet) ? Landing::Fits : Landing::TooLate;
        if (decoder->packets.size() > 1000)
            return Landing::Fits; // a film that does not mark them
    }
    return Landing::TooLate;
}

/// Each attempt goes further back: formats know their places by the times of decoding, or only roughly.
int64_t MovieReader::GetLandingTime(int frame, int attempt) const
{
    const int64_t second = std::max<int64_t>(av_rescale_q(1, {1, 1}, file.GetPicture()->time_base), 1);
    const int64_t back = attempt == 0 ? 0 : (second / 4) << attempt;
    return std::max((*stamps)[frame] - back, stamps->front());
}

bool MovieReader::LandBefore(int frame, int attempt)
{
    for (; attempt < 24; ++attempt) {
        const int64_t stamp = GetLandingTime(frame, attempt);
        const Landing landing = Land(stamp, frame);
        const bool isAtStart = stamp == stamps->front();
        if (landing == Landing::Fits || (isAtStart && landing != Landing::Nowhere))
            return true;
        if (isAtStart)
            break;
    }
    LogLine(FormatText("Failed to seek for time %d", frame));
    return false;
}

/// No frame from which decoding could begin lies between here and there, so it is shorter to go on.
bool MovieReader::IsOnTheWay(int frame) const
{
    if (CanGoOnWith(frame))
        return true;
    if (!decoder->codec || decoder->kept.empty() || decoder->kept.back().index >= frame)
        return false;
    const auto isReached = [&](const PacketPointer& packet) { return GetIndex(*packet) >= frame; };
    if (std::any_of(decoder->packets.begin(), decoder->packets.end(), isReached))
        return true;
    const int64_t from = (*stamps)[decoder->kept.back().index];
    return !decoder->draining && !file.HasKeyBetween(from, (*stamps)[frame]);
}

/// Whoever steps back from there soon needs the last frames of the long run, which come after all its others.
/// Nothing else must be left to decode before it.
bool MovieReader::IsShortlyBehindLongRun(int frame) const
{
    constexpr int longRun = 120;
    const int start = decoder->passageStart;
    return frame - start < shortWay && start >= longRun &&
           !file.HasKeyBetween((*stamps)[start - longRun], (*stamps)[start - longestDelay]);
}

/// Decodes on until the frame comes, or the first one after it.
MovieFrame MovieReader::DecodeTo(int frame, const std::function<bool()>& cancelled,
                                 const std::function<void(const MovieFrame&)>& passed)
{
    MovieFrame before;
    while (!cancelled || !cancelled()) {
        MovieFrame found = Decode();
        if (!found)
            return before;
        Keep(found);
        if (found.index >= frame) {
            if (!before || found.index - frame <= frame - before.index)
                return found;
            decoder->next = decoder->kept.size() - 1; // it comes after the one that is nearer
            return before;
        }
        if (passed)
            passed(found);
        before = std::move(found);
    }
    return {};
}

MovieFrame MovieReader::Glimpse(int frame, const std::function<bool()>& cancelled)
{
    if (!decoder->codec && !OpenDecoder())
        return {};
    decoder->codec->skip_loop_filter = AVDISCARD_ALL;
    decoder->finalStamp = (*stamps)[std::clamp(frame, 0, GetFrameCount() - 1)];
    const MovieFrame found = Seek(frame, cancelled);
    decoder->finalStamp.reset();
    Rest();
    return found;
}

MovieFrame MovieReader::PeekAtFirstFrame()
{
    decoder->finalStamp = stamps->front();
    const MovieFrame found = Seek(0);
    decoder->finalStamp.reset();
    decoder->Flush();
    return found;
}

MovieFrame MovieReader::Seek(int frame, const std::function<bool()>& cancelled,
                             const std::function<void(const MovieFrame&)>& passed)
{
    frame = std::clamp(frame, 0, GetFrameCount() - 1);
    if (MovieFrame found = FindKept(frame))
        return found;
    if (!decoder->codec && !OpenDecoder())
        return {};
    decoder->keep = decoder->finalStamp ? 1 : static_cast<size_t>(CountKept());

    // Only the first attempt leaves out frames that no other needs. When the frame is not among those that
    // come, the nearest one is looked for. After a jump, a film that refreshes its picture bit by bit gives
    // none until it is whole: a later one is taken only when there is no way further back.
    MovieFrame best;
    const bool isOnTheWay = IsOnTheWay(frame);
    const auto isTooLate = [&](int back) {
        return best.index > frame && GetLandingTime(frame, back) > stamps->front();
    };
    for (int attempt = isOnTheWay ? -1 : 0, back = 0; attempt < 4 || isTooLate(back - 1); ++attempt) {
        if (attempt >= 0 && !LandBefore(frame, back))
            break;
        decoder->wantedFrom = attempt > 0 ? 0 : frame;
        if (DropPackets(decoder->wantedFrom)) // else the next frames may be made from those before
            decoder->BeginAnew();
        if (passed && IsShortlyBehindLongRun(frame))
            decoder->wantedFrom = 0;
        const MovieFrame found = DecodeTo(frame, cancelled, passed);
        decoder->wantedFrom = 0;
        if (cancelled && cancelled())
            return {};
        if (found)
            best = found;
        if (found && found.index == frame)
            break;
        if (!found || found.index > frame)
            ++back;
        else if (attempt > 0)
            break;
    }
    return best ? best : FindNearest(frame, cancelled);
}

/// Nothing comes from around the frame: decoding begins further and further before it.
MovieFrame MovieReader::FindNearest(int frame, const std::function<bool()>& cancelled)
{
    for (int64_t distance = 16;; distance *= 4) {
        const int from = static_cast<int>(std::max<int64_t>(frame - distance, 0));
        MovieFrame found = LandBefore(from, 0) ? DecodeTo(frame, cancelled) : MovieFrame();
        if (found || from == 0 || (cancelled && cancelled()))
            return found;
    }
}
