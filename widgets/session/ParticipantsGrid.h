#pragma once

#include "common/session/SessionParticipant.h"
#include "widgets/controls/RegionGrid.h"

#include <functional>
#include <vector>

class SessionState;

struct ListedParticipant : SessionParticipant {
    std::string status; ///< whether they have the current item's media; empty when there is no item
};

/// The people in the session as they are listed: the user comes first, with a name that ends in " (me)".
std::vector<ListedParticipant> ListParticipants(const SessionState& state);

/// Shows them with their drawing colours.
class ParticipantsGrid : public RegionGrid
{
public:
    ParticipantsGrid(wxWindow* parent, int id);

    void ShowParticipants(const SessionState& state);

    std::function<void()> doubleClicked; ///< or Enter was pressed

private:
    void DrawCell(CellRendererCommon& cell) override;
    void OnCellDoubleClick(int, int) override { doubleClicked(); }

    std::vector<ListedParticipant> participants;
};
