#pragma once

#include "common/foundations/Guarded.h"

#include <map>
#include <optional>
#include <string>

/// Where this computer has the folders of the others, and those of a saved session: whoever works from home
/// has a copy of the shared disk, and the disk itself may be "/mnt/films" here and "P:" there. Known from the
/// files that were found, and only good for looking there: what has a film's name may still be another
/// version of it.
///
/// Any thread.
class FoldersHere
{
public:
    /// The same file lies there and here. The folder there of which this tells something new. The last copy
    /// of a folder counts: a single film may have been mailed before the disk with all of them came.
    std::optional<std::string> Learn(const std::string& there, const std::string& here);
    /// Where that file would be here; empty: nothing is known of its folder.
    std::string Find(const std::string& there);

private:
    Guarded<std::map<std::string, std::string>>
        folders; ///< by those there; below them the names are the same
};
