#include "widgets/session/SessionFileCommands.h"

#include "common/application/ApplicationInterface.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/media/MediaFiles.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionNotes.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/WidgetsSessionState.h"

#include <wx/filedlg.h>

namespace
{
std::string GetLastFolder()
{
    return Preferences::GetInstance()->LastSessionDirectory;
}

void RememberFolder(const std::string& path)
{
    Preferences::GetInstance().Set(&ApplicationPreferences::LastSessionDirectory, GetParentDirectory(path));
}

/// The file is the session's from now on, and names it.
void AdoptFile(SessionFrame& frame, const std::string& path)
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    RememberFolder(path);
    state->sessionFilePath = path;
    const std::string name = SessionNameFromPath(path);
    if (name != state->subject) {
        state->subject = name;
        frame.UpdateTitle();
    }
}

CommandState GetSavingState(const SessionFrame& frame)
{
    SessionState& state = *frame.GetSessionState();
    return {HasItemsOrNote(state) && state.IsSessionActive()};
}

/// Whether saving would take away what this session may lack. Colleagues may keep a day's session, or all
/// days', in one file on a shared disk.
bool HoldsOthersWork(const SessionState& state, const std::string& path)
{
    const auto found = state.knownSessionFiles.find(path);
    const bool isKnown = found != state.knownSessionFiles.end();
    return WaitForDisk([path, known = isKnown ? found->second : FileVersion()] {
        return FileExists(path) && FileVersion(path) != known;
    });
}

/// Beside an open box the others may have emptied the session. Then the file keeps what was saved before.
bool CheckHasContent(SessionFrame& frame)
{
    const bool hasContent = GetSavingState(frame).enabled;
    if (!hasContent)
        QuorvaneMessageBox("Meanwhile everything has been removed from this session. A file that it was "
                           "saved to before is unchanged.",
                           "There is nothing to save any more.", GetWindowInUse(frame));
    return hasContent;
}

bool Save(SessionFrame& frame, const std::string& path)
{
    if (!CheckHasContent(frame))
        return false;
    if (frame.GetSessionController()->GetOperations().SaveSession(path)) {
        App().unsavedWork.Set({});
        return true;
    }
    QuorvaneMessageBox("Please check that you have enough disk space, the permissions of the destination "
                       "directory are set correctly, and the filename and path is valid.",
                       "Sorry, the session could not be saved.", GetWindowInUse(frame));
    return false;
}

bool MayReplace(SessionFrame& frame, const std::string& path)
{
    const char* const question =
        HoldsOthersWork(*frame.GetSessionState(), path)
            ? "Replace existing session\n\nThis takes away the notes and drawings that "
              "only the file has. To keep both, choose No, open the file with Session > "
              "Open Session, and save again."
            : "Replace existing session";
    return QuorvaneQuestionBox(question, "A saved session already exists with that filename.",
                               GetWindowInUse(frame), "Yes", "No")
               .answer == QuorvaneQuestionBox::First;
}

bool SaveSessionAs(SessionFrame& frame)
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    const std::string& before = state->sessionFilePath;
    const std::string folder = before.empty() ? GetLastFolder() : GetParentDirectory(before);
    const std::string name = state->HasLostSavedItems()
                                 ? "" // a quick Return would replace that file, or the last client's
                             : !before.empty()        ? GetFileNameFromPath(before)
                             : state->subject.empty() ? "Untitled"
                                                      : LocalFileName(state->subject);
    wxFileDialog dialog(GetWindowInUse(frame), Translated("Save Session As..."), ToWx(folder), ToWx(name),
                        L"*.qvj", wxFD_SAVE);
    if (dialog.ShowModal() != wxID_OK)
        return false;
    std::string path = FromWx(dialog.GetPath());
    if (!StringToLower(path).ends_with(".qvj"))
        path += ".qvj";
    else if (StringToLower(path).ends_with(".qvj.qvj")) // the dialog keeps the ending behind a full name
        path.resize(path.size() - 4);
    if (WaitForDisk([&] { return FileExists(path); }, "Saving the session...") && !MayReplace(frame, path))
        return false;
    if (!Save(frame, path))
        return false;
    AdoptFile(frame, path);
    QuorvaneMessageBox("The session saved correctly.", "Saved Session.", GetWindowInUse(frame));
    return true;
}

