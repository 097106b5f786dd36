#pragma once

#include "widgets/controls/CommandId.h"
#include "widgets/controls/CommandState.h"

#include <string>

/// The window around the movie window. Everything is called on the GUI thread.
class IMovieWindowOwner
{
public:
    /// Another frame is on the screen, at most 25 times a second while media plays: time and timeline follow.
    virtual void OnFrameShown() = 0;
    /// Other media was opened or closed: menus, timeline and panels follow.
    virtual void OnMediaOpened() = 0;
    /// The shown item has another look: a sequence has reached its next item.
    virtual void OnViewChanged() = 0;
    /// The play range is over and the picture stands on this frame; the other participants are to pause as
    /// well.
    virtual void OnPlaybackEnded(int frame) = 0;
    /// The shown item is to be opened again, shortly: its frames are needed in another form.
    virtual void RequestMovieReload() = 0;
    /// The shown item can be read no more, and the picture stands still.
    virtual void OnDiskFailed() {}
    virtual void OnFramesReplaced() {} ///< on the disk, by others than were shown until now
    virtual CommandState StateOf(CommandId command) const = 0;
    virtual void RunCommand(CommandId command) = 0; ///< nothing happens when it is disabled
    virtual void ShowMessage(const std::string& message, const std::string& header) = 0;

protected:
    ~IMovieWindowOwner() = default;
};
