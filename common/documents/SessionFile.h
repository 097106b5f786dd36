// Session files (.qvj): a whole review as XML. Written from a snapshot, on any thread; read into records that
// somebody else applies to the session.
#pragma once

#include "common/annotations/IDisplayEntry.h"
#include "common/annotations/MovieIndex.h"
#include "common/documents/SessionFileContent.h"

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <string_view>

struct SessionSnapshot;

/// The document. Drawings of the items in `withoutDrawings` are left out; their notes are not.
std::string WriteSessionXml(const SessionSnapshot& snapshot, bool indented = true,
                            const std::set<MovieIndex>& withoutDrawings = {});

/// What reading needs to know of the session that the file will be added to.
struct SessionFileReader {
    std::string author; ///< the user id that notes and drawings get
    /// What the session lacks of a drawing; null when it has it already.
    std::function<std::unique_ptr<IDisplayEntry>(std::unique_ptr<IDisplayEntry>)> takeMissingPart;
    std::function<std::string()> newThumbnailPath; ///< where the next picture of a note is stored

    /// The current version, and the older one without a namespace. Never throws; what is wrong is logged.
    SessionFileContent Read(std::string_view document) const;
};
