#include "widgets/boxes/NewVersionDialog.h"

#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/preferences/WebPages.h"

NewVersionDialog::NewVersionDialog(wxWindow* parent, const std::string& latest)
    : QuorvaneDialog(parent, wxID_ANY, "New Version", Leave::Freely)
{
    AddLogo();
    AddHeader("A new version of Quorvane is available.");
    AddText(FormatText("The latest version is Quorvane %s.\nYou are currently running Quorvane %s.",
                       latest.c_str(), QUORVANE_VERSION),
            400);
    AddGap(10);
    AddButton(Ignore, "Ignore This Version");
    AddButton(wxID_CANCEL, "Later");
    SetDefaultButton(AddButton(Download, "Download..."));
    FitAndCentre();
}

void ShowNewVersionDialog(wxWindow* parent, const std::string& latest)
{
    switch (NewVersionDialog(parent, latest).ShowModal()) {
    case NewVersionDialog::Download:
        OpenServicePage(GetDownloadPage());
        break;
    case NewVersionDialog::Ignore:
        Preferences::GetInstance().Set(&ApplicationPreferences::IgnoredVersion, latest);
        break;
    }
}
