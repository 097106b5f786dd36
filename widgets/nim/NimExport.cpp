#include "widgets/nim/NimExport.h"

#include "common/foundations/Text.h"
#include "common/nim/NIMClient.h"
#include "common/operations/SessionController.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/nim/NIMExportListGrid.h"
#include "widgets/nim/NimPictures.h"
#include "widgets/trackers/TrackerCommands.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/stattext.h>

#include <algorithm>
#include <set>

NimExport::NimExport(wxWindow* parent, NIMClient& client, SessionController& controller)
    : NimDialog(parent, 10476, "Nim Export", client), controller(controller)
{
    count = AddText("");
    grid = new NIMExportListGrid(this);
    column->Add(grid, wxSizerFlags(1).Expand().Border());
    problem = AddText("Not all of these dailies were found in NIM.", 450);
    SetTextColour(*problem, wxColour(255, 0, 0));
    AddButton(wxID_CANCEL, "Cancel");
    exportButton = AddButton(10479, "Export", [this] { OnExport(); });
    SetUsualSize();
}

void NimExport::ShowExport(NimExportNotes collected)
{
    if (!isExporting) // else what is on its way would go out again
        notes = std::make_shared<NimExportNotes>(std::move(collected));
    dailies.clear();
    problem->Hide();
    UpdateGrid();
    Open();
}

void NimExport::OnUserIDReceived()
{
    RequestExportDailies();
}

/// One query first, so that a refused key is asked for only once.
void NimExport::RequestExportDailies()
{
    const std::string query = GetLevelInfo(NimLevel::ShotDailies).query;
    client.Query(queries, query + std::to_string(notes->front().taskId), [this](const NIMReply& probe) {
        if (probe.error.empty())
            RequestDailiesOfEachTask();
        else
            OnApiKeyNotFound([this] { RequestExportDailies(); });
    });
}

void NimExport::RequestDailiesOfEachTask()
{
    std::set<int> tasks;
    for (const NimExportNote& item : *notes)
        tasks.insert(item.taskId);
    const auto unanswered = std::make_shared<size_t>(tasks.size());
    for (const int task : tasks)
        client.Query(queries, GetLevelInfo(NimLevel::ShotDailies).query + std::to_string(task),
                     [this, unanswered](const NIMReply& reply) {
                         for (const NIMRecord& daily : ReadNimRecords(reply.value, NimLevel::ShotDailies))
                             dailies[daily.id] = daily;
                         UpdateGrid();
                         if (--*unanswered > 0)
                             return;
                         if (HasAllDailies())
                             WriteNimPreferences(client.GetSettings());
                         problem->Show(!HasAllDailies());
                         Layout();
                     });
}

bool NimExport::HasAllDailies() const
{
    return std::ranges::all_of(
        *notes, [this](const NimExportNote& item) { return dailies.contains(item.dailiesId); });
}

void NimExport::UpdateGrid()
{
    std::vector<NIMExportListGrid::Row> rows;
    for (const NimExportNote& item : *notes) {
        const auto daily = dailies.find(item.dailiesId);
        rows.push_back({item});
        if (daily != dailies.end()) {
            rows.back().name = daily->second.name;
            rows.back().icon = GetNimIcon(client, icons, daily->second.iconPath);
        }
    }
    grid->ShowNotes(std::move(rows));
    const int unsent = CountUnsentNotes(*notes);
    count->SetLabelText(ToWx(FormatText("%d new notes will be published.", unsent)));
    exportButton->Enable(HasAllDailies() && unsent > 0 && !isExporting);
    Layout();
}

void NimExport::OnExport()
{
    if (client.GetUserId() == -1) // the browser was given another server meanwhile
        return ShowExport(*notes);
    isExporting = true;
    UpdateGrid();
    PublishFrom(
        *this, controller, "Exporting Notes to NIM",
        [this](const PublishRun& run) {
            UploadNotes(client, uploads, notes, controller.GetState()->playList, run.AddStep(), refusal);
        },
        [this](bool allExported) { OnExportFinished(allExported); });
}

void NimExport::OnExportFinished(bool allExported)
{
    isExporting = false;
    UpdateGrid();
    grid->SetFocus(); // the disabled button would swallow the keys
    std::string message = allExported ? "All notes have been exported back to NIM"
                                      : "Not all of the notes could be exported back to NIM";
    if (!refusal.empty())
        message += "\n\nThe site says: " + refusal;
    QuorvaneMessageBox(message, "NIM", this);
    if (!allExported && IsShown())
        RequestExportDailies(); // if it was for the key, the user is asked for another one
}
