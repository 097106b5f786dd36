// A large session: 10,000 items in 50 groups, 500,000 line points in 10,000 strokes. Everything that a person
// triggers stays below 10 ms.
#include "benchmarks/Figure.h"
#include "common/annotations/LineDisplayEntry.h"
#include "common/session/Reorder.h"
#include "common/session/SessionState.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <random>

namespace
{

constexpr int items = 10000;
constexpr int groupCount = 50;
constexpr int pointsPerStroke = 50;
constexpr double limit = 10;

// Forty characters that end in the number: 123 gives 37 times 'a' and "123". Different numbers
// give different hashes.
std::string MakeHash(int number)
{
    std::string hash(40, 'a');
    const std::string digits = std::to_string(number);
    return hash.replace(40 - digits.size(), digits.size(), digits);
}

std::string MakeName(int number)
{
    // 7919 and 10,000 have no common factor, so the first 10,000 numbers get different names in a
    // mixed order: 0, 7919, 5838 and so on. That gives SortByName something to do. Number 10,000
    // has the name of item 0 again, but another hash.
    return "sequence_020_shot_" + std::to_string(number * 7919 % items) + "_comp_v003.mov";
}

/// Registered by this client, as a session file or a folder adds them.
void AddItems(SessionState& state, int first, int count)
{
    std::vector<MovieListEntry> entries(count);
    std::vector<NewMovieRecord> records;
    for (int number = 0; number < count; ++number) {
        MovieListEntry& entry = entries[number];
        entry.SetFullPath("/projects/film/020/" + MakeName(first + number));
        entry.hash = MakeHash(first + number);
        // Gives each entry a list of some size, so that copying entries costs something here, too.
        entry.frameTimes = std::vector<int64_t>(500);
        entry.transferAccount->url = URL("sftp://artist@media.example.com/film/" + entry.fileName);
        // The serial is what ties a record to its pending entry. The file name is there since
        // SetFullPath has run.
        records.push_back(
            {entry.registrationSerial, entry.fileName, entry.hash, MovieIndex::FromNumber(first + number)});
    }
    // The entries have to be pending before the records come, as RegisterPendingMovies goes by
    // their serials.
    for (const MovieListEntry& entry : entries)
        state.playList.AddPendingEntry(entry);
    // Taken before the registration, so the new items can be put behind the old ones. SetPlayList
    // gets the whole order, not only what is new.
    std::vector<MovieIndex> order = state.playList.GetPlayList();
    const RegistrationResult result = state.playList.RegisterPendingMovies(records);
    order.insert(order.end(), result.movieIndexes.begin(), result.movieIndexes.end());
    state.playList.SetPlayList(order);
}

void Group(SessionState& state)
{
    for (int group = 0; group < groupCount; ++group) {
        std::vector<MovieIndex> members(items / groupCount);
        // Each group has 200 items that follow each other: group 3 gets 600 to 799.
        int number = group * items / groupCount;
        for (MovieIndex& member : members)
            member = MovieIndex::FromNumber(number++);
        const std::string name = "Group " + std::to_string(group);
        state.playList.AddGroup(name);
        state.playList.SetGroupMovies(name, members);
    }
}

// Adds a stroke of 50 points, the first from the constructor, and makes it undoable. The reference
// is to the entry in the session, not to a copy.
const IDisplayEntry& Draw(SessionState& state, MovieIndex movieIndex, int frame)
{
    auto line =
        std::make_unique<LineDisplayEntry>("artist@conference.example.com", 0.f, 0.f, 0xFFFFFFFF, 2.f);
    for (int point = 1; point < pointsPerStroke; ++point)
        line->AddPoint({point * 0.01f, 0.5f, 1}, true);
    const IDisplayEntry& entry = state.AddDisplayEntry(movieIndex, frame, std::move(line));
    state.PushUndoRecord(entry);
    return entry;
}

void Measure(const char* name, const std::function<void()>& work)
{
    PrintAtMost((std::string("session.") + name).c_str(), BestMilliseconds(20, work), "ms", limit);
}

/// A copy of the whole session mostly waits for memory, and that takes twice as long while other programs use
/// it, too. So it is judged beside a plain copy of as much, which is made before and after it.
void MeasureSnapshot(SessionState& state)
{
    // Each text has memory of its own, 37.5 MB in all, so a copy has to make 150,000 of them.
    std::vector<std::string> texts(150000, std::string(250, 'a'));
    std::shuffle(texts.begin(), texts.end(), std::mt19937()); // spread over the memory as the session is
    const auto copyTexts = [&] { std::vector<std::string> copy(texts); };
    std::vector<double> ratios;
    for (int turn = 0; turn < 31; ++turn) {
        const double before = BestMilliseconds(1, copyTexts);
        const double taken = BestMilliseconds(1, [&] { state.TakeSnapshot({}); });
        // The time is divided by the mean of the two copies around it: 60 ms between copies of 25
        // and 35 ms give 2. If the machine is slower for a while, both sides of the division grow.
        ratios.push_back(2 * taken / (before + BestMilliseconds(1, copyTexts)));
    }
    // The median, number 15 of 0 to 15 and on to 30, isn't moved by a few turns that were
    // disturbed.
    std::ranges::nth_element(ratios, ratios.begin() + ratios.size() / 2);
    PrintAtMost("session.snapshot", ratios[ratios.size() / 2], "plain copies", 3);
}

} // namespace

