#include "widgets/notes/NotesGrid.h"

#include "common/foundations/Text.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/ShownFrames.h"
#include "common/preferences/Preferences.h"
#include "common/session/ItemName.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/controls/MultiLineInput.h"
#include "widgets/controls/PictureCache.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/SessionFrame.h"

#include <wx/toplevel.h>

#include <algorithm>
#include <map>
#include <memory>
#include <utility>

namespace
{

enum Column { PreviewColumn, NoteColumn };

enum class Deleting { Nothing, Note, NoteAndDrawings };

Deleting AskWhatToDelete(wxWindow* parent, bool hasNote, bool hasDrawings)
{
    using Box = QuorvaneQuestionBox;
    if (!hasDrawings) {
        const Box box(
            "You are about to delete a note, this action cannot be undone.\n\nDo you wish to continue?",
            "Delete Note.", parent, "Yes", "No");
        return box.answer == Box::First ? Deleting::Note : Deleting::Nothing;
    }
    if (!hasNote) {
        const Box box("This frame contains annotations, are you sure you want to delete these?\n\n"
                      "This action cannot be undone.",
                      "Delete Annotations.", parent, "Yes", "No");
        return box.answer == Box::First ? Deleting::NoteAndDrawings : Deleting::Nothing;
    }
    const Box box("This frame contains both a note and annotations, what would you like to delete?\n\n"
                  "This action cannot be undone.",
                  "Delete Note and Annotations.", parent, "Note and Annotations", "Cancel", "Note Only");
    return box.answer == Box::First   ? Deleting::NoteAndDrawings
           : box.answer == Box::Third ? Deleting::Note
                                      : Deleting::Nothing;
}

} // namespace

NotesGrid::NotesGrid(wxWindow* parent, int id, SessionFrame& frame, Kind kind)
    : RegionGrid(parent, id, {.separators = true}), frame(frame), kind(kind),
      editor(new MultiLineInput(this, wxID_ANY)), editorFocusLoss(*editor, [this] { LeaveEditor(); })
{
    if (kind == Kind::Playlist)
        SetColumns({{"Preview", 209, 365}, {"Note"}});
    else
        SetColumns({{.width = 209}, GridColumn()});
    editor->Hide();
    editor->entered = [this] { FinishEditByKey(); };
    // Not wxEVT_KEY_DOWN: Escape may be meant for the input method, which sees the keys in between.
    editor->Bind(wxEVT_CHAR, &NotesGrid::OnEditorKey, this);
    editor->Bind(wxEVT_TEXT, [this](wxCommandEvent&) {
        if (edit)
            StoreNoteText(*this->frame.GetSessionState(), rows[edit->row].target, editor->GetText());
    });
    Bind(wxEVT_LEFT_UP, [this](wxMouseEvent& event) { // the rows have waited for it
        CallAfter([this] { notesChanged(); });
        event.Skip();
    });
}

// -- Rows

std::vector<NotesGrid::Row> NotesGrid::ListRows() const
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    const SessionMedia& media = frame.GetSessionController()->GetMedia();
    const MovieIndex displayed = frame.GetDisplayedMovieIndex();
    std::vector<Row> listed;
    if (kind == Kind::Playlist) {
        for (const MovieIndex movie : state->playList.GetPlayList())
            listed.push_back({{movie}});
    } else if (state->IsCurrentMovieLocated() && media.IsCurrentMovieRefFile()) {
        for (const int sequenceFrame : state->GetSequenceAnnotatedFrames()) {
            const auto [movie, number] = media.SequenceFrameToMovie(sequenceFrame);
            listed.push_back({{movie, number}, sequenceFrame});
        }
    } else if (state->IsCurrentMovieLocated()) {
        for (const int number : state->GetDisplayStore()->GetMarkedFrames(displayed))
            listed.push_back({{displayed, number}});
    }
    return listed;
}

void NotesGrid::RefreshRows()
{
    if (edit && frame.GetSessionState()->playList.GetPlayListPosition(rows[edit->row].target.movie) < 0)
        EndEdit();
    if (!edit && !IsPressed()) // what is pressed must not become another note
        ReplaceRows();
    if (eyeRow < 0 && HasDrawnHere()) // the frame's row is new
        followed = {};
    FollowCurrentFrame();
    RequestRefresh();
}

