#pragma once

#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/session/ISessionPanel.h"

class ClassicNotes;
class NotesGrid;
class SessionFrame;
class wxNotebook;
class wxSlider;

/// The "Notes" window: two grids with pictures (NotesGrid), or three plain texts (ClassicNotes) when the
/// preference UseClassicNotes says so.
class FrameMarkerDialog : public QuorvaneDialog, public ISessionPanel
{
public:
    static inline OneWindow<FrameMarkerDialog> instance;

    explicit FrameMarkerDialog(SessionFrame& frame); ///< its child; hidden

    /// Showing reads the notes; hiding ends an edit, whose text stays.
    bool Show(bool show = true) override;

    void RefreshNotes(); ///< never disturbs an edit
    NotesGrid& GetCurrentNotesGrid() const;

    void OnSessionChange(SessionChange change) override;
    void HidePanel() override { Hide(); }

private:
    wxWindow* MakeGridPanel();
    wxSizer* MakeSliders();
    void UpdateEditNoteButton();
    void OnEditNote();
    void AddNoteAtCurrentFrame();
    void FocusNotes();

    SessionFrame& frame;
    ClassicNotes* classicNotes;
    wxWindow* gridPanel;
    wxWindow* onlyYours; ///< says in a session that the notes are not sent
    wxButton* editNote;
    wxNotebook* gridPages;
    NotesGrid* playlistGrid;
    NotesGrid* framesGrid;
    wxSizer* heightRow;
    wxSlider* noteHeight;
    wxSize lastSize;
};

/// Adds the command that shows and hides the window, and the care for the notes of removed items.
void AttachNotesWindow(SessionFrame& frame);
