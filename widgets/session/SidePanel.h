#pragma once

#include "common/annotations/MovieIndex.h"

#include <wx/panel.h>

#include <cstdint>
#include <memory>
#include <vector>

class CallTimer;
class GroupChoice;
class MovieListBox;
class SessionFrame;

/// The session's media beside the picture, for the full screen, where other windows would cover it.
class SidePanel : public wxPanel
{
public:
    explicit SidePanel(SessionFrame& frame);
    ~SidePanel() override;

    void RequestRefresh(); ///< at most every half a second; nothing while it is hidden

private:
    void RefreshList();
    void OpenMovie(MovieIndex movie);

    SessionFrame& frame;
    std::unique_ptr<CallTimer> delayed;
    double lastRefresh = -1e9;
    GroupChoice* groups;
    MovieListBox* list;
};
