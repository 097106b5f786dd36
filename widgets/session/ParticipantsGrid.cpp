#include "widgets/session/ParticipantsGrid.h"

#include "common/operations/MediaAvailability.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Texts.h"

std::vector<ListedParticipant> ListParticipants(const SessionState& state)
{
    const std::string ownId = state.ownUserId.Copy();
    std::vector<ListedParticipant> listed = {{{ownId}}};
    for (const auto& [id, participant] : state.participants) {
        if (id == ownId)
            listed.front() = {participant};
        else if (state.IsRoomOpen()) // nobody says goodbye when the connection breaks
            listed.push_back({participant});
    }
    if (const MovieIndex movie = state.currentMovieIndex; state.playList.IsMovieIndexValid(movie))
        for (ListedParticipant& participant : listed)
            participant.status =
                HasUserLocatedMovie(state, participant.userName, movie) ? "OK" : "Missing this media file";
    std::string& ownName = listed.front().displayName;
    if (ownName.empty())
        ownName = FromWx(Translated("Double-click to enter your name"));
    else if (ownId != "offline")
        ownName += " (me)";
    return listed;
}

ParticipantsGrid::ParticipantsGrid(wxWindow* parent, int id) : RegionGrid(parent, id, {.striped = true})
{
    SetColumns({GridColumn()});
    SetRowHeight(4 * GetFont().GetPointSize());
    Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& event) {
        if (event.GetKeyCode() == WXK_RETURN || event.GetKeyCode() == WXK_NUMPAD_ENTER)
            doubleClicked();
        else
            event.Skip();
    });
}

void ParticipantsGrid::ShowParticipants(const SessionState& state)
{
    participants = ListParticipants(state);
    SetRowCount(participants.size());
}

void ParticipantsGrid::DrawCell(CellRendererCommon& cell)
{
    const ListedParticipant& participant = participants[cell.row];
    const int side = cell.GetHeight() - 10;
    cell.DrawSwatch({5, 5, side, side}, wxColour(participant.drawingColour & 0xffffffUL));
    const wxRect name = cell.DrawClippedText(participant.displayName, side + 11, 3);
    cell.DrawClippedText(participant.status, name.x, name.y + name.height, wxColour(47, 47, 47));
}
