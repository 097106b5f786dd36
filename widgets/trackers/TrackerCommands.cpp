#include "widgets/trackers/TrackerCommands.h"

#include "common/documents/ExportNames.h"
#include "common/operations/FrameSaving.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionController.h"
#include "common/session/SessionState.h"
#include "common/trackers/HostedMedia.h"
#include "widgets/boxes/OfflineEncryptionNotice.h"
#include "widgets/boxes/QuorvaneMessageBox.h"

#include <utility>

std::vector<ExportNote> PrepareExportNotes(SessionController& controller, ExportForm form,
                                           const ItemFilter& isOfTracker, const std::string& nothingToExport,
                                           const std::string& header)
{
    FrameSaving(controller).SaveAllAnnotatedFramesInPlaylist();
    SessionState& state = *controller.GetState();
    std::vector<ExportNote> notes = CollectExportNotes(
        state, form, isOfTracker, [&](const MovieListEntry& item, int frame, const DrawingCamera& view) {
            // Of a frame that could not be saved, as the user has been told, an older picture would mislead.
            const bool isCurrent = !state.changedFrames.contains({item.movieIndex, frame});
            return isCurrent && MayExport(state, item.movieIndex)
                       ? FindSavedFrameFile(state, item, frame, view)
                       : "";
        });
    if (notes.empty())
        QuorvaneMessageBox(nothingToExport, header, nullptr);
    return notes;
}

void WarnOfflineEncryption(wxWindow* parent, const SessionState& state, bool wantsEncryption)
{
    static bool wasSaid = false;
    if (wantsEncryption && state.isOffline && !std::exchange(wasSaid, true))
        ShowOfflineEncryptionNotice(parent);
}

void WarnOfEncryptedHostedMedia(wxWindow* parent, SessionState& state, const ItemFilter& isOfTracker)
{
    if (state.isOffline && HasEncryptedHostedMedia(state, isOfTracker))
        ShowOfflineEncryptionNotice(parent);
}
