/*
 * Shows data streams in a grid and passes button commands to the selected ones. Signals about
 * status, transferred data and the play list go to RequestRefresh, which spaces out the calls of
 * RefreshGrid. That rewrites progress and status each time, but calls Rebuild only when the set or
 * order of streams has changed. The grid's rows and the weak pointers in rows run in parallel, and
 * selection is translated to streams through them, so both must be replaced together. Weak
 * pointers keep the dialog from holding streams alive.
 */
#include "widgets/transfers/TransferManager.h"

#include "common/foundations/Text.h"
#include "common/operations/Transfers.h"
#include "common/protocol/SignalCentre.h"
#include "common/transfer/FileTransferAccount.h"
#include "common/transfer/IDataStream.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"

#include <wx/button.h>
#include <wx/grid.h>
#include <wx/sizer.h>

#include <algorithm>

namespace
{

// The order must match the labels and widths in MakeGrid, which are assigned by position.
// ColumnCount has to stay last.
enum Column { AccountColumn, FilesColumn, ProgressColumn, StatusColumn, ColumnCount };
constexpr int refreshIntervalMs = 1000;

std::string GetProgressText(const IDataStream& stream)
{
    const auto total = static_cast<double>(stream.GetTotalBytes());
    const auto done = static_cast<double>(stream.GetTransferredBytes());
    // While the total is still 0 this gives 0 instead of dividing by it; 50 of 200 bytes give 25
    // percent.
    return FormatFixed(total == 0 ? 0 : 100 * done / total, 2) + "%";
}

std::string GetFileNames(const IDataStream& stream)
{
    std::string names;
    // One line for each file, which Rebuild relies on when it sets the row's height.
    for (unsigned file = 0; file < stream.GetFileCount(); ++file)
        names += (file == 0 ? "" : "\n") + stream.GetFileName(file);
    return names;
}

} // namespace

TransferManager::TransferManager(wxWindow* parent, const std::shared_ptr<SessionController>& controller)
    : QuorvaneDialog(parent, 10223, "Transfer Manager", Leave::Freely, wxRESIZE_BORDER),
      SessionControllerContainer(controller), refreshTimer(this)
{
    MakeGrid();
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    const auto addCommand = [&](int id, const char* label, void (IDataStream::*command)()) {
        auto* button = commands.emplace_back(new wxButton(this, id, Translated(label)));
        button->Bind(wxEVT_BUTTON, [this, command](wxCommandEvent&) {
            // The selection is copied into shared pointers first, so the streams stay alive and
            // the loop is unaffected if a command changes the rows.
            for (const std::shared_ptr<IDataStream>& stream : GetSelectedStreams())
                (*stream.*command)();
            grid->SetFocus(); // without it the selected rows are white on light grey
        });
        row->Add(button, wxSizerFlags().Border());
    };
    addCommand(10226, "Pause", &IDataStream::Pause);
    addCommand(10225, "Resume", &IDataStream::Resume);
    addCommand(10227, "Cancel", &IDataStream::Cancel);
    auto* close = new wxButton(this, 10228, Translated("Close"));
    close->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { End(wxID_CLOSE); });
    row->AddStretchSpacer();
    row->Add(close, wxSizerFlags().Border());
    column->Add(grid, wxSizerFlags(1).Expand().Border());
    column->Add(row, wxSizerFlags().Expand());

    Bind(wxEVT_TIMER, [this](wxTimerEvent&) { RefreshGrid(); });
    SignalCentre& signals = SignalCentre::GetInstance();
    // Takes arguments of whatever kind, since the three signals need not pass the same ones.
    const auto refresh = [this](const auto&...) { RequestRefresh(); };
    connections = {signals.DataStreamStatus.Connect(refresh), signals.DataTransferred.Connect(refresh),
                   signals.Playlist.Connect(refresh)};
    FitAndCentre();
    RefreshGrid();
    UpdateButtons();
    Bind(wxEVT_SYS_COLOUR_CHANGED, [this](wxSysColourChangedEvent& event) {
        // RefreshGrid alone would find the streams unchanged and keep the cells with their old
        // colours.
        Rebuild(GetSessionController()->GetTransfers().GetDataStreams()); // for the stripes
        RefreshGrid();
        event.Skip();
    });
}

void TransferManager::MakeGrid()
{
    grid = new wxGrid(this, 10224, wxDefaultPosition, wxSize(ScaledForText(750), ScaledForText(247)),
                      wxBORDER_THEME);
    grid->CreateGrid(0, ColumnCount, wxGrid::wxGridSelectRows);
    grid->EnableEditing(false);
    grid->EnableGridLines(false);
    grid->DisableDragGridSize();
    grid->HideRowLabels();
    grid->SetCellHighlightPenWidth(0);
    grid->SetCellHighlightROPenWidth(0);
    grid->SetTabBehaviour(wxGrid::Tab_Leave);
    grid->SetDefaultCellFitMode(wxGridFitMode::Ellipsize(wxELLIPSIZE_MIDDLE));
    grid->SetDefaultCellAlignment(wxALIGN_CENTRE, wxALIGN_TOP);
    grid->SetColLabelSize(grid->GetCharHeight() + 8);
    int index = 0;
    for (const auto& [label, width] : {std::pair("Account", 160), std::pair("Files", 200),
                                       std::pair("Progress", 100), std::pair("Status", 125)}) {
        grid->SetColLabelValue(index, Translated(label));
        grid->SetColSize(index++, ScaledForText(width));
    }
    grid->Bind(wxEVT_GRID_CELL_LEFT_CLICK, &TransferManager::OnCellLeftClick, this);
    grid->Bind(wxEVT_GRID_RANGE_SELECTED, [this](wxGridRangeSelectEvent&) { UpdateButtons(); });
    grid->Bind(wxEVT_SIZE, [this](wxSizeEvent& event) {
        FitColumns();
        event.Skip();
    });
}

