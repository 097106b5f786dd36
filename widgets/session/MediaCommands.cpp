#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/ItemName.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/FolderChooser.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/WidgetsSessionState.h"

#include <gtk/gtk.h>
#include <wx/filedlg.h>
#include <wx/menu.h>

#include <gtk/gtk.h>

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

namespace
{

SessionOperations& Operations(const SessionFrame& frame)
{
    return frame.GetSessionController()->GetOperations();
}

// -- Adding -------------------------------------------------------------------------------------------------

void RememberLastDirectory(const std::string& folder)
{
    Preferences::GetInstance().Set(&ApplicationPreferences::LastDirectory, folder);
}

std::string GetLastDirectory()
{
    return Preferences::GetInstance()->LastDirectory;
}

bool HasAllDemoFiles(const SessionState& state)
{
    return state.HasMovieNamed("test_video_1.mov") && state.HasMovieNamed("test_video_2.mov") &&
           state.HasMovieNamed("test_pdf.pdf") && state.HasMovieNamed("test_image.jpg");
}

bool MayAdd(const SessionFrame& frame)
{
    return MayChangePlaylist(*frame.GetSessionState()) && !frame.IsWorking();
}

void AttachAdding(SessionFrame& frame)
{
    const auto mayAdd = [&frame] { return CommandState{MayAdd(frame)}; };
    frame.Attach(Command_AddMedia, {mayAdd, [&frame] { AskAndAddMedia(frame, &frame); }});
    frame.Attach(Command_AddFolder, {mayAdd, [&frame] { AskAndAddFolder(frame, &frame); }});
    frame.Attach(
        Command_AddDemoFiles,
        {[&frame] { return CommandState{MayAdd(frame) && !HasAllDemoFiles(*frame.GetSessionState())}; },
         [&frame] { frame.GetSessionController()->GetOperations().AddDemoFiles(); }});
    frame.Attach(
        Command_AddDemoMovie,
        {mayAdd, [&frame] { frame.GetSessionController()->GetOperations().AddDemoMovieShortcut(); }});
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

// -- Locating -----------------------------------------------------------------------------------------------

bool MayUnlocate(const SessionFrame& frame)
{
    SessionState& state = *frame.GetSessionState();
    return frame.IsLive() && frame.HasCurrentMovie() && frame.IsMediaOpen() &&
           !state.playList.GetLockedEntry(state.currentMovieIndex)->IsDemoMedia();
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
                .answer == QuorvaneQuestionBox::First &&
        MayChangePlaylist(*frame.GetSessionState()))
        Operations(frame).ResetAllFramePositions();
}

void AttachLocating(SessionFrame& frame)
{
    frame.Attach(Command_LocateCurrentMedia,
                 {[&frame] {
                      const SessionState& state = *frame.GetSessionState();
                      const MovieIndex movie = frame.GetSessionController()->GetMedia().GetMovieToLocate();
                      const bool isOpen = frame.IsMediaOpen();
                      const LockedEntry item = state.playList.GetLockedEntry(movie);
                      return CommandState{item && !item->hash.empty() &&
                                          (!isOpen || item->HasDifferingMedia())};
                  },
                  [&frame] { frame.GetMediaWork().LocateCurrentMedia(); }});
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
    MovieIndex movie;
    std::string group;
};

/// A submenu that gets its entries when it is about to open: the toolkit takes seconds for thousands of them.
class LateMenu : public wxMenu
{
public:
    static void Append(wxMenu& menu, const wxString& label, std::function<void(wxMenu&)> fill)
    {
        auto* const submenu = new LateMenu(std::move(fill));
        menu.AppendSubMenu(submenu, wxControl::EscapeMnemonics(label));
        gtk_widget_hide(submenu->m_menu); // the toolkit has called it shown, although it isn't open
        g_signal_connect_swapped(submenu->m_menu, "show", G_CALLBACK(&Fill), submenu);
    }

private:
    explicit LateMenu(std::function<void(wxMenu&)> fill) : fill(std::move(fill)) {}
    static void Fill(LateMenu* menu)
    {
        if (const auto fill = std::exchange(menu->fill, nullptr))
            fill(*menu);
    }

