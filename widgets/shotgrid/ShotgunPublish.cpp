#include "widgets/shotgrid/ShotgunPublish.h"

#include "common/operations/SessionController.h"
#include "common/session/SessionState.h"
#include "common/shotgrid/ShotgunSession.h"
#include "common/shotgrid/ShotgunSite.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/ShowWhenUsable.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/shotgrid/ShotgunAttachUsers.h"
#include "widgets/shotgrid/ShotgunPictures.h"
#include "widgets/trackers/EditNoteDialog.h"
#include "widgets/trackers/PublishNoteGrid.h"
#include "widgets/trackers/TrackerCommands.h"

#include <wx/button.h>
#include <wx/menu.h>
#include <wx/sizer.h>
#include <wx/stattext.h>

#include <set>
#include <string>
#include <utility>

namespace
{

std::string GetStatusCode(const ShotgunClient& client, const ShotgunExportNote& note)
{
    return note.statusCode.empty() ? client.FindVersion(note.versionId).statusCode : note.statusCode;
}

PublishNoteGrid::Row MakeRow(ShotgunClient& client, const ShotgunSite& site, const ShotgunExportNote& note)
{
    PublishNoteGrid::Row row{note.content, GetPictures(client, note.attachments)};
    if (const ShotgunVersion& version = client.FindVersion(note.versionId); version.id != -1) {
        const std::string status = site.StatusNameFromCode(GetStatusCode(client, note));
        row.thumbnail = GetThumbnail(client, version.image);
        row.name = version.name;
        row.date = version.createdAt;
        row.userName = version.userName;
        row.description = version.description;
        row.status = status.empty() ? "Undefined" : status;
        row.target = note.target.id == -1 ? "Publish new note" : "Merge with existing note";
    }
    return row;
}

} // namespace

ShotgunPublish::ShotgunPublish(wxWindow* parent, SessionController& controller, ShotgunSite& site,
                               std::function<void()> onPublished)
    : QuorvaneDialog(parent, 10380, "ShotGrid Preview and Publish", Leave::Freely, wxRESIZE_BORDER),
      controller(controller), site(site), onPublished(std::move(onPublished)),
      client(site, ShotgunPriority::Publishing, [this] { UpdateSummary(); })
{
    const auto makeLabel = [this](const char* text) {
        return new wxStaticText(this, wxID_STATIC, Translated(text), wxDefaultPosition, wxDefaultSize,
                                wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);
    };
    const auto makeButton = [this](int id, const char* label, std::function<void()> action) {
        auto* const button = new wxButton(this, id, Translated(label));
        button->Bind(wxEVT_BUTTON, [action](wxCommandEvent&) { action(); });
        return button;
    };
    wxStaticText* const title = makeLabel("Note Publish Preview");
    title->SetFont(MakeFont(14, false, "Tahoma"));
    auto* const top = new wxBoxSizer(wxHORIZONTAL);
    top->Add(title, wxSizerFlags(1).CentreVertical());
    top->Add(makeButton(10421, "Link Users To All Notes", [this] { LinkUsers(list.allNotes); }));
    summaryLabel = makeLabel("0 Notes will be created");

    const auto noteAt = [this](int row) { return list.GetNotes().at(row); };
    grid = new PublishNoteGrid(
        this, 10382, shotgunLook, 150,
        {[=, this](int row, wxPoint position) { ChooseStatus(noteAt(row), position); },
         [=, this](int row, wxPoint position) { ChooseTarget(noteAt(row), position); },
         {{"Edit Note", [=, this](int row) { EditNote(noteAt(row).serial); }},
          {"Link Users To This Note", [=, this](int row) { LinkUsers(noteAt(row).serial); }}}});
    grid->SetMinSize({ScaledForText(600), ScaledForText(350)});

    auto* const bottom = new wxBoxSizer(wxHORIZONTAL);
    bottom->Add(updatingLabel = makeLabel("Updating...."), wxSizerFlags(1).CentreVertical());
    bottom->Add(publishButton = makeButton(10383, "Publish", [this] { OnPublish(); }),
                wxSizerFlags().Border(wxRIGHT));
    bottom->Add(makeButton(10384, "Cancel", [this] { Close(); }));
    column->Add(top, wxSizerFlags().Expand().Border());
    column->Add(summaryLabel, wxSizerFlags().Expand().Border(wxLEFT | wxRIGHT));
    column->Add(grid, wxSizerFlags(1).Expand().Border());
    column->Add(bottom, wxSizerFlags().Expand().Border());
    FitAndCentre();
    SetMaxSize(FromDIP(wxSize(1920, 2048)));

    editor = new EditNoteDialog(this, "ShotGrid Edit Note", shotgunLook);
    users = new ShotgunAttachUsers(this, site, list);
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent& event) {
        HideEditors();
        client.CancelPendingRequests();
        if (!isPublishing)
            list.SetNotes({});
        event.Skip();
    });
    publisher.onNotePublished = [this](const ShotgunExportNote& note) {
        const auto isOfVersion = [&](const MovieListEntry& item) {
            return item.trackerIds.shotgunVersionId == note.versionId;
        };
        if (!note.IsEmpty()) // else only the Version has got a status
            RememberSentNotes(this->controller.GetState()->playList, isOfVersion, note.hashes);
        UpdateSummary();
    };
}

void ShotgunPublish::HideEditors()
{
    editor->Finish();
    if (users->IsShown())
        users->Close();
}

void ShotgunPublish::ShowInstance(std::vector<ShotgunExportNote> notes)
{
    editor->Finish();
    if (!isPublishing)
        list.Renew(std::move(notes));
    ShowAgain();
}

