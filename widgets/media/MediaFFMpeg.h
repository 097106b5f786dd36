#pragma once

#include "widgets/media/FilmSchedule.h"
#include "widgets/media/MediaBase.h"
#include "widgets/media/Monitor.h"

#include <thread>

class MovieReader;
class TwoWayReader;

/// A film with its sound. While it is open on a screen, one thread reads and decodes it a few frames ahead,
/// and a second one has the screen show each frame in time. Which frame that is, and what is decoded for it,
/// says the FilmSchedule.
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

    int GetFrameCount() const override { return film.frameCount; }
    const std::vector<int64_t>& GetFrameTimes() const override { return frameTimes; }
    float GetFrameRate() const override { return film.frameRate; }
    float GetPlaybackFrameRate() const override;
    int GetCurrentFrame() const override;
    void SetCurrentFrame(int frame) override;
    float GetPlaybackSpeed() const override { return schedule->GetSpeed(); }
    void SetPlaybackSpeed(float speed) override;
    void Play(float speed, int frame) override;
    void SetWatchedByOthers(bool on) override { schedule->SetWatchedByOthers(on); }
    std::shared_ptr<PlaybackClock> GetClock() const override { return film.clock; }

    bool HasAudio() const override { return film.sound != nullptr; }
    void SetVolume(int volume) override;

    // -- For a sequence of films, of which one is decoded at a time. GUI thread.

    /// Opens the film without a thread, decoder or sound card; false when it cannot be played.
    bool OpenAtRest(const std::string& path, const MediaOpenOptions& options, MovieListEntry& entry);
    /// The first and the last frames that are left out. Frames count without them from now on. `wholeCount`:
    /// the frames of everybody's film. When this copy is shorter, its last frame stays for the time of those
    /// that it lacks; GetFrameTimes has them all.
    void ApplyHandles(int in, int out, int wholeCount);
    /// How many of them are played: none that are behind the end of the play range.
    void SetLackingFrames(int count) { schedule->SetLackingFrames(count); }
    int GetPassedLackingFrames() const { return schedule->GetPassedLackingFrames(); } ///< by now
    void ResumeDecoding(float speed, int frame); ///< and plays from there, as Play
    /// The same, when the film before has ended, with its GetOverdue.
    void PlayAfterCut(float speed, int frame, double late);
    double GetOverdue() const { return schedule->GetOverdue(); } ///< milliseconds behind the others
    /// The next film's sound is to begin when this one's ends.
    void LeadTo(MediaFFMpeg& next);
    void StopDecoding(); ///< ends all that ResumeDecoding has begun
    /// All that is to be played waits to be shown, or has been: another film may be decoded now.
    bool IsDecoded() const { return schedule->IsDecoded(); }
    void EndDecoding();                                    ///< what is decoded is still shown
    bool HasEnded() const { return schedule->HasEnded(); } ///< the screen was told that the range is over

private:
    using Order = FilmSchedule::Order;

    void StartThreads();
    void StopThreads();
    void DecodeNow(int frame);

    // The decoding thread
    void Decode(const std::stop_token& stop);
    void ShowFirstFrameEarly();
    bool WaitForWork(const std::stop_token& stop);
    void DoWork(const Order& order, const std::stop_token& stop);
    bool IsOvertaken(const Order& order) const;
    void Jump(const Order& order, const std::stop_token& stop);
    void DecodeNext(const Order& order, const std::stop_token& stop);
    void Deliver(const Order& order, const MovieFrame& frame, bool isGone = false);
    void Settle(const std::stop_token& stop);

    int width = 0;
    int height = 0;
    std::vector<int64_t> frameTimes;
    IMovieScreen* screen = nullptr; ///< null: frames are fetched one by one
    FilmSchedule::Film film;
    Monitor<FilmSchedule> schedule;

    // Of the decoding thread while there is one
    std::unique_ptr<MovieReader> reader;
    std::unique_ptr<TwoWayReader> frames; ///< reads them through it
    bool isReadingAhead = false;          ///< there is room for more packets

    std::jthread decodeThread;
    std::jthread showThread;
};
