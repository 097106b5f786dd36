/*
 * Builds the general settings in the constructor and copies their values into the controls in
 * Fill. The switches store themselves, the choice of copies and the folder are stored at once, and
 * the two numbers go through StoreNumbers, which Commit calls once more. Switches on which other
 * controls depend call RefreshPage, so that Fill enables or disables those controls. The output
 * card is no stored setting here: its state is read from and sent to preferencesHost.videoOutput,
 * which may be null.
 */
#include "widgets/preferences/GeneralPage.h"

#include "common/graphics/VideoOutput.h"
#include "common/preferences/Preferences.h"
#include "widgets/controls/Texts.h"
#include "widgets/preferences/PreferencesHost.h"
#include "widgets/preferences/StoredAccounts.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/spinctrl.h>
#include <wx/stattext.h>

using Settings = ApplicationPreferences;

// False both without an output object and with one whose card is not present. Ask this before
// using the pointer.
static bool HasCard()
{
    return preferencesHost.videoOutput && preferencesHost.videoOutput->IsPresent();
}

GeneralPage::GeneralPage(wxWindow* dialog) : PreferencesPage(dialog)
{
    // The groups appear on the page in the order of these calls.
    AddPlaylistGroup();
    AddAutosaveGroup();
    AddPasswordsGroup();
    AddOutputGroup();
    wxSizer& interface = AddGroup("UI");
    AddRow(interface, {MakeSwitch("Use Classic Interface", &Settings::UseClassicInterface),
                       MakeSwitch("Use Classic Notes Interface", &Settings::UseClassicNotes)});
    wxSizer& searching = AddGroup("Searching");
    AddRow(searching, {MakeSwitch("Search using filename and metadata", &Settings::UseFileNameForSearching)});
    AddRow(searching, {MakeNote("Quorvane will use the filename and video's metadata when trying to locate "
                                "files. This setting will increase the possibility of files being located, "
                                "but may result in a higher level of false matches.",
                                560)});
}

void GeneralPage::AddPlaylistGroup()
{
    wxSizer& group = AddGroup("Playlist");
    wxCheckBox* const shown =
        MakeSwitch("Display thumbnail of frame:", &Settings::DisplayThumbnails, [this] { RefreshPage(); });
    // The user counts frames from 1, the setting from 0: Fill adds 1 and StoreNumbers takes it
    // off, so a shown 1 is stored as 0.
    thumbnailFrame = MakeSpin("Thumbnail frame", 1, 100'000'000, [this] { StoreNumbers(); });
    AddRow(group, {shown, thumbnailFrame});
}

void GeneralPage::AddAutosaveGroup()
{
    wxSizer& group = AddGroup("Autosave");
    wxCheckBox* const on =
        MakeSwitch("Automatically save session every", &Settings::AutoSave, [this] { RefreshPage(); });
    autosaveInterval = MakeSpin("Autosave interval", 1, 100, [this] { StoreNumbers(); });
    // The place of the entry is cast to AutoSaveCopies, so the entries must keep the order of that
    // enum. Fill goes the other way: place 0 for AutoSaveCopies_Latest, place 1 for anything else.
    autosaveType = MakeChoice("Keep", {"the most recent copy", "every copy"}, [this] {
        Preferences::GetInstance().Set(&Settings::AutoSaveType,
                                       static_cast<AutoSaveCopies>(autosaveType->GetSelection()));
    });
    autosaveFolder = MakeLabel("");
    chooseFolder = MakeButton("Choose Folder...", [this] { ChooseAutosaveFolder(); });
    AddRow(group, {on, autosaveInterval, MakeLabel("minutes.")});
    AddRow(group, {MakeLabel("Keep"), autosaveType, MakeLabel("of the session.")});
    AddRow(group, {MakeLabel("Autosave directory:"), autosaveFolder, chooseFolder});
}

void GeneralPage::AddPasswordsGroup()
{
    wxSizer& group = AddGroup("Passwords");
    AddRow(group, {MakeNote("Your username and passwords can be automatically encrypted and stored, to be "
                            "used  in future file transfers.",
                            560)});
    wxCheckBox* const save = MakeSwitch("Save usernames and passwords", &Settings::saveUsernamePassword);
    deletePasswords = MakeButton("Delete saved passwords", [this] { DeleteSavedPasswords(); });
    AddRow(group, {save, deletePasswords});
}

