/*
 * Edits the ftrack settings in a dialog. UpdateControls copies the preferences into the controls,
 * and OnSave writes them back, ending a log-in that belongs to another connection. The caller
 * hears through onSaved whether the connection has changed.
 */
#include "widgets/ftrack/FtrackPreferences.h"

#include "common/ftrack/FtrackLogin.h"
#include "common/preferences/Preferences.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <array>
#include <string>
#include <utility>

namespace
{

// The position here is also the row in the choice, in both directions, so the two must keep the
// same order. -1 stands for all results.
constexpr std::array pageSizes = {50, 100, 150, 200, 250, -1};

// A size that is not offered selects the row of 150: FindRow(200) gives 3, while FindRow(70) calls
// itself with 150 and gives 2. 150 must stay in the array, or this would never return.
int FindRow(int pageSize)
{
    const auto found = std::ranges::find(pageSizes, pageSize);
    return found == pageSizes.end() ? FindRow(150) : static_cast<int>(found - pageSizes.begin());
}

} // namespace

FtrackPreferences::FtrackPreferences(wxWindow* parent, Saved onSaved)
    : QuorvaneDialog(parent, 10432, "ftrack Preferences", Leave::Freely), onSaved(std::move(onSaved))
{
    auto* const rows = new wxFlexGridSizer(2, wxSize(10, 8));
    // Hands the control back with its own type, so that creating, placing and storing it fit in
    // one statement.
    const auto addRow = [&](const char* label, auto* control) {
        rows->Add(new wxStaticText(this, wxID_STATIC, *label ? Translated(label) : wxString()),
                  wxSizerFlags().Right().CentreVertical());
        rows->Add(control, wxSizerFlags().Expand());
        return control;
    };
    const auto makeField = [this](int id, long style = 0) {
        return new wxTextCtrl(this, id, wxString(), wxDefaultPosition, {ScaledForText(220), -1}, style);
    };
    hostnameText = addRow("Hostname:", makeField(10435));
    usernameText = addRow("Username:", makeField(10436));
    apiKeyText = addRow("API Key:", makeField(10437, wxTE_PASSWORD));
    componentSearchText = addRow("Component Search:", makeField(10459));
    entitiesPerPageChoice = addRow("Entities Per Page:", new wxChoice(this, 10000));
    for (const int size : pageSizes)
        entitiesPerPageChoice->Append(size == -1 ? Translated("All Results") : ToWx(std::to_string(size)));
    downloadOriginalCheck = addRow("", new wxCheckBox(this, 10433, Translated("Download Original File")));
    downloadOriginalCheck->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent&) {
        componentSearchText->Enable(!downloadOriginalCheck->GetValue());
    });
    encryptCheck = addRow("", new wxCheckBox(this, 10449, Translated("Encrypt Downloaded Files")));
    proxyCheck = addRow("", new wxCheckBox(this, 10498, Translated("Connect via Proxy")));
    column->Add(rows, wxSizerFlags().Expand().Border());
    AddButton(10434, "Save", [this] { OnSave(); });
    FitAndCentre();

    Preferences& preferences = Preferences::GetInstance();
    // Done before UpdateControls reads the value; 5 is not among the rows and would otherwise show
    // up as 150.
    if (preferences->ftrackEntitiesPerPage == 5) // too few to browse with
        preferences->ftrackEntitiesPerPage = 50;
}

// Has to run before the user can save: the choice has no row selected until then, and OnSave looks
// up the page size by that row.
void FtrackPreferences::UpdateControls()
{
    const ApplicationPreferences settings = Preferences::GetInstance().Copy();
    hostnameText->ChangeValue(ToWx(settings.ftrackUrl));
    usernameText->ChangeValue(ToWx(settings.ftrackUsername));
    apiKeyText->ChangeValue(ToWx(settings.ftrackApiKey));
    componentSearchText->ChangeValue(ToWx(settings.ftrackComponentSearchField));
    // SetValue on the check box sends no event, so the handler bound in the constructor does not
    // take care of this field here.
    componentSearchText->Enable(!settings.ftrackDownloadOriginalFile);
    entitiesPerPageChoice->SetSelection(FindRow(settings.ftrackEntitiesPerPage));
    downloadOriginalCheck->SetValue(settings.ftrackDownloadOriginalFile);
    encryptCheck->SetValue(settings.ftrackEncryptAtRest);
    proxyCheck->SetValue(settings.ftrackConnectViaProxy);
}

void FtrackPreferences::OnSave()
{
    Preferences& preferences = Preferences::GetInstance();
    const FtrackConnection connection{FromWx(hostnameText->GetValue()), FromWx(usernameText->GetValue()),
                                      FromWx(apiKeyText->GetValue())};
    // Compared before SaveFtrackConnection below, after which the two would be equal. The address,
    // user name and key count; a change to the page size or the proxy alone keeps the log-in.
    const bool isNewConnection = connection != GetSavedFtrackConnection();
    if (isNewConnection) {
        // Keeps the log-in panel from connecting by itself with values that have not worked yet.
        preferences->ftrackLastLoginSuccessful = false;
        FtrackLogin::GetInstance().loggedIn = false; // what is published must not go out under the old name
    }
    preferences->ftrackComponentSearchField = FromWx(componentSearchText->GetValue());
    preferences->ftrackEntitiesPerPage = pageSizes.at(entitiesPerPageChoice->GetSelection());
    preferences->ftrackDownloadOriginalFile = downloadOriginalCheck->GetValue();
    preferences->ftrackEncryptAtRest = encryptCheck->GetValue();
    preferences->ftrackConnectViaProxy = proxyCheck->GetValue();
    SaveFtrackConnection(connection); // which writes all of them
    // Called after saving, so that a listener that reads the saved connection gets the new one.
    onSaved(isNewConnection);
    Close();
}
