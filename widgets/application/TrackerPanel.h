#pragma once

#include "widgets/session/ISessionPanel.h"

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
