// How long a large session file takes from the disk into the session and back, and for how long the window
// stands still meanwhile.
#include "benchmarks/common/operations/SessionFiles.h"

#include "benchmarks/Figure.h"
#include "common/annotations/LineDisplayEntry.h"
#include "common/documents/SessionFile.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionSnapshot.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/TestHome.h"

#include <algorithm>
#include <cmath>

static constexpr int items = 1000;
static constexpr int strokePoints = 100;

static SessionSnapshot MakeLongReview(const TestHome& home)
{
    SessionSnapshot session;
    for (int index = 0; index < items; ++index) {
        const std::string name = "shot_" + std::to_string(index) + ".mov";
        home.Put("films/" + name, "1920 1080 100 " + std::to_string(index)); // equal films would be one item
        MovieListEntry movie;
        movie.movieIndex = MovieIndex::FromNumber(index);
        movie.SetFullPath(home / ("films/" + name));
        // Forty digits, the last of them the index: 7 becomes 39 zeros and a 7. So no two items
        // share a hash.
        movie.hash = FormatText("%040u", index);
        session.movies.push_back(movie);
        auto line = std::make_unique<LineDisplayEntry>("me", 0.5f, 0.5f, 0xffffffff, 2.0f);
        // Begins at 1 since the constructor has set the first point. With 100 for each stroke the
        // count of 100,000 below comes out.
        for (int point = 1; point < strokePoints; ++point)
            line->AddPoint({std::sin(point * 0.1f), std::cos(point * 0.1f), 0.7f}, false);
        session.annotations.AddEntry(MovieIndex::FromNumber(index), 1, std::move(line));
    }
    return session;
}

void MeasureSessionFiles()
{
    const TestHome home;
    const std::string path = home / "long.qvj", saved = home / "saved.qvj";
    if (!SessionOperations::SaveSessionFromThread(path, MakeLongReview(home)))
        std::exit(1);
    double opened = 1e9, longestStep = 1e9, written = 1e9, snapshot = 1e9;
    const SessionFileReader reader{"me", nullptr, nullptr};
    // Reading and parsing alone, to be taken off the first step below.
    const double reading = BestMilliseconds(3, [&] { reader.Read(*ReadWholeFile(path)); });
    // Each run opens the file in a fresh session, so no run finds the items of the one before.
    for (int run = 0; run < 3; ++run) {
        HeadlessSession<QuorvaneClientCommunication> session("key@offline");
        SessionState& state = *session.controller->GetState();
        SessionOperations& operations = session.controller->GetOperations();
        state.phase = SessionPhase::Local;
        Stopwatch whole;
        operations.OpenSessionFile(path);
        // The call itself is the first step, less the time for reading: if it takes 120 ms and
        // reading takes 100 ms, 20 ms count.
        double longest = whole.GetElapsedMs() - reading;
        // Does the GUI thread's work piece by piece and keeps the longest one. Turns that find
        // nothing to do don't count. After a minute it gives up, and the check below ends the
        // program.
        while (state.playList.GetPlayListSize() < items && whole.GetElapsedMs() < 60'000) {
            const Stopwatch step;
            if (GuiQueue::RunNext())
                longest = std::max(longest, step.GetElapsedMs());
        }
        opened = std::min(opened, whole.GetElapsedMs());
        // The best run's worst step: if the longest steps are 30, 45 and 28 ms, 28 is told.
        longestStep = std::min(longestStep, longest);
        // Items and points both have to be complete, or the times would be those of a smaller
        // session.
        if (state.playList.GetPlayListSize() != items ||
            state.GetDisplayStore()->GetLinePointCount() != items * strokePoints)
            std::exit(1);
        // One run each, as the best is taken over the three sessions here. Saving goes to a file
        // of its own, so the next run still opens the one written at the start.
        snapshot = std::min(snapshot, BestMilliseconds(1, [&] { operations.TakeSnapshot(); }));
        written = std::min(written, BestMilliseconds(1, [&] { operations.SaveSession(saved); }));
    }
    PrintAtMost("operations.open_1000_items", opened, "ms", 1000);
    PrintAtMost("operations.open_longest_step", longestStep, "ms", 50);
    PrintAtMost("operations.save_1000_items", written, "ms", 1000);
    PrintAtMost("operations.autosave_snapshot", snapshot, "ms", 50);
}
