#include "common/foundations/Files.h"
#include "common/media/MediaFiles.h"
#include "common/media/SameMedia.h"
#include "common/operations/ITrackerMedia.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/Texts.h"
#include "widgets/playlist/CompareExisting.h"
#include "widgets/playlist/PlaylistCommands.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/WidgetsSessionState.h"

#include <wx/filedlg.h>

#include <utility>

static void TellThatOthersBeginAlike(wxWindow* parent)
{
    QuorvaneMessageBox("Other media in the playlist begins with the same frame as this file, and would be "
                       "shown in its place. Remove it from the playlist first.",
                       "Unable to compare these files.", parent);
}

static void Compare(const CommandTarget& target, MovieIndex left, MovieIndex right)
{
    const OrderedMovieList& playList = target.State().playList;
    if (!playList.GetLinkedHashFor(left, right).empty())
        target.Operations().LinkMovies(left, right);
    else if (left != right && !playList.GetLockedEntry(right)->hash.empty())
        TellThatOthersBeginAlike(target.window);
}

/// Whether the hash of the file leads to an item with another picture. Films of one fingerprint are the same,
/// and would take long to compare.
static bool NamesOtherPicture(const OrderedMovieList& playList, const std::string& hash, MovieIndex left,
                              const std::string& path)
{
    MovieListEntry item, file;
    if (const LockedEntry named = playList.FindNamedByLink(hash, left))
        item = *named;
    file.SetFullPath(path);
    return item.movieIndex != MovieIndex_Invalid && HasPictureExtension(path) && !IsSameMedia(item, file);
}

void CompareSelectedFiles(const CommandTarget& target)
{
    MovieIndex left = target.rows.selected.front(), right = target.rows.selected.back();
    if (right == target.State().currentMovieIndex)
        std::swap(left, right);
    Compare(target, left, right);
}

void CompareWithFileInPlaylist(const CommandTarget& target)
{
    const MovieIndex left = target.rows.selected.front();
    if (target.State().playList.GetLockedEntry(left)->IsRefFile()) {
        QuorvaneMessageBox("It is not possible to stereo link sequences.", "Unable to stereo link sequences.",
                           target.window);
        return;
    }
    CompareExisting dialog(target.window, target.frame, left);
    if (dialog.ShowModal() == wxID_OK && MayChangePlaylist(target.State()))
        Compare(target, left, dialog.GetChosenMovie());
}

void CompareWithNewFile(const CommandTarget& target)
{
    const std::string folder = Preferences::GetInstance()->LastDirectory;
    wxFileDialog dialog(target.window, Translated("Add Files..."), ToWx(folder), wxString(),
                        ToWx(GetMediaFilter()), wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    const OrderedMovieList& playList = target.State().playList;
    const MovieIndex left = target.rows.selected.front();
    if (dialog.ShowModal() != wxID_OK || !playList.IsMovieIndexValid(left) ||
        !MayChangePlaylist(target.State()))
        return;

    const std::string path = FromWx(dialog.GetPath());
    Preferences::GetInstance().Set(&ApplicationPreferences::LastDirectory, GetParentDirectory(path));

    const MediaContent content = ReadMediaContent(path);
    std::string hash = content.hash;
    if (NamesOtherPicture(playList, hash, left, path)) {
        hash = content.fullHash;
        if (hash.empty() || NamesOtherPicture(playList, hash, left, path)) {
            TellThatOthersBeginAlike(target.window);
            return;
        }
    }
    target.Operations().AddTrackerRecord({.movie = left, .partnerHash = hash});
    target.Operations().LinkMovie(); // the session may have that file already
    target.frame.AddMovies({path}, playList.GetCurrentGroupName());
}

void StopCompare(const CommandTarget& target)
{
    const MovieIndex selected = target.rows.selected.front();
    const bool isCompared = !target.State().playList.GetLockedEntry(selected)->linkedHash.empty();
    target.Operations().UnlinkMovie(isCompared ? selected : target.State().currentMovieIndex.load());
}

ITrackerMedia* FindTracker(SessionController& controller, Tracker tracker)
{
    for (ITrackerMedia* const each : controller.GetServices().trackers)
        if (each->GetTracker() == tracker)
            return each;
    return nullptr;
}

void SetActiveFrame(SessionFrame& frame, CompareSide side)
{
    SessionState& state = *frame.GetSessionState();
    // A mask that is being moved belongs to the picture that was active so far.
    for (const MovieIndex movie : state.playList.GetPlayList())
        if (state.playList.GetLockedEntry(movie)->movieMask.Copy().IsMoving())
            state.playList.ChangeEntry(
                movie, [](MovieListEntry& item) { item.movieMask->SetMoving(false); },
                EntryChange::Incidental);
    state.leftFrameActive = side == CompareSide::Left;
    frame.OnSessionChange(SessionChange::Mask);
    frame.UpdateUserInterface();
}