void ShotgunPublish::ShowAgain()
{
    if (!isPublishing) {
        std::set<int> projectIds;
        std::vector<int> versionIds;
        for (const ShotgunExportNote& note : list.GetNotes()) {
            versionIds.push_back(note.versionId);
            if (projectIds.insert(note.projectId).second && site.GetStatuses(note.projectId).empty())
                site.ReadStatusSchema(note.projectId);
        }
        site.Load();
        client.FindVersionsById(versionIds);
    }
    UpdateSummary();
    ShowWhenUsable(*this);
}

void ShotgunPublish::UpdateSummary()
{
    std::vector<PublishNoteGrid::Row> rows;
    for (const ShotgunExportNote& note : list.GetNotes())
        rows.push_back(MakeRow(client, site, note));
    publishButton->Enable(!rows.empty() && !isPublishing && !client.IsUpdating());
    grid->SetNotes(std::move(rows));
    grid->Enable(!isPublishing); // what is on its way can't be changed any more
    summaryLabel->SetLabelText(ToWx(list.GetSummary()));
    updatingLabel->SetLabelText(client.IsUpdating() || site.IsUpdating() ? Translated("Updating....")
                                : client.HasFailed()                     ? Translated("Error updating page")
                                                                         : wxString());
    if (users->IsShown())
        users->RefreshGrid();
}

void ShotgunPublish::OnLoggedOut()
{
    publisher.Cancel(); // its end closes the box, if the user still waits
    client.Forget();
    HideEditors();
    Hide();
}

void ShotgunPublish::ChooseStatus(ShotgunExportNote note, const wxPoint& position)
{
    const std::vector<StatusValue> statuses = site.GetStatuses(note.projectId);
    wxMenu menu;
    for (int id = 1; const StatusValue& status : statuses)
        menu.AppendCheckItem(id++, wxControl::EscapeMnemonics(ToWx(status.name)))
            ->Check(status.code == GetStatusCode(client, note));
    if (statuses.empty()) {
        menu.Append(1, Translated("Updating..."))->Enable(false);
        site.Load();
        site.ReadStatusSchema(note.projectId);
    }
    if (const int chosen = grid->GetPopupMenuSelectionFromUser(menu, position); chosen > 0)
        list.ChooseStatus(note.serial, statuses.at(chosen - 1).code);
    UpdateSummary();
}

void ShotgunPublish::ChooseTarget(ShotgunExportNote note, const wxPoint& position)
{
    enum { NewNote = 1, FirstExisting };
    const ShotgunVersion version = client.FindVersion(note.versionId);
    auto* const mergeMenu = new wxMenu;
    // A merge writes the whole list of attachments, so it waits for all of them.
    if (!version.attachmentsLoaded)
        mergeMenu->Append(FirstExisting, Translated("Updating..."))->Enable(false);
    else
        for (int id = FirstExisting; const ShotgunNote& existing : version.notes)
            mergeMenu
                ->Append(id++,
                         existing.createdAt.empty() ? Translated("Undefined") : ToWx(existing.createdAt))
                ->Enable(list.MayMerge(note.serial, existing));
    wxMenu targetMenu;
    targetMenu.Append(NewNote, Translated("Publish to new note"));
    targetMenu.AppendSubMenu(mergeMenu, Translated("Merge with existing note"))
        ->Enable(mergeMenu->GetMenuItemCount() > 0);
    const int chosen = grid->GetPopupMenuSelectionFromUser(targetMenu, position);
    if (chosen < NewNote)
        return;
    if (editedSerial == note.serial)
        editor->Finish();
    list.ChooseTarget(note.serial, chosen == NewNote ? nullptr : &version.notes.at(chosen - FirstExisting));
    UpdateSummary();
}

void ShotgunPublish::EditNote(int serial)
{
    editor->Finish();
    const ShotgunExportNote* const found = list.Find(serial);
    if (!found)
        return;
    const ShotgunExportNote note = *found;
    editedSerial = serial;
    editor->Edit(note.content, GetPictures(client, note.attachments),
                 [this, note](const std::string& text, const std::vector<size_t>& kept) {
                     std::vector<ShotgunAttachment> attachments;
                     for (const size_t index : kept)
                         attachments.push_back(note.attachments[index]);
                     list.Edit(note.serial, text, attachments);
                     UpdateSummary();
                 });
}

void ShotgunPublish::LinkUsers(int serial)
{
    site.Load();
    users->ShowInstance(serial);
}

void ShotgunPublish::OnPublish()
{
    editor->Finish();
    isPublishing = true;
    UpdateSummary();
    PublishFrom(
        *this, controller, "Exporting Notes to ShotGrid",
        [this](const PublishRun& run) { publisher.PublishNotes(run, client); },
        [this, hadWork = !list.GetSummary().empty()](bool allPublished) {
            FinishPublish(allPublished, hadWork);
        });
}

void ShotgunPublish::FinishPublish(bool allPublished, bool hadWork)
{
    isPublishing = false;
    UpdateSummary();
    if (!ShotgunSession::GetInstance().loggedIn)
        return;
    onPublished();
    if (!allPublished) {
        // An upload does not tell why it was refused. If the login has expired, this finds out.
        if (!list.GetNotes().empty())
            site.ReadStatusSchema(list.GetNotes().front().projectId);
        return TellFailure();
    }
    QuorvaneMessageBox("All notes have been successfully published to ShotGrid.",
                       hadWork ? "ShotGrid Notes" : "ShotGrid notes", IsShown() ? this : nullptr);
    Close();
}

void ShotgunPublish::TellFailure()
{
    std::string message = "Some of the notes and annotations could not be published to ShotGrid.";
    if (const std::string& refusal = publisher.GetRefusal(); !refusal.empty())
        message += "\n\nThe site says: " + refusal;
    QuorvaneMessageBox(message, "ShotGrid Publish Error", IsShown() ? this : nullptr);
}
