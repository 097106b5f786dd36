#pragma once

#include "common/foundations/EncryptionKeys.h"
#include "widgets/media/MovieFile.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

struct AVCodecContext;
struct AVFrame;
struct AVPacket;

/// One frame of a film, as it was decoded.
struct MovieFrame {
    int index = -1;
    double time = 0; ///< milliseconds from the first frame
    double duration = 0;
    int passage = 0;
    int way = 0; ///< frames that a jump has to decode before it
    std::shared_ptr<const AVFrame> picture;

    explicit operator bool() const { return picture != nullptr; }
};

/// Reads a film frame by frame, from any frame on. It is used by one thread at a time; the decoding itself
/// runs on several.
class MovieReader
{
public:
    explicit MovieReader(int threads = 0); ///< decoding threads; 0: as many as the machine has processors
    ~MovieReader();
    /// For whoever keeps hundreds of frames: they lie in large pages, and the memory of a dropped one is used
    /// again. Call it before the first frame.
    void PrepareForKeptFrames();
    MovieReader(const MovieReader&) = delete;
    MovieReader& operator=(const MovieReader&) = delete;

    /// False for what is no film or has no frame that can be decoded. The times of the frames are found out
    /// when the film is opened for the first time, or once more with `rebuildTimes`.
    bool Open(const std::string& path, const std::optional<EncryptionKeys>& keys, bool rebuildTimes = false);

    int GetWidth() const; ///< of the upright picture
    int GetHeight() const;
    int GetQuarterTurns() const { return file.GetQuarterTurns(); } ///< that the frames still need
    /// Well beyond HD: each frame counts, in memory and in time.
    static bool IsLarge(int width, int height);
    bool IsLarge() const { return IsLarge(GetWidth(), GetHeight()); }
    int GetPixelFormat() const; ///< an AVPixelFormat of FFmpeg
    int GetFrameBytes() const;  ///< of a decoded frame
    std::string GetCodecName() const;
    bool HasEvenSound() const { return file.HasEvenSound(); }
    std::string GetStartTimecode() const { return file.GetStartTimecode(); }
    MovieFile& GetFile() { return file; }
    /// Milliseconds; -1 when the file does not tell.
    int64_t GetDuration() const { return file.GetDuration(); }
    bool IsCutOff() const { return file.IsCutOff(stamps->back()); } ///< the rest of the file is not there
    double GetStartTime() const; ///< of the first frame, in the file's own time, in milliseconds
    int GetFrameCount() const { return static_cast<int>(stamps->size()); }
    double GetFrameRate() const;          ///< the nominal one; when the frames have another, that
    double GetFrameTime(int frame) const; ///< milliseconds from the first frame; of the end for the count

    /// Gets the packets of the sound as the file is read. Without it they are left out.
    std::function<void(const AVPacket&)> onSound;
    /// Counts the jumps in the file. What was read between two of them belongs together.
    int GetPassage() const;
    int GetStartOfPassage() const; ///< the frame with which it begins

    static constexpr int shortWay = 60; ///< frames from a key frame on
    /// Exactly this frame; where it cannot be decoded, the nearest one that can. Nothing when the film has
    /// none at all, or when `cancelled` says so on the way. `passed` gets the frames that are decoded on the
    /// way: all of them where that is short and many frames lie before it, which take long to decode.
    MovieFrame Seek(int frame, const std::function<bool()>& cancelled = {},
                    const std::function<void(const MovieFrame&)>& passed = {});
    /// As Seek, for a thumbnail: the frame is decoded in haste and is not exact in every pixel.
    MovieFrame Glimpse(int frame, const std::function<bool()>& cancelled = {});
    /// The first frame without the wait until each decoding thread has begun on a frame of its own. Only a
    /// Seek may follow.
    MovieFrame PeekAtFirstFrame();
    MovieFrame Next(); ///< the one after the last frame given out; nothing at the end
    /// For going through the film: as Seek, but without a search for what cannot be decoded.
    MovieFrame Read(int frame);
    bool CanGoOnWith(int frame) const; ///< this frame comes without a jump
    /// The frame with which the decoding of this one has to begin. The next frame is to be sought.
    int FindStart(int frame);
    /// From now on, none of those after this frame is wanted. Else the decoder's threads begin on some of
    /// them.
    void EndWith(int frame);

    /// Reads some packets ahead of the decoding, so that the sound comes in time; false when enough are
    /// waiting or the film is at its end.
    bool ReadAhead();
    /// When playback is late: the frames before this one are no longer wanted. Some may still come.
    void SkipTo(int frame);
    /// Ends the decoder with its threads until the next Seek.
    void Rest();

private:
    struct Decoder;
    bool OpenDecoder();
    bool TrimEnd();
    bool LooksWholeAtEnd();
    void LeaveOutMissingEnd();
    int GetIndex(int64_t stamp) const;
    int GetIndex(const AVPacket& packet) const;
    bool IsOutside(int64_t stamp) const;

    // Packets
    bool ReadOne();
    bool Send();
    bool CanBeginWith(const AVPacket& packet) const;
    bool DropPackets(int frame);

    // Frames
    MovieFrame Decode();
    MovieFrame MakeFrame(const AVFrame& picture) const;
    MovieFrame Keep(MovieFrame frame);
    MovieFrame FindKept(int frame);
    int CountKept() const;

    // Seeking
    enum class Landing { Fits, TooLate, Nowhere };
    Landing Land(int64_t stamp, int frame);
    int64_t GetLandingTime(int frame, int attempt) const;
    bool LandBefore(int frame, int attempt);
    bool IsOnTheWay(int frame) const;
    bool IsShortlyBehindLongRun(int frame) const;
    MovieFrame DecodeTo(int frame, const std::function<bool()>& cancelled,
                        const std::function<void(const MovieFrame&)>& passed = {});
    MovieFrame FindNearest(int frame, const std::function<bool()>& cancelled);

    MovieFile file;
    FrameStamps stamps;
    std::unique_ptr<Decoder> decoder;
};
