#pragma once

#include "common/annotations/MovieIndex.h"

#include <string>
#include <vector>

/// The movie window as SessionOperations drives it. GUI thread only; nothing is told to the others.
class IMoviePlayer
{
public:
    virtual ~IMoviePlayer() = default;

    /// The current item, with the one that it is linked to beside it.
    virtual void OpenMovieInWindow(const std::string& path, int frame) = 0;
    virtual void ReloadCurrentMovie() = 0; ///< nothing happens while it has no file
    virtual void ApplyPlayState(float rate, int frame) = 0;
    virtual void DeleteMovieTextures() = 0; ///< the frame is uploaded to the graphics card again
    /// Despite its name, this stops and closes the media. The notes get small pictures of the frame first.
    virtual void RefreshAnnotationViews() = 0;
    /// Writes the frames with their drawings as pictures. False when one of them could not be written; the
    /// user has then been told.
    virtual bool SaveFrameImage(MovieIndex movie, const std::vector<int>& frames) = 0;
};
