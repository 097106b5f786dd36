#pragma once

class MediaBase;

/// Where opened media are shown: the movie window. Every operation may be called on any thread, none waits
/// for another thread, and none is called while a lock of the media object is held.
class IMovieScreen
{
public:
    /// Has the frames that are due shown: those of the object and, in a compare view, of the other one
    /// (MediaBase::ShowDueFrame), both uploaded and painted. False when somebody else is using the picture:
    /// nothing was painted, ask again in a moment.
    virtual bool ShowFrame(MediaBase& media) = 0;

    /// One paint on the GUI thread, soon; requests that come before it are served by it.
    virtual void RequestRedraw() = 0;

    /// Playback has reached the end of the play range in its direction. The screen pauses it, later on the
    /// GUI thread, unless somebody has gone elsewhere by then (MediaBase::HasEnded).
    virtual void OnRangeEnd() = 0;

    /// The disk has failed while a picture was on the screen. Also when it is back, the media can be read on
    /// only after it was opened anew, later on the GUI thread.
    virtual void OnDiskFailed() {}

    /// Frames of the sequence were found to have been rendered again.
    virtual void OnFramesReplaced() {}

protected:
    ~IMovieScreen() = default;
};
