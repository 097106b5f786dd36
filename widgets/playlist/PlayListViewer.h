#pragma once

#include "common/foundations/GuiQueue.h"
#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/playlist/MediaMenus.h"
#include "widgets/playlist/MovieListGrid.h"
#include "widgets/playlist/RefreshThrottle.h"
#include "widgets/session/ISessionPanel.h"

#include <wx/frame.h>

#include <memory>
#include <string>
#include <vector>

class GroupList;
class wxGauge;
class wxSearchCtrl;
class wxSlider;

/// The media manager: the groups on the left, the items of the current one on the right, above them the menus
/// and a search, below them the transfers' progress and the size of the thumbnails. Closing hides it.
///
/// What the user does here is shown at once, as is an item that comes or goes. Other changes of the session
/// that follow each other within half a second are shown together, a second later.
class PlayListViewer : public wxFrame, public ISessionPanel
{
public:
    explicit PlayListViewer(SessionFrame& frame);
    static inline OneWindow<PlayListViewer> instance;

    void BeginShowing(); ///< reads the session, and empties the search

private:
    // PlayListViewerControls.cpp
    void CreateControls();
    wxSizer* MakeTopBar(wxWindow* parent);
    wxWindow* MakeGroupsPane(wxWindow* parent);
    void MakeGrid(wxWindow* parent);
    wxSizer* MakeBottomBar(wxWindow* parent);

    // Following the session
    void OnSessionChange(SessionChange change) override;
    void HidePanel() override { Hide(); }
    void RequestRefresh();
    void RebuildGrid();
    void UpdateControls();
    void UpdateTransferStatus();

    // What the user does
    CommandTarget GetTarget();
    void PopupMediaMenu(MediaMenu kind, wxWindow& at, const wxPoint& place);
    void OnLinkClick(MovieListGrid::Link link, MovieIndex movie);
    void OnGridLabelClick(int column);
    void OnGroupActivated(const std::string& group);
    void DropOnGroup(const wxPoint& onScreen);
    void OnDropOnGroups(const std::vector<std::string>& paths, const wxPoint& place);
    void SetThumbnailWidth(int width);
    void OnKeyDown(wxKeyEvent& event);

    SessionFrame& frame;
    RefreshThrottle rebuild;
    bool sortAscending = true;
    bool awaitsOwnOrder = false; ///< a drag has sent an order, which the server has yet to send back

    // What the rows were made from
    std::string shownRoom, shownGroup;
    int shownPlaylistSize = 0;

    // Owned by the toolkit
    wxSearchCtrl* searchCtrl = nullptr;
    GroupList* groupsList = nullptr;
    wxWindow *addGroupButton = nullptr, *removeGroupButton = nullptr;
    MovieListGrid* grid = nullptr;
    wxStaticText* transfersText = nullptr;
    wxGauge* transfersGauge = nullptr;
    wxSlider* thumbnailSlider = nullptr;

    PostedCall transfersChanged;
    std::vector<std::shared_ptr<void>> connections;
};
