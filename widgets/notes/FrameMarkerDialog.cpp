#include "widgets/notes/FrameMarkerDialog.h"

#include "common/operations/ShownFrames.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/LatinKey.h"
#include "widgets/controls/Texts.h"
#include "widgets/notes/ClassicNotes.h"
#include "widgets/notes/NotesGrid.h"
#include "widgets/notes/RemovedNotes.h"
#include "widgets/session/SessionFrame.h"

#include <wx/button.h>
#include <wx/notebook.h>
#include <wx/panel.h>
#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/stattext.h>

#include <memory>
#include <utility>

FrameMarkerDialog::FrameMarkerDialog(SessionFrame& frame)
    : QuorvaneDialog(&frame, 10078, "Notes", Leave::ByCloseBox, wxRESIZE_BORDER), frame(frame)
{
    classicNotes = new ClassicNotes(this, frame);
    const int fontSize = Preferences::GetInstance()->NoteFontSize;
    classicNotes->ApplyNoteFontSize(fontSize);
    classicNotes->Hide();
    gridPanel = MakeGridPanel();
    column->Add(classicNotes, wxSizerFlags(1).Expand());
    column->Add(gridPanel, wxSizerFlags(1).Expand());
    onlyYours = new wxStaticText(
        this, wxID_STATIC, Translated("Only you see these notes. For the others, write on the picture."));
    column->Add(onlyYours);
    column->Add(MakeSliders(), wxSizerFlags().Expand());

    const wxSize least(ScaledForText(500), ScaledForText(410));
    SetSizeHints(least, wxSize(1920, 2048));
    SetSize(least);
    CentreOnScreen();
    Bind(wxEVT_SIZE, [this](wxSizeEvent& event) {
        if (std::exchange(lastSize, GetClientSize()) != GetClientSize())
            GetCurrentNotesGrid().EndEdit();
        event.Skip();
    });
    // The session window's keys end here, all but those that save and the one that has opened this window.
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& event) {
        if (event.GetModifiers() == wxMOD_CONTROL && GetLatinKey(event) == 'K')
            this->frame.RunCommand(Command_ShowNotes);
        else
            event.Skip();
    });
    frame.Attach(*this);
}

wxWindow* FrameMarkerDialog::MakeGridPanel()
{
    auto* panel = new wxPanel(this, 10340);
    editNote = new wxButton(panel, 10533, Translated("Edit Note"));
    editNote->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { OnEditNote(); });
    gridPages = new wxNotebook(panel, 10343);
    playlistGrid = new NotesGrid(gridPages, 10341, frame, NotesGrid::Kind::Playlist);
    framesGrid = new NotesGrid(gridPages, 10000, frame, NotesGrid::Kind::Frames);
    gridPages->AddPage(playlistGrid, Translated("Playlist"));
    gridPages->AddPage(framesGrid, Translated("Frames"));
    for (NotesGrid* grid : {playlistGrid, framesGrid})
        grid->notesChanged = [this] { frame.OnSessionChange(SessionChange::Drawings); };
    gridPages->Bind(wxEVT_NOTEBOOK_PAGE_CHANGED, [this](wxBookCtrlEvent&) {
        playlistGrid->EndEdit();
        framesGrid->EndEdit();
        RefreshNotes();
        FocusNotes();
    });
    auto* rows = new wxBoxSizer(wxVERTICAL);
    rows->Add(editNote, wxSizerFlags().Right().Border(wxBOTTOM));
    rows->Add(gridPages, wxSizerFlags(1).Expand());
    panel->SetSizer(rows);
    return panel;
}

wxSizer* FrameMarkerDialog::MakeSliders()
{
    const auto addSlider = [this](wxSizer* row, const char* label, int id, int value, int least, int most) {
        auto* slider =
            new wxSlider(this, id, value, least, most, wxDefaultPosition, wxSize(ScaledForText(120), -1));
        row->Add(new wxStaticText(this, wxID_STATIC, Translated(label)), wxSizerFlags().CentreVertical());
        row->Add(slider, wxSizerFlags().CentreVertical());
        return slider;
    };
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    wxSlider* fontSize =
        addSlider(row, "Font Size:", 10267, Preferences::GetInstance()->NoteFontSize, 10, 50);
    fontSize->Bind(wxEVT_SLIDER, [this, fontSize](wxCommandEvent&) {
        Preferences::GetInstance().Set(&ApplicationPreferences::NoteFontSize, fontSize->GetValue());
        classicNotes->ApplyNoteFontSize(fontSize->GetValue());
        RefreshNotes();
    });
    row->AddStretchSpacer();
    heightRow = new wxBoxSizer(wxHORIZONTAL);
    noteHeight = addSlider(heightRow, "Note Height:", 10342, 155, 155, 250);
    noteHeight->Bind(wxEVT_SLIDER, [this](wxCommandEvent&) {
        RefreshNotes();
        GetCurrentNotesGrid().ShowCurrentRow();
    });
    row->Add(heightRow, wxSizerFlags().CentreVertical());
    return row;
}

