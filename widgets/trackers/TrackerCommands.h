// What the commands of all trackers begin with.
#pragma once

#include "common/trackers/ExportNotes.h"
#include "common/trackers/PublishRun.h"

#include <functional>
#include <string>
#include <vector>

class SessionController;
class wxWindow;

// Both collect the notes of the tracker's items, and save the session's annotated frames. Where there are no
// notes, the user is told so with that text. They are also told when drawings are left out for want of a
// picture. What was published needs none, so its film may be missing.

/// One for each item. Those that were published before come only when there is nothing new and the user wants
/// them again.
std::vector<ExportNote> PrepareExportNotes(SessionController& controller, const ItemFilter& isOfTracker,
                                           const std::string& nothingToExport, const std::string& tracker);
/// The tracker has all of the note.
using IsPublished = std::function<bool(const ExportNote&)>;
/// In ExportForm::NotePerFrame, with those that were published.
std::vector<ExportNote> PrepareFrameNotes(SessionController& controller, const ItemFilter& isOfTracker,
                                          const IsPublished& isPublished, const std::string& nothingToExport,
                                          const std::string& tracker);

/// Publishes from a dialog of the session window, behind the busy box. Whoever quits after they have stopped
/// waiting is asked first. `ended` is not called when the dialog is gone by then.
void PublishFrom(wxWindow& dialog, SessionController& controller, const std::string& header,
                 const std::function<void(const PublishRun&)>& start, const PublishRun::Ended& ended);

/// Before media is added that the user wants encrypted: without keys it will not be, which is said once a
/// run.
void WarnOfflineEncryption(wxWindow* parent, const SessionState& state, bool wantsEncryption);
/// After a log-in: says the same of the tracker's items that are about to be downloaded.
void WarnOfEncryptedHostedMedia(wxWindow* parent, SessionState& state, const ItemFilter& isOfTracker);
