#pragma once

class MediaBase;

/// Where opened media are shown: the movie window. Every operation may be called on any thread, none waits
/// for another thread, and none is called while a lock of the media object is held.
class IMovieScreen
{
public:
    /// Asks the object and its companion in a compare view for the frames that are due
    /// (MediaBase::ShowDueFrame), uploads and paints them. False when somebody else is using the picture:
    /// nothing was changed or painted, ask again in a moment.
    virtual bool ShowFrame(MediaBase& media) = 0;

    /// One paint on the GUI thread, soon; requests that come before it are served by it.
    virtual void RequestRedraw() = 0;

    /// Playback has reached the end of the play range in its direction. The screen has it begin again or
    /// pause, later on the GUI thread; the object goes on showing its last frame until then.
    virtual void OnRangeEnd(float speed) = 0;

protected:
    ~IMovieScreen() = default;
};
