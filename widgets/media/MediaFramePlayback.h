#pragma once

#include "widgets/media/ExrFile.h"
#include "widgets/media/FrameCache.h"
#include "widgets/media/ImageFile.h"
#include "widgets/media/MediaBase.h"
#include "widgets/media/PictureMemory.h"

#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>

class PixelPool;
class PlaybackClock;

/// A numbered series of picture files, played like a film from a cache in memory. A fixed picture stands in
/// for frames that cannot be read or take long to come. While it plays, frames that are not there in time are
/// left out.
class MediaFramePlayback : public MediaBase
{
public:
    MediaFramePlayback();
    ~MediaFramePlayback() override;

    /// The sequence begins with the given file and goes on as long as the next number exists.
    bool Probe(const std::string& path, MovieListEntry& entry) override;
    void Open(const std::string& path, int frame, const MediaOpenOptions& options,
              MovieListEntry& entry) override;
    void Close() override;
    Type GetType() const override { return Type::Sequence; }
    std::string GetName() const override;

    int GetWidth() const override { return width; }
    int GetHeight() const override { return height; }
    MediaFrameBuffer GetFrameBuffer() const override;
    bool ShowDueFrame() override;

    int GetFrameCount() const override { return frameCount; }
    const std::vector<int64_t>& GetFrameTimes() const override { return frameTimes; }
    float GetFrameRate() const override { return static_cast<float>(rate); }
    float GetPlaybackFrameRate() const override;
    int GetCurrentFrame() const override;
    void SetCurrentFrame(int frame) override;
    float GetPlaybackSpeed() const override { return speed; }
    void SetPlaybackSpeed(float speed) override; ///< it does not run backwards
    void Play(float speed, int frame) override;
    std::shared_ptr<PlaybackClock> GetClock() const override { return clock; }

    std::vector<bool> GetCachedFrameList() const; ///< true for each frame that is in memory; any thread

private:
    using Guard = std::unique_lock<std::mutex>;

    MediaFrameBuffer LoadPicture(const std::string& path) const;
    MediaFrameBuffer MakeBuffer(std::shared_ptr<unsigned char> pixels) const;
    void ExamineFirstFile(const std::string& path, const MovieListEntry& entry);
    void OnFrameChanged(int frame, FrameCache::State state);
    void Show(const std::stop_token& stop);
    void ShowNext(const std::stop_token& stop);
    // With the lock
    int GetDueFrame() const;
    void FollowClock();
    int FindLateFrame() const;
    void PrepareStandIn();
    double GetWait() const;
    double GetWaitForPicture() const;
    bool HasReachedEnd() const;
    void CountShownFrame();

    const FloatRenderType floatRenderType;
    int rate; ///< frames a second
    IMovieScreen* screen = nullptr;
    /// The first picture of a compare view has the clock, and asks for the frames.
    bool isDriven = false;
    bool paintsOnThread = true;
    int width = 0;
    int height = 0;
    int frameCount = 0;
    MediaFrameBuffer::Format format = MediaFrameBuffer::Format::None;
    int fileFormat = -1;
    bool isOfScans = false; ///< which are read without FreeImage
    /// Of EXR frames, which are read without FreeImage too.
    std::optional<ExrCanvas> canvas;
    std::vector<int64_t> frameTimes;
    std::shared_ptr<PlaybackClock> clock;
    std::unique_ptr<PixelPool> pool; ///< for pictures in the format of the sequence
    std::optional<ReusedPictureMemory> reusedMemory;

    mutable std::mutex lock; ///< guards the members below
    std::condition_variable_any changed;
    MediaFrameBuffer shown;
    MediaFrameBuffer missingFrame; ///< made when it is needed
    bool isStandIn = false;        ///< the shown one
    double wantedSince = 0;        ///< since when the present frame has been due, on the steady clock
    int wanted = -1;
    int earliest = 0; ///< frames before it have been shown, or lie before the last jump
    bool endTold = false;
    std::atomic<float> speed{0};
    int countedFrames = 0;
    double countedSince = 0;
    std::atomic<int> measuredRate{0};

    std::unique_ptr<FrameCache> cache;
    std::jthread standInThread;
    std::jthread showThread;
};
