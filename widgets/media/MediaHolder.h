#pragma once

#include "common/foundations/EncryptionKeys.h"
#include "common/foundations/GuiQueue.h"

#include <atomic>
#include <cstdint>
#include <future>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

class IMovieScreen;
class MediaBase;
class ScreenLink;
class OrderedMovieList;
struct MovieListEntry;
struct SequenceParts;

/// What a window is to show.
struct MediaRequest {
    std::string path;
    std::string secondPath;                ///< file of the item that it is compared with; empty for none
    MovieListEntry* secondEntry = nullptr; ///< that item
    OrderedMovieList* playList = nullptr;  ///< of the session; for sequences of films
    int frame = 0;
    EncryptionKeys keys;
    bool looping = false;
    bool planarFrames = false; ///< the window has a shader for YUV frames
    bool isShared = false;     ///< see MediaOpenOptions
};

/// The opened media of one window: the item's own, and in a compare view those of the item linked to it. The
/// GUI thread opens, plays and closes them under the lock; playback threads try the lock before they have a
/// frame shown, so nothing is painted meanwhile. It is the first lock in the order: holder, window, then the
/// playlist or the state.
class MediaHolder
{
public:
    explicit MediaHolder(IMovieScreen& screen);
    ~MediaHolder();
    MediaHolder(const MediaHolder&) = delete;
    MediaHolder& operator=(const MediaHolder&) = delete;

    std::recursive_mutex& GetLock() { return lock; }

    // -- Opening ------------------------------------------------------------------------------------------

    /// Closes what was open. When the item's media cannot be opened, the closed object stays: IsOpen is
    /// false. A second picture that cannot be opened leaves the first one alone.
    void Open(const MediaRequest& request, MovieListEntry& entry);
    /// The same for a window that saves frames: no threads, no sound.
    void OpenForExport(const MediaRequest& request, MovieListEntry& entry);
    /// Closes the media; the objects stay. When their disk does not answer they are left to a thread that
    /// closes them in its own time, so that the user can go on with other media.
    void Stop();
    void ReleaseMedia(); ///< closes the media and destroys the objects

    /// The window's width in pixels, for which pages are drawn: those to come, and soon the one that is open.
    /// While the user drags the window's edge, it is drawn as often as the machine can.
    void SetViewWidth(int width);

    bool IsOpen() const;
    /// Something was to be opened whose disk does not answer, which would have held the user until it does.
    bool IsDiskAwaited() const { return !silentPlaces.empty(); }
    /// The disk answers again. Ask every few seconds: it is asked beside the window, and may take long.
    bool CanOpenAwaited();
    /// 0 the item's, 1 that of the compared item; null when there is none.
    MediaBase* GetMedia(int eye) const;
    bool IsMovie(int eye) const; ///< films, also several played as one
    bool IsFramePlayback(int eye) const;
    bool IsFreeImageFrame(int eye) const;
    bool IsPDF(int eye) const;
    std::vector<std::string> GetLayerNames() const; ///< of an EXR picture, whose frames they are
    SequenceParts GetSequenceParts() const;         ///< none unless several films are played as one

    // -- Playing ------------------------------------------------------------------------------------------

    void Play(float speed, int frame);
    void Rest(float nextSpeed);     ///< the picture stays until Play is called with it
    float GetPlaybackSpeed() const; ///< 0 without media; any thread
    void SetCurrentFrame(int frame);
    void SetLooping(bool on);
    void SetWatchedByOthers(bool on); ///< see MediaBase
    void SetVolume(int volume);       ///< 0 to 256
    void SetFrameRange(int first, int last);
    int GetFirstFrame() const { return firstFrame; }
    int GetLastFrame() const { return lastFrame; }

    // -- Questions about the item's media; 0, false and empty without one ----------------------------------

    int GetCurrentFrame() const;
    int GetFrameCount() const;
    bool HasAudio() const;

private:
    void OpenBoth(const MediaRequest& request, MovieListEntry& entry, bool forExport);
    bool DoesDiskAnswer(const std::string& path, const MovieListEntry& item);
    void RefitPages();

    IMovieScreen& screen;
    std::shared_ptr<ScreenLink> link; ///< of the opened media to the screen
    mutable std::recursive_mutex lock;
    std::unique_ptr<MediaBase> primary;
    std::unique_ptr<MediaBase> secondary;
    std::set<std::string> silentPlaces; ///< the GUI thread's
    std::future<bool> haveAnswered;     ///< these, when they were asked again
    int viewWidth = 0;
    std::atomic<float> speed{0};
    std::atomic<int> firstFrame{0};
    std::atomic<int> lastFrame{0};
    PostedCall refitPages;
};
