#pragma once

#include "common/operations/IFrameWriter.h"
#include "widgets/movie/MovieWindowSaveFrame.h"

class SessionFrame;

/// Writes pictures of an item of the session window's session, as that is at the moment of each call.
class FrameWriter : public IFrameWriter
{
public:
    FrameWriter(SessionFrame& window, MovieIndex movie);

    bool IsMediaOpen() const override { return saver.IsMediaOpen(); }
    bool WriteImage(int frame, const DrawingCamera& view, const ZoomState& zoom,
                    const std::string& path) override;
    bool LacksColours() const override { return saver.LacksColours(); }

private:
    SessionFrame& window;
    const MovieIndex movie;
    MovieWindowSaveFrame saver;
};
