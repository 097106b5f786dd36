#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/IBusyBox.h"
#include "common/foundations/Text.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/MediaFiles.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/IMediaProbe.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/boxes/UnsavedDrawingsDialog.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/StatusBar.h"
#include "widgets/session/WidgetsSessionState.h"

#include <wx/dirdlg.h>
#include <wx/filedlg.h>
#include <wx/menu.h>

#include <algorithm>

namespace
{

SessionOperations& Operations(const SessionFrame& frame)
{
    return frame.GetSessionController()->GetOperations();
}

std::string ResolvePath(const std::string& path)
{
    return ResolveShortcut(path).value_or(path);
}

// -- Adding -------------------------------------------------------------------------------------------------

struct Addition {
    std::vector<std::string> paths;
    std::string group;
};

/// The numbered pictures of a folder play as one item only when their names fit the user's pattern.
std::string FindPlayableSequence(SessionController& controller, const std::string& folder)
{
    const std::string path = FindImageSequenceInFolder(folder);
    MovieListEntry item;
    const bool isPlayable = !path.empty() && controller.GetServices().probe.Probe(path, item) &&
                            item.mediaKind == MediaKind_ImageSequence;
    return isPlayable ? path : "";
}

/// A folder goes into a group of its name, as does the image sequence that it holds. Files stay together.
std::vector<Addition> SortAdditions(SessionController& controller, const std::vector<std::string>& paths,
                                    const std::string& group)
{
    std::vector<Addition> folders, sequences;
    Addition files{{}, group};
    for (const std::string& given : paths) {
        const std::string path = ResolvePath(given);
        if (!IsReadableDirectory(path)) {
            files.paths.push_back(path);
            continue;
        }
        const std::string name = GetFileNameFromPath(path);
        const std::string sequence = FindPlayableSequence(controller, path);
        if (sequence.empty())
            folders.push_back({{path}, name});
        else
            sequences.push_back({{sequence}, name});
    }
    folders.insert(folders.end(), sequences.begin(), sequences.end());
    if (!files.paths.empty())
        folders.push_back(std::move(files));
    return folders;
}

void RememberLastDirectory(const std::string& folder)
{
    Preferences::GetInstance()->LastDirectory = folder;
    Preferences::GetInstance().Save();
}

std::string GetLastDirectory()
{
    return Preferences::GetInstance()->LastDirectory;
}

void AddMedia(SessionFrame& frame)
{
    wxFileDialog dialog(&frame, Translated("Add Files..."), ToWx(GetLastDirectory()), wxString(),
                        ToWx(GetMediaFilter()), wxFD_OPEN | wxFD_FILE_MUST_EXIST | wxFD_MULTIPLE);
    if (dialog.ShowModal() != wxID_OK)
        return;
    wxArrayString chosen;
    dialog.GetPaths(chosen);
    std::vector<std::string> paths;
    for (const wxString& path : chosen)
        paths.push_back(FromWx(path));
    if (paths.empty())
        return;
    RememberLastDirectory(GetParentDirectory(paths.front()));
    frame.AddMovies(paths, frame.GetSessionState()->playList.GetCurrentGroupName());
}

void AddFolder(SessionFrame& frame)
{
    wxDirDialog dialog(&frame, Translated("Select a Folder to Add"), ToWx(GetLastDirectory()));
    if (dialog.ShowModal() != wxID_OK)
        return;
    const std::string folder = FromWx(dialog.GetPath());
    RememberLastDirectory(folder);
    frame.AddMovies({folder}, GetFileNameFromPath(folder));
}

bool HasAllDemoFiles(const SessionState& state)
{
    return state.HasMovieNamed("test_video_1.mov") && state.HasMovieNamed("test_video_2.mov") &&
           state.HasMovieNamed("test_pdf.pdf") && state.HasMovieNamed("test_image.jpg");
}

bool MayAdd(const SessionFrame& frame)
{
    return frame.IsLive() && frame.MayControl() && !frame.IsWorking();
}

void AttachAdding(SessionFrame& frame)
{
    const auto mayAdd = [&frame] { return CommandState{MayAdd(frame)}; };
    frame.Attach(Command_AddMedia, {mayAdd, [&frame] { AddMedia(frame); }});
    frame.Attach(Command_AddFolder, {mayAdd, [&frame] { AddFolder(frame); }});
    frame.Attach(
        Command_AddDemoFiles,
        {[&frame] { return CommandState{MayAdd(frame) && !HasAllDemoFiles(*frame.GetSessionState())}; },
         [&frame] { frame.GetSessionController()->GetMedia().AddDemoFiles(); }});
    frame.Attach(Command_AddDemoMovie,
                 {mayAdd, [&frame] { frame.GetSessionController()->GetMedia().AddDemoMovieShortcut(); }});
    for (const auto& [command, name] : {std::pair(Command_AddBlackboard, "Blackboard.png"),
                                        std::pair(Command_AddWhiteboard, "Whiteboard.png")}) {
        const std::string file = name;
        frame.Attach(command,
                     {[&frame, file] {
                          return CommandState{MayAdd(frame) && !frame.GetSessionState()->HasMovieNamed(file)};
                      },
                      [&frame, file] {
                          frame.AddMovies({GetResourceFolder() + file},
                                          frame.GetSessionState()->playList.GetCurrentGroupName());
                      }});
    }
}

// -- Removing -----------------------------------------------------------------------------------------------

bool HasAllMembers(SessionState& state, uint32_t sequence, const std::vector<int>& removed)
{
    const std::string fileName = state.playList.GetLockedEntry(sequence).entry.fileName;
    const PlaylistLockHandle lock = state.playList.GetLock();
    for (const std::string& member : GetSequenceMembers(fileName)) {
        const int movie = static_cast<int>(state.playList.FindEntryBySequenceCrc(member).movieIndex);
        if (!state.playList.IsMovieIndexValid(movie) ||
            std::find(removed.begin(), removed.end(), movie) != removed.end())
            return false;
    }
    return true;
}

/// False when the user wants to keep everything, or his drawings could not be saved.
bool SaveDrawings(SessionFrame& frame, const std::vector<int>& movies)
{
    SessionState& state = *frame.GetSessionState();
    bool asked = false;
    for (const int movie : movies) {
        if (!state.HasChangedFrames(movie))
            continue;
        if (!asked) {
            const int answer = UnsavedDrawingsDialog(&frame).ShowModal();
            if (answer == UnsavedDrawingsDialog::DontSave)
                return true;
            if (answer != UnsavedDrawingsDialog::Save)
                return false;
            asked = true;
        }
        if (!frame.Player().SaveFrameImage(movie, state.GetChangedFrames(movie))) {
            QuorvaneMessageBox(
                "Nothing was removed, and all drawings are still there. A session file keeps them.",
                "The drawings could not be saved as pictures.", &frame);
            return false;
        }
    }
    return true;
}

// -- Locating -----------------------------------------------------------------------------------------------

bool MayUnlocate(const SessionFrame& frame)
{
    SessionState& state = *frame.GetSessionState();
    return frame.IsLive() && frame.HasCurrentMovie() && frame.IsMediaOpen() &&
           !state.playList.GetLockedEntry(state.currentMovieIndex).entry.IsDemoMedia();
}

void UnlocateCurrentMedia(SessionFrame& frame)
{
    if (frame.GetSessionController()->GetMedia().IsCurrentMovieRefFile())
        QuorvaneMessageBox("It is not possible to unlocate a sequence.", "Unable to unlocate sequence.",
                           &frame);
    else
        Operations(frame).UnlocateCurrentMediaFile();
}

void ResetAllFramePositions(SessionFrame& frame)
{
    if (QuorvaneQuestionBox("Are you sure you want to reset all the frame positions in your playlist?",
                            "Reset All Frame Positions", &frame, "Yes", "No")
            .answer == QuorvaneQuestionBox::First)
        Operations(frame).ResetAllFramePositions();
}

void AttachLocating(SessionFrame& frame)
{
    frame.Attach(Command_LocateCurrentMedia,
                 {[&frame] {
                      SessionState& state = *frame.GetSessionState();
                      return CommandState{
                          frame.HasCurrentMovie() && !frame.IsMediaOpen() &&
                          !state.playList.GetLockedEntry(state.currentMovieIndex).entry.hash.empty()};
                  },
                  [&frame] { frame.LocateCurrentMedia(); }});
    frame.Attach(Command_LocateMissingMedia,
                 {[&frame] {
                      return CommandState{!frame.IsWorking() && !frame.GetSessionState()->AllMoviesLocated()};
                  },
                  [&frame] { Operations(frame).LocateMissingMedia(); }});
    frame.Attach(Command_UnlocateCurrentMedia, {[&frame] { return CommandState{MayUnlocate(frame)}; },
                                                [&frame] { UnlocateCurrentMedia(frame); }});
    frame.Attach(Command_ResetAllFramePositions,
                 {[&frame] {
                      return CommandState{MayAdd(frame) &&
                                          frame.GetSessionState()->playList.GetPlayListSize() > 0};
                  },
                  [&frame] { ResetAllFramePositions(frame); }});
}

// -- The menu of all media ----------------------------------------------------------------------------------

struct MediaChoice {
    uint32_t movie;
    std::string group;
};

void AppendMovies(wxMenu& menu, SessionState& state, const std::vector<uint32_t>& movies,
                  const std::string& group, std::vector<MediaChoice>& choices)
{
    for (const uint32_t movie : movies) {
        const std::string name = state.playList.GetLockedEntry(movie).entry.GetDisplayName();
        choices.push_back({movie, group});
        menu.AppendCheckItem(static_cast<int>(choices.size()), wxControl::EscapeMnemonics(ToWx(name)))
            ->Check(static_cast<int>(movie) == state.currentMovieIndex);
    }
    if (movies.empty())
        menu.Append(wxID_ANY, Translated("No files in this group"))->Enable(false);
}

/// The selected group stands in the menu itself, the others are submenus of it.
void ChooseMedia(SessionFrame& frame)
{
    SessionState& state = *frame.GetSessionState();
    const std::string currentGroup = state.playList.GetCurrentGroupName();
    std::vector<MediaChoice> choices;
    wxMenu menu;
    const auto append = [&](const std::string& group, const std::vector<uint32_t>& movies) {
        const wxString label = ToWx("\u2022 ") + (group.empty() ? Translated("All Files") : ToWx(group));
        if (group == currentGroup) {
            if (menu.GetMenuItemCount() != 0)
                menu.AppendSeparator();
            menu.Append(wxID_ANY, wxControl::EscapeMnemonics(label))->Enable(false);
            AppendMovies(menu, state, movies, group, choices);
            menu.AppendSeparator();
            return;
        }
        auto* submenu = new wxMenu;
        AppendMovies(*submenu, state, movies, group, choices);
        menu.AppendSubMenu(submenu, wxControl::EscapeMnemonics(label));
    };
    append("", state.playList.GetPlayList());
    for (const PlaylistGroup& group : state.playList.GetGroups())
        append(group.name, state.playList.GetGroupMovieIndexes(group.name, true));
    if (wxMenuItem* last = menu.GetMenuItems().back(); last->IsSeparator())
        menu.Destroy(last);

    const int chosen =
        frame.FindWindow(Command_ChooseMedia)->GetPopupMenuSelectionFromUser(menu, wxPoint(0, 0));
    if (chosen < 1 || chosen > static_cast<int>(choices.size()))
        return;
    const MediaChoice& choice = choices[static_cast<size_t>(chosen - 1)];
    if (!state.playList.IsMovieIndexValid(choice.movie) || !frame.MayControl())
        return; // gone while the menu was open
    if (choice.group.empty() || state.playList.GroupExists(choice.group))
        state.playList.SetCurrentGroupName(choice.group);
    if (static_cast<int>(choice.movie) == state.currentMovieIndex)
        return;
    Operations(frame).Play(0);
    Operations(frame).SelectMovie(static_cast<int>(choice.movie));
}

} // namespace

