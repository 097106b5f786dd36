#pragma once

#include "widgets/session/ISessionPanel.h"
#include "widgets/session/SessionFrame.h"

/// The windows of a tracker, as a panel that hears of the session.
template <class Windows> class TrackerPanel : public Windows, public ISessionPanel
{
public:
    using Windows::Windows;

    void OnSessionChange(SessionChange change) override
    {
        if (change == SessionChange::Playlist || change == SessionChange::Everything)
            this->OnPlaylistChanged();
    }
    void HidePanel() override { this->HideAll(); }
};

/// The tracker's one panel. It is never destroyed: the session's services and requests under way point to it
/// until the process ends.
template <class Windows> TrackerPanel<Windows>* trackerPanel = nullptr;

template <class Windows> TrackerPanel<Windows>* AttachTrackerPanel(SessionFrame& frame)
{
    trackerPanel<Windows> = new TrackerPanel<Windows>(&frame, *frame.GetSessionController());
    frame.Attach(*trackerPanel<Windows>);
    return trackerPanel<Windows>;
}
