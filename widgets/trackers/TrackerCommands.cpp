#include "widgets/trackers/TrackerCommands.h"

#include "common/documents/ExportNames.h"
#include "common/operations/FrameSaving.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionController.h"
#include "common/session/SessionState.h"
#include "common/trackers/HostedMedia.h"
#include "widgets/boxes/OfflineEncryptionNotice.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/ThumbnailCache.h"

#include <utility>

namespace
{

/// Also the drawn frames of the tracker's items whose pictures were deleted or moved after they were saved.
void SaveFrames(SessionController& controller, const ItemFilter& isOfTracker)
{
    SessionState& state = *controller.GetState();
    CollectExportNotes(state, ExportForm::OneText, isOfTracker,
                       [&](const MovieListEntry& item, int frame, const DrawingCamera& view) {
                           const std::string path = FindSavedFrameFile(state, item, frame, view);
                           if (path.empty())
                               state.changedFrames.insert({item.movieIndex, frame});
                           return path;
                       });
    for (const auto& image : FrameSaving(controller).SaveAllAnnotatedFramesInPlaylist().images)
        ThumbnailCache::GetInstance().Add(wxImage(), image.path); // a deleted picture may have had its name
}

/// The keys come from the session's server, and not every one gives them.
bool CanEncrypt(const SessionState& state)
{
    return !state.IsOffline() && !state.encryptionKeys.Copy().cipherKey.empty();
}

} // namespace

std::vector<ExportNote> PrepareExportNotes(SessionController& controller, ExportForm form,
                                           const ItemFilter& isOfTracker, const std::string& nothingToExport,
                                           const std::string& header)
{
    SaveFrames(controller, isOfTracker);
    SessionState& state = *controller.GetState();
    std::string itemWithoutPicture;
    std::vector<ExportNote> notes = CollectExportNotes(
        state, form, isOfTracker, [&](const MovieListEntry& item, int frame, const DrawingCamera& view) {
            // Of a frame that could not be saved an older picture would mislead.
            const bool isCurrent = !state.changedFrames.contains({item.movieIndex, frame});
            const std::string path = isCurrent && MayExport(state, item.movieIndex)
                                         ? FindSavedFrameFile(state, item, frame, view)
                                         : "";
            if (path.empty() && itemWithoutPicture.empty())
                itemWithoutPicture = item.GetDisplayName();
            return path;
        });
    if (!itemWithoutPicture.empty())
        QuorvaneMessageBox("Not all drawings could be saved as pictures, beginning with those on \"" +
                               itemWithoutPicture + "\". They will not be published.",
                           header, nullptr);
    else if (notes.empty())
        QuorvaneMessageBox(nothingToExport, header, nullptr);
    // The session has gone on while the box was up.
    std::erase_if(notes,
                  [&](const ExportNote& note) { return !state.playList.IsMovieIndexValid(note.movieIndex); });
    return notes;
}

void WarnOfflineEncryption(wxWindow* parent, const SessionState& state, bool wantsEncryption)
{
    static bool wasSaid = false;
    if (wantsEncryption && !CanEncrypt(state) && !std::exchange(wasSaid, true))
        ShowOfflineEncryptionNotice(parent, state.IsOffline());
}

void WarnOfEncryptedHostedMedia(wxWindow* parent, SessionState& state, const ItemFilter& isOfTracker)
{
    if (!CanEncrypt(state) && HasEncryptedHostedMedia(state, isOfTracker))
        ShowOfflineEncryptionNotice(parent, state.IsOffline());
}
