// Media and the notes on their frames, to and from editing programs (TimelineXml.h). No menu or
// link of the program leads here. GUI thread.
#pragma once

#include <string>

class SessionController;
class SessionState;

/// One clip for each annotated item that has a file. False when the file could not be written.
bool ExportTimelineXml(SessionState& state, const std::string& path);

/// Adds the file of each clip, with its markers as notes. True when an item was added; false also when a clip
/// has an empty path, which ends the import.
bool ImportTimelineXml(SessionController& controller, const std::string& path);
