// Where the things go that leave a session: one folder for each session, in the user's folder for drawings.
// Nothing that is there is ever overwritten, but for what scripts get. Every path is empty when the folder
// cannot be made. GUI thread, or another one that it waits for (DiskWait.h).
#pragma once

#include <string>

class SessionState;
struct DrawingCamera;
struct MovieListEntry;

/// "2024-05-03-KEY", made at the first call with `create`; empty before that.
std::string GetExportFolder(SessionState& state, bool create);

/// "clip_mov.00012.jpg", then "clip_mov.00012(2).jpg"; the ending follows the preference SaveFormat. Of two
/// items with one file name each also has its folder, "clip_mov_(v001).00012.jpg", and a view of 360-degree
/// media its angles.
std::string MakeSavedFrameFileName(SessionState& state, const MovieListEntry& entry, int frame,
                                   const DrawingCamera& camera);
/// The newest picture that was saved of this view of the frame, never that of another item or view with the
/// same name. Empty when there is none.
std::string FindSavedFrameFile(SessionState& state, const MovieListEntry& entry, int frame,
                               const DrawingCamera& camera);

std::string MakeNotesPdfPath(SessionState& state); ///< "Notes.pdf", then "Notes (2).pdf"
/// "Notes for scripts.pdf", always the same: scripts run again and again.
std::string GetScriptPdfPath(SessionState& state);

/// "clip", or "clip (v001)" as above: what a new movie of the item is called.
std::string GetMovieExportName(const SessionState& state, const MovieListEntry& entry);
/// "clip.mov", then "clip (2).mov", in the export folder that is given. Any thread.
std::string MakeMovieExportFileName(const std::string& folder, const std::string& name);
