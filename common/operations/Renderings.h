#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/foundations/JobQueue.h"

#include <string>
#include <vector>

class MediaLocator;
class SessionController;
struct MovieListEntry;

/// Films that are rendered again to their places. Everybody knows them by their fingerprints, so whoever sees
/// new pictures first tells of them, and what names a film by its former fingerprint, a link or a sequence,
/// is made to follow. GUI thread, where a comment does not say otherwise.
class Renderings
{
public:
    Renderings(SessionController& controller, MediaLocator& locator)
        : controller(controller), locator(locator)
    {
    }

    void Notice(); ///< those since anybody has looked at the files; looks on a worker
    /// The same at once, before the files are sent to the others. What is still being written stays as it is.
    /// Whoever has only a former one gets the new one from where the others have it. Any thread.
    void TakeNew(const std::vector<MovieIndex>& movies);
    /// Looks for those of what is open, the compared item included, on a worker.
    void TakeShown();
    /// A colleague has told that there is more beside the item's file: it may be of another kind now.
    void LookAtFileAgain(MovieIndex movie);
    /// Everybody's media was rendered again to that place: once the item takes what lies there, everybody has
    /// it.
    void Expect(MovieIndex movie, const std::string& path);
    /// A colleague has told that the item's media is another now. The file here may be it, or lie elsewhere.
    /// If there is none, the former one stays, and everybody can see that.
    void Follow(MovieIndex movie);

    /// The others hear of new ones. `former`: the items before. Of a long sequence many films may be new, and
    /// it gets one name for all of them.
    void Tell(const std::vector<MovieListEntry>& former);
    /// This user is told to lack what a colleague has. It is fetched if it lies on a server.
    void TellOthersHaveNew(MovieIndex movie);

private:
    void TellContent(const MovieListEntry& former);

    SessionController& controller;
    MediaLocator& locator;
    JobQueue single{2}, together{2}; ///< they end first
};