bool SaveBesideOthers(SessionFrame& frame, const std::string& path)
{
    const QuorvaneQuestionBox question(
        "Saving replaces what they have added. To keep both, choose Cancel, open the "
        "file with Session > Open Session, and save again.",
        "Somebody else has saved this session file meanwhile.", GetWindowInUse(frame), "Save As...",
        "Replace", "Cancel");
    if (question.answer == QuorvaneQuestionBox::First)
        return SaveSessionAs(frame);
    return question.answer == QuorvaneQuestionBox::Second && Save(frame, path);
}
} // namespace

void AttachSessionFileCommands(SessionFrame& frame)
{
    frame.Attach(
        Command_OpenSession,
        {[&frame] { return CommandState{MayChangePlaylist(*frame.GetSessionState()) && !frame.IsWorking()}; },
         [&frame] { ChooseSessionFile(frame); }});
    frame.Attach(Command_SaveSession,
                 {[&frame] { return GetSavingState(frame); }, [&frame] { SaveSession(frame); }});
    frame.Attach(Command_SaveSessionAs,
                 {[&frame] { return GetSavingState(frame); }, [&frame] { SaveSessionAs(frame); }});
}

bool SaveSession(SessionFrame& frame)
{
    if (!CheckHasContent(frame))
        return false;
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    const std::string path = state->sessionFilePath;
    if (path.empty() || state->HasLostSavedItems())
        return SaveSessionAs(frame);
    return HoldsOthersWork(*state, path) ? SaveBesideOthers(frame, path) : Save(frame, path);
}

bool ChooseSessionFile(SessionFrame& frame)
{
    wxFileDialog dialog(&frame, Translated("Load Session..."), ToWx(GetLastFolder()), wxString(),
                        Translated("All supported files") + L" (*.qvj;*.xml)|*.qvj;*.QVJ;*.xml;*.XML",
                        wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    // The right may have gone while the user was choosing.
    if (dialog.ShowModal() != wxID_OK || !CheckMayAddMedia(*frame.GetSessionController()))
        return false;
    const std::string path = FromWx(dialog.GetPath());
    const bool isOpened = frame.OpenSessionFile(path);
    if (isOpened && !Preferences::IsAutoSavePath(path))
        RememberFolder(path);
    return isOpened;
}

bool SessionFrame::OpenSessionFile(const std::string& path)
{
    GetSessionController()->GetOperations().AddOpenedItems(); // until then the session may seem empty
    const bool wasEmpty = !HasItemsOrNote(*GetSessionState());
    const FileVersion version = WaitForDisk([&] { return FileVersion(path); });
    const SessionFileResult result = GetSessionController()->GetOperations().OpenSessionFile(path);
    // Without the right to draw its drawings are left out, and saving would take them out of the file.
    const bool isWhole = IsReadWhole(result) && MayDraw();
    // Else saving would put the whole session into the file, or into one that nobody looks for.
    if (isWhole && wasEmpty && !Preferences::IsAutoSavePath(path))
        AdoptFile(*this, path);
    else if (isWhole && wasEmpty) // a copy: named again if the program crashes before it is saved
        App().unsavedWork.Set({path});
    if (isWhole)
        GetSessionState()->knownSessionFiles[path] = version;
    if (result != SessionFileResult::NoSessionFile) { // of a damaged file, too, there may be something
        UpdateUserInterface();
        OnSessionChange(SessionChange::Chat);
    }
    if (result == SessionFileResult::NoSessionFile)
        QuorvaneMessageBox(
            WaitForDisk([&] { return IsReadable(path); })
                ? "The selected file does not appear to be a Quorvane session file. It may have been "
                  "created with a newer version of Quorvane."
                : "This file is not there, or you may not read it:\n\n" + path,
            "Unable to load session.", this);
    else if (result == SessionFileResult::Damaged)
        QuorvaneMessageBox("The Quorvane session file is not valid.",
                           "Sorry, the session could not be loaded.", this);
    else if (result == SessionFileResult::Newer)
        QuorvaneMessageBox("The selected session was created with a newer version of Quorvane. Some features "
                           "may not be available. Check the Quorvane website for a software update.",
                           "Session was created with newer version.", this);
    return IsReadWhole(result);
}
