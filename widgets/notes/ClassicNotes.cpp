#include "widgets/notes/ClassicNotes.h"

#include "common/operations/ShownFrames.h"
#include "common/session/SessionState.h"
#include "widgets/controls/MultiLineInput.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/session/SessionFrame.h"

#include <memory>

namespace
{

constexpr int longestNote = 0x40000;

} // namespace

ClassicNotes::ClassicNotes(wxWindow* parent, SessionFrame& frame) : wxNotebook(parent, 10173), frame(frame)
{
    AddText(FramePage, 10219, "Frame");
    AddText(MoviePage, 10229, "Movie");
    AddText(SessionPage, 10266, "Session");
    Bind(wxEVT_NOTEBOOK_PAGE_CHANGED, [this](wxBookCtrlEvent&) { EndEdit(); });
}

void ClassicNotes::AddText(Page page, int id, const char* label)
{
    auto* const text = texts[page] = new MultiLineInput(this, id, longestNote);
    AddPage(text, Translated(label));
    SetEditable(page, false);
    text->entered = [this] {
        EndEdit();
        SetFocus();
    };
    text->Bind(wxEVT_LEFT_DOWN, [this, page](wxMouseEvent& event) { event.Skip(BeginEdit(page)); });
    text->Bind(wxEVT_TEXT, [this, page, text](wxCommandEvent&) {
        if (edit && edit->page == page)
            StoreNoteText(*frame.GetSessionState(), edit->target, text->GetText());
    });
    focusLosses.emplace_back(*text, [this, page] {
        if (edit && edit->page == page)
            EndEdit();
    });
}

std::optional<NoteTarget> ClassicNotes::GetCurrentTarget(Page page) const
{
    if (page == SessionPage)
        return NoteTarget();
    const auto [movie, number] = GetFrameLookedAt(*frame.GetSessionController());
    if (!frame.GetSessionState()->playList.IsMovieIndexValid(movie))
        return std::nullopt;
    if (page == MoviePage)
        return NoteTarget{movie};
    if (!frame.IsMediaOpen() || number < 0)
        return std::nullopt;
    return NoteTarget{movie, number};
}

void ClassicNotes::UpdateClassicNotes()
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    if (edit && edit->page != SessionPage && state->playList.GetPlayListPosition(edit->target.movie) < 0)
        EndEdit();
    for (const Page page : {FramePage, MoviePage, SessionPage}) {
        if (edit && edit->page == page)
            continue;
        const std::optional<NoteTarget> target = GetCurrentTarget(page);
        const bool isBlank = !target || (page == FramePage && frame.GetPlaybackSpeed() != 0);
        texts[page]->ShowText(isBlank ? "" : GetNoteText(*state, *target));
    }
}

void ClassicNotes::ApplyNoteFontSize(int points)
{
    wxFont font = GetFont();
    font.SetPointSize(points);
    for (MultiLineInput* text : texts)
        text->SetFont(font);
}

void ClassicNotes::SetEditable(Page page, bool editable)
{
    texts[page]->SetEditable(editable);
    texts[page]->SetBackgroundColour(editable ? wxNullColour : GetGround(*this));
}

/// False when there is nothing that the note could be about.
bool ClassicNotes::BeginEdit(Page page)
{
    if (edit && edit->page == page)
        return true;
    EndEdit();
    const std::optional<NoteTarget> target = GetCurrentTarget(page);
    if (!target || !frame.GetSessionState()->IsSessionActive())
        return false;
    texts[page]->ShowText(GetNoteText(*frame.GetSessionState(), *target));
    edit = Edit{page, *target};
    SetEditable(page, true);
    frame.DisableKeyShortcuts();
    return true;
}

void ClassicNotes::EndEdit()
{
    if (!edit)
        return;
    SetEditable(edit->page, false);
    edit.reset();
    frame.EnableKeyShortcuts();
    UpdateClassicNotes();
    frame.OnSessionChange(SessionChange::Drawings);
}
