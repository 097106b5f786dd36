#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <tuple>
#include <vector>

struct AVPacket;
struct AVStream;

/// When each picture of a film is shown, for files that do not tell, or that FFmpeg misunderstands:
/// - AVI, ASF and some MP4 files store only the times of decoding, MPEG program streams the times of some
///   pictures, and bare streams none. Others tell a time for each half of a picture, as interlaced cameras
///   store them. The order is taken from the pictures themselves (Find): from their numbers in H.264 and
///   HEVC, from their kinds in MPEG-2.
/// - Where films were joined byte by byte, as old captures are, the times begin again, and each part follows
///   the one before (Join). This also serves a film in which FFmpeg misses the place of a time.
/// - The edit list of an MP4 or MOV film may name several parts that are shown (FollowCuts).
///
/// A packet is known by its place in the row of all.
class PictureOrder
{
public:
    struct Packet {
        int64_t position; ///< in the file, as the file tells it, or -1
        /// Of decoding, or another one by which FFmpeg finds the packet. Without it (AV_NOPTS_VALUE) jumps go
        /// by the position.
        int64_t decodingTime;
        int size;
        bool isKey;
        int64_t stamp = 0;     ///< when it is shown; AV_NOPTS_VALUE for what is not even decoded
        bool isHidden = false; ///< by an edit list
    };

    /// Gives the packets of the file from its start, and false after the last one.
    using ReadPacket = std::function<bool(AVPacket&)>;

    static bool CanBeFound(const AVStream& stream);  ///< by the numbers in H.264 and HEVC pictures
    static bool IsMpegVideo(const AVStream& stream); ///< MPEG-1 or MPEG-2
    /// True for an MPEG-1 or MPEG-2 picture that has no time of its own in the file. FFmpeg guesses one from
    /// the pictures read before, so after a jump it guesses another.
    static bool IsGuessed(const AVStream& stream, const AVPacket& packet);
    /// True when the times in the file are not those at which H.264 and HEVC pictures are shown: each is
    /// stored in halves, or a program that did not know the order has written the times of decoding. Reads
    /// the first pictures only, and corrects the stream's size by them: the head of a film may name another.
    static bool IsToldWrongly(AVStream& stream, const ReadPacket& readPacket);
    static std::shared_ptr<const PictureOrder> Find(const AVStream& stream, double frameRate,
                                                    const ReadPacket& readPacket);

    static bool HasMpegClock(const AVStream& stream); ///< transport and program streams: TS, MPG, VOB
    /// Whether another film begins in an MPEG stream, the only kind that is joined byte by byte: its clock
    /// goes back or leaps ahead by more than an hour. Takes the latest time of decoding and the next one;
    /// those of showing do not tell, since pictures from before a long pause may follow one from after it.
    static bool BeginsAgain(const AVStream& stream, double frameRate, int64_t latest, int64_t time);
    static std::shared_ptr<const PictureOrder> Join(const AVStream& stream, double frameRate,
                                                    const ReadPacket& readPacket);

    /// Whether an MP4 or MOV film was cut or joined without encoding in such a way that FFmpeg misleads: it
    /// gives hidden pictures around a cut the times of shown ones, sets the next part a few frames off, or
    /// shows one frame too many.
    static bool HasCuts(AVStream& stream, double frameRate);
    /// Corrects the stream's `video_delay`, too.
    static std::shared_ptr<const PictureOrder> FollowCuts(AVStream& stream, double frameRate,
                                                          const ReadPacket& readPacket);

    /// Whether the last frame of an MP4 or MOV film lies behind the cut at its end, and seems to be shown for
    /// a moment only because the file rounds the film's length.
    static bool EndsWithRounding(AVStream& stream, double frameRate, const std::vector<int64_t>& stamps);

    /// Whether the packet begins a film or part that is decoded without the pictures before.
    bool BeginsPart(size_t place) const;
    int64_t GetEndOfPart(int64_t stamp) const; ///< when the next one begins; the largest number for the last
    /// A packet of the sound is moved as the pictures beside it are.
    void MoveSound(AVPacket& packet, const AVStream& pictures, const AVStream& sound) const;

    const std::vector<int64_t>& GetStamps() const { return stamps; } ///< ascending, one a frame
    double GetFrameRate() const { return frameRate; } ///< of whole pictures, whatever the file counts
    const std::vector<Packet>& GetPackets() const { return packets; }

    /// The place of a packet that was read after a jump; nothing when it cannot be told from others.
    std::optional<size_t> Recognise(const AVPacket& packet) const;
    size_t FindKey(int64_t stamp) const; ///< the last packet from which the frame can be decoded
    /// The last packet up to this one that the file can jump to; 0 for the start of the file.
    size_t FindLandmark(size_t place) const;

private:
    /// Position and size, whether it is hidden, and the time of decoding in a film with cuts.
    using Marks = std::tuple<int64_t, int, bool, int64_t>;

    /// One of several films in the file, or of the parts that an edit list names.
    struct Part {
        size_t firstPacket;
        int64_t position; ///< in the file
        int64_t shift;    ///< of its times
    };

    Marks GetMarks(const AVPacket& packet) const;
    void AddPlace(const AVPacket& packet);
    /// When the next MPEG-1 or MPEG-2 picture is decoded: at the time in the file if there is one, but always
    /// after the picture before, since that time may be meant for a neighbour. Begins a part where the times
    /// begin again.
    int64_t Follow(const AVPacket& packet, const AVStream& stream, double rate);

    std::vector<Packet> packets;
    std::vector<int64_t> stamps;
    std::vector<Part> parts; ///< empty for a single film without cuts
    double frameRate = 0;
    bool hasCuts = false; ///< by an edit list
    std::map<Marks, std::optional<size_t>> places;
};
