#pragma once

#include "common/annotations/MovieIndex.h"

#include <string>
#include <vector>

struct MovieListEntry;

enum class Tracker { ShotGrid, Ftrack };
/// Who wants something for which a log-in may be needed. The program asks for one only once, and takes the
/// keyboard from nobody.
enum class AskedBy { User, Program };

/// A production tracker whose media is in the session. Its browser adds itself to SessionServices. GUI
/// thread.
class ITrackerMedia
{
public:
    virtual ~ITrackerMedia() = default;

    virtual Tracker GetTracker() const = 0;
    virtual bool Owns(const MovieListEntry& entry) const = 0; ///< the item came from this tracker
    virtual void Fetch(MovieIndex movie, AskedBy who) = 0;    ///< its media, after a log-in if need be
    virtual void RefreshSession(bool askForLogin) = 0;        ///< addresses and texts of all its items
    virtual void Open(const std::string& kind, const std::vector<std::string>& ids) = 0; ///< from a URI
    virtual void ChooseForCompare(MovieIndex movie) = 0;
    /// The session ends, and the next one may be another client's: what is on its way joins neither.
    virtual void ForgetSession() {}
};
