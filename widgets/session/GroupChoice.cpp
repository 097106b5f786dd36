#include "widgets/session/GroupChoice.h"

#include "common/session/SessionState.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/SessionFrame.h"

#include <algorithm>

GroupChoice::GroupChoice(wxWindow* parent, int id, SessionFrame& frame, const wxSize& size)
    : wxChoice(parent, id, wxDefaultPosition, size), frame(frame)
{
    Bind(wxEVT_CHOICE, [this](wxCommandEvent& event) {
        OnChosen();
        event.Skip();
    });
}

void GroupChoice::FollowPlaylist()
{
    const OrderedMovieList& playList = frame.GetSessionState()->playList;
    std::vector<std::string> names{""};
    for (const PlaylistGroup& group : playList.GetGroups())
        names.push_back(group.name);

    // Filling it anew would close it.
    if (names != groups) {
        groups = names;
        Clear();
        for (const std::string& name : groups)
            Append(name.empty() ? Translated("All Files") : ToWx(name));
    }
    const auto current = std::ranges::find(groups, playList.GetCurrentGroupName());
    const int place = current == groups.end() ? wxNOT_FOUND : static_cast<int>(current - groups.begin());
    if (place != GetSelection())
        SetSelection(place);
}

void GroupChoice::OnChosen()
{
    const int chosen = GetSelection();
    if (chosen == wxNOT_FOUND)
        return;
    frame.GetSessionState()->playList.SetCurrentGroupName(groups[chosen]);
    frame.UpdateUserInterface();
}
