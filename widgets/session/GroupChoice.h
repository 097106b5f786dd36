#pragma once

#include <wx/choice.h>

#include <string>
#include <vector>

class SessionFrame;

/// The playlist's groups above a list of items, "All Files" first. The chosen one becomes the current group,
/// and all windows show that.
class GroupChoice : public wxChoice
{
public:
    GroupChoice(wxWindow* parent, int id, SessionFrame& frame, const wxSize& size = wxDefaultSize);

    /// The groups may have changed, or the current one. The choice stays open if the user is choosing.
    void FollowPlaylist();

private:
    void OnChosen();

    SessionFrame& frame;
    std::vector<std::string> groups; ///< as it shows them; the first is empty
};