int main()
{
    SessionState state;
    AddItems(state, 0, items);
    Group(state);
    state.currentMovieIndex = 0;
    // Stroke 5 goes to item 0 on frame 1, stroke 7 to item 7 on the same frame number. Item 0 so
    // gets one stroke on each of the frames 0 to 1999.
    for (int stroke = 0; stroke < items; ++stroke) // on 2,000 frames of the first item, the rest elsewhere
        Draw(state, MovieIndex::FromNumber(stroke % 5 == 0 ? 0 : stroke), stroke / 5);
    OrderedMovieList& list = state.playList;

    // The number of the next new item. The 20 runs of add_item bring it to 10,020, and the 20 runs
    // of remove_item take the same items away again, the newest first.
    int next = items;
    Measure("add_item", [&] { AddItems(state, next++, 1); });
    Measure("find_by_index", [&] { list.GetEntry(items - 1); });
    Measure("find_by_hash", [&] { list.ContainsHash(MakeHash(items - 1)); });
    Measure("find_by_name", [&] { list.FindMovieIndexesByName(MakeName(items - 1)); });
    // Asks without the user name that AddItems has put into the URLs.
    Measure("find_by_url",
            [&] { list.FindMovieIndexByUrl("sftp://media.example.com/film/" + MakeName(items - 1)); });
    Measure("filter", [&] { list.FilterMovieIndexes("shot_99", ""); });
    const std::vector<MovieIndex> order = list.GetPlayList();
    const std::vector<MovieIndex> half(order.begin(), order.begin() + order.size() / 2);
    Measure("reorder", [&] { list.SetPlayListOrder(MoveTogether(list.GetPlayList(), half, items)); });
    // The direction turns with each run, since a list that is in order already could be sorted
    // faster. The lambda is mutable to remember it from one run to the next.
    Measure("sort_by_name", [&, ascending = false]() mutable { list.SortByName(ascending = !ascending); });
    Measure("sort_by_status", [&, larger = false]() mutable { list.SortByStatus(larger = !larger, 7); });
    Measure("receive_order", [&, forward = true]() mutable {
        std::vector<MovieIndex> received = order;
        // Every second run swaps the first and the last item, so the order received isn't the one
        // that the list has from the run before.
        if ((forward = !forward))
            std::swap(received.front(), received.back());
        list.SetPlayList(received);
    });
    // Adds the group and removes it again, so each run starts with the same groups.
    Measure("group", [&] {
        list.AddGroup("All");
        list.SetGroupMovies("All", order);
        list.GetGroupMovieIndexes("All", true);
        list.GetNextMovieIndexInGroup(items - 1, true, "All");
        list.RemoveGroup("All");
    });
    Measure("remove_item", [&] {
        list.RemoveMovieFromAllGroups(MovieIndex::FromNumber(--next));
        list.RemoveMovies({MovieIndex::FromNumber(next)});
        state.RemoveMovieAnnotations(MovieIndex::FromNumber(next));
    });
    Measure("next_annotated_frame", [&] { state.GetDisplayStore()->NextAnnotatedFrame(0, 1000); });
    Measure("annotated_frames", [&] { state.GetDisplayStore()->GetAnnotatedFrames(0); });
    SequenceParts sequence;
    for (const MovieIndex movieIndex : order)
        sequence.parts.push_back({movieIndex, 500, 0});
    state.sequence.Set(sequence);
    Measure("next_frame_of_sequence", [&] { state.NextSequenceAnnotatedFrame(1000); });
    Measure("draw_undo_redo", [&] {
        // The place is copied out of the entry, because the reference from Draw need not outlive
        // Undo. Redo brings the stroke back, so each run leaves one more in the session.
        const FrameIdentifier place = Draw(state, 0, 3).place;
        state.Undo(place);
        state.Redo(place);
    });
    Measure("rebuild_changed_frames", [&] { state.RebuildChangedFrames(); });
    MeasureSnapshot(state);
}
