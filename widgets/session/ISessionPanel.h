#pragma once

#include "common/operations/SessionChange.h"

#include <memory>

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
