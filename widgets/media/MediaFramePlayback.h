#pragma once

#include "widgets/media/ExrFile.h"
#include "widgets/media/FrameCache.h"
#include "widgets/media/ImageFile.h"
#include "widgets/media/MediaBase.h"
#include "widgets/media/Monitor.h"
#include "widgets/media/PictureMemory.h"
#include "widgets/media/SequenceSchedule.h"

#include <atomic>
#include <optional>
#include <thread>

class PixelPool;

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
    MediaFrameBuffer GetFrameBuffer() const override { return schedule->GetPicture(); }
    bool ShowDueFrame() override;

    int GetFrameCount() const override { return sequence.frameCount; }
    const std::vector<int64_t>& GetFrameTimes() const override { return frameTimes; }
    float GetFrameRate() const override { return static_cast<float>(sequence.rate); }
    float GetPlaybackFrameRate() const override { return static_cast<float>(schedule->GetShownRate()); }
    int GetCurrentFrame() const override { return schedule->GetFrame(); }
    void SetCurrentFrame(int frame) override { schedule->GoTo(frame); }
    float GetPlaybackSpeed() const override { return schedule->GetSpeed(); }
    void SetPlaybackSpeed(float speed) override { schedule->SetSpeed(speed); }
    void Play(float speed, int frame) override { schedule->Play(speed, frame); }
    bool HasEnded() const override { return schedule->HasEnded(); }
    void SetWatchedByOthers(bool on) override { schedule->SetWatchedByOthers(on); }
    std::shared_ptr<PlaybackClock> GetClock() const override { return sequence.clock; }

    std::vector<bool> GetCachedFrameList() const; ///< true for each frame that is in memory; any thread

private:
    void OnRangeChanged() override { schedule->TakeRange(); }
    MediaFrameBuffer LoadPicture(const std::string& path) const;
    MediaFrameBuffer MakeBuffer(std::shared_ptr<unsigned char> pixels) const;
    void TakeToldRate(const MovieListEntry& entry);
    void ExamineFirstFile(const std::string& path, const MovieListEntry& entry);
    void OnFrameChanged(FrameCache::State state);
    void PrepareStandIn();

    const FloatRenderType floatRenderType;
    IMovieScreen* screen = nullptr;
    int width = 0;
    int height = 0;
    MediaFrameBuffer::Format format = MediaFrameBuffer::Format::None;
    int fileFormat = -1;
    bool isOfScans = false; ///< which are read without FreeImage
    /// Of EXR frames, which are read without FreeImage too.
    std::optional<ExrCanvas> canvas;
    std::vector<int64_t> frameTimes;
    std::unique_ptr<PixelPool> pool; ///< for pictures in the format of the sequence
    std::optional<ReusedPictureMemory> reusedMemory;
    SequenceSchedule::Sequence sequence;
    Monitor<SequenceSchedule> schedule;

    std::atomic<bool> hasStandIn{false}; ///< or it is being made
    std::jthread standInThread;
    std::jthread showThread;
};
