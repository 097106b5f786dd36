#pragma once

#include "widgets/media/FilmSchedule.h"
#include "widgets/media/MediaBase.h"
#include "widgets/media/Monitor.h"

#include <atomic>
#include <functional>
#include <thread>

struct MovieFrame;

/// A film with its sound, or several films that are played as one. While they are open on a screen, one
/// thread reads and decodes them a few frames ahead, and a second one has the screen show each frame in time.
/// Which frame that is, and what is decoded for it, says the FilmSchedule.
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

    int GetWidth() const override;
    int GetHeight() const override;
    MediaFrameBuffer GetFrameBuffer() const override { return schedule->GetPicture(); }
    bool ShowDueFrame() override { return schedule->ShowDue(); }
    void OnFramePainted() override;

    int GetFrameCount() const override { return film.frameCount; }
    const std::vector<int64_t>& GetFrameTimes() const override { return frameTimes; }
    float GetFrameRate() const override;
    float GetPlaybackFrameRate() const override { return static_cast<float>(schedule->GetShownRate()); }
    int GetCurrentFrame() const override { return schedule->GetCurrentFrame(); }
    void SetCurrentFrame(int frame) override { Play(GetPlaybackSpeed(), frame); }
    float GetPlaybackSpeed() const override { return schedule->GetSpeed(); }
    void SetPlaybackSpeed(float speed) override { schedule->SetSpeed(speed); }
    void Play(float speed, int frame) override;
    bool HasEnded() const override { return schedule->HasEnded(); }
    void SetWatchedByOthers(bool on) override { schedule->SetWatchedByOthers(on); }
    std::shared_ptr<PlaybackClock> GetClock() const override { return film.clock; }

    bool HasAudio() const override { return film.sound != nullptr; }
    void SetVolume(int volume) override;

protected:
    /// Which frames of a file are played.
    struct Cut {
        int first = 0; ///< frames before it are left out
        int frameCount =
            0; ///< of everybody's film: the last frame of a shorter copy stands for those it lacks
    };
    /// Of everybody's film, on line.
    static int CountFrames(const MovieListEntry& entry, const MediaOpenOptions& options);
    /// Forgets what was open.
    void Begin(const MediaOpenOptions& options);
    /// Opens a film behind the others. False when it cannot be played; else the item tells what it is.
    bool AddFilm(const std::string& path, std::optional<EncryptionKeys> fileKeys,
                 const MediaOpenOptions& options, MovieListEntry& entry,
                 const std::function<Cut(const MovieListEntry&)>& choose);
    void Start(int frame); ///< after all of them

private:
    using Order = FilmSchedule::Order;
    struct Film;
    /// A frame in the file of its film.
    struct Place {
        Film& film;
        int frame;
    };

    void OnRangeChanged() override { schedule->TakeRange(); }
    const Film* GetShownFilm() const;
    Place Find(int frame) const;
    void DecodeNow(int frame);

    // The decoding thread
    void Decode(const std::stop_token& stop);
    void ShowFirstFrameEarly(const std::stop_token& stop);
    bool WaitForWork(const std::stop_token& stop);
    void DoWork(const Order& order, const std::stop_token& stop);
    void Jump(const Order& order, const std::stop_token& stop);
    void DecodeNext(const Order& order, const std::stop_token& stop);
    bool GoTo(Film& next);
    void PrepareToGoBack(bool isGoingBack);
    void Deliver(const Order& order, const Place& place, MovieFrame frame);
    void Settle(const std::stop_token& stop);

    std::vector<int64_t> frameTimes;
    /// In microseconds, until playing is timed by them: half a millisecond at a cut would be heard.
    std::vector<int64_t> exactTimes;
    IMovieScreen* screen = nullptr; ///< null: frames are fetched one by one
    FilmSchedule::Film film;
    Monitor<FilmSchedule> schedule;
    std::vector<std::unique_ptr<Film>> films; ///< stays as it is while there are threads

    std::atomic<bool> isPainted = true; ///< false while the first picture is on its way to the screen

    // Of the decoding thread while there is one
    Film* read = nullptr;        ///< the film that is being read
    Film* prepared = nullptr;    ///< the one that will be, for whoever plays backwards
    bool isReadingAhead = false; ///< there is room for more packets

    std::jthread decodeThread;
    std::jthread showThread;
};
