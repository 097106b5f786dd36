#include "widgets/media/MovieFile.h"

#include "common/foundations/Files.h"
#include "common/foundations/MediaCipher.h"
#include "widgets/media/FfmpegPointers.h"
#include "widgets/media/FilmSource.h"
#include "widgets/media/PictureOrder.h"

extern "C" {
#include <libavutil/display.h>
#include <libavutil/intreadwrite.h>
}

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <cstring>
#include <fstream>
#include <span>
#include <string_view>
#include <thread>

MovieFile::MovieFile()
{
    av_log_set_level(AV_LOG_FATAL);
}

MovieFile::~MovieFile()
{
    avformat_close_input(&format);
}

/// Texts are films to FFmpeg too, and so is whatever has JPEG pictures somewhere in it: documents, archives,
/// photos of cameras. Animated pictures belong to the back-end of stills, as all pictures do.
static bool IsFilmFormat(const AVInputFormat& input)
{
    constexpr std::string_view others[] = {"tty", "mjpeg", "gif", "apng"};
    return std::ranges::find(others, input.name) == std::end(others);
}

static std::string ReadStart(AVIOContext& file, size_t length)
{
    std::string start(length, '\0');
    const int64_t place = avio_tell(&file);
    avio_seek(&file, 0, SEEK_SET);
    avio_read(&file, reinterpret_cast<unsigned char*>(start.data()), static_cast<int>(length));
    avio_seek(&file, place, SEEK_SET);
    return start;
}

/// FFmpeg also finds films in the middle of a ZIP or TAR file.
static bool IsArchive(AVIOContext& file)
{
    constexpr size_t endOfTarMark = 262;
    const std::string start = ReadStart(file, endOfTarMark);
    return start.starts_with("PK\3\4") || start.ends_with("ustar");
}

/// Of a Matroska film, which begins with its length. 0 when it was not known yet.
static int64_t ReadToldSize(AVIOContext& file)
{
    constexpr std::string_view mark("\x18\x53\x80\x67\x01", 5); // of a length in the seven bytes behind it
    constexpr size_t lengthSize = 7;
    constexpr uint64_t unknown = 0xff'ffff'ffff'ffff;
    const std::string start = ReadStart(file, 256);
    const size_t found = start.find(mark), content = found + mark.size() + lengthSize;
    if (found == std::string::npos || content > start.size())
        return 0;
    const uint64_t length = AV_RB64(start.data() + content - sizeof(uint64_t)) & unknown;
    return length == unknown ? 0 : static_cast<int64_t>(content + length);
}

/// These belong to the back-ends of single pictures, whatever the file is called.
static bool IsLeftToOthers(AVCodecID codec)
{
    return codec == AV_CODEC_ID_DPX || codec == AV_CODEC_ID_EXR || codec == AV_CODEC_ID_QDRAW;
}

bool MovieFile::OpenInput()
{
    format = avformat_alloc_context();
    if (!format)
        return false;
    format->flags |= AVFMT_FLAG_GENPTS;
    if (memory)
        format->pb = memory->GetIo();
    // With its protocol, or a name with a colon in it would be taken for an address.
    const std::string url = "file:" + GetPath();
    AVDictionary* options = nullptr;
    av_dict_set(&options, "pattern_type", "none", 0); // a name with "%d" in it is still one picture
    // A list of films may be called a film. What it names must not make this computer call an address.
    av_dict_set(&options, "protocol_whitelist", memory ? "data" : "file,crypto,data", 0);
    const bool isOpen = avformat_open_input(&format, memory ? nullptr : url.c_str(), nullptr, &options) == 0;
    av_dict_free(&options);
    return isOpen && IsFilmFormat(*format->iformat) && !(format->pb && IsArchive(*format->pb)) &&
           FindStreams();
}

/// None unless the head of the film tells it, and all else that a decoder has to know before the first frame.
static AVPixelFormat FindPixelFormat(const AVCodecParameters& codec)
{
    if (codec.codec_id == AV_CODEC_ID_H264) {
        // The pixels are of the usual kind, as in all profiles for viewers, and so many pictures are held
        // back to be shown in order.
        constexpr int baseline = 66, main = 77, high = 100;
        const int profile = codec.extradata_size > 1 && codec.extradata[0] == 1 ? codec.extradata[1] : 0;
        const bool isUsual = profile == baseline || profile == main || profile == high;
        return isUsual && codec.video_delay > 0 ? AV_PIX_FMT_YUV420P : AV_PIX_FMT_NONE;
    }
    if (codec.codec_id == AV_CODEC_ID_PRORES) {
        const auto isOneOf = [&](std::initializer_list<uint32_t> tags) {
            return std::ranges::find(tags, codec.codec_tag) != tags.end();
        };
        if (isOneOf({MKTAG('a', 'p', 'c', 'o'), MKTAG('a', 'p', 'c', 's'), MKTAG('a', 'p', 'c', 'n'),
                     MKTAG('a', 'p', 'c', 'h')}))
            return AV_PIX_FMT_YUV422P10;
        if (isOneOf({MKTAG('a', 'p', '4', 'h'), MKTAG('a', 'p', '4', 'x')}))
            return codec.bits_per_coded_sample == 32 ? AV_PIX_FMT_YUVA444P12 : AV_PIX_FMT_YUV444P12;
    }
    return AV_PIX_FMT_NONE;
}

