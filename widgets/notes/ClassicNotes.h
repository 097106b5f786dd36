#pragma once

#include "widgets/controls/FocusLoss.h"
#include "widgets/notes/Notes.h"

#include <wx/notebook.h>

#include <array>
#include <list>
#include <optional>

class MultiLineInput;
class SessionFrame;

/// The notes of the current frame, of the displayed item and of the session as three plain texts.
///
/// A click into a text begins an edit and fixes what the note is about; it stays so while the others move on.
/// Every change is stored at once. Enter, another page or a loss of the focus ends the edit.
class ClassicNotes : public wxNotebook
{
public:
    ClassicNotes(wxWindow* parent, SessionFrame& frame);

    /// Shows the notes of what is current, except in the text that is being edited.
    void UpdateClassicNotes();
    void ApplyNoteFontSize(int points);
    void EndEdit();
    bool IsEditingNote() const { return edit.has_value(); }

private:
    enum Page { FramePage, MoviePage, SessionPage };
    void AddText(Page page, int id, const char* label);
    std::optional<NoteTarget> GetCurrentTarget(Page page) const;
    bool BeginEdit(Page page);
    void SetEditable(Page page, bool editable);

    SessionFrame& frame;
    std::array<MultiLineInput*, 3> texts{};
    std::list<FocusLoss> focusLosses; ///< of the texts

    struct Edit {
        Page page;
        NoteTarget target;
    };
    std::optional<Edit> edit;
};
