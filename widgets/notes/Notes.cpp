#include "widgets/notes/Notes.h"

#include "common/session/SessionState.h"

std::string GetNoteText(SessionState& state, const NoteTarget& target)
{
    const LockedStore store = state.GetDisplayStore();
    if (target.movie == MovieIndex_Invalid)
        return store->GetSessionMarker().text;
    return target.frame < 0 ? store->GetMovieMarkerText(target.movie)
                            : store->GetFrameMarkerText(target.movie, target.frame);
}

void StoreNoteText(SessionState& state, const NoteTarget& target, const std::string& text)
{
    const bool isOfSession = target.movie == MovieIndex_Invalid;
    const char* const category = isOfSession ? "LabelSession" : target.frame < 0 ? "LabelMovie" : "Label";
    const FrameMarker note(state.ownUserId.Copy(), text, category);
    if (note.text == GetNoteText(state, target) ||
        (!isOfSession && state.playList.GetPlayListPosition(target.movie) < 0))
        return;
    const LockedStore store = state.GetDisplayStore();
    if (isOfSession) {
        store->SetSessionMarker(note);
    } else if (target.frame < 0) {
        store->SetMovieMarker(target.movie, note);
    } else {
        const bool exists = store->HasFrameMarker(target.movie, target.frame);
        FrameMarker marker = exists ? store->GetFrameMarker(target.movie, target.frame) : note;
        marker.text = note.text;
        store->SetFrameMarker(target.movie, target.frame, marker);
    }
}
