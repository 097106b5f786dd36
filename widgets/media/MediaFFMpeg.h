#pragma once

#include "widgets/media/MediaBase.h"

#include <condition_variable>
#include <deque>
#include <future>
#include <mutex>
#include <thread>

class FrameConverter;
class MovieReader;
class MovieSound;
class PlaybackClock;
class TwoWayReader;
struct MovieFrame;

/// A film with its sound.
///
/// While it is open on a screen, one thread reads and decodes it a few frames ahead, and a second one has the
/// screen show each frame when the clock says so. Whoever paints takes the newest frame that is due
/// (ShowDueFrame): a picture that comes late is left out, and the time goes on. A jump stops the clock until
/// its frame is on the screen; of several requested jumps the newest one counts.
class MediaFFMpeg : public MediaBase
{
public:
    explicit MediaFFMpeg(std::optional<EncryptionKeys> keys = {});
    ~MediaFFMpeg() override;

    bool Probe(const std::string& path, MovieListEntry& entry) override;
    void Open(const std::string& path, int frame, const MediaOpenOptions& options,
              MovieListEntry& entry) override;
    void Close() override;
    Type GetType() const override { return Type::Movie; }
    std::string GetName() const override;

    int GetWidth() const override { return width; }
    int GetHeight() const override { return height; }
    MediaFrameBuffer GetFrameBuffer() const override;
    bool ShowDueFrame() override;

    int GetFrameCount() const override { return frameCount; }
    const std::vector<int64_t>& GetFrameTimes() const override { return frameTimes; }
    float GetFrameRate() const override { return frameRate; }
    float GetPlaybackFrameRate() const override;
    int GetCurrentFrame() const override;
    void SetCurrentFrame(int frame) override;
    float GetPlaybackSpeed() const override { return speed; }
    void SetPlaybackSpeed(float speed) override;
    void Play(float speed, int frame) override;
    std::shared_ptr<PlaybackClock> GetClock() const override { return clock; }

    bool HasAudio() const override { return hasAudio; }
    void SetVolume(int volume) override;

    // -- For a sequence of films, of which one is decoded at a time. GUI thread.

    /// Opens the film without a thread, decoder or sound card; false when it cannot be played.
    bool OpenAtRest(const std::string& path, const MediaOpenOptions& options, MovieListEntry& entry);
    /// The first and the last frames that are left out. Frames count without them from now on. `wholeCount`:
    /// the frames of everybody's film. When this copy is shorter, its last frame stays for the time of those
    /// that it lacks; GetFrameTimes has them all.
    void ApplyHandles(int in, int out, int wholeCount);
    /// How many of them are played: none that are behind the end of the play range.
    void SetLackingFrames(int count) { lackingFrames = count; }
    int GetPassedLackingFrames() const;          ///< by now
    void ResumeDecoding(float speed, int frame); ///< and plays from there, as Play
    void StopDecoding();                         ///< ends all that ResumeDecoding has begun
    /// All that is to be played waits to be shown, or has been: another film may be decoded now.
    bool IsDecoded() const;
    void EndDecoding();    ///< what is decoded is still shown
    bool HasEnded() const; ///< the screen was told that the range is over

private:
    /// A frame on its way to the screen.
    struct QueuedFrame {
        int index = -1;  ///< in the file
        int lap = 0;     ///< frames before and after a jump belong to different ones
        int passage = 0; ///< of the film's reader
        double time = 0;
        double duration = 0;
        std::shared_future<MediaFrameBuffer> pixels;

        double GetEnd() const { return time + duration; }
        bool IsReady() const;
        MediaFrameBuffer Take() const;
    };
    using Guard = std::unique_lock<std::mutex>;

    void StopThreads();
    void DecodeNow(int frame);

    // The decoding thread
    void Decode(const std::stop_token& stop);
    void ShowFirstFrameEarly(Guard& guard);
    void DecodeTarget(Guard& guard, const std::stop_token& stop);
    void GiveUpTarget();
    void DecodeNext(Guard& guard, const std::stop_token& stop);
    bool WaitForWork(Guard& guard, const std::stop_token& stop);
    void Settle(Guard& guard, const std::stop_token& stop);
    void LeaveOutFrame(Guard& guard, const std::stop_token& stop);
    int GetFrameAfter(int frame) const;
    bool WantsFrames() const;
    QueuedFrame MakeQueued(const MovieFrame& frame, int lap) const;

    // The showing thread
    void Show(const std::stop_token& stop);
    void ShowNext(const std::stop_token& stop);
    void ShowFront(Guard& guard, const std::stop_token& stop);
    double GetWait() const;
    bool HasReachedEnd() const;
    bool HasLostTheWay() const;
    bool IsLastOfLap() const;
    size_t CountDueFrames() const;

    // With the lock
    void ChangeSpeed(float newSpeed);
    void GoTo(int frame);
    void SetTarget(int frame);
    void StopClock();
    void RunClock();
    bool IsWaitingForFrame() const { return target != -1 || seeking != -1 || showAtOnce; }
    int GetLastShown() const;
    int GetFirstShown() const;
    double GetStepInterval() const;
    double GetEndOfCurrent() const;
    void CountShownFrame();

    std::unique_ptr<MovieReader> reader;  ///< of the decoding thread while there is one
    std::unique_ptr<TwoWayReader> frames; ///< that thread reads them through it
    std::unique_ptr<FrameConverter> converter;
    std::unique_ptr<MovieSound> sound;
    std::shared_ptr<PlaybackClock> clock;
    IMovieScreen* screen = nullptr; ///< null: frames are fetched one by one
    /// The first picture of a compare view has the clock, and asks for the frames.
    bool isDriven = false;
    bool paintsOnThread = true;
    int width = 0;
    int height = 0;
    int frameCount = 0;
    int inHandle = 0;
    std::atomic<int> lackingFrames{0};
    bool isLarge = false; ///< see MovieReader::IsLarge
    float frameRate = 0;
    bool hasAudio = false;
    std::vector<int64_t> frameTimes;

    mutable std::mutex lock; ///< guards the members below
    std::condition_variable_any changed;
    std::deque<QueuedFrame> queue; ///< decoded ahead
    QueuedFrame current;           ///< the one on the screen
    MediaFrameBuffer currentPixels;
    int target = -1;  ///< the frame that was requested last
    int seeking = -1; ///< the requested frame that is being decoded
    int lap = 0;      ///< of the current frame
    int lastLap = 0;  ///< of what is decoded
    int lastDecoded = -1;
    int lapEnd = -1;             ///< the last frame that was decoded before the last loop began again
    bool showAtOnce = false;     ///< the first frame of the queue, whatever the clock says
    bool isReadingAhead = false; ///< there is room for more packets
    bool isSettled = true;       ///< see TwoWayReader::Settle
    bool endTold = false;
    double nextStep = 0; ///< of running backwards, on the steady clock
    double ahead = 0;    ///< milliseconds from the wanted frame to the lacking one that was asked for
    double lastShown = 0;
    std::atomic<float> speed{0};
    int countedFrames = 0;
    double countedSince = 0;
    std::atomic<int> measuredRate{0};

    std::jthread decodeThread;
    std::jthread showThread;
};
