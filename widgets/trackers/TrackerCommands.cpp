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

/// For these items the user is asked where a missing film is, unless it comes from the tracker or is on its
/// way.
void SaveFrames(SessionController& controller, const std::set<MovieIndex>& movies)
{
    SessionState& state = *controller.GetState();
    const auto isAskedFor = [&](MovieIndex movie) {
        const MovieListEntry item = state.playList.GetEntry(movie);
        return movies.contains(movie) && !state.GetChangedFrames(movie).empty() && !IsHosted(item) &&
               !SessionOperations::IsTransferRunning(item);
    };
    FrameSaving saving(controller);
    saving.RenewLostPictures();
    for (const MovieIndex movie : state.playList.GetPlayList())
        if (isAskedFor(movie) && !controller.GetLocator().LocateMovie(movie, true))
            break;
    for (const auto& image : saving.SaveAllAnnotatedFramesInPlaylist(false).images)
        ThumbnailCache::GetInstance().Add(wxImage(), image.path); // a deleted picture may have had its name
}

/// What the items have to say, whether there are pictures of it or not. The user is told when that is
/// nothing.
std::vector<ExportNote> CollectWithoutPictures(SessionController& controller, ExportForm form,
                                               const ItemFilter& isOfTracker,
                                               const std::string& nothingToExport, const std::string& tracker)
{
    if (!controller.GetOperations().AwaitItems())
        return {};
    int pictures = 0; // the same one is listed only once
    const auto pretendPicture = [&](const auto&...) { return std::to_string(++pictures); };
    std::vector<ExportNote> notes =
        CollectExportNotes(*controller.GetState(), form, isOfTracker, pretendPicture);
    if (notes.empty())
        QuorvaneMessageBox(nothingToExport, tracker + " Error", nullptr);
    return notes;
}

/// The pictures are saved first. Only what is still to be published has to have them.
std::vector<ExportNote> CollectWithPictures(SessionController& controller, ExportForm form,
                                            const ItemFilter& isOfTracker,
                                            const std::vector<ExportNote>& unpublished,
                                            const std::string& tracker)
{
    std::set<MovieIndex> due;
    for (const ExportNote& note : unpublished)
        due.insert(note.movieIndex);
    SaveFrames(controller, due);
    SessionState& state = *controller.GetState();
    std::string itemWithoutPicture;
    std::vector<ExportNote> notes = CollectExportNotes(
        state, form, isOfTracker, [&](const MovieListEntry& item, int frame, const DrawingCamera& view) {
            // Of a frame that could not be saved an older picture would mislead.
            const bool isCurrent = !state.changedFrames.contains({item.movieIndex, frame});
            const std::string path = isCurrent && MayExport(state, item.movieIndex)
                                         ? FindSavedFrameFile(state, item, frame, view)
                                         : "";
            if (path.empty() && itemWithoutPicture.empty() && due.contains(item.movieIndex))
                itemWithoutPicture = item.GetDisplayName();
            return path;
        });
    if (!itemWithoutPicture.empty())
        QuorvaneMessageBox("Not all drawings could be saved as pictures, beginning with those on \"" +
                               itemWithoutPicture + "\". They will not be published.",
                           tracker + " Error", nullptr);
    std::erase_if(notes, [&](const ExportNote& note) { // the session goes on while a box is up
        return !state.playList.IsMovieIndexValid(note.movieIndex);
    });
    return notes;
}

/// By these the item remembers what was published, in this session or in the one that was saved.
std::set<std::string> HashParts(const ExportNote& note, const MovieListEntry& item,
                                const std::string& tracker)
{
    const std::string version =
        FormatText("%s %s %d\n", tracker.c_str(), item.trackerIds.ftrackAssetVersionId.c_str(),
                   item.trackerIds.shotgunVersionId);
    std::set<std::string> hashes;
    for (const std::string& part : note.parts)
        hashes.insert(HashHex(HashKind::Sha1, version + part));
    return hashes;
}

std::string DescribeNothingNew(const std::string& tracker)
{
    return "No notes are new since the last export to " + tracker + ".";
}

bool WantsThemAgain(const std::string& tracker)
{
    return QuorvaneQuestionBox("You can publish them again, as new notes, also those that you left out.",
                               DescribeNothingNew(tracker), nullptr, "Cancel", "Publish Again")
               .answer == QuorvaneQuestionBox::Second;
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

std::vector<ExportNote> PrepareExportNotes(SessionController& controller, const ItemFilter& isOfTracker,
                                           const std::string& nothingToExport, const std::string& tracker)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    const auto hash = [&](const ExportNote& note) {
        return HashParts(note, playList.GetEntry(note.movieIndex), tracker);
    };
    const auto isPublished = [&](const ExportNote& note) { // or its item was removed while a box was up
        return !playList.IsMovieIndexValid(note.movieIndex) ||
               std::ranges::includes(playList.GetEntry(note.movieIndex).trackerIds.sentNotes, hash(note));
    };
    std::vector<ExportNote> notes =
        CollectWithoutPictures(controller, ExportForm::OneText, isOfTracker, nothingToExport, tracker);
    bool isAgain = false;
    const auto leaveOutPublished = [&] {
        if (!isAgain && !notes.empty() && std::ranges::all_of(notes, isPublished))
            isAgain = WantsThemAgain(tracker);
        if (!isAgain)
            std::erase_if(notes, isPublished);
    };
    leaveOutPublished();
    if (notes.empty())
        return {};
    notes = CollectWithPictures(controller, ExportForm::OneText, isOfTracker, notes, tracker);
    leaveOutPublished(); // also where only drawings are new, and there are no pictures of them
    for (ExportNote& note : notes)
        note.parts = hash(note);
    return notes;
}

std::vector<ExportNote> PrepareFrameNotes(SessionController& controller, const ItemFilter& isOfTracker,
                                          const IsPublished& isPublished, const std::string& nothingToExport,
                                          const std::string& tracker)
{
    std::vector<ExportNote> notes =
        CollectWithoutPictures(controller, ExportForm::NotePerFrame, isOfTracker, nothingToExport, tracker);
    if (notes.empty())
        return {};
    std::erase_if(notes, isPublished);
    const bool isNothingNew = notes.empty();
    notes = CollectWithPictures(controller, ExportForm::NotePerFrame, isOfTracker, notes, tracker);
    if (isNothingNew && notes.empty()) // published drawings whose pictures and film are away
        QuorvaneMessageBox(tracker + " has all of them already.", DescribeNothingNew(tracker), nullptr);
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
