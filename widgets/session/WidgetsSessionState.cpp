#include "widgets/session/WidgetsSessionState.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/media/MediaFiles.h"
#include "common/session/ItemName.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/AddMovieListFeedbackDialog.h"
#include "widgets/boxes/FolderChooser.h"
#include "widgets/boxes/LocateMissingMoviesBehaviourDialog.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/SessionFrame.h"

#include <gtk/gtk.h>
#include <wx/filedlg.h>

/// The dialog compares names letter by letter, so each ending is there in both cases.
std::string GetMediaFilter()
{
    std::string names, patterns;
    for (const std::string& extension : GetSupportedMediaExtensions()) {
        names += "*." + extension + ";";
        patterns += "*." + extension + ";*." + StringToUpper(extension) + ";";
    }
    patterns.pop_back();
    return "All supported files (" + names + ")|" + patterns + "|All files (*.*)|*";
}

static bool IsAbove(const wxWindow& upper, const wxWindow& lower)
{
    GList* const windows = gdk_screen_get_window_stack(gdk_screen_get_default()); // the lowest comes first
    const auto getPlace = [windows](const wxWindow& window) {
        return g_list_index(windows, gtk_widget_get_window(window.GetHandle()));
    };
    const bool isAbove = getPlace(upper) > getPlace(lower);
    g_list_free_full(windows, g_object_unref);
    return isAbove;
}

wxWindow* GetWindowInUse(SessionFrame& frame)
{
    if (frame.IsActive())
        return &frame;
    // None is active right after a box has closed, and while files are dropped from another program. Then it
    // is the one in front of the others. A minimised window would hide the box.
    wxTopLevelWindow* foremost = &frame;
    for (wxWindow* const child : frame.GetChildren()) {
        auto* const window = dynamic_cast<wxFrame*>(child);
        if (!window || !window->IsShown())
            continue;
        if (window->IsActive())
            return window;
        if (!window->IsIconized() && !window->HasFlag(wxSTAY_ON_TOP) && IsAbove(*window, *foremost))
            foremost = window;
    }
    return foremost;
}

void WidgetsSessionState::ShowMessage(const std::string& message, const std::string& header)
{
    QuorvaneMessageBox(message, header, GetWindowInUse(frame));
}

LocateBehaviour WidgetsSessionState::AskLocateBehaviour()
{
    switch (LocateMissingMoviesBehaviourDialog(GetWindowInUse(frame)).ShowModal()) {
    case LocateMissingMoviesBehaviourDialog::UseFolder:
        return LocateBehaviour::SearchFolder;
    case LocateMissingMoviesBehaviourDialog::LocateEach:
        return LocateBehaviour::AskForEachFile;
    default:
        return LocateBehaviour::Cancelled;
    }
}

bool WidgetsSessionState::ChooseSearchFolder(std::string& folder)
{
    const std::string chosen =
        AskForFolder(GetWindowInUse(frame), "Select a Folder to Search for Missing Files", folder);
    if (!chosen.empty())
        folder = chosen;
    return !chosen.empty();
}

std::string WidgetsSessionState::AskForMovieFile(const MovieListEntry& entry, std::string& folder)
{
    const std::string name = entry.fileName + GetFolderToTellApart(frame.GetSessionState()->playList, entry);
    wxFileDialog dialog(GetWindowInUse(frame), Translated("Please locate ") + ToWx(name), ToWx(folder),
                        ToWx(LocalFileName(entry.fileName)), ToWx(GetMediaFilter()),
                        wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    if (dialog.ShowModal() != wxID_OK)
        return "";
    const std::string path = FromWx(dialog.GetPath());
    folder = GetParentDirectory(path);
    return path;
}

DifferentContent WidgetsSessionState::ConfirmDifferentContent(const MovieListEntry& entry, bool downloaded,
                                                              bool mayBeNew)
{
    const std::string message =
        entry.fileName + "\n\nThe file you have " + (downloaded ? "downloaded" : "selected") +
        " appears to have different content to the file in the playlist.\n"
        "Are you sure you want to use this file?\n\n"
        "Please note that correct behaviour cannot be guaranteed if you use this file." +
        (mayBeNew ? "\n\nIf it was rendered again, choose \"New Version\": it replaces the former one for "
                    "everybody."
                  : "");
    switch (QuorvaneQuestionBox(message, "Different file content detected", GetWindowInUse(frame),
                                "Don't Use File", "Use File", mayBeNew ? "New Version" : "")
                .answer) {
    case QuorvaneQuestionBox::Second:
        return DifferentContent::OnlyForThisUser;
    case QuorvaneQuestionBox::Third:
        return DifferentContent::NewForEverybody;
    default:
        return DifferentContent::Refused;
    }
}

void WidgetsSessionState::ShowAddMediaFeedback(const std::vector<std::string>& present,
                                               const std::vector<std::string>& notAdded)
{
    if (!frame.GetMediaWork().IsEnding()) // whoever quits does not want to read what was not added
        AddMovieListFeedbackDialog(GetWindowInUse(frame), present, notAdded).ShowModal();
}

void WidgetsSessionState::ReportMissingScript(const std::string& name)
{
    const std::string message =
        "An external program has asked Quorvane to run a custom script called \"" + name +
        "\", but no matching script was found. Check your script configuration and ensure a script with that "
        "name exists.";
    const QuorvaneQuestionBox box(message, "Unable to run External Script", GetWindowInUse(frame), "OK",
                                  "Configure Scripts...");
    if (box.answer == QuorvaneQuestionBox::Second)
        frame.RunCommand(Command_ConfigureScripts);
}

bool IsOutOfSight(const wxTopLevelWindow& window, const wxTopLevelWindow& frame)
{
    return window.IsIconized() ||
           (frame.GetScreenRect().Contains(window.GetScreenRect()) && IsAbove(frame, window));
}
