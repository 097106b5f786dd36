// What every kind of media looks like to the rest of the program: the films, sequences, stills and pages. The
// back-ends give frames and sound; the movie window makes textures of them.
#pragma once

#include "common/foundations/EncryptionKeys.h"
#include "widgets/media/MediaFrameBuffer.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class IMovieScreen;
class OrderedMovieList;
class PlaybackClock;
struct MovieListEntry;

struct MediaOpenOptions {
    IMovieScreen* screen = nullptr; ///< shows the frames of playing media; none while a file is only read
    bool forExport = false;         ///< frames are fetched one by one: no threads, no sound, no cache
    bool isSecondary = false;       ///< the other picture of a compare view: silent, driven by the first one
    bool planarFrames = false;      ///< the screen turns YUV frames into colours itself
    OrderedMovieList* playList = nullptr; ///< in which a sequence of films finds its items
    std::shared_ptr<PlaybackClock> clock; ///< of the first picture of a compare view: both keep step
    bool isShared = false;                ///< on line: it is played as it was announced there
};

/// One opened item. The GUI thread opens, drives and closes it under the lock of its MediaHolder. What a
/// back-end with one fixed picture would answer is done here; frames count from 0.
class MediaBase
{
public:
    enum class Type { Still, Page, Sequence, Movie };

    /// With keys, the file is encrypted media of a session.
    explicit MediaBase(std::optional<EncryptionKeys> keys) : keys(std::move(keys)) {}
    virtual ~MediaBase() = default;
    MediaBase(const MediaBase&) = delete;
    MediaBase& operator=(const MediaBase&) = delete;

    // -- Opening ------------------------------------------------------------------------------------------

    /// Reads what the file is into the item and writes the item's thumbnail. False, with the item untouched,
    /// when this back-end cannot serve the file. For objects made for this one call; any thread.
    virtual bool Probe(const std::string& path, MovieListEntry& entry) = 0;

    /// Opens the file at that frame; IsOpen tells whether it went well.
    virtual void Open(const std::string& path, int frame, const MediaOpenOptions& options,
                      MovieListEntry& entry) = 0;

    /// Ends threads, sound and decoding and frees the frames. The object may be opened again.
    virtual void Close() = 0;

    bool IsOpen() const { return open; }
    bool IsEncrypted() const { return keys.has_value(); }
    virtual Type GetType() const { return Type::Still; }
    virtual std::string GetName() const = 0; ///< the back-end and the kind of its frames, for people

    // -- The frames ---------------------------------------------------------------------------------------

    virtual int GetWidth() const = 0;
    virtual int GetHeight() const = 0;

    /// The pixels of the frame that is shown. Called by the screen, on the thread that paints.
    virtual MediaFrameBuffer GetFrameBuffer() const = 0;

    /// Called by the screen before it paints, on the thread that paints: the frame that is due by the clock
    /// becomes the shown one. True when GetFrameBuffer has other pixels than before.
    virtual bool ShowDueFrame() { return false; }

    /// Called by the screen on the same thread: another frame than before is seen. Not for the second picture
    /// of a compare view.
    virtual void OnFramePainted() {}

    /// The shown frame has not been uploaded yet, or has to be once more.
    bool IsFrameDirty() const { return frameDirty; }
    void SetFrameDirty(bool dirty) { frameDirty = dirty; }

    /// The width of the window in pixels, before Open and whenever it changes: pages are drawn for it. GUI
    /// thread.
    virtual void SetViewWidth(int width) {}

    // -- Time ---------------------------------------------------------------------------------------------

    virtual int GetFrameCount() const { return 1; }
    virtual const std::vector<int64_t>& GetFrameTimes() const; ///< in ms, ascending; GUI thread
    virtual float GetFrameRate() const { return 0; }
    /// Frames shown in the last second; 0 when paused.
    virtual float GetPlaybackFrameRate() const { return 0; }

    /// The frame shown or asked for, whichever is newer; -1 for a film that has decoded nothing yet.
    virtual int GetCurrentFrame() const { return 0; }
    virtual void SetCurrentFrame(int frame) {}           ///< kept within the media
    virtual float GetPlaybackSpeed() const { return 0; } ///< 0 paused, 1 normal, negative backwards
    virtual void SetPlaybackSpeed(float speed) {}
    /// It has played to the end of its range, and nobody has paused or gone elsewhere since.
    virtual bool HasEnded() const { return false; }
    virtual void Play(float speed, int frame)
    {
        SetPlaybackSpeed(speed);
        SetCurrentFrame(frame);
    }

    /// Alone, playing begins when its first frame is there; else nobody is waited for. Others may also pause
    /// at a frame that has passed here already: it is to be there again at once. GUI thread.
    virtual void SetWatchedByOthers(bool on) {}

    /// The clock that times the frames; null for stills.
    virtual std::shared_ptr<PlaybackClock> GetClock() const { return nullptr; }

    /// The part that is played, and whether it begins again at its end: else the end is told to the screen.
    void SetRange(int first, int last, bool loops)
    {
        firstFrame = first;
        lastFrame = last;
        looping = loops;
        OnRangeChanged();
    }
    void SetFrameRange(int first, int last) { SetRange(first, last, looping); }
    void SetLooping(bool on) { SetRange(firstFrame, lastFrame, on); }
    bool IsLooping() const { return looping; }
    int GetFirstFrame() const { return firstFrame; }
    int GetLastFrame() const { return lastFrame; }

    // -- Sound --------------------------------------------------------------------------------------------

    virtual bool HasAudio() const { return false; }
    virtual void SetVolume(int volume) {} ///< 0 to 256

protected:
    virtual void OnRangeChanged() {} ///< perhaps while it plays
    void SetOpen(bool on) { open = on; }
    const std::optional<EncryptionKeys>& GetKeys() const { return keys; }

private:
    const std::optional<EncryptionKeys> keys;
    std::atomic<bool> open{false};
    std::atomic<bool> frameDirty{false};
    std::atomic<bool> looping{false};
    std::atomic<int> firstFrame{0};
    std::atomic<int> lastFrame{0};
};
