#include "widgets/playlist/HandlesPanel.h"

#include "common/operations/Rights.h"
#include "common/operations/SessionOperations.h"
#include "common/session/ItemName.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/LatinKey.h"
#include "widgets/controls/Texts.h"
#include "widgets/playlist/Sequences.h"
#include "widgets/session/SessionFrame.h"

#include <wx/grid.h>
#include <wx/sizer.h>

#include <algorithm>
#include <utility>

namespace
{

enum Column { Movie, Frames, InHandle, OutHandle, ColumnCount };

/// The first count is only known of media that was opened.
int GetFrameCount(const MovieListEntry& item)
{
    return item.probedFrameCount > 0 ? item.probedFrameCount : item.totalFrames;
}

} // namespace

/// Reads and changes the session's items; it keeps no values of its own.
class HandlesPanel::Table : public wxGridTableBase
{
public:
    explicit Table(SessionFrame& frame) : frame(frame) {}

    std::vector<MovieIndex> rows;

    int GetNumberRows() override { return static_cast<int>(rows.size()); }
    int GetNumberCols() override { return ColumnCount; }

    wxString GetColLabelValue(int column) override
    {
        constexpr const char* labels[] = {"Movie", "Frames", "In Handle", "Out Handle"};
        return Translated(labels[column]);
    }

    wxString GetValue(int row, int column) override
    {
        const OrderedMovieList& playList = frame.GetSessionState()->playList;
        if (column == Movie)
            return ToWx(GetNameToTellApart(playList, rows[row]));
        const LockedEntry item = playList.GetLockedEntry(rows[row]);
        const int number = column == Frames     ? GetFrameCount(*item)
                           : column == InHandle ? item->inHandle
                                                : item->outHandle;
        return number < 0 ? wxString() : ToWx(std::to_string(number));
    }

    void SetValue(int row, int column, const wxString& text) override
    {
        const SessionState& state = *frame.GetSessionState();
        if (!MayChangePlaylist(state) || !state.playList.IsMovieIndexValid(rows[row]))
            return;
        const MovieListEntry item = state.playList.GetEntry(rows[row]);
        int in = item.inHandle, out = item.outHandle;
        int& changed = column == InHandle ? in : out;
        changed =
            ParseHandle(FromWx(text), column == InHandle ? out : in, GetFrameCount(item)).value_or(changed);
        if (in != item.inHandle || out != item.outHandle)
            frame.GetSessionController()->GetOperations().SetMovieHandles(item.movieIndex, in, out);
    }

private:
    SessionFrame& frame;
};

HandlesPanel::HandlesPanel(SessionFrame& frame)
    : QuorvaneDialog(&frame, 10278, "Sequence Handles", Leave::ByCloseBox, wxRESIZE_BORDER), frame(frame),
      grid(new wxGrid(this, wxID_ANY)), table(new Table(frame))
{
    grid->AssignTable(table);
    grid->HideRowLabels();
    grid->SetColLabelSize(wxGRID_AUTOSIZE);
    grid->DisableDragRowSize();
    grid->DisableDragColSize();
    grid->SetDefaultCellFitMode(wxGridFitMode::Ellipsize(wxELLIPSIZE_MIDDLE));
    for (const Column each : {Movie, Frames, InHandle, OutHandle}) {
        auto* look = new wxGridCellAttr;
        look->SetReadOnly(each == Movie || each == Frames);
        look->SetAlignment(each == Movie ? wxALIGN_LEFT : wxALIGN_RIGHT, wxALIGN_CENTRE);
        grid->SetColAttr(each, look);
        grid->SetColSize(each, ScaledForText(100));
    }
    grid->GetGridWindow()->Bind(wxEVT_SIZE, [this](wxSizeEvent& event) { // also when the scrollbar comes
        FitColumns();
        event.Skip();
    });
    grid->SetMinSize(wxSize(ScaledForText(620), ScaledForText(260)));
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent& event) {
        grid->DisableCellEditControl();
        event.Skip();
    });

    column->Add(grid, wxSizerFlags(1).Expand());
    FitAndCentre();
    frame.Attach(*this);
    // Comes before the session is saved, with what is still being typed.
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& event) {
        if (event.ControlDown() && GetLatinKey(event) == 'S')
            grid->DisableCellEditControl();
        event.Skip();
    });
}

void HandlesPanel::FitColumns()
{
    const int others = 3 * grid->GetColSize(Frames);
    grid->SetColSize(Movie, std::max(ScaledForText(100), grid->GetClientSize().x - others));
}

void HandlesPanel::ShowMovies(const std::vector<MovieIndex>& chosen)
{
    grid->DisableCellEditControl();
    movies.clear();
    for (const MovieIndex movie : chosen)
        movies.emplace_back(movie,
                            frame.GetSessionState()->playList.GetLockedEntry(movie)->registrationSerial);
    RefreshRows();
}

void HandlesPanel::OnSessionChange(SessionChange change)
{
    if (!IsShown())
        return;
    if (change == SessionChange::Handles)
        grid->ForceRefresh();
    else if (change == SessionChange::Everything || change == SessionChange::Playlist)
        CallAfter(&HandlesPanel::RefreshRows); // the grid may be in the middle of an edit
}

void HandlesPanel::RefreshRows()
{
    const SessionState& state = *frame.GetSessionState();
    std::vector<MovieIndex> rows;
    for (const auto& [movie, serial] : movies)
        if (state.playList.GetLockedEntry(movie)->registrationSerial == serial)
            rows.push_back(movie);
    rows = ExpandSequences(state.playList, rows); // somebody may have exchanged a film in one
    std::erase_if(rows, [&](MovieIndex movie) { return !state.playList.GetLockedEntry(movie)->IsMovie(); });
    if (rows != table->rows) {
        grid->DisableCellEditControl();
        const int added = static_cast<int>(rows.size()), removed = table->GetNumberRows();
        table->rows.clear();
        if (removed > 0) {
            wxGridTableMessage gone(table, wxGRIDTABLE_NOTIFY_ROWS_DELETED, 0, removed);
            grid->ProcessTableMessage(gone);
        }
        table->rows = std::move(rows);
        wxGridTableMessage come(table, wxGRIDTABLE_NOTIFY_ROWS_APPENDED, added);
        grid->ProcessTableMessage(come);
    }
    grid->EnableEditing(MayChangePlaylist(state));
    grid->ForceRefresh();
}
