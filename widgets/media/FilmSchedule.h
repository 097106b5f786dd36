#pragma once

#include "common/session/Playing.h"
#include "widgets/media/FrameCounter.h"
#include "widgets/media/MediaFrameBuffer.h"
#include "widgets/media/PlaybackClock.h"

#include <deque>
#include <future>
#include <limits>
#include <memory>
#include <vector>

class FrameConverter;
class MediaBase;
class MovieSound;
struct MovieFrame;

/// Which frame of a film is decoded next, which ones wait for the screen, and which one is on it.
///
/// When a frame is due says Playing, by the clock that follows the sound card. The decoder goes ahead of it,
/// also over the end of a loop; each frame waits for its moment, and so does the sound behind a jump in the
/// file. Whoever paints takes the newest frame that is due: what comes too late is left out.
///
/// Where others watch as well, the time runs from the moment at which somebody plays. Alone, it waits for the
/// first picture behind a jump, and backwards for that before a key frame, so nothing is missed that takes
/// long to decode.
///
/// A loop that begins far behind a key frame is decoded anew from there in each lap. Its first frames are
/// kept for that time.
///
/// Threads share it through a Monitor. One asks for orders and brings the frames; another asks when there is
/// something to show.
class FilmSchedule
{
public:
    /// The opened film. It stays as it is while threads work for it.
    struct Film {
        std::shared_ptr<PlaybackClock> clock = std::make_shared<PlaybackClock>();
        std::unique_ptr<MovieSound> sound;
        /// The first picture of a compare view says which frame it is, and asks for it.
        bool isDriven = false;
        bool isLarge = false;   ///< see MovieReader::IsLarge
        size_t framesAhead = 8; ///< that wait for the screen while it plays
        FrameTiming timing;
        int frameCount = 0;
    };
    /// The media have the range that is played.
    FilmSchedule(const MediaBase& media, const Film& film) : media(media), film(film) {}

    // -- For whoever uses the film

    void Play(float newSpeed, int frame);
    void GoTo(int frame) { Play(speed, frame); }
    void SetSpeed(float newSpeed); ///< from the frame that is seen
    void TakeRange();              ///< the media have another one, or loop from now on, or no longer
    void Clear();                  ///< forgets all frames
    /// More of the frames shown last stay at hand then, also of a large film.
    void SetWatchedByOthers(bool on);

    float GetSpeed() const { return speed; }
    bool HasEnded() const { return speed != 0 && playing.rate == 0; }
    int GetShownRate() const { return speed == 0 ? 0 : shown.GetRate(); } ///< frames in the last second
    int GetCurrentFrame() const; ///< shown or asked for, whichever is newer; -1 for none
    MediaFrameBuffer GetPicture() const { return picture; }

    // -- For the thread that decodes

    struct Order {
        enum class Kind {
            None,
            Jump,
            Next, ///< the film goes on with it
            Loop, ///< it goes on elsewhere
        };
        Kind kind = Kind::None;
        int frame = -1;
        float speed = 0;
        int skipTo = -1; ///< the film is late: the frames before this one need not come
        double after = -std::numeric_limits<double>::infinity(); ///< it is due behind this moment
    };
    bool HasOrder() const { return isJumping || WantsFrames(); }
    /// What follows in the file will be wanted.
    bool GoesForward() const { return speed >= 0 && !isJumping; }
    Order TakeOrder();
    bool IsOvertaken(const Order& order) const; ///< by a newer wish
    /// No frame: nothing more can be decoded.
    void Add(const Order& order, const MovieFrame& frame, const FrameConverter& converter);
    void LeaveOut(const Order& order);   ///< that has failed: at its frame, or at something behind it
    void JumpToGoOn(const Order& order); ///< the next frame does not come without a jump

    /// Somebody rests, and TwoWayReader::Settle has not done all that helps them to go on.
    bool IsSettling() const { return speed == 0 && !isJumping && rest != Rest::Settled; }
    bool MaySoonStepBack() const { return rest == Rest::Looking; }
    /// The reader may have jumped for it, from one passage to another.
    void SetSettled(bool settled, int passageBefore, int passage);

    /// A picture of the wanted frame, to look at until the frame itself is there. False when it is no longer
    /// wanted.
    bool ShowEarly(int frame, const MediaFrameBuffer& pixels);
    /// For frames that are fetched one by one, without any threads.
    void ShowNow(int frame, const MediaFrameBuffer& pixels);

    // -- For the thread that shows, and whoever paints

    double GetWait() const; ///< milliseconds until there is something to do; 0 or less: now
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
        int wanted = -1;        ///< another one where this could not be decoded in time
        int passage = 0;        ///< of the film's reader
        int way = 0;            ///< see MovieFrame
        double time = 0;        ///< in its file
        double due = 0;         ///< by the clock
        bool isAwaited = false; ///< the time waits for it
        bool isKept = false;    ///< in the opening as well
        std::shared_future<MediaFrameBuffer> pixels;

        bool IsReady() const;
        MediaFrameBuffer Take() const;
    };

    // Playing
    void SetRange();
    double GetStart() const;
    void TimeQueue();
    void Jump();
    int GetPlace(const QueuedFrame& frame) const;
    bool IsBehindRange(int place) const;
    double FindDue(const QueuedFrame& frame, double after) const;
    double FindNextMoment() const;
    double GetEnd() const;
    bool IsWaitingForFrame() const { return isJumping || seeking != -1 || showAtOnce; }
    void PlanSound();

    // Frames at hand
    bool TakeFromHand(int frame);
    bool HasLeftOutNext() const;
    bool GoBackTo(int frame);
    size_t CountKeptPast() const;
    void KeepPast(size_t dueCount);
    void DropUnwanted();
    bool IsOfOpening(int frame, int way) const;
    bool IsNextOfOpening(int frame) const;
    void KeepForLoop(const QueuedFrame& frame);
    bool BeginLap();

    // Decoding
    const QueuedFrame& GetLast() const { return queue.empty() ? current : queue.back(); }
    double GetLastDue() const { return GetLast().due; }
    int GetFrameAfter(int frame) const;
    bool WantsFrames() const;
    bool IsOfLaterLap(int frame) const;
    void HurryUp(Order& order) const;
    QueuedFrame FindFrameToShow(const Order& order, const MovieFrame& frame,
                                const FrameConverter& converter) const;
    void SetDue(QueuedFrame& next, const Order& order, int decoded, bool isBehindJump) const;
    void GiveUp();

    // Showing
    size_t CountDueFrames() const;
    size_t CountReachedFrames() const;

    const MediaBase& media;
    const Film& film;
    Playing playing; ///< at rest behind the end
    float speed = 0;
    bool isWatchedByOthers = false;

    bool isJumping = false;  ///< to the frame that is due, which is not at hand
    int seeking = -1;        ///< the one that is being decoded after a jump
    bool showAtOnce = false; ///< the first frame of the queue, whatever the clock says

    std::deque<QueuedFrame> queue;    ///< decoded ahead
    std::deque<QueuedFrame> past;     ///< before the current one: a colleague's pause may lead back to them
    std::vector<QueuedFrame> opening; ///< of the loop
    int lastDecoded = -1;             ///< -1: nothing is decoded before the next jump
    int ordered = -1;                 ///< behind it
    Rest rest = Rest::Settled;

    QueuedFrame current; ///< the one on the screen
    MediaFrameBuffer picture;
    FrameCounter shown;
};