/// To learn the format of the pixels, FFmpeg decodes frames, which takes as long as all the rest. What it has
/// found before, or what the film's head tells, is enough.
bool MovieFile::FindStreams()
{
    std::vector<AVDictionary*> options(format->nb_streams);
    std::vector<std::shared_ptr<const AVCodecParameters>> known(format->nb_streams);
    const bool isMov = std::string_view(format->iformat->name).starts_with("mov");
    for (unsigned index = 0; isMov && index < format->nb_streams; ++index) {
        known[index] = RecallPicture(index);
        AVCodecParameters& codec = *format->streams[index]->codecpar;
        const int pixelFormat = known[index] ? known[index]->format : FindPixelFormat(codec);
        if (pixelFormat == AV_PIX_FMT_NONE)
            continue;
        codec.format = pixelFormat;
        av_dict_set(&options[index], "skip_frame", "all", 0);
    }
    bool isWell = avformat_find_stream_info(format, options.data()) >= 0;
    for (unsigned index = 0; index < known.size(); ++index) {
        av_dict_free(&options[index]);
        if (known[index])
            isWell =
                isWell && avcodec_parameters_copy(format->streams[index]->codecpar, known[index].get()) >= 0;
    }
    return isWell;
}

bool MovieFile::Open(const std::string& file, const std::optional<EncryptionKeys>& keys)
{
    version = FileVersion(file);
    if (keys) {
        std::optional<std::string> plain = MediaCipher(*keys).DecryptFile(file);
        if (!plain)
            return false;
        const auto size = static_cast<int64_t>(plain->size());
        memory = std::make_unique<FilmSource>(
            size, [bytes = std::move(*plain)](int64_t place, uint8_t* buffer, int length) {
                std::copy_n(bytes.begin() + place, length, buffer);
                return true;
            });
    } else if (!IsReadable(file)) {
        return false;
    }
    if (!OpenInput())
        return false;
    for (unsigned index = 0; index < format->nb_streams; ++index) {
        AVStream* stream = format->streams[index];
        const AVCodecParameters& codec = *stream->codecpar;
        const bool isCover = stream->disposition & AV_DISPOSITION_ATTACHED_PIC;
        if (!picture && codec.codec_type == AVMEDIA_TYPE_VIDEO && codec.format >= 0 && !isCover)
            picture = stream;
        else if (!sound && codec.codec_type == AVMEDIA_TYPE_AUDIO)
            sound = stream;
        else
            stream->discard = AVDISCARD_ALL;
    }
    if (!picture || picture->codecpar->width <= 0 || picture->codecpar->height <= 0 ||
        IsLeftToOthers(picture->codecpar->codec_id))
        return false;
    if (picture->codecpar->format == AV_PIX_FMT_PAL8)
        FindPalette();
    return true;
}

/// It may come with the first packet only, before any jump.
void MovieFile::FindPalette()
{
    const PacketPointer packet(av_packet_alloc());
    while (palette.empty() && ReadStoredPacket(*packet) && packet->stream_index != picture->index)
        av_packet_unref(packet.get());
}

/// Every packet gets the palette, since decoding may begin with any of them.
void MovieFile::CarryPalette(AVPacket& packet)
{
    size_t size = 0;
    if (const uint8_t* const own = av_packet_get_side_data(&packet, AV_PKT_DATA_PALETTE, &size))
        palette.assign(own, own + size);
    else if (uint8_t* const copy =
                 palette.empty() ? nullptr
                                 : av_packet_new_side_data(&packet, AV_PKT_DATA_PALETTE, palette.size()))
        std::ranges::copy(palette, copy);
}

/// One such track suffices: two versions of a film may differ in it alone.
bool MovieFile::HasEvenSound() const
{
    constexpr std::array even = {AV_CODEC_ID_AC3, AV_CODEC_ID_EAC3, AV_CODEC_ID_DTS, AV_CODEC_ID_MP2,
                                 AV_CODEC_ID_MP3};
    return std::ranges::any_of(std::span(format->streams, format->nb_streams), [&](const AVStream* stream) {
        const AVCodecID codec = stream->codecpar->codec_id;
        return stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO &&
               (av_get_bits_per_sample(codec) > 0 || std::ranges::count(even, codec) > 0);
    });
}

