#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/JobQueue.h"

#include <set>
#include <vector>

class MediaLocator;
class SessionController;
struct FramesSize;
struct MediaContent;
struct MovieListEntry;

/// Some films keep their fingerprint with a new sound mix, or with new pictures. A worker reads all of such a
/// file as soon as that matters: it was written anew or uploaded, the others have told the hash of the whole,
/// or another item has the same fingerprint. Everybody is told who has what. When this user has added a film
/// under another name that was missing here, the missing item takes the file.
///
/// An image sequence has the fingerprint of its first frame, and keeps it when only later ones are rendered
/// again. The size of all its frames tells that, as soon as it is shown.
class WholeFileComparison
{
public:
    WholeFileComparison(SessionController& controller, MediaLocator& locator)
        : controller(controller), locator(locator)
    {
    }

    void Compare(MovieIndex movie); ///< any thread
    /// The same, but what lies where the others have it can wait until it is shown: with many films on a
    /// shared disk, everybody would read all of them.
    void CompareWhenSeen(MovieIndex movie);
    /// Of an image sequence that this user has found to be rendered again or to have become longer. Everybody
    /// is told their size as soon as it holds still.
    void CompareBroughtFrames(MovieIndex movie);
    void CompareWithJoined(const std::vector<MovieIndex>& joined); ///< them, and what begins like them

private:
    void ReadWhole(MovieIndex movie);
    void TakeWholeContent(const MovieListEntry& read, const MediaContent& content);
    void CompareFrames(const MovieListEntry& item);
    void TakeFrames(const MovieListEntry& measured, const FramesSize& frames, bool areAllThere);
    void TellFrames(const MovieListEntry& item);
    void GiveAddedFile(MovieIndex movie);
    void RemoveAddedTwin(const MovieListEntry& twin, const MovieListEntry& found);

    SessionController& controller;
    MediaLocator& locator;
    /// The serials of what this user has added, but for what a session file has brought: its items stay
    /// apart.
    Guarded<std::set<int>> addedByHand;
    Guarded<std::set<MovieIndex>> waiting; ///< for a job: one is enough, however often it is asked for
    JobQueue jobs{1};                      ///< ends first
};
