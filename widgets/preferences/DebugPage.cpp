/*
 * Offers switches for rendering, transfer and certificate settings, and a button that clears
 * remembered directories. Each switch is bound to one setting and followed by a handler, by
 * default the notice that a restart is needed. The YUV renderer and colour grading have handlers
 * of their own, because the renderer may not stay on without grading.
 */
#include "widgets/preferences/DebugPage.h"

#include "common/foundations/DiskWait.h"
#include "common/media/FilmsHere.h"
#include "common/preferences/Preferences.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/sizer.h>
#include <wx/stattext.h>

using Settings = ApplicationPreferences;

DebugPage::DebugPage(wxWindow* dialog) : PreferencesPage(dialog)
{
    wxSizer& group = AddGroup("Debug Settings");
    AddRow(
        group,
        {MakeNote("WARNING: Changing these settings can result in instability. If these settings are changed "
                  "Quorvane should be immediately restarted, otherwise unexpected behavior may occur.",
                  450)});
    auto* switches = new wxBoxSizer(wxVERTICAL);
    // The last parameter is the method to run after a change, so a setting that depends on another
    // can name its own in place of the plain restart notice.
    const auto add = [&](const char* label, bool Settings::*setting,
                         void (DebugPage::*changed)() = &DebugPage::AskForRestart) {
        // The method pointer is captured by value, since the parameters of add are gone by the
        // time the user clicks.
        switches->Add(MakeSwitch(label, setting, [this, changed] { (this->*changed)(); }),
                      wxSizerFlags().Border(wxTOP));
    };
    add("Use Colour Grading", &Settings::UseColourGlue, &DebugPage::OnUseColourGrading);
    add("Ignore Remote File Location", &Settings::IgnoreFileOwnerLocation);
    add("Check Domain Certificate", &Settings::CheckDomainCertificate);
    add("Limit Single Frame Max Texture Size", &Settings::LimitSingleFrameMaxTextureSize);
    add("Log File Transfers To Desktop", &Settings::LogAllFileTransfers);
    add("Use P-Buffers When Exporting Frames", &Settings::UsePbufferDuringFrameExport);
    add("Disable Quick Frame Time Calculation", &Settings::DisableFastInterestingTimes);
    add("Disable YUV Renderer", &Settings::DisableYUVRenderer, &DebugPage::OnDisableYuvRenderer);
    add("Disable Threaded Renderer", &Settings::DisableThreadedRenderer);
    group.Add(switches, wxSizerFlags().CentreHorizontal().Border());
    AddRow(group, {MakeButton("Clear cached directories", [this] { ClearCachedDirectories(); })});
}

// True for the one combination that is not allowed: grading off and the renderer not disabled.
// Both handlers read the stored settings, so the clicked switch must have stored its value before
// they run.
static bool HasYuvWithoutGrading()
{
    const Settings settings = Preferences::GetInstance().Copy();
    return !settings.UseColourGlue && !settings.DisableYUVRenderer;
}

void DebugPage::OnUseColourGrading()
{
    if (HasYuvWithoutGrading()) {
        // The other switch gives way, so the user's click stands. With grading just turned off and
        // the renderer on, the renderer is disabled; in OnDisableYuvRenderer it is grading that is
        // turned on. RefreshPage makes the changed switch visible before the message.
        Preferences::GetInstance().Set(&Settings::DisableYUVRenderer, true);
        RefreshPage();
        Tell("The YUV renderer requires colour grading to be enabled. The YUV renderer has been disabled.",
             "YUV Renderer and Colour Grading");
    }
    AskForRestart();
}

void DebugPage::OnDisableYuvRenderer()
{
    if (HasYuvWithoutGrading()) {
        Preferences::GetInstance().Set(&Settings::UseColourGlue, true);
        RefreshPage();
        Tell("The YUV renderer requires colour grading to be enabled. Colour grading has been enabled.",
             "YUV Renderer and Colour Grading");
    }
    AskForRestart();
}

void DebugPage::ClearCachedDirectories()
{
    if (!Confirm("Are you sure you want to delete Quorvane's cached directories?",
                 "Delete cached directories?", "OK", "Cancel"))
        return;
    // Both remembered directories are emptied and saved before the file is deleted, and nothing is
    // touched unless the user confirms.
    Preferences::GetInstance()->SavedSearchDir.clear();
    Preferences::GetInstance()->LastDirectory.clear();
    Preferences::GetInstance().Save();
    WaitForDisk(FilmsHere::DeleteFile);
    AskForRestart();
}

void DebugPage::AskForRestart()
{
    Tell("For this option to take effect you will need to restart Quorvane. Please save your session before "
         "restarting Quorvane, otherwise your session data will be lost.",
         "Restart Required...");
}
