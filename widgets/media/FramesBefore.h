#pragma once

#include "widgets/media/MovieReader.h"
#include "widgets/media/PictureMemory.h"

#include <condition_variable>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

/// The frames of a film that lie before the shown one, decoded ahead of time while somebody goes back.
///
/// Most films can only be decoded forwards, from a key frame on that may lie hundreds of frames away. So a
/// reader of its own goes through the film run by run, the last run first, and keeps what it has decoded.
/// Where the memory does not hold a whole run, it keeps the later part and decodes the run once more for the
/// rest.
class FramesBefore
{
public:
    /// `open` gives another reader of the film, whose frames take so many bytes. It is called on the thread
    /// of this object, when somebody goes back for the first time. `getFreeMemory` tells how many bytes
    /// programs can still have: the frames take a third of that at most, and fewer are kept as soon as
    /// another program takes it. Nobody goes back further than to `start`.
    FramesBefore(int frameBytes, std::function<std::unique_ptr<MovieReader>()> open,
                 std::function<int64_t()> getFreeMemory = GetFreeMemory, int start = 0);
    ~FramesBefore();
    FramesBefore(const FramesBefore&) = delete;
    FramesBefore& operator=(const FramesBefore&) = delete;

    /// Somebody has gone back to this frame: it is decoded, and what lies before it. The frames after it up
    /// to `last` are kept as well, since the film goes on from there. `known` need not be decoded again.
    void GoBackTo(int frame, int last, std::vector<MovieFrame> known = {});
    /// Somebody rests at this frame and may go back from it: the frames back to a key frame are decoded, and
    /// those before it as well when they are few.
    void Prepare(int frame, std::vector<MovieFrame> known = {});
    /// Frames, up to the one where somebody rests. It lies so far behind a key frame.
    int CountWorthKnowing(int way) const;
    /// Somebody plays on. They may turn round again, so the frames stay for some seconds, and so do those
    /// that are added.
    void PlayOn();
    void Rest(); ///< gives the memory back, soon

    bool IsResting() const;
    bool IsDecoding() const;
    bool HasAll() const;              ///< that somebody can still go back to
    MovieFrame Find(int frame) const; ///< nothing when it is not there
    /// Waits for it when it was gone back to or is about to be decoded. Nothing when it is not, when it
    /// cannot be decoded, or when `cancelled` says so.
    MovieFrame WaitFor(int frame, const std::function<bool()>& cancelled);
    int GetEnd(int frame) const;       ///< the first one from there on that is not there
    void Add(const MovieFrame& frame); ///< decoded by somebody else; kept when it follows another one

private:
    struct Run {
        int first = -1;
        int last = -1;
    };
    using Guard = std::unique_lock<std::mutex>;

    void Work(const std::stop_token& stop);
    void GiveMemoryBack(Guard& guard);
    void LeaveMemoryToOthers(Guard& guard);
    void FindRun(Guard& guard);
    void DecodeRun(Guard& guard, const std::stop_token& stop);
    // With the lock
    void Begin(int frame, int last, bool preparing, std::vector<MovieFrame> known);
    int CountFittingFrames() const;
    int FindMissing() const;
    bool HasWork() const;
    bool HasRoomForRun(int missing) const;
    bool IsRunWanted() const;
    bool IsExpected(int frame) const;
    void Store(int index, MovieFrame frame);
    MovieFrame TakeLeastWanted(int newest);

    const int frameBytes;
    const std::function<std::unique_ptr<MovieReader>()> open;
    const std::function<int64_t()> getFreeMemory;
    const int start;
    std::unique_ptr<MovieReader> reader; ///< of the thread

    mutable std::mutex lock; ///< guards the members below
    std::condition_variable_any changed;
    std::map<int, MovieFrame> frames; ///< an empty one stands for what cannot be decoded
    int capacity = 0;
    int position = -1; ///< that was gone back to; -1 at rest
    int lastWanted = -1;
    bool isPreparing = false; ///< nobody has gone back yet
    Run next;                 ///< with the frame that is needed next as its last one
    int decodingTo = -1;      ///< the last frame that comes with it
    bool hasMemory = false;
    double keptUntil = 0; ///< on the steady clock, at rest

    std::jthread thread; ///< last: it uses everything above
};
