/*
 * Shows the notes that are to go to ftrack, lets the user change their text, status and target,
 * and publishes them. The notes live in `list`; after a change RefreshExport builds all rows anew
 * from it and from what the client knows, and shows either the login panel or the notes. Menus and
 * the editor name a note by its serial, as rows can shift meanwhile. An export locks the grid from
 * OnExport until OnExportFinished.
 */
#include "widgets/ftrack/FtrackExport.h"

#include "common/foundations/Text.h"
#include "common/ftrack/FtrackLogin.h"
#include "common/operations/SessionController.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/ftrack/FtrackLoginPanel.h"
#include "widgets/ftrack/FtrackPictures.h"
#include "widgets/trackers/EditNoteDialog.h"
#include "widgets/trackers/PublishNoteGrid.h"
#include "widgets/trackers/TrackerCommands.h"

#include <wx/button.h>
#include <wx/menu.h>
#include <wx/panel.h>
#include <wx/sizer.h>
#include <wx/stattext.h>

#include <utility>

namespace
{

PublishNoteGrid::Row MakeRow(FtrackClient& client, const FtrackExportNote& note)
{
    const FtrackVersion& version = client.FindVersion(note.versionId);
    PublishNoteGrid::Row row{note.content, GetPictures(client, note.frames)};
    // Without a version there is nothing to show but the note's own text and pictures.
    if (version.id.empty())
        return row;
    row.thumbnail = GetThumbnail(client, version.thumbnailId);
    row.name = version.name;
    row.date = version.date;
    row.userName = version.userName;
    if (!client.FindProject(note.projectId).statuses.empty())
        row.status = note.status.name;
    // Whether there is anything to merge with is known only once the version's notes are there, so
    // the target stays empty until then.
    if (version.notesLoaded)
        row.target = note.mergeNoteId.empty() ? "Publish new note" : "Merge with existing note";
    return row;
}

} // namespace

FtrackExport::FtrackExport(wxWindow* parent, SessionController& controller, Events events)
    : QuorvaneDialog(parent, 10394, "Ftrack Export", Leave::ByCloseBox, wxRESIZE_BORDER),
      controller(controller), events(std::move(events))
{
    // The parameter of the same name has already been moved from, hence `this->`.
    publisher.onNoteCreated = this->events.noteCreated;
    publisher.onNotePublished = [this](const FtrackExportNote& note) {
        RememberSentNotes(
            this->controller.GetState()->playList,
            [&](const MovieListEntry& item) {
                return item.trackerIds.ftrackAssetVersionId == note.versionId;
            },
            note.hashes);
        RefreshExport();
    };
    loginPanel = new FtrackLoginPanel(this, client, "URL:");
    CreateExportPanel();
    // Both panels may take the whole column, because RefreshExport shows only one of them at a
    // time.
    column->Add(loginPanel, wxSizerFlags(1).Expand());
    column->Add(exportPanel, wxSizerFlags(1).Expand());
    // The editor is finished before the window closes; Skip then lets the usual handling of the
    // event go on.
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent& event) {
        FinishEditing();
        event.Skip();
    });

    // This comes before the size is worked out, because a sizer leaves hidden panels out of its
    // minimum size.
    RefreshExport();
    wxSize size(ScaledForText(525), ScaledForText(335));
    size.IncTo(GetSizer()->GetMinSize());
    SetClientSize(size);
    SetMinClientSize(size);
    SetMaxSize(FromDIP(wxSize(1920, 2048)));
    Centre();
}

