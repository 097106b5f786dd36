#include "common/session/SessionNotes.h"

#include "common/session/SessionState.h"

#include <string>

bool HasItemsOrNote(SessionState& state)
{
    return state.playList.GetPlayListSize() > 0 || state.playList.HasPendingEntries() ||
           !state.GetDisplayStore()->GetSessionMarker().text.empty();
}

std::string ListNotes(SessionState& state, MovieIndex movie)
{
    const LockedStore store = state.GetDisplayStore();
    std::string list = store->GetMovieMarkerText(movie);
    if (!list.empty())
        list += "\n\n";
    for (const int frame : store->GetMarkedFrames(movie))
        if (const std::string text = store->GetFrameMarkerText(movie, frame); !text.empty())
            list += "Frame:" + std::to_string(frame + 1) + "\n" + text + "\n\n";
    return list;
}
