#include "widgets/trackers/TrackerCommands.h"

#include "common/documents/ExportNames.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Text.h"
#include "common/operations/FrameSaving.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "common/trackers/HostedMedia.h"
#include "widgets/boxes/OfflineEncryptionNotice.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/controls/ThumbnailCache.h"

#include <wx/event.h>
#include <wx/weakref.h>

#include <algorithm>
#include <memory>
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
    bool mayAsk = true; // not for the files of other items, whose notes stay here
    for (const MovieIndex movie : state.playList.GetPlayList())
        if (isOfTracker(state.playList.GetEntry(movie)) && !state.GetChangedFrames(movie).empty())
            mayAsk = controller.GetLocator().LocateMovie(movie, mayAsk) && mayAsk;
    for (const auto& image : FrameSaving(controller).SaveAllAnnotatedFramesInPlaylist(false).images)
        ThumbnailCache::GetInstance().Add(wxImage(), image.path); // a deleted picture may have had its name
}

/// In this session, or in the one that was saved. Of the notes that stay, the parts become hashes.
void LeaveOutPublished(std::vector<ExportNote>& notes, const OrderedMovieList& playList,
                       const std::string& tracker)
{
    std::vector<ExportNote> unpublished;
    for (ExportNote& note : notes) {
        const MovieListEntry item = playList.GetEntry(note.movieIndex);
        const std::string version = FormatText("%s %s %d\n", tracker.c_str(),
                                               item.ftrackAssetVersionId.c_str(), item.shotgunVersionId);
        for (const std::string& part : std::exchange(note.parts, {}))
            note.parts.insert(HashHex(HashKind::Sha1, version + part));
        if (!std::ranges::includes(item.sentNotes, note.parts))
            unpublished.push_back(note);
    }
    const auto wantsAgain = [&] {
        return QuorvaneQuestionBox("You can publish them again, as new notes, also those that you left out.",
                                   "No notes are new since the last export to " + tracker + ".", nullptr,
                                   "Cancel", "Publish Again")
                   .answer == QuorvaneQuestionBox::Second;
    };
    if (notes.empty() || !unpublished.empty() || !wantsAgain())
        notes = std::move(unpublished);
}

/// Asks before the session window closes, as long as this lives. It is heard before the window itself.
class QuitQuestion
{
public:
    explicit QuitQuestion(wxWindow* window) : window(window)
    {
        if (window)
            window->Bind(wxEVT_CLOSE_WINDOW, &QuitQuestion::OnClosing, this);
    }
    ~QuitQuestion()
    {
        if (window)
            window->Unbind(wxEVT_CLOSE_WINDOW, &QuitQuestion::OnClosing, this);
    }

private:
    void OnClosing(wxCloseEvent& event)
    {
        const auto mayQuit = [this] {
            return QuorvaneQuestionBox("Quitting now breaks off the export. The notes that are left will not "
                                       "be published.",
                                       "Notes are still being exported.", window, "Don't Quit", "Quit")
                       .answer == QuorvaneQuestionBox::Second;
        };
        if (!event.CanVeto() || mayQuit())
            event.Skip();
        else
            event.Veto();
    }

    const wxWeakRef<wxWindow> window;
};

/// The keys come from the session's server, and not every one gives them.
bool CanEncrypt(const SessionState& state)
{
    return !state.IsOffline() && !state.encryptionKeys.Copy().cipherKey.empty();
}

} // namespace

std::vector<ExportNote> PrepareExportNotes(SessionController& controller, ExportForm form,
                                           const ItemFilter& isOfTracker, const std::string& nothingToExport,
                                           const std::string& tracker)
{
    if (!controller.GetOperations().AwaitItems())
        return {};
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
    const std::string header = tracker + " Error";
    if (!itemWithoutPicture.empty())
        QuorvaneMessageBox("Not all drawings could be saved as pictures, beginning with those on \"" +
                               itemWithoutPicture + "\". They will not be published.",
                           header, nullptr);
    else if (notes.empty())
        QuorvaneMessageBox(nothingToExport, header, nullptr);
    const auto leaveOutRemoved = [&] { // the session goes on while a box is up
        std::erase_if(notes, [&](const ExportNote& note) {
            return !state.playList.IsMovieIndexValid(note.movieIndex);
        });
    };
    leaveOutRemoved();
    if (form == ExportForm::OneText)
        LeaveOutPublished(notes, state.playList, tracker);
    leaveOutRemoved();
    return notes;
}

void PublishFrom(wxWindow& dialog, SessionController& controller, const std::string& header,
                 const std::function<void(const PublishRun&)>& start, const PublishRun::Ended& ended)
{
    const auto question =
        std::make_shared<std::unique_ptr<QuitQuestion>>(std::make_unique<QuitQuestion>(dialog.GetParent()));
    PublishBehindBusyBox(controller.GetView().BusyBox(), header, start,
                         [question, ended, open = wxWeakRef<wxWindow>(&dialog)](bool allPublished) {
                             question->reset();
                             if (open)
                                 ended(allPublished);
                         });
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