void FtrackExport::CreateExportPanel()
{
    exportPanel = new wxPanel(this, 10401);
    summaryText = new wxStaticText(exportPanel, 10415, wxString());
    PublishNoteGrid::Actions actions;
    // A row number is the index of its note in the list, since RefreshExport adds one row for each
    // note in the same order. `at` throws if the two ever disagree.
    actions.chooseStatus = [this](int row, wxPoint position) {
        ChooseStatus(list.GetNotes().at(row), position);
    };
    actions.chooseTarget = [this](int row, wxPoint position) {
        ChooseTarget(list.GetNotes().at(row), position);
    };
    actions.buttons = {{"Edit", [this](int row) { Edit(list.GetNotes().at(row).serial); }}};
    noteGrid = new PublishNoteGrid(exportPanel, 10411, ftrackLook, 50, std::move(actions));
    auto* const cancelButton = new wxButton(exportPanel, wxID_CANCEL, Translated("Cancel"));
    // The publisher is stopped first; Close then takes the same way as the close box and finishes
    // the editor too.
    cancelButton->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) {
        publisher.Cancel();
        Close();
    });
    exportButton = new wxButton(exportPanel, 10413, Translated("Export"));
    exportButton->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { OnExport(); });

    auto* const buttons = new wxBoxSizer(wxHORIZONTAL);
    buttons->Add(cancelButton);
    buttons->AddStretchSpacer();
    buttons->Add(exportButton);
    auto* const sizer = new wxBoxSizer(wxVERTICAL);
    sizer->Add(summaryText, wxSizerFlags().Expand().Border());
    sizer->Add(noteGrid, wxSizerFlags(1).Expand());
    sizer->Add(buttons, wxSizerFlags().Expand().Border(wxTOP));
    exportPanel->SetSizer(sizer);
}

void FtrackExport::ShowInstance(std::vector<FtrackExportNote> notes)
{
    // The editor may still hand in a changed text, which has to reach the list before new notes
    // do.
    FinishEditing();
    if (!isExporting) // else what the session has got since would leave the list with the old text
        IsShown() ? list.Renew(std::move(notes)) : list.Reset(std::move(notes));
    const bool loggedIn = FtrackLogin::GetInstance().loggedIn;
    if (loggedIn)
        RequestVersions();
    RefreshExport();
    Show();
    Raise();
    if (!loggedIn)
        loginPanel->Prepare();
}

// Success is only passed on here; the change to the list of notes is made in OnLoginSucceeded.
void FtrackExport::LoginDone(LoginResult result)
{
    if (result == LoginResult::Succeeded)
        events.loggedIn();
    else
        loginPanel->ShowFailure(result);
}

void FtrackExport::OnLoginRefused()
{
    // The login panel must be visible before it can tell of the failure, and this call shows it
    // once the login no longer counts.
    RefreshExport();
    loginPanel->ShowFailure(LoginResult::Refused);
}

void FtrackExport::OnLoginSucceeded()
{
    // ShowInstance asks for the versions only when somebody is logged in, so for a window opened
    // before that it is made up for here.
    RequestVersions();
    RefreshExport();
}

void FtrackExport::OnLoggedOut()
{
    publisher.Cancel(); // the rest would go to the other site
    loginPanel->StartOver();
    RefreshExport();
}

void FtrackExport::RequestVersions()
{
    std::vector<std::string> ids;
    for (const FtrackExportNote& note : list.GetNotes())
        ids.push_back(note.versionId);
    client.RequestVersionsById(ids, [this](const FtrackVersion& version) { list.CompleteFrom(version); });
    client.RequestProjects();
}

void FtrackExport::RefreshExport()
{
    const bool loggedIn = FtrackLogin::GetInstance().loggedIn;
    const int count = static_cast<int>(list.GetNotes().size());
    loginPanel->Show(!loggedIn);
    exportPanel->Show(loggedIn);
    // Only 1 takes the singular; an empty list gives "0 new notes will be published".
    summaryText->SetLabelText(Translated(count == 1 ? "1 new note will be published"
                                                    : FormatText("%d new notes will be published", count)));
    std::vector<PublishNoteGrid::Row> rows;
    for (const FtrackExportNote& note : list.GetNotes())
        rows.push_back(MakeRow(client, note));
    noteGrid->SetNotes(std::move(rows));
    noteGrid->Enable(!isExporting); // what is on its way can't be changed any more
    exportButton->Enable(count > 0 && !isExporting);
    Layout();
}

// The note is a copy, and so are the statuses: events are handled while the menu is open, and the
// list may change under it. The choice is then entered by serial.
void FtrackExport::ChooseStatus(FtrackExportNote note, const wxPoint& position)
{
    const std::vector<FtrackStatus> statuses = client.FindProject(note.projectId).statuses;
    wxMenu menu;
    // The ids count from 1, so id 3 is `statuses.at(2)`. A menu closed without a choice gives a
    // negative number. EscapeMnemonics lets an ampersand in a name appear as one.
    for (int id = 1; const FtrackStatus& status : statuses)
        menu.AppendCheckItem(id++, wxControl::EscapeMnemonics(ToWx(status.name)))
            ->Check(status.name == note.status.name);
    const int chosen = noteGrid->GetPopupMenuSelectionFromUser(menu, position);
    if (chosen < 1)
        return;
    list.ChooseStatus(note.serial, statuses.at(chosen - 1));
    RefreshExport();
}