/// The names of the files take what the other columns leave.
void TransferManager::FitColumns()
{
    // With a client width of 750 and unscaled columns, 750 - 8 - 160 - 100 - 125 leaves 357 for
    // the files. In a narrow window the column keeps its minimum and the grid scrolls.
    int width = grid->GetClientSize().x - 8;
    for (const Column other : {AccountColumn, ProgressColumn, StatusColumn})
        width -= grid->GetColSize(other);
    grid->SetColSize(FilesColumn, std::max(width, ScaledForText(100)));
}

// Limits refreshes caused by signals to about one a second without losing the last one. At 300 ms
// after a refresh the timer is set for the remaining 700; after 1200 ms the grid is refreshed at
// once. Requests while the timer runs can be dropped, as the pending refresh reads the newest
// state.
void TransferManager::RequestRefresh()
{
    if (refreshTimer.IsRunning())
        return;
    const double left = refreshIntervalMs - sinceRefresh.GetElapsedMs();
    if (left < 1)
        RefreshGrid();
    else
        refreshTimer.StartOnce(static_cast<int>(left));
}

void TransferManager::RefreshGrid()
{
    sinceRefresh.Start();
    const Streams streams = GetSessionController()->GetTransfers().GetDataStreams();
    const wxGridUpdateLocker batch(grid);
    // A stream that has gone locks to null and so differs from the live one at its place, which
    // forces a rebuild.
    if (!std::ranges::equal(rows, streams, {}, [](const auto& row) { return row.lock(); }))
        Rebuild(streams);
    for (int row = 0; const std::shared_ptr<IDataStream>& stream : streams) {
        const std::string status = stream->GetStatusText();
        grid->SetCellValue(row, ProgressColumn, ToWx(GetProgressText(*stream)));
        grid->SetCellValue(row++, StatusColumn, status.empty() ? wxString() : Translated(status));
    }
}

void TransferManager::Rebuild(const Streams& streams)
{
    // Must be read before the rows are replaced, because it finds the streams through the old row
    // numbers. They are selected again below by identity, wherever they now stand.
    const Streams selected = GetSelectedStreams();
    grid->ClearSelection();
    if (!rows.empty())
        grid->DeleteRows(0, static_cast<int>(rows.size()));
    rows.assign(streams.begin(), streams.end());
    grid->AppendRows(static_cast<int>(rows.size()));

    for (int row = 0; const std::shared_ptr<IDataStream>& stream : streams) {
        const FileTransferAccount& account = *stream->GetAccount();
        grid->SetCellValue(row, AccountColumn, ToWx(account.name.empty() ? account.url.host : account.name));
        grid->SetCellValue(row, FilesColumn, ToWx(GetFileNames(*stream)));
        grid->SetCellAlignment(row, AccountColumn, wxALIGN_LEFT, wxALIGN_TOP);
        grid->SetCellAlignment(row, FilesColumn, wxALIGN_LEFT, wxALIGN_TOP);
        // A stream without files still gets the height of one line, for the account's name.
        grid->SetRowSize(row,
                         static_cast<int>(std::max(stream->GetFileCount(), 1u)) * grid->GetCharHeight() + 5);
        // Colours every second row, beginning with the second; for the others the loop ends at
        // once.
        for (int each = 0; each < ColumnCount && row % 2 == 1; ++each)
            grid->SetCellBackgroundColour(row, each, ThemedFill(wxColour(230, 230, 230)));
        if (std::ranges::find(selected, stream) != selected.end())
            grid->SelectRow(row, true);
        ++row;
    }
    UpdateButtons();
}

TransferManager::Streams TransferManager::GetSelectedStreams() const
{
    Streams streams;
    // Rows whose stream has gone in the meantime are passed over, so the result can be shorter
    // than the selection.
    for (const int row : grid->GetSelectedRows())
        if (std::shared_ptr<IDataStream> stream = rows.at(static_cast<size_t>(row)).lock())
            streams.push_back(std::move(stream));
    return streams;
}

void TransferManager::UpdateButtons()
{
    for (wxButton* const button : commands)
        button->Enable(grid->IsSelection());
}

/// A click on a selected row takes only that one out of the selection.
void TransferManager::OnCellLeftClick(wxGridEvent& event)
{
    // Not skipping the event keeps the grid from its own handling, which would select the clicked
    // row again.
    if (grid->IsInSelection(event.GetRow(), 0))
        grid->DeselectRow(event.GetRow());
    else
        event.Skip();
    // After a skipped event the grid changes the selection only when this handler has returned, so
    // the buttons are updated later.
    CallAfter(&TransferManager::UpdateButtons);
}

void ShowTransferManager(wxWindow* parent, const std::shared_ptr<SessionController>& controller)
{
    // Purged first so that the grid opens without old ended downloads, and again afterwards for
    // those that ended while it was open.
    controller->GetTransfers().PurgeEndedDownloads();
    TransferManager(parent, controller).ShowModal();
    controller->GetTransfers().PurgeEndedDownloads();
}
