#pragma once

#include "widgets/media/MediaFrameBuffer.h"
#include "widgets/media/PlaybackClock.h"
#include "widgets/media/ShownFrames.h"

#include <algorithm>
#include <deque>
#include <future>
#include <memory>

class FrameConverter;
class MediaBase;
class MovieSound;
struct MovieFrame;

/// Which frame of a film is decoded next, which ones wait for the screen, and which one is on it.
///
/// Threads share it through a Monitor. One asks for orders and brings the frames; another asks when there is
/// something to show. Whoever paints takes the newest frame that is due: a picture that comes late is left
/// out, and the time goes on. A jump stops the clock until its frame is on the screen; of several requested
/// jumps the newest one counts.
class FilmSchedule
{
public:
    /// The opened film. It stays as it is while threads work for it.
    struct Film {
        std::shared_ptr<PlaybackClock> clock = std::make_shared<PlaybackClock>();
        std::unique_ptr<MovieSound> sound;
        std::unique_ptr<FrameConverter> converter;
        /// The first picture of a compare view has the clock, and asks for the frames.
        bool isDriven = false;
        bool isLarge = false;   ///< see MovieReader::IsLarge
        size_t framesAhead = 8; ///< that wait for the screen while it plays
        float frameRate = 0;
        int frameCount = 0;
        int inHandle = 0; ///< frames of the file before the first one that counts

        /// Milliseconds from one frame to the next.
        double GetInterval() const { return 1000 / std::max(frameRate, 1.0f); }
    };
    /// The media have the range that is played.
    FilmSchedule(const MediaBase& media, const Film& film) : media(media), film(film) {}

    // -- For whoever uses the film. Frames count without the handles.

    void SetSpeed(float newSpeed);
    void GoTo(int frame);
    /// Both in one go: at the new speed, the old frame might be the last one.
    void Play(float newSpeed, int frame);
    /// For a film that rests at its first frame until another one, or its last lap, is over, so many
    /// milliseconds from now: it begins at that moment, although the picture may come a little later.
    void LeadIn(double wait);
    double LeadOut(); ///< the other one tells how long; very long when it does not play at normal speed
    /// Then it plays. The other one has ended so `late`, in milliseconds: else all see the first frames,
    /// however long they take, and nothing is made up for.
    void PlayAfterCut(float newSpeed, int frame, double late);
    void Stop();  ///< forgets all frames; the picture stays for whoever paints meanwhile
    void Clear(); ///< the picture, too
    /// So many frames that the file lacks are played behind its last one, which stays for their time.
    void SetLackingFrames(int count) { lackingFrames = count; }
    /// Then it goes on where they are after a jump that took long, and more of the frames shown last stay at
    /// hand, also of a large film.
    void SetWatchedByOthers(bool on) { isWatchedByOthers = on; }

    float GetSpeed() const { return speed; }
    int GetShownRate() const { return speed == 0 ? 0 : shown.GetRate(); } ///< frames in the last second
    int GetCurrentFrame() const; ///< shown or asked for, whichever is newer; -1 for none
    int GetPassedLackingFrames() const;
    MediaFrameBuffer GetPicture() const;
    bool IsDecoded() const; ///< all that is to be played waits to be shown, or has been
    bool HasEnded() const { return hasEnded; }
    double GetOverdue() const { return overdue; } ///< milliseconds behind the others at the end

    // -- For the thread that decodes. From here on, frames have the numbers of the file.

    struct Order {
        enum class Kind {
            None,
            Jump,
            Next, ///< the film goes on with it
            Loop, ///< it begins again with it
        };
        Kind kind = Kind::None;
        int frame = -1;
        float speed = 0;
        int lap = 0;            ///< frames before and after a jump belong to different ones
        bool isAwaited = false; ///< the film plays, and nothing waits for the screen
    };
    bool HasOrder() const { return target != -1 || WantsFrames(); }
    /// What follows in the file will be wanted.
    bool GoesForward() const { return speed >= 0 && target == -1; }
    Order TakeOrder();
    bool IsOvertaken(const Order& order) const; ///< by a newer wish
    /// No frame: nothing more can be decoded. One that is `gone` would come too late; it is left out as long
    /// as something is seen.
    void Add(const Order& order, const MovieFrame& frame, bool isGone = false);
    void LeaveOut(const Order& order);   ///< that has failed: at its frame, or at something behind it
    void JumpToGoOn(const Order& order); ///< the next frame does not come without a jump