void FtrackExport::ChooseTarget(FtrackExportNote note, const wxPoint& position)
{
    // Id 1 stands for a new note and id 2 for `existing.at(0)`, hence the subtraction of
    // FirstExisting below.
    enum { NewNote = 1, FirstExisting };
    const std::vector<FtrackNote> existing = client.FindVersion(note.versionId).notes;
    auto* const existingNotesMenu = new wxMenu;
    for (int id = FirstExisting; const FtrackNote& other : existing)
        existingNotesMenu->Append(id++, other.date.empty() ? Translated("Undefined") : ToWx(other.date))
            ->Enable(list.MayMerge(note.serial, other));
    wxMenu menu;
    menu.Append(NewNote, Translated("Publish to new note"));
    // The outer menu takes ownership of the inner one and deletes it. With nothing to merge with,
    // the entry is visible but disabled.
    menu.AppendSubMenu(existingNotesMenu, Translated("Merge with existing note"))->Enable(!existing.empty());
    const int chosen = noteGrid->GetPopupMenuSelectionFromUser(menu, position);
    if (chosen < NewNote)
        return;
    // If this very note is open in the editor, its text is handed in before the target changes, as
    // the editor was opened with the note's earlier state.
    if (editedSerial == note.serial)
        FinishEditing();
    list.ChooseTarget(note.serial, chosen == NewNote ? nullptr : &existing.at(chosen - FirstExisting));
    RefreshExport();
}

void FtrackExport::FinishEditing()
{
    if (editNote)
        editNote->Finish();
}

void FtrackExport::Edit(int serial)
{
    // Finishing the previous edit can change the list, so the note is looked up only afterwards.
    FinishEditing();
    const FtrackExportNote* const found = list.Find(serial);
    if (!found) // its text has just been emptied
        return;
    if (!editNote)
        editNote = new EditNoteDialog(this, "Ftrack Edit Note", ftrackLook);
    // The pointer into the list may not outlive the next change, while the editor stays open for
    // long. With its own copy, the callback also applies the picture numbers to the very frames
    // that the editor was given, even if the list has been renewed.
    const FtrackExportNote note = *found;
    editedSerial = serial;
    editNote->Edit(note.content, GetPictures(client, note.frames),
                   [this, note](const std::string& text, const std::vector<size_t>& keptPictures) {
                       std::vector<FtrackExportFrame> frames;
                       for (const size_t index : keptPictures)
                           frames.push_back(note.frames[index]);
                       list.Edit(note.serial, text, frames);
                       RefreshExport();
                   });
}

void FtrackExport::OnExport()
{
    // The order matters: the last edit goes into the list first, and only then are the grid and
    // the button locked.
    FinishEditing();
    isExporting = true;
    RefreshExport();
    PublishFrom(
        *this, controller, "Exporting Notes to ftrack",
        [this](const PublishRun& run) { publisher.PublishNotes(run, client.versions); },
        [this](bool allExported) { OnExportFinished(allExported); });
}

void FtrackExport::OnExportFinished(bool allExported)
{
    // Cleared before the refresh, which enables the grid and the button according to it.
    isExporting = false;
    RefreshExport();
    events.notesExported();
    // The login can be lost during the export. The refresh above has then brought up the login
    // panel, and the reason is shown there.
    if (FtrackLogin::GetInstance().loggedIn)
        noteGrid->SetFocus(); // the disabled button would swallow the keys
    else
        loginPanel->ShowFailure(LoginResult::Refused);
    std::string message = allExported ? "All notes have been exported back to ftrack"
                                      : "Not all of the notes could be exported back to ftrack";
    // When the publisher has kept the text of a refusal, it is added below the general message,
    // after an empty line.
    if (const std::string& refusal = publisher.GetRefusal(); !refusal.empty())
        message += "\n\n" + refusal;
    // The window may have been closed while the export was running, and a hidden one is no use as
    // the parent of a message box.
    QuorvaneMessageBox(message, "ftrack", IsShown() ? this : nullptr);
}
