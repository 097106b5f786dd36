#pragma once

#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/playlist/RefreshThrottle.h"
#include "widgets/session/ISessionPanel.h"

#include <string>

class GroupChoice;
class MovieGrid;
class SessionFrame;
struct CommandTarget;

/// The compact playlist: the name and the status of each item of the group that is chosen above them. It
/// follows the session at most five times a second.
class MinimalPlayListView : public QuorvaneDialog, public ISessionPanel
{
public:
    explicit MinimalPlayListView(SessionFrame& frame);
    static inline OneWindow<MinimalPlayListView> instance;

    void BeginShowing(); ///< reads the session

private:
    void MakeList();
    CommandTarget GetTarget();
    void OnSessionChange(SessionChange change) override;
    void HidePanel() override { Hide(); }
    void RefreshList();

    SessionFrame& frame;
    RefreshThrottle refresh;
    bool sortAscending = false;
    std::string shownRoom;

    GroupChoice* groupChoice = nullptr;
    MovieGrid* list = nullptr;
};
