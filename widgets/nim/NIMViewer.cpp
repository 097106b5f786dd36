#include "widgets/nim/NIMViewer.h"

#include "common/nim/NIMClient.h"
#include "common/nim/NimDailies.h"
#include "common/operations/SessionController.h"
#include "common/preferences/Preferences.h"
#include "common/trackers/ReplyValues.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/nim/NIMReviewListGrid.h"
#include "widgets/nim/NimPictures.h"
#include "widgets/trackers/TrackerCommands.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/stattext.h>

NIMViewer::NIMViewer(wxWindow* parent, NIMClient& client, SessionController& controller)
    : NimDialog(parent, 10396, "NIM", client), controller(controller)
{
    column->Add(MakeNimBanner(this), wxSizerFlags().Border());
    grid = new NIMReviewListGrid(
        this, {.getIcon = [this](const std::string& path) { return GetNimIcon(this->client, icons, path); },
               .open = [this](int row) { OpenRow(row); },
               .canAdd = [&controller](const NIMRecord& daily) { return CanAddDaily(controller, daily.id); },
               .add = [this](const NIMRecord& daily) { AddDaily(daily); }});
    column->Add(grid, wxSizerFlags(1).Expand().Border());
    problem = AddText("Error updating page");
    SetTextColour(*problem, wxColour(255, 0, 0));
    problem->Hide();
    back = AddButton(10466, "Back", [this] { ShowLevel(GetLevelInfo(level).parent); });
    SetUsualSize();
}

void NIMViewer::ShowBrowser()
{
    level = NimLevel::Jobs;
    SetTitle(Translated("NIM"));
    ShowRecords({});
    Open();
}

void NIMViewer::UpdateGrid()
{
    grid->RequestRefresh();
}

void NIMViewer::OnUserIDReceived()
{
    ownerIds[NimLevel::Jobs] = client.GetUserId();
    ShowLevel(NimLevel::Jobs);
}

void NIMViewer::ShowRecords(std::vector<NIMRecord> records)
{
    grid->ShowRecords(level, std::move(records));
    back->Enable(level != NimLevel::Jobs);
    ShowProblem(false);
}

void NIMViewer::ShowProblem(bool show)
{
    problem->Show(show);
    Layout();
}

/// What was asked for another list is cancelled, so it never appears under this one's title.
void NIMViewer::ShowLevel(NimLevel entered)
{
    queries.CancelAll();
    icons.CancelWaiting();
    level = entered;
    SetTitle(ToWx(GetLevelInfo(level).title));
    if (level == NimLevel::ShowsOrAssets)
        return ShowRecords({{ownerIds[level], "Assets"}, {ownerIds[level], "Shows"}});
    ShowRecords({});
    client.Query(
        queries, GetLevelInfo(level).query + std::to_string(ownerIds[level]),
        [this](const NIMReply& reply) { level == NimLevel::Jobs ? OnJobsReply(reply) : OnListReply(reply); });
}

void NIMViewer::OnJobsReply(const NIMReply& reply)
{
    if (!reply.error.empty())
        return OnApiKeyNotFound([this] { ShowLevel(NimLevel::Jobs); });
    if (!reply.isOk || reply.value.IsNull())
        return ShowProblem(true);
    ShowRecords(ReadNimRecords(reply.value, level));
    if (!grid->GetRecords().empty())
        return WriteNimPreferences(client.GetSettings());
    QuorvaneMessageBox("You are not assigned to any jobs within NIM", "NIM", this);
    client.ForgetUserId(); // it may be a colleague's, whose name was typed by mistake
    mayBeWrongUser = true;
    Hide();
}

void NIMViewer::OnListReply(const NIMReply& reply)
{
    if (reply.IsKeyRefused())
        return OnApiKeyNotFound([this] { ShowLevel(level); });
    ShowRecords(ReadNimRecords(reply.value, level));
    ShowProblem(!reply.isOk || reply.value.IsNull() || !reply.error.empty());
    const std::string iconQuery = GetLevelInfo(level).iconQuery;
    if (iconQuery.empty())
        return;
    for (const NIMRecord& record : grid->GetRecords())
        client.Query(queries, iconQuery + std::to_string(record.id),
                     [this, id = record.id](const NIMReply& icon) {
                         grid->SetIconPath(id, MemberText(Element(icon.value, 0), "img_link"));
                     });
}

void NIMViewer::OpenRow(int row)
{
    const NimLevel below = GetLevelBelow(level, row);
    ownerIds[below] = grid->GetRecords().at(row).id;
    ShowLevel(below);
}

void NIMViewer::AddDaily(const NIMRecord& daily)
{
    const int taskId = ownerIds[level];
    const bool encrypts = Preferences::GetInstance()->ftrackEncryptAtRest;
    WarnOfflineEncryption(this, *controller.GetState(), encrypts);
    if (CanAddDaily(controller, daily.id) &&
        !AddDailyToSession(controller, daily, taskId, client.GetFileUrl(daily.moviePath)))
        QuorvaneMessageBox("Could not add " + daily.name, "NIM", this);
    UpdateGrid();
}