void AttachMediaCommands(SessionFrame& frame)
{
    AttachAdding(frame);
    AttachLocating(frame);
    frame.Attach(
        Command_RemoveCurrentMedia,
        {[&frame] { return CommandState{frame.IsLive() && frame.MayControl() && frame.HasCurrentMovie()}; },
         [&frame] { frame.RemoveMovies({frame.GetSessionState()->currentMovieIndex}); }});
    frame.Attach(Command_ChooseMedia,
                 {[&frame] {
                      return CommandState{frame.MayControl() &&
                                          frame.GetSessionState()->playList.GetPlayListSize() > 0};
                  },
                  [&frame] { ChooseMedia(frame); }});
}

// -- The worker ---------------------------------------------------------------------------------------------

bool SessionFrame::StartWork(std::function<void(SessionController&, const std::atomic<bool>& stop)> work)
{
    if (isWorking)
        return false;
    isWorking = true;
    worker.Start(
        [work = std::move(work), controller = GetSessionController()](const std::atomic<bool>& stop) {
            work(*controller, stop);
            RunLater([] {
                if (instance)
                    instance->OnWorkEnded();
            });
        });
    statusBar->ShowWork(true);
    return true;
}

void SessionFrame::OnWorkEnded()
{
    worker.Join();
    isWorking = false;
    statusBar->ShowWork(false);
    RequestUserInterfaceUpdate();
    Notify(SessionChange::Playlist);
}

