#pragma once

#include "common/foundations/GuiQueue.h"
#include "common/session/SequenceParts.h"
#include "widgets/media/IMovieScreen.h"
#include "widgets/media/MediaFFMpeg.h"
#include "widgets/media/PlaybackClock.h"

#include <functional>

/// Several films of the playlist, played one after the other as if they were one. The item names them
/// (MovieListEntry::members); its own path is not read.
///
/// One film is decoded at a time. When all of the current one waits for the screen, the next one begins, so
/// that there is no gap between them.
class MediaFFMpegPlayAll : public MediaBase, private IMovieScreen
{
public:
    explicit MediaFFMpegPlayAll(EncryptionKeys keys); ///< for the encrypted ones among the films
    ~MediaFFMpegPlayAll() override;

    bool Probe(const std::string& path, MovieListEntry& entry) override;
    void Open(const std::string& path, int frame, const MediaOpenOptions& options,
              MovieListEntry& entry) override;
    void Close() override;
    Type GetType() const override { return Type::Movie; }
    std::string GetName() const override { return "MediaPlayAll_FFmpeg"; }

    int GetWidth() const override;
    int GetHeight() const override;
    MediaFrameBuffer GetFrameBuffer() const override;
    bool ShowDueFrame() override;

    int GetFrameCount() const override { return static_cast<int>(frameTimes.size()); }
    const std::vector<int64_t>& GetFrameTimes() const override { return frameTimes; }
    float GetFrameRate() const override;
    float GetPlaybackFrameRate() const override;
    int GetCurrentFrame() const override;
    void SetCurrentFrame(int frame) override;
    float GetPlaybackSpeed() const override;
    void SetPlaybackSpeed(float speed) override;
    void Play(float speed, int frame) override;
    void SetWatchedByOthers(bool on) override;
    std::shared_ptr<PlaybackClock> GetClock() const override { return clock; }

    bool HasAudio() const override;
    void SetVolume(int volume) override;

    SequenceParts GetParts() const; ///< the films, without their handles

private:
    struct Film {
        std::unique_ptr<MediaFFMpeg> media;
        MovieIndex movieIndex = 0;
        int inHandle = 0;
        int start = 0;      ///< its first frame in the whole
        int frameCount = 0; ///< of everybody's copies; this one may have fewer
    };

    // What the films see as their screen
    bool ShowFrame(MediaBase& media) override;
    void RequestRedraw() override;
    void OnRangeEnd(float speed) override;
    void OnDiskFailed() override { screen->OnDiskFailed(); }

    const MediaFFMpeg* GetFilm() const;
    MediaFFMpeg* GetFilm();
    int FindFilm(int frame) const; ///< -1 outside all of them
    void SetFilmRange(size_t index);
    void SwitchTo(int index, int frame, float speed);
    void Advance();
    void Prepare();
    void StopFilm(int index);
    void StopPrepared();

    const EncryptionKeys memberKeys;
    IMovieScreen* screen = nullptr;
    std::vector<Film> films; ///< changed only while none of them has a thread
    std::atomic<int> current{0};
    /// For the film that is compared with them: it has the shown frame only, since each of them has a time.
    const std::shared_ptr<PlaybackClock> clock = std::make_shared<PlaybackClock>();
    std::atomic<int> prepared{-1}; ///< the film whose first frames are waiting
    int volume = 256;
    std::vector<int64_t> frameTimes;
    PostedCall advance;
    PostedCall prepare;
};
