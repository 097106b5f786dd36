#pragma once

#include "common/session/SessionParticipant.h"
#include "widgets/controls/RegionGrid.h"

#include <functional>
#include <vector>

class SessionState;

/// The people in the session with their drawing colours, the user first.
class ParticipantsGrid : public RegionGrid
{
public:
    ParticipantsGrid(wxWindow* parent, int id);

    void ShowParticipants(const SessionState& state);
    /// As they are listed; the user's name ends in " (me)".
    const std::vector<SessionParticipant>& GetParticipants() const { return participants; }

    std::function<void()> doubleClicked; ///< or Enter was pressed

private:
    void DrawCell(CellRendererCommon& cell) override;
    void OnCellDoubleClick(int, int) override { doubleClicked(); }

    std::vector<SessionParticipant> participants;
};
