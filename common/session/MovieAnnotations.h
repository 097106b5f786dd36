#pragma once

#include "common/annotations/DisplayStore.h"
#include "common/annotations/FrameMarker.h"
#include "common/annotations/IDisplayEntry.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

/// The notes and drawings that an item brings along, by frame, until it has its number. Whoever puts them
/// into the session takes them out of here.
struct MovieAnnotations {
    std::map<int, FrameMarker> markers;
    std::map<int, std::vector<std::unique_ptr<IDisplayEntry>>> drawings;
    /// Of all drawings of the session file, also those that the session has already.
    std::set<std::string> savedIds;
    std::set<int> notesAfterDrawings; ///< the frames whose drawings were there before their note
    std::optional<std::string> notes; ///< on the item as a whole
};

void CopyAnnotations(const MovieAnnotations& annotations, MovieIndex movie, DisplayStore& store);
