#pragma once

#include "common/foundations/Guarded.h"

#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

/// Where this computer has the folders of the others, and those of a saved session: whoever works from home
/// has a copy of the shared disk, and the disk itself may be "/mnt/films" here and "P:" there. Known from the
/// files that were found, and only good for looking there: what has a film's name may still be another
/// version of it.
///
/// Any thread.
class FoldersHere
{
public:
    /// The same file lies there and here. The folder there of which this tells something new.
    std::optional<std::string> Learn(const std::string& there, const std::string& here);
    /// Where that file may be here. A folder may have several copies: a single film of it was mailed before
    /// the disk with all of them came.
    std::vector<std::string> Find(const std::string& there) const;

private:
    mutable Guarded<std::set<std::pair<std::string, std::string>>>
        folders; ///< those there and here; below them the names are the same
};
