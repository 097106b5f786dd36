#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SequenceMembers.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/playlist/EditSequencePanel.h"
#include "widgets/playlist/HandlesPanel.h"
#include "widgets/playlist/PlaylistCommands.h"
#include "widgets/playlist/Sequences.h"
#include "widgets/session/SessionFrame.h"

/// The selected items as a sequence names them. Empty, and the user is told why, when they make none.
static std::vector<std::string> CollectMembers(const CommandTarget& target)
{
    OrderedMovieList& playList = target.State().playList;
    std::vector<std::string> members;
    for (const MovieIndex movie : target.rows.selected) {
        if (!playList.IsMovieIndexValid(movie))
            continue;
        if (!playList.GetEntry(movie).IsRefFile() &&
            !target.Controller().GetLocator().LocateMovie(movie, false)) {
            TellThatMembersAreMissing(target.window);
            return {};
        }
        const MovieListEntry item = playList.GetEntry(movie);
        if (!item.IsMovie() || item.IsRefFile()) {
            QuorvaneMessageBox(
                "Some selected files are not compatible with sequences, and it was not possible "
                "to generate the sequence. Only movie files are compatible with sequences.",
                "Sequence incompatibility error", target.window);
            return {};
        }
        members.push_back(playList.GetNameInSequences(movie));
        if (members.back().empty()) {
            TellThatMembersAreMissing(target.window);
            return {};
        }
    }
    if (members.empty())
        QuorvaneMessageBox("There are no valid files to generate a sequence. Only movie files are compatible "
                           "with sequences.",
                           "No valid sequence files.", target.window);
    return members;
}

void MakeSequence(const CommandTarget& target)
{
    const std::optional<std::string> name = AskForName(target, "Enter Sequence Name");
    const std::vector<std::string> members = name ? CollectMembers(target) : std::vector<std::string>();
    if (members.empty())
        return;
    const std::string fileName = MakeSequenceFileName(*name, members);
    if (target.frame.IsWorking() || FindSequenceMembers(target.Controller(), fileName).empty())
        return;
    const std::string path = JoinPath(GetTempDirectory(), fileName);
    target.State().pendingCurrentMovieName = path;
    target.frame.AddMovies({path}, target.State().playList.GetCurrentGroupName());
}

void EditSequence(const CommandTarget& target)
{
    const MovieIndex sequence = target.rows.selected.front();
    target.Controller().GetLocator().LocateMovies(ExpandSequences(target.State().playList, {sequence}));
    EditSequencePanel::instance.Open(target.window, target.frame).Load(sequence);
}

void ShowSequenceHandles(const CommandTarget& target)
{
    const std::vector<MovieIndex>& selected = target.rows.selected;
    // Only an item with its file is known to be a film. Of the whole playlist that would take long.
    target.Controller().GetLocator().LocateMovies(ExpandSequences(target.State().playList, selected));
    HandlesPanel::instance.Open(target.frame)
        .ShowMovies(selected.empty() ? GetListedMedia(target.State().playList) : selected);
}
