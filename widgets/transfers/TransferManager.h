#pragma once

#include "common/foundations/Timing.h"
#include "common/operations/SessionControllerContainer.h"
#include "widgets/boxes/QuorvaneDialog.h"

#include <wx/timer.h>

#include <memory>
#include <vector>

class IDataStream;
class wxGrid;
class wxGridEvent;

/// Shows the session's uploads and downloads, a row for each, and pauses, resumes or cancels the selected
/// ones. It follows the streams by itself, once a second.
class TransferManager : public QuorvaneDialog, private SessionControllerContainer
{
public:
    TransferManager(wxWindow* parent, const std::shared_ptr<SessionController>& controller);

private:
    using Streams = std::vector<std::shared_ptr<IDataStream>>;

    void MakeGrid();
    void RequestRefresh();
    void RefreshGrid();
    void Rebuild(const Streams& streams);
    void FitColumns();
    Streams GetSelectedStreams() const;
    void UpdateButtons();
    void OnCellLeftClick(wxGridEvent& event);

    wxGrid* grid = nullptr;
    std::vector<wxButton*> commands;
    std::vector<std::weak_ptr<IDataStream>> rows; ///< a command goes to the stream that its row shows
    Stopwatch sinceRefresh;
    wxTimer refreshTimer;
    std::vector<std::shared_ptr<void>> connections;
};

/// Runs the dialog. Ended downloads that belong to no item are forgotten before and after.
void ShowTransferManager(wxWindow* parent, const std::shared_ptr<SessionController>& controller);
