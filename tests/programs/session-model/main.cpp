// session-model FOLDER
// Fills a session from the files of a folder, groups, reorders, annotates, undoes and saves, and prints what
// the session holds after each step.
#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/Files.h"
#include "common/session/Reorder.h"
#include "common/session/SessionState.h"
#include "tests/support/StoredItem.h"

#include <algorithm>
#include <cstdio>

namespace
{

/// As the server would number them.
void AddFolder(SessionState& state, const std::string& folder)
{
    std::vector<MovieListEntry> entries;
    std::vector<NewMovieRecord> records;
    std::vector<std::string> paths = ListDirectory(folder);
    // The numbers are given in the order of the paths, so the same folder gives the same output
    // each time.
    std::sort(paths.begin(), paths.end());
    for (const std::string& path : paths) {
        if (!IsReadable(path))
            continue;
        // The reference holds only until the next emplace_back, which may move the vector's
        // content. It is not used beyond this round.
        MovieListEntry& entry = entries.emplace_back();
        entry.SetFullPath(path);
        // Needs the path from the line above, and has to come before the record, which takes the
        // hash over.
        entry.ComputeHash();
        records.push_back({entry.registrationSerial, entry.fileName, entry.hash, state.nextMovieIndex});
        // Moves on only for a readable file, so the numbers have no gaps.
        state.nextMovieIndex = state.nextMovieIndex.Next();
    }
    // The entries wait in the playlist first, and then the records give them their indexes. The
    // indexes that come back become the list to play.
    for (const MovieListEntry& entry : entries)
        state.playList.AddPendingEntry(entry);
    state.playList.SetPlayList(state.playList.RegisterPendingMovies(records).movieIndexes);
}

void PrintItems(SessionState& state)
{
    for (const MovieIndex movieIndex : state.playList.GetPlayList()) {
        const MovieListEntry& entry = state.playList.GetEntry(movieIndex);
        std::printf("  %3d  %-30s %s", movieIndex.ToNumber(), entry.GetDisplayName().c_str(),
                    entry.hash.substr(0, 8).c_str());
        for (const PlaylistGroup& group : state.playList.GetGroups())
            if (state.playList.IsMovieInGroup(group.name, movieIndex))
                std::printf("  [%s]", group.name.c_str());
        const LockedStore store = state.GetDisplayStore();
        for (const DisplayStore::ContentItem& item : store->GetFramesWithContent(movieIndex)) {
            const bool isNote = item.kind == DisplayStore::ContentItem::Marker;
            const size_t drawings = store->GetFrameEntries(movieIndex, item.frame).size();
            // A frame with a marker shows its text, or nothing if that is empty. Any other frame
            // shows how many entries it has.
            if (!isNote)
                std::printf("  frame %d: %zu drawings", item.frame, drawings);
            else if (const std::string text = store->GetFrameMarkerText(movieIndex, item.frame);
                     !text.empty())
                std::printf("  frame %d: \"%s\"", item.frame, text.c_str());
        }
        std::printf("\n");
    }
}

void Print(SessionState& state, const char* step)
{
    std::printf("%s\n", step);
    PrintItems(state);
    const std::string unsaved = state.NeedsSaving() ? "yes" : "no";
    std::printf("  %d items, %d groups, %zu changed frames, unsaved changes: %s\n\n",
                state.playList.GetPlayListSize(), state.playList.GetGroupCount(), state.changedFrames.size(),
                unsaved.c_str());
}

void Draw(SessionState& state, MovieIndex movieIndex, int frame, std::unique_ptr<IDisplayEntry> entry)
{
    // AddDisplayEntry gives the record for undoing what it did. It must be pushed, or Undo would
    // know nothing of this drawing.
    state.PushUndoRecord(state.AddDisplayEntry(movieIndex, frame, std::move(entry)));
}

} // namespace

int main(int argc, char** argv)
{
    SessionState state;
    if (argc == 2)
        AddFolder(state, argv[1]);
    // Catches a wrong number of arguments too, since the list is then still empty. With a single
    // file the first half would have no items.
    if (state.playList.GetPlayListSize() < 2) {
        std::fprintf(stderr, "usage: session-model FOLDER with at least two files\n");
        return 1;
    }
    Print(state, "Added");

    // A copy, which keeps the order of the paths whatever happens to the playlist afterwards.
    const std::vector<MovieIndex> order = state.playList.GetPlayList();
    state.playList.AddGroup("First half");
    // The division rounds down: of five items, two come into the group.
    state.playList.SetGroupMovies("First half", {order.begin(), order.begin() + order.size() / 2});
    Print(state, "Grouped");

    state.playList.SetPlayListOrder(MoveTogether(order, {order.back()}, 0));
    Print(state, "The last one moved to the front");

    // Taken from the old order: with a, b and c the playlist now begins with c, but this is a.
    const MovieIndex first = order.front();
    auto note = std::make_unique<TextDisplayEntry>("ann", QVBox2<float>{0.5f, 0.75f, 0.75f, 0.5f}, 0xFFFFFFFF,
                                                   0, "Too dark");
    auto arrow =
        std::make_unique<ArrowDisplayEntry>("ann", QVBox2<float>{0.6f, 0.7f, 0.2f, 0.2f}, 0xFF0000FF, 0);
    // Must be done before the calls of Draw: they move the pointers away, and note would be null.
    arrow->linkId = note->objectId;
    Draw(state, first, 12, std::move(note));
    Draw(state, first, 12, std::move(arrow));
    // Goes straight to the store and pushes no undo record, unlike the two drawings.
    state.GetDisplayStore()->AppendFrameNote(first, 40, {"ann", "Hold this longer", "Label"});
    Print(state, "Annotated");

    state.Undo({first, 12});
    Print(state, "One drawing undone");
    state.Redo({first, 12});
    Print(state, "And redone");

    // Taken while both drawings are on frame 12. The Undo that follows changes the state only, so
    // the two numbers in the last line differ if the snapshot has a store of its own.
    const SessionSnapshot snapshot = state.TakeSnapshot({});
    state.Undo({first, 12});
    std::printf("The snapshot keeps %zu drawings on frame 12, the session goes on with %zu\n",
                snapshot.annotations.GetFrameEntries(first, 12).size(),
                state.GetDisplayStore()->GetFrameEntries(first, 12).size());
}