bool FrameMarkerDialog::Show(bool show)
{
    if (!show) {
        GetCurrentNotesGrid().EndEdit();
        classicNotes->EndEdit();
    }
    if (!QuorvaneDialog::Show(show))
        return false;
    // This also sets the label of the session window's button, and refreshes the notes.
    if (!frame.IsBeingDeleted())
        frame.UpdateUserInterface();
    FocusNotes();
    return true;
}

NotesGrid& FrameMarkerDialog::GetCurrentNotesGrid() const
{
    return gridPages->GetSelection() == 1 ? *framesGrid : *playlistGrid;
}

void FrameMarkerDialog::FocusNotes()
{
    if (!IsShown() || !gridPanel->IsShown())
        return;
    GetCurrentNotesGrid().SetFocus();
    GetCurrentNotesGrid().ShowCurrentRow();
}

void FrameMarkerDialog::RefreshNotes()
{
    if (!IsShown())
        return;
    if (onlyYours->Show(frame.GetSessionState()->IsInRoom()))
        Layout();
    NotesGrid& grid = GetCurrentNotesGrid();
    const bool classic = Preferences::GetInstance()->UseClassicNotes;
    if (classic != classicNotes->IsShown() && !grid.IsEditing() && !classicNotes->IsEditingNote()) {
        classicNotes->Show(classic);
        gridPanel->Show(!classic);
        heightRow->ShowItems(!classic);
        Layout();
    }
    if (classicNotes->IsShown()) {
        classicNotes->UpdateClassicNotes();
        return;
    }
    grid.SetRowHeight(noteHeight->GetValue());
    grid.RefreshRows();
    UpdateEditNoteButton();
}

void FrameMarkerDialog::OnSessionChange(SessionChange change)
{
    if (!IsShown())
        return;
    if (change == SessionChange::Frame && gridPanel->IsShown()) {
        GetCurrentNotesGrid().FollowCurrentFrame();
        UpdateEditNoteButton();
    } else if (change == SessionChange::Frame || change == SessionChange::Everything ||
               change == SessionChange::Playlist || change == SessionChange::Drawings ||
               change == SessionChange::NoteThumbnails) {
        RefreshNotes();
    }
}

void FrameMarkerDialog::UpdateEditNoteButton()
{
    const NotesGrid& grid = GetCurrentNotesGrid();
    const bool showsFrames = &grid == framesGrid;
    const int row = grid.FindCurrentRow();
    const bool edits = showsFrames ? row >= 0 : grid.GetRowCount() > 0;
    const wxString label = Translated(edits ? "Edit Note" : "Add Note");
    if (label != editNote->GetLabel()) {
        editNote->SetLabel(label);
        gridPanel->Layout(); // else the toolkit may leave the new caption out
    }
    editNote->Enable(grid.HasNote(row) || (showsFrames && frame.HasCurrentMovie() && frame.IsMediaOpen()));
}

void FrameMarkerDialog::OnEditNote()
{
    NotesGrid& grid = GetCurrentNotesGrid();
    grid.EndEdit();
    RefreshNotes();
    if (&grid == framesGrid && grid.FindCurrentRow() < 0)
        AddNoteAtCurrentFrame();
    grid.BeginEdit(grid.FindCurrentRow());
}

void FrameMarkerDialog::AddNoteAtCurrentFrame()
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    const auto [movie, number] = GetFrameLookedAt(*frame.GetSessionController());
    if (!frame.IsMediaOpen() || !state->playList.IsMovieIndexValid(movie) ||
        state->GetDisplayStore()->HasFrameMarker(movie, number))
        return;
    state->GetDisplayStore()->SetFrameMarker(movie, number,
                                             FrameMarker(state->ownUserId.Copy(), "", "Label"));
    frame.UpdateNoteThumbnails();
    frame.OnSessionChange(SessionChange::Drawings);
}

void AttachNotesWindow(SessionFrame& frame)
{
    const auto isShown = [] { return FrameMarkerDialog::instance && FrameMarkerDialog::instance->IsShown(); };
    // The command keeps it for as long as the session window lives.
    const auto removedNotes = std::make_shared<RemovedNotes>(frame);
    const auto toggle = [&frame, isShown, removedNotes] {
        if (!isShown()) {
            FrameMarkerDialog::instance.Open(frame);
            return;
        }
        FrameMarkerDialog::instance->Hide();
        frame.FocusPicture();
    };
    frame.Attach(Command_ShowNotes, {[isShown] { return CommandState{true, isShown()}; }, toggle});
}
