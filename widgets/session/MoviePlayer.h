#pragma once

#include "common/operations/IMoviePlayer.h"
#include "widgets/session/SessionTimers.h"

class SessionFrame;
class TransportBar;

/// Opens and plays the session's current item in the movie window, as the session asks for it.
class MoviePlayer : public IMoviePlayer
{
public:
    MoviePlayer(SessionFrame& frame, TransportBar& transportBar);

    void OpenMovieInWindow(const std::string& path, int startFrame) override;
    void ReloadCurrentMovie() override;
    void ApplyPlayState(float rate, int shownFrame) override;
    void Rest(float nextRate) override;
    bool IsHeldUp() const override;
    void DeleteMovieTextures() override;
    void RefreshAnnotationViews() override;
    std::unique_ptr<IFrameWriter> OpenFrameWriter(MovieIndex movie) override;

    /// Somebody has drawn on the shown frame: the notes' small pictures follow half a second after the last
    /// request, since strokes and letters come one by one, and before another frame is shown.
    void RequestNoteThumbnails();
    bool TakeNoteThumbnailsRequest(); ///< true when one was waiting; it is then the caller's

private:
    SessionFrame& frame;
    TransportBar& transportBar;
    CallTimer noteThumbnails;
};
