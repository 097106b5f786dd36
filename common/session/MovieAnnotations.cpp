#include "common/session/MovieAnnotations.h"

void CopyAnnotations(const MovieAnnotations& annotations, MovieIndex movie, DisplayStore& store)
{
    const auto addNotes = [&](bool areDrawingsThere) {
        for (const auto& [frame, marker] : annotations.markers)
            if (annotations.notesAfterDrawings.contains(frame) == areDrawingsThere)
                store.AppendFrameNote(movie, frame, marker);
    };
    addNotes(false);
    if (annotations.notes)
        store.AppendMovieNote(movie, FrameMarker("", *annotations.notes, "Label"));
    for (const auto& [frame, drawings] : annotations.drawings)
        for (const std::unique_ptr<IDisplayEntry>& drawing : drawings)
            store.AddEntry(movie, frame, drawing->Clone());
    addNotes(true);
}
