#pragma once

#include <memory>

/// What has changed in the session.
enum class SessionChange {
    Everything,     ///< the whole window is refreshed: another item, other rights, another session
    Playlist,       ///< items, their order, their groups or where their files are
    Frame,          ///< another frame is shown, or playing has begun or ended; often, so be quick
    Drawings,       ///< or notes
    NoteThumbnails, ///< the note on the shown frame has a new small picture (Thumbnails.h)
    Colours,        ///< of an item
    Mask,           ///< of an item
    Handles,        ///< of an item
    Stereo,         ///< or the 360-degree view
    Participants,   ///< who takes part and what they have
    Chat,           ///< SessionState::chatText has grown
    TimeDisplay     ///< how times are written
};

/// A window that shows a part of the session beside the session window. It attaches itself with
/// SessionFrame::Attach and hears of the session until it is detached or destroyed. GUI thread.
class ISessionPanel
{
public:
    ISessionPanel() = default;
    ISessionPanel(const ISessionPanel&) = delete;
    ISessionPanel& operator=(const ISessionPanel&) = delete;
    virtual ~ISessionPanel() = default;

    /// Called whether the panel is shown or not: what is hidden does nothing, and reads all when it is shown.
    virtual void OnSessionChange(SessionChange change) = 0;
    virtual void HidePanel() = 0; ///< the session window is left, or needs the screen

private:
    friend class SessionFrame;
    std::shared_ptr<ISessionPanel*> self; ///< the session window holds it weakly
};
