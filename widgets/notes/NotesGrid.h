#pragma once

#include "widgets/controls/FocusLoss.h"
#include "widgets/controls/RegionGrid.h"
#include "widgets/notes/Notes.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

class MultiLineInput;
class SessionFrame;

/// Notes with their pictures: those of all items of the playlist, or those on the frames of the displayed
/// item.
///
/// A note is edited in its cell. Every keystroke is stored in the session at once, so that nothing can lose
/// it; Escape puts the earlier text back. While the editor is open the rows stay as they are, whatever the
/// others do. Otherwise the list follows the picture, so that a note is not typed for another film.
class NotesGrid : public RegionGrid
{
public:
    enum class Kind { Playlist, Frames };
    enum Region { DeleteLink = 3 };

    NotesGrid(wxWindow* parent, int id, SessionFrame& frame, Kind kind);

    void RefreshRows();        ///< reads the session again
    void FollowCurrentFrame(); ///< marks the current row, and shows it once the picture rests; quick
    void ShowCurrentRow();     ///< scrolls it into sight, unless somebody is typing
    /// The row of the item or frame that is looked at, in a sequence or a comparison too; -1 for none.
    int FindCurrentRow() const;

    bool HasNote(int row) const; ///< false for a sequence, which has none of its own, and for no row
    void BeginEdit(int row);     ///< nothing for a row without a note
    void EndEdit();
    bool IsEditing() const { return edit.has_value(); }

    /// The editor has closed, or a note was deleted.
    std::function<void()> notesChanged;

private:
    struct Row {
        NoteTarget target;
        int sequenceFrame = -1; ///< where the frame stands in the sequence that is shown

        bool operator==(const Row&) const = default;
    };
    std::vector<Row> ListRows() const;
    void ReplaceRows();
    NoteTarget GetLookedAt() const;
    bool HasDrawnHere() const;
    bool IsSequence(const Row& row) const;
    bool MayDelete(const NoteTarget& target) const;
    void DrawCell(CellRendererCommon& cell) override;
    void DrawPreview(CellRendererCommon& cell, const Row& row);
    void OnCellClick(int row, int column) override;
    void OnRegionClick(const CellClickRegion& region) override;
    void OnCellsMoved() override;
    void OnEditorKey(wxKeyEvent& event);
    void FinishEditByKey();
    void LeaveEditor();
    void AskToDelete(const NoteTarget& target);

    SessionFrame& frame;
    const Kind kind;
    std::vector<Row> rows;
    int eyeRow = -1;
    NoteTarget followed; ///< what was looked at when the list last followed the picture

    struct Edit {
        int row;
        std::string textBefore;
    };
    std::optional<Edit> edit;
    MultiLineInput* const editor;
    FocusLoss editorFocusLoss;
};
