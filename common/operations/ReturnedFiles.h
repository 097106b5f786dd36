#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Timing.h"
#include "common/session/MovieListEntry.h"

#include <deque>
#include <string>
#include <vector>

class MediaLocator;
class SessionController;

/// Looks for missing files where they are known to be or to have been. Disks that were away may be back,
/// films that were deleted be rendered again, and what others have added lie on a disk that everybody shares:
/// they count on it as missing here until they are told. GUI thread.
class ReturnedFiles
{
public:
    ReturnedFiles(SessionController& controller, MediaLocator& locator);

    /// On a worker; the items take what is there. Others' boards and scans wait until they are shown, but
    /// nobody is told that they are missing.
    void Take(const std::vector<MovieIndex>& movies, bool areShown = false);
    /// What is missing lay beside a file that has another place here, and probably lies beside it here, too:
    /// nobody should have to show or locate each film of a copied folder.
    void TakeBeside(const std::string& knownPlace, const std::string& path);

private:
    void LookAtKnownPlace();
    void LookFromAfar(MovieIndex movie);

    SessionController& controller;
    MediaLocator& locator;
    Guarded<std::deque<MovieIndex>> awaited;    ///< their known places are still to be looked at
    Guarded<std::vector<MovieListEntry>> found; ///< what was there
    Stopwatch sinceLast;                        ///< the worker's
    PostedCall take;
    JobQueue looking{1}; ///< ends first
};