    /// Somebody rests, and TwoWayReader::Settle has not done all that helps him to go on.
    bool IsSettling() const { return speed == 0 && target == -1 && rest != Rest::Settled; }
    bool MaySoonStepBack() const { return rest == Rest::Looking; }
    void SetSettled(bool settled, int passage); ///< the reader goes on from this passage

    /// A picture of the wanted frame, to look at until the frame itself is there. False when it is no longer
    /// wanted.
    bool ShowEarly(int frame, const MediaFrameBuffer& pixels);
    /// For frames that are fetched one by one, without any threads.
    void ShowNow(const MovieFrame& frame, const MediaFrameBuffer& pixels);

    // -- For the thread that shows, and whoever paints

    double GetWait() const; ///< milliseconds until there is something to do
    bool TakeEnd();         ///< the range is over; told once
    bool ShowDue();         ///< see MediaBase::ShowDueFrame
    int GetShownCount() const { return shown.GetCount(); }

private:
    enum class Rest {
        Looking, ///< closely at a frame
        AtEnd,   ///< of what was played: most begin anew
        Settled,
    };
    /// A frame on its way to the screen.
    struct QueuedFrame {
        int index = -1;
        int lap = 0;
        int passage = 0; ///< of the film's reader
        double time = 0;
        double duration = 0;
        std::shared_future<MediaFrameBuffer> pixels;

        double GetEnd() const { return time + duration; }
        bool IsReady() const;
        MediaFrameBuffer Take() const;
    };

    void ChangeSpeed(float newSpeed);
    bool HasLeftOutNext() const;
    size_t CountKeptPast() const;
    void KeepPast(size_t dueCount);
    bool GoBackTo(int frame);
    void SetTarget(int frame);
    void StopClock();
    void RunClock();
    void RunClockTo(const QueuedFrame& first, double wait, double longestSound);
    void GiveUp();
    bool WantsFrames() const;
    bool IsWaitingForFrame() const { return target != -1 || seeking != -1 || showAtOnce; }
    int GetFrameAfter(int frame) const;
    int GetFirstShown() const;
    int GetLastShown() const;
    int GetLastOfFilm() const { return film.inHandle + film.frameCount - 1; }
    bool IsAllDecoded() const; ///< that can be
    double GetEndOfCurrent() const;
    double GetTimeBehindEnd() const;
    double GetEndBackwards() const;
    bool IsLastOfLap() const;
    bool HasReachedEnd() const;
    bool HasLostTheWay() const;
    size_t CountDueFrames() const;
    double GetMissedTime() const;
    void BeginAtCurrent();

    const MediaBase& media;
    const Film& film;
    float speed = 0;
    int lackingFrames = 0;
    bool isWatchedByOthers = false;

    int target = -1;         ///< the frame that was requested last
    int seeking = -1;        ///< the requested frame that is being decoded
    bool showAtOnce = false; ///< the first frame of the queue, whatever the clock says
    double ahead = 0;        ///< milliseconds from the wanted frame to the lacking one that was asked for

    std::deque<QueuedFrame> queue; ///< decoded ahead
    std::deque<QueuedFrame> past;  ///< before the current one: a colleague's pause may lead back to them
    int lastDecoded = -1;          ///< -1: nothing is decoded before the next jump
    int lastLap = 0;               ///< of what is decoded
    int lapEnd = -1;               ///< the last frame that was decoded before the last loop began again
    Rest rest = Rest::Settled;

    QueuedFrame current; ///< the one on the screen
    MediaFrameBuffer picture;
    ShownFrames shown;
    /// Since when others may have played on without this film, on the steady clock; infinity where they wait.
    double missingSince = 0;
    /// Milliseconds that the next lap makes up for: the last jump led behind the end, or this lap is whole.
    double overdue = 0;
    /// A loop whose first frame takes long is seen from there all the same, or its beginning never would be.
    bool isWhole = false;
    double nextStep = 0; ///< of running backwards, on the steady clock
    bool hasEnded = false;
};
