#include "widgets/notes/RemovedNotes.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "common/foundations/NumberedNames.h"
#include "common/foundations/SilentDisks.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/SessionNotes.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/WidgetsSessionState.h"

#include <wx/filedlg.h>

#include <optional>
#include <set>
#include <utility>

/// There may be a file of what was removed before.
static std::string FindFreeName(const std::string& folder)
{
    int number = 1;
    while (FileExists(JoinPath(folder, NumberName("Notes.txt", number))))
        ++number;
    return NumberName("Notes.txt", number);
}

RemovedNotes::RemovedNotes(SessionFrame& frame) : frame(frame)
{
    constexpr int beforeTheSessionChanges = -1;
    connection = SignalCentre::GetInstance().PlaylistReceived.Connect(
        [this](const std::string& room, const std::vector<MovieIndex>& order, bool) {
            if (room == this->frame.SessionAddress())
                KeepNotesOfOthersThan(order);
        },
        beforeTheSessionChanges);
}

void RemovedNotes::KeepNotesOfOthersThan(const std::vector<MovieIndex>& staying)
{
    SessionState& state = *frame.GetSessionState();
    const std::set<MovieIndex> stays(staying.begin(), staying.end());
    for (const MovieIndex movie : state.playList.GetPlayList())
        if (std::string notes = stays.contains(movie) ? "" : ListNotes(state, movie); !notes.empty())
            waiting.push_back({state.playList.GetLockedEntry(movie)->GetDisplayName(), std::move(notes)});
    if (!waiting.empty() && !std::exchange(isOffering, true))
        frame.CallAfter([self = shared_from_this()] { self->OfferAll(); });
}

void RemovedNotes::OfferAll()
{
    while (!waiting.empty())
        Offer(std::exchange(waiting, {}));
    isOffering = false;
}

/// Asks until the notes are in a file or the user gives them up.
void RemovedNotes::Offer(const std::vector<Item>& items)
{
    std::string text;
    for (const Item& item : items)
        text += "== " + item.name + " ==\n\n" + item.notes;
    const std::string what =
        items.size() == 1 ? "\"" + items.front().name + "\"" : std::to_string(items.size()) + " media files";
    const auto wantsFile = [&] {
        return QuorvaneQuestionBox(
                   "Another participant has removed " + what +
                       " from the playlist.\n\nDo you wish to save your notes as a text file?",
                   "Your notes are no longer in the session.", GetWindowInUse(frame), "Save...", "Don't Save")
                   .answer == QuorvaneQuestionBox::First;
    };
    for (bool isSaved = false; !isSaved && wantsFile();)
        isSaved = SaveAs(text);
}

bool RemovedNotes::SaveAs(const std::string& text)
{
    const std::string folder = Preferences::GetInstance()->LastSessionDirectory;
    const std::optional<std::string> name =
        ReadUnlessSilent({folder}, [folder] { return FindFreeName(folder); });
    wxFileDialog dialog(GetWindowInUse(frame), Translated("Save Notes As..."), ToWx(name ? folder : ""),
                        ToWx(name.value_or("Notes.txt")), L"*.txt", wxFD_SAVE | wxFD_OVERWRITE_PROMPT);
    if (dialog.ShowModal() != wxID_OK)
        return false;
    const std::string path = FromWx(dialog.GetPath());
    if (WaitForDisk([&] { return WriteWholeFile(path, text); }, "Saving the notes..."))
        return true;
    QuorvaneMessageBox("Please check that you have enough disk space and may write to that folder.",
                       "Sorry, the notes could not be saved.", GetWindowInUse(frame));
    return false;
}
