#pragma once

#include "common/foundations/FileVersion.h"
#include "widgets/media/MediaFrameBuffer.h"

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

/// The pictures of a sequence, read and decoded ahead on threads of its own and kept in memory as long as
/// they fit.
///
/// What is needed first comes first: the frames from the current one on to the last, then those from the
/// first one, as a loop shows them. When the memory is full, the frame that would be needed last makes room
/// for one that is needed earlier. The one before the current frame stays, for a step back.
///
/// The frames may be rendered again meanwhile. Whoever rests on one is shown it as it is on the disk. All
/// that are held are compared with the disk when they begin to play, when a loop begins anew, when the same
/// frame is gone to once more, and when that turns out to be another. Only those that have changed are read
/// anew.
///
/// Pictures that are decoded more slowly than they are played would all come too late. Then only every
/// second, third... frame is decoded, far enough ahead to be there when it is due.
class FrameCache
{
public:
    struct Settings {
        int64_t memory = 0;     ///< bytes for decoded pictures
        int64_t frameBytes = 0; ///< of one decoded picture
        int threads = 5;        ///< each reads and decodes one file at a time
    };
    enum class State { Empty, Loading, Decoded, Unreadable };
    /// Makes a picture of a file; none when it cannot. Called on several threads.
    using Decoder = std::function<MediaFrameBuffer(const std::string& path)>;

    /// `changed` is called on the threads, without a lock, when a frame has been decoded or given up, and
    /// with Empty when some frames were rendered again or have come since.
    FrameCache(std::vector<std::string> paths, const Settings& settings, Decoder decoder,
               std::function<void(int frame, State state)> changed);
    ~FrameCache();
    FrameCache(const FrameCache&) = delete;
    FrameCache& operator=(const FrameCache&) = delete;

    void SetPosition(int frame);          ///< the current frame
    void SetPace(double framesPerSecond); ///< at which the position moves on; 0 while it rests

    State GetState(int frame) const;
    /// Empty unless it is decoded. Whoever has it may go on using it when it is no longer in the cache.
    MediaFrameBuffer GetPicture(int frame) const;
    std::vector<bool> GetDecoded() const;
    int FindLastDecoded(int from, int to) const; ///< of these frames and those between them; -1 for none

private:
    struct Frame {
        State state = State::Empty;
        bool failedOnce = false;
        FileVersion version;
        MediaFrameBuffer picture;
    };
    using Guard = std::unique_lock<std::mutex>;

    void Work(const std::stop_token& stop);
    bool IsHeld(int frame) const;
    void DoubtAll();
    void LookAgain(Guard& guard);
    int Claim();
    int ClaimInTime(int late);
    int FindLast(int from, int to) const;
    bool MakeRoomFor(int frame);
    int GetDistance(int frame) const;

    const std::vector<std::string> paths;
    const int count;
    const int capacity; ///< frames that are in memory at once
    const int threadCount;
    const double opened; ///< in seconds; a frame that was placed later has been rendered again since
    const Decoder decoder;
    const std::function<void(int, State)> changed;

    mutable std::mutex lock; ///< guards the members below
    std::condition_variable_any wake;
    std::vector<Frame> frames;
    int position = 0;
    double pace = 0;
    double decodingSeconds = 0; ///< that one picture has taken lately
    int held = 0;               ///< frames that are in memory, or on the way to it
    std::deque<int> doubtful;   ///< their files may be others by now; in the order in which they are needed
    bool hasNew = false;        ///< of them, which nobody has been told yet
    bool isLooking = false;     ///< one thread is enough for that: the others read what is missing

    std::vector<std::jthread> threads; ///< last: they use everything above
};