std::string MovieFile::GetStartTimecode() const
{
    // MXF has it for the whole file.
    for (const AVDictionary* const tags : {picture->metadata, format->metadata})
        if (const AVDictionaryEntry* const timecode = av_dict_get(tags, "timecode", nullptr, 0))
            return timecode->value;
    return "";
}

static const uint8_t* FindDisplayMatrix(const AVStream& picture)
{
#if LIBAVFORMAT_VERSION_INT >= AV_VERSION_INT(60, 15, 100) // FFmpeg 6.1
    const AVCodecParameters& codec = *picture.codecpar;
    const AVPacketSideData* const matrix =
        av_packet_side_data_get(codec.coded_side_data, codec.nb_coded_side_data, AV_PKT_DATA_DISPLAYMATRIX);
    return matrix ? matrix->data : nullptr;
#else
    return av_stream_get_side_data(&picture, AV_PKT_DATA_DISPLAYMATRIX, nullptr);
#endif
}

int MovieFile::GetQuarterTurns() const
{
    int32_t matrix[9] = {};
    if (const uint8_t* const told = FindDisplayMatrix(*picture))
        std::memcpy(matrix, told, sizeof matrix);
    const bool isMirrored = int64_t{matrix[0]} * matrix[4] < int64_t{matrix[1]} * matrix[3];
    av_display_matrix_flip(matrix, isMirrored, 0);
    const double angle = av_display_rotation_get(matrix);
    return std::isfinite(angle) ? (static_cast<int>(std::lround(-angle / 90)) + 4) % 4 + 4 * isMirrored : 0;
}

double MovieFile::GetFrameRate() const
{
    if (order)
        return order->GetFrameRate();
    // For a film without a constant rate FFmpeg names the finest one that all its times fit into.
    constexpr double highest = 240;
    const auto toDouble = [](AVRational rate) { return rate.num > 0 && rate.den > 0 ? av_q2d(rate) : 0; };
    const double nominal = toDouble(picture->r_frame_rate);
    const double average = toDouble(picture->avg_frame_rate);
    return average > 0 && (nominal <= 0 || nominal > highest) ? average : nominal;
}

int64_t MovieFile::GetDuration() const
{
    return format->duration == AV_NOPTS_VALUE ? -1 : format->duration / 1000;
}

bool MovieFile::IsCutOff(int64_t lastStamp) const
{
    if (IsMxf()) { // it counts its pictures, and one at the end may be damaged
        const auto second = static_cast<int64_t>(1 / av_q2d(picture->time_base));
        return picture->duration != AV_NOPTS_VALUE && lastStamp + second < picture->duration;
    }
    if (!format->pb) // FFmpeg opens single pictures itself
        return false;
    const int count = avformat_index_get_entries_count(picture);
    const AVIndexEntry* const last = count > 0 ? avformat_index_get_entry(picture, count - 1) : nullptr;
    const int64_t told = std::max(last ? last->pos + last->size : 0, ReadToldSize(*format->pb));
    return told > avio_size(format->pb);
}

bool MovieFile::ReadPacket(AVPacket& packet)
{
    for (; ReadStoredPacket(packet); av_packet_unref(&packet)) {
        if (!order) {
            LearnKeyDelay(packet);
            return true;
        }
        if (packet.stream_index != picture->index) {
            if (packet.pos < 0) // it begins in the middle of what the file stores as one
                packet.pos = soundPosition;
            soundPosition = packet.pos;
            order->MoveSound(packet, *picture, *format->streams[packet.stream_index]);
            return true;
        }
        if (GiveStamp(packet))
            return true;
    }
    return false;
}

/// False for the first packets after a jump, until one comes that is known, and for what no frame needs.
bool MovieFile::GiveStamp(AVPacket& packet)
{
    if (const std::optional<size_t> place = order->Recognise(packet))
        nextPlace = place;
    if (!nextPlace || *nextPlace >= order->GetPackets().size())
        return false;
    // Noted in the packet, since the part before may end with the same one, hidden.
    packet.opaque = order->BeginsPart(*nextPlace) ? this : nullptr;
    const PictureOrder::Packet& known = order->GetPackets()[(*nextPlace)++];
    packet.pts = known.stamp;
    packet.flags = known.isHidden ? packet.flags | AV_PKT_FLAG_DISCARD : packet.flags & ~AV_PKT_FLAG_DISCARD;
    packet.dts = AV_NOPTS_VALUE; // or the decoder might prefer it
    return packet.pts != AV_NOPTS_VALUE;
}

bool MovieFile::BeginsPart(const AVPacket& packet) const
{
    return packet.opaque == this;
}

int64_t MovieFile::GetEndOfPart(int64_t stamp) const
{
    return order ? order->GetEndOfPart(stamp) : INT64_MAX;
}

