#pragma once

#include <string>

struct DrawingCamera;
struct ZoomState;

/// One item, opened away from the screen to make picture files of its frames. GUI thread.
class IFrameWriter
{
public:
    virtual ~IFrameWriter() = default;

    /// False also once its disk has fallen silent: nothing more can be saved.
    virtual bool IsMediaOpen() const = 0;
    /// Paints that view of the frame with its drawings: the whole picture, or what the window shows with that
    /// zoom. True only when the whole file was written.
    virtual bool WriteImage(int frame, const DrawingCamera& view, const ZoomState& zoom,
                            const std::string& path) = 0;
    /// Its pictures are not in the colours that the user has chosen: a file for these could not be read.
    virtual bool LacksColours() const = 0;
};
