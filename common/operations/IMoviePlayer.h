#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/operations/IFrameWriter.h"

#include <memory>
#include <string>

/// The movie window as SessionOperations drives it. GUI thread only; nothing is told to the others.
class IMoviePlayer
{
public:
    virtual ~IMoviePlayer() = default;

    /// The current item, with the one that it is linked to beside it.
    virtual void OpenMovieInWindow(const std::string& path, int frame) = 0;
    virtual void ReloadCurrentMovie() = 0; ///< nothing happens while it has no file
    virtual void ApplyPlayState(float rate, int frame) = 0;
    virtual void Rest(float nextRate) = 0;  ///< until that rate is applied
    virtual bool IsHeldUp() const = 0;      ///< it plays, but no frame has come for a second
    virtual void DeleteMovieTextures() = 0; ///< the frame is uploaded to the graphics card again
    /// Despite its name, this stops and closes the media. The notes get small pictures of the frame first.
    virtual void RefreshAnnotationViews() = 0;
    /// Any item that has a file, opened once more for saving its frames. Null when it cannot be opened.
    virtual std::unique_ptr<IFrameWriter> OpenFrameWriter(MovieIndex movie) = 0;
};
