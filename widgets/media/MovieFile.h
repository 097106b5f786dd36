#pragma once

#include "common/foundations/EncryptionKeys.h"
#include "common/foundations/FileVersion.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class FilmSource;
class PictureOrder;
struct AVCodecParameters;
struct AVFormatContext;
struct AVPacket;
struct AVStream;

/// The time stamps of a film's frames, ascending, in the units of its picture stream. A frame's number is its
/// place in the list.
using FrameStamps = std::shared_ptr<const std::vector<int64_t>>;

/// A film as it lies on the disk: its streams and the packets in them. Nothing is decoded here.
class MovieFile
{
public:
    MovieFile();
    ~MovieFile();
    MovieFile(const MovieFile&) = delete;
    MovieFile& operator=(const MovieFile&) = delete;

    /// False for anything but a film with a picture. Encrypted files are deciphered into memory.
    bool Open(const std::string& path, const std::optional<EncryptionKeys>& keys);
    const std::string& GetPath() const { return version.path; }
    const FileVersion& GetVersion() const { return version; } ///< that was opened

    AVStream* GetPicture() const { return picture; }
    AVStream* GetSound() const { return sound; } ///< null when there is none
    /// Whether each second of the sound takes the same room, whatever is heard. False without sound.
    bool HasEvenSound() const;
    std::string GetStartTimecode() const; ///< that is stored in it for its first frame; empty: none
    /// To the right, from 0 to 3, that bring the pictures upright; 4 more when they are to be mirrored then.
    int GetQuarterTurns() const;
    double GetFrameRate() const; ///< the nominal one
    int64_t GetDuration() const; ///< milliseconds; -1 when the file does not tell
    /// Its head tells of more than there is behind its last frame: it is still being copied, or the copying
    /// broke off.
    bool IsCutOff(int64_t lastStamp) const;

    /// The time of every frame. Films at a constant rate tell it by their table of contents; others are read
    /// through once. Moves the place of reading.
    std::vector<int64_t> ReadFrameStamps();
    /// What was found before, for as long as the file stays as it is; null when there is nothing.
    FrameStamps RecallFrameStamps();
    /// With what FFmpeg has found out of the picture, so that the film opens faster the next time.
    void RememberFrameStamps(const FrameStamps& stamps) const;

    /// The next packet of the picture or the sound; false at the end, also of what can be read of a cut file.
    /// Pictures have the stamps of their frames, also where the file stores none.
    bool ReadPacket(AVPacket& packet);
    /// Whether the packet begins another film or part, so that the decoder must not take its picture for the
    /// next one.
    bool BeginsPart(const AVPacket& packet) const;
    int64_t GetEndOfPart(int64_t stamp) const; ///< the largest number for the last one
    /// When no more packets come: whether a drive or its connection has gone, so that the file must be opened
    /// anew. A damaged film does not count, nor does a damaged place of the disk, which could not be read
    /// then either. It takes a second to tell that.
    bool HasDiskFailed() const;
    void SkipSound(); ///< from now on only the picture's packets are read

    /// Goes to the last place from which the frame with this stamp can be decoded, as far as the format
    /// knows it.
    bool SeekTo(int64_t stamp);
    bool SeekToStart(); ///< to the first packet, which may lie before the first frame that is shown
    /// Whether decoding could begin anywhere after the first time, up to the second. True when the format
    /// does not tell.
    bool HasKeyBetween(int64_t after, int64_t stamp) const;

private:
    bool OpenInput();
    bool FindStreams();
    std::shared_ptr<const AVCodecParameters> RecallPicture(unsigned stream) const;
    bool IsMxf() const;
    void TakeSizeOfProRes();
    std::vector<int64_t> FindFrameStamps();
    bool EndsWith(int64_t lastStamp); ///< reads on to the end: no picture comes later than that one
    std::vector<int64_t> CollectStamps(size_t limit = SIZE_MAX);
    std::vector<int64_t> CollectAllStamps();
    std::vector<int64_t> ReadStampsFromHead() const;
    std::vector<int64_t> FindPictureOrder();
    std::vector<int64_t> JoinParts();
    std::vector<int64_t> FollowCuts();
    bool ReadStoredPacket(AVPacket& packet);
    void FindPalette();
    void CarryPalette(AVPacket& packet);
    bool GiveStamp(AVPacket& packet);
    void ForgetError();
    void LearnKeyDelay(const AVPacket& packet);

    FileVersion version;
    std::unique_ptr<FilmSource> memory; ///< of an encrypted film; outlives the context
    AVFormatContext* format = nullptr;
    AVStream* picture = nullptr;
    AVStream* sound = nullptr;
    std::shared_ptr<const PictureOrder>
        order;                       ///< of a film that does not tell, or not once, when pictures are shown
    std::optional<size_t> nextPlace; ///< in it, of the packet that comes next; unknown after a jump
    int64_t keyDelay = 0; ///< from the time when the last key frame is decoded to that when it is shown
    std::vector<uint8_t> palette; ///< the last one that came with a packet
    int64_t soundPosition = -1;   ///< in the file, of the last packet of the sound
};