    std::function<void(wxMenu&)> fill;
};

using Movies = std::vector<MovieIndex>;

void AppendEach(wxMenu& menu, SessionState& state, const Movies& movies, const std::string& group,
                std::vector<MediaChoice>& choices)
{
    for (const MovieIndex movie : movies) {
        if (!state.playList.IsMovieIndexValid(movie))
            continue; // gone since the menu was opened
        const std::string name = GetNameToTellApart(state.playList, movie);
        choices.push_back({movie, group});
        menu.AppendCheckItem(static_cast<int>(choices.size()), wxControl::EscapeMnemonics(ToWx(name)))
            ->Check(movie == state.currentMovieIndex);
    }
}

/// Of a very long list the hundred with the current item stands in the menu itself, the others are submenus.
void AppendMovies(wxMenu& menu, SessionState& state, const Movies& movies, const std::string& group,
                  std::vector<MediaChoice>& choices)
{
    constexpr ptrdiff_t hundred = 100;
    if (movies.empty())
        menu.Append(wxID_ANY, Translated("No files in this group"))->Enable(false);
    if (movies.size() <= 2 * hundred)
        return AppendEach(menu, state, movies, group, choices);
    const auto current = std::ranges::find(movies, state.currentMovieIndex.load());
    for (auto first = movies.begin(); first != movies.end();) {
        const auto end = first + std::min(hundred, movies.end() - first);
        const Movies part(first, end);
        if (current >= first && current < end) {
            AppendEach(menu, state, part, group, choices);
        } else {
            const std::string name = GetNameToTellApart(state.playList, *first);
            const std::string label = FormatText("%td \u2013 %td: %s ...", first - movies.begin() + 1,
                                                 end - movies.begin(), name.c_str());
            LateMenu::Append(menu, ToWx(label), [&state, part, group, &choices](wxMenu& opened) {
                AppendEach(opened, state, part, group, choices);
            });
        }
        first = end;
    }
}

/// The selected group stands in the menu itself, the others are submenus of it.
void ChooseMedia(SessionFrame& frame)
{
    SessionState& state = *frame.GetSessionState();
    const std::string currentGroup = state.playList.GetCurrentGroupName();
    std::vector<MediaChoice> choices;
    wxMenu menu;
    const auto fill = [&](wxMenu& filled, const std::string& group) {
        AppendMovies(filled, state,
                     group.empty() ? state.playList.GetPlayList()
                                   : state.playList.GetGroupMovieIndexes(group, true),
                     group, choices);
    };
    const auto append = [&](const std::string& group) {
        const wxString label = ToWx("\u2022 ") + (group.empty() ? Translated("All Files") : ToWx(group));
        if (group != currentGroup) {
            LateMenu::Append(menu, label, [&fill, group](wxMenu& opened) { fill(opened, group); });
            return;
        }
        if (menu.GetMenuItemCount() != 0)
            menu.AppendSeparator();
        menu.Append(wxID_ANY, wxControl::EscapeMnemonics(label))->Enable(false);
        fill(menu, group);
        menu.AppendSeparator();
    };
    append("");
    for (const PlaylistGroup& group : state.playList.GetGroups())
        append(group.name);
    if (wxMenuItem* last = menu.GetMenuItems().back(); last->IsSeparator())
        menu.Destroy(last);

    const int chosen =
        frame.FindWindow(Command_ChooseMedia)->GetPopupMenuSelectionFromUser(menu, wxPoint(0, 0));
    if (chosen < 1 || chosen > static_cast<int>(choices.size()))
        return;
    const MediaChoice& choice = choices[static_cast<size_t>(chosen - 1)];
    if (!state.playList.IsMovieIndexValid(choice.movie) || !frame.MayControl())
        return; // gone while the menu was open
    if (choice.group.empty() || state.playList.GroupExists(choice.group)) {
        state.playList.SetCurrentGroupName(choice.group);
        frame.OnSessionChange(SessionChange::Playlist);
    }
    if (choice.movie == state.currentMovieIndex)
        return;
    Operations(frame).Play(0);
    Operations(frame).SelectMovie(choice.movie);
}

/// The toolkit gives nothing for a name that is not UTF-8, as archives from Windows have them.
std::vector<std::string> GetChosenFiles(const wxFileDialog& dialog)
{
    std::vector<std::string> paths;
    GSList* const files = gtk_file_chooser_get_filenames(GTK_FILE_CHOOSER(dialog.GetHandle()));
    for (const GSList* file = files; file; file = file->next)
        paths.emplace_back(static_cast<const char*>(file->data));
    g_slist_free_full(files, g_free);
    return paths;
}

} // namespace

void AskAndAddMedia(SessionFrame& frame, wxWindow* parent)
{
    wxFileDialog dialog(parent, Translated("Add Files..."), ToWx(GetLastDirectory()), wxString(),
                        ToWx(GetMediaFilter()), wxFD_OPEN | wxFD_FILE_MUST_EXIST | wxFD_MULTIPLE);
    if (dialog.ShowModal() != wxID_OK)
        return;
    const std::vector<std::string> paths = GetChosenFiles(dialog);
    if (paths.empty())
        return;
    RememberLastDirectory(GetParentDirectory(paths.front()));
    if (!CheckMayAddMedia(*frame.GetSessionController())) // the right may have gone meanwhile
        return;
    frame.AddMovies(paths, frame.GetSessionState()->playList.GetCurrentGroupName());
}

void AskAndAddFolder(SessionFrame& frame, wxWindow* parent)
{
    const std::string folder = AskForFolder(parent, "Select a Folder to Add", GetLastDirectory());
    if (folder.empty())
        return;
    RememberLastDirectory(folder);
    if (!CheckMayAddMedia(*frame.GetSessionController()))
        return;
    frame.AddMovies({folder}, GetFileNameFromPath(folder));
}

void AttachMediaCommands(SessionFrame& frame)
{
    AttachAdding(frame);
    AttachLocating(frame);
    frame.Attach(Command_RemoveCurrentMedia,
                 {[&frame] {
                      return CommandState{MayChangePlaylist(*frame.GetSessionState()) &&
                                          frame.HasCurrentMovie()};
                  },
                  [&frame] {
                      frame.GetMediaWork().RemoveMovies({frame.GetSessionState()->currentMovieIndex.load()});
                  }});
    frame.Attach(Command_ChooseMedia,
                 {[&frame] {
                      return CommandState{frame.MayControl() &&
                                          frame.GetSessionState()->playList.GetPlayListSize() > 0};
                  },
                  [&frame] { ChooseMedia(frame); }});
}
