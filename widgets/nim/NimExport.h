#pragma once

#include "common/nim/NIMRecord.h"
#include "common/nim/NimExportNote.h"
#include "widgets/nim/NimDialog.h"

#include <map>
#include <memory>
#include <string>

class NIMExportListGrid;
class SessionController;

/// Shows the session's notes on NIM's dailies, and uploads them once the server is known to have every daily.
/// After a failure "Export" sends only what is left.
class NimExport : public NimDialog
{
public:
    NimExport(wxWindow* parent, NIMClient& client, SessionController& controller);

    void ShowExport(NimExportNotes collected);

private:
    void OnUserIDReceived() override;
    void RequestExportDailies();
    void RequestDailiesOfEachTask();
    bool HasAllDailies() const;
    void UpdateGrid();
    void OnExport();
    void OnExportFinished(bool allExported);

    SessionController& controller;
    std::string refusal; ///< of the last export
    TrackerRequests uploads;
    std::shared_ptr<NimExportNotes> notes = std::make_shared<NimExportNotes>(); ///< an upload keeps its own
    std::map<int, NIMRecord> dailies; ///< by id: those that were found
    bool isExporting = false;

    wxStaticText *count, *problem;
    NIMExportListGrid* grid;
    wxButton* exportButton;
};