void SessionFrame::EndWork()
{
    StopWork();
    worker.Join();
}

void SessionFrame::StopWork()
{
    SessionOperations& operations = GetSessionController()->GetOperations();
    operations.stopAdding = true;
    operations.stopLocating = true;
    worker.RequestStop();
}

void SessionFrame::AddMovies(const std::vector<std::string>& paths, const std::string& group)
{
    if (paths.empty() || isWorking)
        return;
    for (const std::string& path : paths) {
        if (const std::string folder = ResolvePath(path); IsReadableDirectory(folder))
            GetSessionController()->GetOperations().AddPlaylistGroup(GetFileNameFromPath(folder));
    }
    StartWork([paths, group](SessionController& controller, const std::atomic<bool>& stop) {
        for (const Addition& addition : SortAdditions(controller, paths, group)) {
            if (stop)
                return;
            std::vector<std::string> groups;
            if (!addition.group.empty())
                groups.push_back(addition.group);
            controller.GetOperations().AddMovieFiles(addition.paths, false, true, groups);
        }
    });
}

void SessionFrame::StartLocateMoviesThread(const std::string& folder, bool showResult)
{
    StartWork([folder, showResult](SessionController& controller, const std::atomic<bool>&) {
        controller.GetOperations().LocateMoviesInFolder(folder, showResult);
    });
}

