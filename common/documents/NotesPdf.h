// The notes of a whole session as a PDF: those on the session, then item by item in play order.
#pragma once

#include <functional>
#include <string>

class SessionState;
struct DrawingCamera;
struct MovieListEntry;

/// The file with the picture of one view of a frame; empty when there is none.
using FindFrameImage =
    std::function<std::string(const MovieListEntry& entry, int frame, const DrawingCamera& camera)>;

/// With `findImage`, each note stands below the pictures of its frame. False when the file was not written.
/// GUI thread, or another one that it waits for (DiskWait.h).
bool WriteNotesPdf(SessionState& state, const std::string& path, const FindFrameImage& findImage = {});