void GeneralPage::AddOutputGroup()
{
    wxSizer& group = AddGroup("Output");
    // The actions of the box and of the modes use the pointer without a test. They rely on Fill,
    // which enables the box only if HasCard is true, and the modes only while the box is ticked.
    videoOutput = MakeCheckBox("Use Blackmagic card", [this] { SwitchVideoOutput(); });
    videoMode = MakeChoice("Mode:", {"None"}, [this] {
        preferencesHost.videoOutput->SetMode(videoMode->GetSelection());
        preferencesHost.onVideoOutput();
    });
    // A name's place in the list is the mode number for both SetMode and GetMode, so the names
    // must stay in the order of GetModeNames. "None" remains if there is no card or it names no
    // modes.
    if (HasCard() && !preferencesHost.videoOutput->GetModeNames().empty()) {
        videoMode->Clear();
        for (const std::string& name : preferencesHost.videoOutput->GetModeNames())
            videoMode->Append(ToWx(name));
        videoMode->SetSelection(preferencesHost.videoOutput->GetMode());
    }
    AddRow(group, {videoOutput, MakeLabel("Mode:"), videoMode});
    AddRow(group,
           {MakeSwitch("Disable screen saver whilst Quorvane is running", &Settings::DisableScreenSaver),
            MakeSwitch("Enable Vertical Sync", &Settings::EnableVerticalSync, [this] { OnVerticalSync(); })});
}

void GeneralPage::Fill()
{
    const Settings settings = Preferences::GetInstance().Copy();
    thumbnailFrame->SetValue(settings.ThumbnailFrameIndex + 1);
    thumbnailFrame->Enable(settings.DisplayThumbnails);
    autosaveInterval->SetValue(settings.AutoSaveInterval);
    autosaveType->SetSelection(settings.AutoSaveType != AutoSaveCopies_Latest);
    SetPathLabel(settings.AutoSaveFolder, *autosaveFolder);
    for (wxWindow* control : std::initializer_list<wxWindow*>{autosaveInterval, autosaveType, chooseFolder})
        control->Enable(settings.AutoSave);
    deletePasswords->Enable(!Preferences::GetInstance().credentials.passwords.GetEntries().empty());
    videoOutput->Enable(HasCard());
    // HasCard is asked first, as the pointer may be null.
    videoOutput->SetValue(HasCard() && preferencesHost.videoOutput->IsRunning());
    videoMode->Enable(videoOutput->GetValue());
}

/// A number that is still being typed has raised no event.
void GeneralPage::Commit()
{
    StoreNumbers();
}

// Must not run before Fill: the spin controls start at their least value, so a frame index of 0
// and an interval of 1 would replace the user's settings.
void GeneralPage::StoreNumbers()
{
    Preferences::GetInstance().Set(&Settings::ThumbnailFrameIndex, thumbnailFrame->GetValue() - 1);
    Preferences::GetInstance().Set(&Settings::AutoSaveInterval, autosaveInterval->GetValue());
}

void GeneralPage::ChooseAutosaveFolder()
{
    const std::string start = Preferences::GetInstance()->AutoSaveFolder;
    if (const std::string folder = ChooseDirectory(start); !folder.empty()) {
        Preferences::GetInstance().Set(&Settings::AutoSaveFolder, folder);
        RefreshPage();
    }
}

void GeneralPage::DeleteSavedPasswords()
{
    if (!Confirm("Are you sure you want to do this?", "Deleting all saved passwords.", "OK", "Cancel"))
        return;
    DeleteAllPasswords(Preferences::GetInstance());
    preferencesHost.onPasswordsDeleted();
    // Fill looks at the password entries again, which decides whether the button stays enabled
    // while the message is read.
    RefreshPage();
    Tell("", "All saved passwords have been deleted.");
}

void GeneralPage::SwitchVideoOutput()
{
    if (videoOutput->GetValue())
        preferencesHost.videoOutput->StartOutput();
    else
        preferencesHost.videoOutput->StopOutput();
    // The box is set again from IsRunning, so its tick goes if the output did not start, and the
    // modes are disabled with it.
    RefreshPage();
    preferencesHost.onVideoOutput();
}

void GeneralPage::OnVerticalSync()
{
    // The switch has already stored the new value when this runs, so the message comes only after
    // turning it off.
    if (const bool on = Preferences::GetInstance()->EnableVerticalSync; !on)
        Tell("Disabling vertical sync can cause tearing as the renderer is no longer synchronized with the "
             "monitor.",
             "Disabling Vertical Sync.");
}