bool MovieFile::ReadStoredPacket(AVPacket& packet)
{
    constexpr int patience = 1000; // damaged places in a row
    for (int failures = 0; failures < patience; ++failures) {
        const int result = av_read_frame(format, &packet);
        if (result == 0) {
            if (packet.stream_index == picture->index)
                CarryPalette(packet);
            return true;
        }
        if (result == AVERROR_EOF || result == AVERROR_EXIT || (format->pb && avio_feof(format->pb)))
            return false;
    }
    return false;
}

bool MovieFile::HasDiskFailed() const
{
    if (!format->pb || format->pb->error >= 0)
        return false;
    // A drive that was pulled out seems to be there for a moment longer.
    std::this_thread::sleep_for(std::chrono::seconds(1));
    std::ifstream again(GetPath(), std::ios::binary);
    return !again || again.seekg(avio_tell(format->pb)).get() != std::ifstream::traits_type::eof();
}

void MovieFile::SkipSound()
{
    if (sound)
        sound->discard = AVDISCARD_ALL;
}

/// FFmpeg keeps an error for good, also where the next place can be read.
void MovieFile::ForgetError()
{
    if (format->pb)
        format->pb->error = 0;
}

bool MovieFile::IsMxf() const
{
    return std::string_view(format->iformat->name) == "mxf";
}

bool MovieFile::SeekTo(int64_t stamp)
{
    ForgetError();
    if (!order)
        return av_seek_frame(format, picture->index, stamp, AVSEEK_FLAG_BACKWARD) >= 0;
    const size_t place = order->FindLandmark(order->FindKey(stamp));
    if (place == 0)
        return SeekToStart();
    nextPlace.reset();
    const PictureOrder::Packet& landmark = order->GetPackets()[place];
    if (landmark.decodingTime != AV_NOPTS_VALUE)
        return av_seek_frame(format, picture->index, landmark.decodingTime, AVSEEK_FLAG_BACKWARD) >= 0;
    if (IsMxf()) // it tells no times: FFmpeg counts those of the sound from the number that was asked for
        av_seek_frame(format, picture->index, static_cast<int64_t>(place), AVSEEK_FLAG_BACKWARD);
    return av_seek_frame(format, picture->index, landmark.position, AVSEEK_FLAG_BYTE) >= 0;
}

bool MovieFile::SeekToStart()
{
    ForgetError();
    nextPlace = 0;
    const auto seek = [this](int64_t place, int flags) {
        return av_seek_frame(format, picture->index, place, flags) >= 0;
    };
    // In an MPEG stream FFmpeg passes over a first packet whose time of decoding it does not know.
    if (((format->iformat->flags & AVFMT_NOTIMESTAMPS) || PictureOrder::HasMpegClock(*picture)) &&
        seek(0, AVSEEK_FLAG_BYTE))
        return true;
    const int64_t start = picture->start_time == AV_NOPTS_VALUE ? 0 : picture->start_time;
    // An edit list hides the frames before the cut, but the first ones after it are decoded from them. Those
    // of a later cut may have earlier times than the first packet.
    constexpr int64_t longBefore = INT64_MIN / 4;
    const AVIndexEntry* first = avformat_index_get_entry(picture, 0);
    const bool isHidden = first && first->timestamp < std::min<int64_t>(start, 0);
    if ((isHidden || PictureOrder::HasCuts(*picture, GetFrameRate())) &&
        seek(longBefore, AVSEEK_FLAG_BACKWARD))
        return true;
    return avformat_seek_file(format, picture->index, INT64_MIN, std::min<int64_t>(start, 0), start, 0) >=
               0 ||
           seek(start, AVSEEK_FLAG_BACKWARD) || seek(0, AVSEEK_FLAG_BYTE);
}

/// In an open group it is longer than at the start of the film: frames that are shown before the key frame
/// are decoded after it.
void MovieFile::LearnKeyDelay(const AVPacket& packet)
{
    const AVIndexEntry* const first = avformat_index_get_entry(picture, 0);
    const bool isFirst = first && packet.dts <= first->timestamp;
    if (packet.stream_index == picture->index && (packet.flags & AV_PKT_FLAG_KEY) &&
        packet.pts != AV_NOPTS_VALUE && packet.dts != AV_NOPTS_VALUE && (!isFirst || keyDelay == 0))
        keyDelay = packet.pts - packet.dts;
}

bool MovieFile::HasKeyBetween(int64_t after, int64_t stamp) const
{
    if (order)
        return order->GetPackets()[order->FindKey(stamp)].stamp > after;
    if (std::string_view(format->iformat->name).starts_with("mov")) // it lists the times of decoding
        stamp -= keyDelay;
    const AVIndexEntry* entry = avformat_index_get_entry_from_timestamp(picture, stamp, AVSEEK_FLAG_BACKWARD);
    return !entry || entry->timestamp > after;
}