/// The note that is read stays where it is when others bring rows or take them away: the user may be about to
/// press on it.
void NotesGrid::ReplaceRows()
{
    const wxRect area = GetRowsArea();
    const wxPoint pointer = ScreenToClient(wxGetMousePosition());
    const int read = area.Contains(pointer) ? pointer.y : area.y + area.height / 2;
    std::multimap<int, std::pair<Row, int>> placesByDistance;
    for (int row = 0; row < GetRowCount(); ++row) {
        const wxRect cell = GetCellRect(row, NoteColumn);
        const int distance = std::max({0, cell.y - read, read - cell.GetBottom()});
        placesByDistance.emplace(distance, std::pair(rows[row], cell.y));
    }
    rows = ListRows();
    SetRowCount(rows.size());
    for (const auto& [distance, place] : placesByDistance)
        if (const auto found = std::ranges::find(rows, place.first); found != rows.end()) {
            const int row = static_cast<int>(found - rows.begin());
            ScrollBy(GetCellRect(row, NoteColumn).y - place.second);
            return;
        }
    ScrollRowIntoView(0); // nothing of it is left: another film is shown, or another session
    followed = {};
}

NoteTarget NotesGrid::GetLookedAt() const
{
    const auto [movie, number] = GetFrameLookedAt(*frame.GetSessionController());
    if (kind == Kind::Frames)
        return {movie, number};
    if (movie == MovieIndex_Invalid) // a sequence whose films are missing
        return {frame.GetSessionState()->currentMovieIndex};
    return {movie};
}

/// Whoever draws on a frame may go on with a note on it. Where others have drawn, the list stays.
bool NotesGrid::HasDrawnHere() const
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    const auto [movie, number] = GetLookedAt();
    const LockedStore store = state->GetDisplayStore();
    const std::vector<const IDisplayEntry*> drawings = store->GetFrameEntries(movie, number);
    return !drawings.empty() && drawings.front()->userName == state->ownUserId.Copy();
}

int NotesGrid::FindCurrentRow() const
{
    const auto found = std::ranges::find(rows, GetLookedAt(), &Row::target);
    return found == rows.end() ? -1 : static_cast<int>(found - rows.begin());
}

/// The frames that a film passes, and the films that a sequence passes, are gone before their notes could be
/// read. Meanwhile the list stays where the user has scrolled it.
void NotesGrid::FollowCurrentFrame()
{
    const int row = FindCurrentRow();
    if (std::exchange(eyeRow, row) != row)
        RequestRefresh();
    const bool isPassing =
        frame.GetPlaybackSpeed() != 0 &&
        (kind == Kind::Frames || frame.GetSessionController()->GetMedia().IsCurrentMovieRefFile());
    const NoteTarget lookedAt = GetLookedAt();
    if (!isPassing && std::exchange(followed, lookedAt) != lookedAt)
        ShowCurrentRow();
}

void NotesGrid::ShowCurrentRow()
{
    if (!edit)
        ScrollRowIntoView(eyeRow);
}

bool NotesGrid::IsSequence(const Row& row) const
{
    return frame.GetSessionController()->GetMedia().IsMovieRefFile(row.target.movie);
}

// -- Drawing

void NotesGrid::DrawCell(CellRendererCommon& cell)
{
    const Row& row = rows[cell.row];
    if (cell.column == PreviewColumn) {
        DrawPreview(cell, row);
        return;
    }
    cell.SetFont(Preferences::GetInstance()->NoteFontSize);
    const std::string text = GetNoteText(*frame.GetSessionState(), row.target);
    if (!text.empty() || kind == Kind::Frames) {
        cell.DrawWrappedText(text, 8, 2);
        return;
    }
    const char* const hint =
        IsSequence(row) ? "Movie notes not available for sequences..." : "Type note here...";
    cell.DrawWrappedText(FromWx(Translated(hint)), 8, 2, wxColour(128, 128, 128));
}