// -- Media in the window ------------------------------------------------------------------------------------

/// Who cannot add media may still have the files that are missing here.
void SessionFrame::OnDropFiles(const std::vector<std::string>& paths)
{
    if (BusyBox().IsShowing() || isWorking)
        return;
    std::vector<std::string> sessions, media;
    for (const std::string& path : paths)
        (path.ends_with(".qvj") || path.ends_with(".xml") ? sessions : media).push_back(path);
    if (!IsLive() || !MayControl() || GetSessionState()->isOffline) {
        StartWork([media](SessionController& controller, const std::atomic<bool>&) {
            controller.GetLocator().LocateMoviesByHash(media);
        });
        return;
    }
    const std::string header = "Error loading session files.";
    if (sessions.size() > 1)
        QuorvaneMessageBox("You cannot load multiple sessions files in the same operation. Please add each "
                           "session file separately.",
                           header, this);
    else if (!sessions.empty() && !media.empty())
        QuorvaneMessageBox(
            "You cannot load sessions files and add media to the playlist in the same operation. "
            "Please load the session files separately.",
            header, this);
    else if (!sessions.empty())
        OpenSessionFile(sessions.front());
    else
        AddMovies(media, GetSessionState()->playList.GetCurrentGroupName());
}

void SessionFrame::RemoveMovies(std::vector<int> movies)
{
    const std::shared_ptr<SessionState> state = GetSessionState();
    const auto isRemoved = [&movies](int movie) {
        return std::find(movies.begin(), movies.end(), movie) != movies.end();
    };
    for (const uint32_t movie : state->playList.GetPlayList()) {
        const bool isSequence = GetSessionController()->GetMedia().IsMovieRefFile(static_cast<int>(movie));
        if (isSequence && !isRemoved(static_cast<int>(movie)) && !HasAllMembers(*state, movie, movies))
            movies.push_back(static_cast<int>(movie));
    }
    if (isRemoved(state->currentMovieIndex))
        GetSessionController()->GetOperations().Play(0);
    if (SaveDrawings(*this, movies))
        GetSessionController()->GetMedia().RemoveMovies({movies.begin(), movies.end()});
}

bool SessionFrame::OfferDownload(int movie)
{
    const auto answer =
        QuorvaneQuestionBox("Would you like to download this media file?",
                            "An internet location has been specified for this media.", this, "Yes", "No")
            .answer;
    if (answer == QuorvaneQuestionBox::None || !GetSessionState()->playList.IsMovieIndexValid(movie))
        return false;
    if (answer != QuorvaneQuestionBox::First)
        return true;
    GetSessionController()->GetOperations().DownloadMovie(movie);
    return false;
}

void SessionFrame::LocateCurrentMedia()
{
    if (!HasCurrentMovie())
        return;
    const std::shared_ptr<SessionState> state = GetSessionState();
    const int movie = state->currentMovieIndex;
    const MovieListEntry entry = state->playList.GetLockedEntry(movie).entry;
    SessionOperations& operations = GetSessionController()->GetOperations();
    if (SessionOperations::IsTransferRunning(entry)) {
        QuorvaneMessageBox(
            "This media file is currently downloading. Please wait until the download is complete.",
            "Media Downloading.", this);
        return;
    }
    if (!entry.uploaded || OfferDownload(movie))
        operations.LocateCurrentMovie();
}
