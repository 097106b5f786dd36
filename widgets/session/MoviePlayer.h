#pragma once

#include "common/operations/IMoviePlayer.h"

class SessionFrame;
class TransportBar;

/// Opens and plays the session's current item in the movie window, as the session asks for it.
class MoviePlayer : public IMoviePlayer
{
public:
    MoviePlayer(SessionFrame& frame, TransportBar& transportBar) : frame(frame), transportBar(transportBar) {}

    void OpenMovieInWindow(const std::string& path, int startFrame) override;
    void ReloadCurrentMovie() override;
    void ApplyPlayState(float rate, int shownFrame) override;
    void DeleteMovieTextures() override;
    void RefreshAnnotationViews() override;
    std::unique_ptr<IFrameWriter> OpenFrameWriter(MovieIndex movie) override;

private:
    SessionFrame& frame;
    TransportBar& transportBar;
};