void NotesGrid::DrawPreview(CellRendererCommon& cell, const Row& row)
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    const auto [movie, number] = row.target;
    std::string picture, label;
    if (kind == Kind::Frames) {
        picture = state->GetDisplayStore()->GetFrameMarker(movie, number).thumbnailPath;
        label = FormatText("Frame:%d", (row.sequenceFrame >= 0 ? row.sequenceFrame : number) + 1);
    } else if (const LockedEntry entry = state->playList.GetLockedEntry(movie)) {
        picture = GetThumbnailPath(state->playList, *entry);
        label = entry->GetNameWithoutMediaExtension() + GetFolderToTellApart(state->playList, *entry);
    }
    const wxRect box(4, 4, 200, 108);
    cell.DrawPicture(frame.GetThumbnails().GetOrPlaceholder(picture, cell.GetPixelSize(box.GetSize())), box);
    cell.SetFont(10);
    cell.DrawName(label, 4, box.height + 8);
    if (kind == Kind::Frames && MayDelete(row.target))
        cell.DrawLinkText(FromWx(Translated("Delete")), 4, box.height + 25, *wxBLACK, DeleteLink);
    if (cell.row == eyeRow)
        cell.DrawBitmap(ResourceBase::BitmapFromResource("../Images/eye_black_small.png"),
                        cell.GetWidth() - 24, box.height + 25);
}

// -- Editing

void NotesGrid::OnCellClick(int row, int column)
{
    if (column == NoteColumn)
        BeginEdit(row);
}

bool NotesGrid::HasNote(int row) const
{
    return row >= 0 && row < GetRowCount() && !IsSequence(rows[row]);
}

void NotesGrid::BeginEdit(int row)
{
    if (!HasNote(row))
        return;
    const std::string text = GetNoteText(*frame.GetSessionState(), rows[row].target);
    edit.reset();
    wxFont font = GetFont();
    font.SetPointSize(Preferences::GetInstance()->NoteFontSize);
    editor->SetFont(font);
    editor->ShowText(text);
    edit = Edit{row, text};
    ScrollRowIntoView(row);
    editor->Show();
    editor->SetInsertionPointEnd();
    editor->ShowPosition(editor->GetLastPosition());
    editor->SetFocus();
}

/// The editor is cut to the part of its cell that is in sight. Hiding it would end the edit.
void NotesGrid::OnCellsMoved()
{
    if (!edit)
        return;
    const wxRect cell = GetCellRect(edit->row, NoteColumn);
    const wxRect inSight = cell.Intersect(GetRowsArea());
    const bool hasRoom = inSight.height >= 2 * editor->GetCharHeight() || inSight == cell;
    editor->SetSize(hasRoom ? inSight : wxRect(wxPoint(cell.x, -2 * cell.height), cell.GetSize()));
}

void NotesGrid::OnEditorKey(wxKeyEvent& event)
{
    const int key = event.GetKeyCode();
    if (!edit || (key != WXK_ESCAPE && key != WXK_TAB)) {
        event.Skip();
        return;
    }
    if (key == WXK_ESCAPE)
        StoreNoteText(*frame.GetSessionState(), rows[edit->row].target, edit->textBefore);
    FinishEditByKey();
}

void NotesGrid::FinishEditByKey()
{
    EndEdit();
    SetFocus();
    ShowCurrentRow();
}

/// The list must not move under the pointer that has just pressed on another row.
void NotesGrid::LeaveEditor()
{
    EndEdit();
    CallAfter([this] {
        if (!HasFocus())
            ShowCurrentRow();
    });
}

void NotesGrid::EndEdit()
{
    if (!edit)
        return;
    edit.reset();
    editor->Hide();
    notesChanged();
}

// -- Deleting

/// Whoever may not draw may not delete drawings either.
bool NotesGrid::MayDelete(const NoteTarget& target) const
{
    SessionState& state = *frame.GetSessionState();
    return frame.MayDraw() || !state.GetDisplayStore()->HasEntriesAt(target.movie, target.frame) ||
           !GetNoteText(state, target).empty();
}

void NotesGrid::OnRegionClick(const CellClickRegion& region)
{
    CallAfter([this, target = rows[region.row].target] { AskToDelete(target); });
}

void NotesGrid::AskToDelete(const NoteTarget& target)
{
    const std::shared_ptr<SessionController> controller = frame.GetSessionController();
    SessionState& state = *controller->GetState();
    const auto hasDrawings = [&] {
        return state.GetDisplayStore()->HasEntriesAt(target.movie, target.frame);
    };
    const Deleting what = AskWhatToDelete(wxGetTopLevelParent(this), !GetNoteText(state, target).empty(),
                                          hasDrawings() && frame.MayDraw());
    if (what == Deleting::Nothing)
        return;
    StoreNoteText(state, target, "");
    // The others have gone on while the question stood.
    if (what == Deleting::NoteAndDrawings && frame.MayDraw())
        controller->GetOperations().ClearFrame(target.movie, target.frame);
    if (!hasDrawings())
        state.RemoveFrameMarker(target.movie, target.frame);
    notesChanged();
}
