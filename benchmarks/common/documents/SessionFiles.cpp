/*
 * Builds a session in memory, then measures how long it takes to become XML and how long that text
 * takes to be read again. The reading uses the document of the last writing run.
 */
#include "benchmarks/Figure.h"
#include "common/annotations/LineDisplayEntry.h"
#include "common/documents/SessionFile.h"
#include "common/session/MovieAnnotations.h"
#include "common/session/SessionSnapshot.h"

#include <cmath>

/// A long review: 1,000 items with 100,000 points of strokes.
int main()
{
    SessionSnapshot session;
    for (uint32_t index = 0; index < 1000; ++index) {
        MovieListEntry movie;
        movie.movieIndex = MovieIndex::FromNumber(index);
        movie.SetFullPath("/films/shot_" + std::to_string(index) + ".mov");
        movie.hash = std::string(40, 'a');
        session.movies.push_back(movie);
        auto line = std::make_unique<LineDisplayEntry>("me", 0.5f, 0.5f, 0xffffffff, 2.0f);
        // The stroke's first point comes from its constructor, so 99 more make 100.
        for (int point = 0; point < 99; ++point)
            line->AddPoint({std::sin(point * 0.1f), std::cos(point * 0.1f), 0.7f}, false);
        session.annotations.AddEntry(MovieIndex::FromNumber(index), 1, std::move(line));
    }
    std::string document;
    PrintAtMost("documents.write-session", BestMilliseconds(5, [&] { document = WriteSessionXml(session); }),
                "ms", 1000);
    const SessionFileReader reader{"me", nullptr, nullptr};
    size_t items = 0;
    PrintAtMost("documents.read-session",
                BestMilliseconds(5, [&] { items = reader.Read(document).items.size(); }), "ms", 1000);
    // Fails the program if the last reading didn't find all items, as its time would then mean
    // nothing.
    return items == 1000 ? 0 : 1;
}
