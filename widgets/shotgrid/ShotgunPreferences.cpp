#include "widgets/shotgrid/ShotgunPreferences.h"

#include "common/preferences/Preferences.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <iterator>
#include <utility>

namespace
{

struct PageSize {
    int entities;
    const char* label;
};
constexpr PageSize pageSizes[] = {{25, "25 - Fastest"}, {50, "50 - Fast"},      {75, "75 - Medium"},
                                  {100, "100 - Slow"},  {200, "200 - Slowest"}, {-1, "All Results"}};

int FindPageSize(int entities)
{
    const auto found = std::ranges::find(pageSizes, entities, &PageSize::entities);
    if (found != std::end(pageSizes))
        return static_cast<int>(found - pageSizes);
    return FindPageSize(entities == 5 ? 25 : 75);
}

struct Switch {
    const char* label;
    bool ApplicationPreferences::*setting;
};
constexpr Switch switches[] = {
    {"Download Original File", &ApplicationPreferences::ShotgunDownloadOriginalFile},
    {"Require ShotGrid login to access media", &ApplicationPreferences::ShotgunForceGuestsToAuthenticate},
    {"Encrypt Downloaded Files", &ApplicationPreferences::ShotgunEncryptAtRest},
    {"Connect To ShotGrid or Download ShotGrid Media Via Proxy",
     &ApplicationPreferences::ShotgunConnectViaProxy},
    {"Auto Delete Downloaded Files", &ApplicationPreferences::ShotgunAutoDeleteFiles},
    {"Force Direct Upload To ShotGrid Server", &ApplicationPreferences::ShotgunForceDirectUpload}};

} // namespace

ShotgunPreferences::ShotgunPreferences(wxWindow* parent, Events events)
    : QuorvaneDialog(parent, 10369, "ShotGrid Preferences", Leave::Freely), events(std::move(events))
{
    auto* const rows = new wxFlexGridSizer(2, wxSize(10, 6));
    rows->AddGrowableCol(1);
    const auto addRow = [&](const char* label, wxWindow* control) {
        control->SetMinSize({ScaledForText(250), -1});
        rows->Add(new wxStaticText(this, wxID_STATIC, Translated(label)),
                  wxSizerFlags().Right().CentreVertical());
        rows->Add(control, wxSizerFlags().Expand());
    };
    addRow("Host:", account.host = new wxTextCtrl(this, 10373));
    addRow("Username:", account.user = new wxTextCtrl(this, 10374));
    addRow("Password:", account.password = new wxTextCtrl(this, 10375, wxString(), wxDefaultPosition,
                                                          wxDefaultSize, wxTE_PASSWORD));
    addRow("Custom Search Field:", searchFieldText = new wxTextCtrl(this, 10376));
    addRow("Entities Per Page:", pageSizeChoice = new wxChoice(this, 10002));
    for (const PageSize& size : pageSizes)
        pageSizeChoice->Append(Translated(size.label));
    for (wxTextCtrl* const field : {account.host, account.user})
        field->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { account.FollowEdit(); });
    column->Add(rows, wxSizerFlags().Expand().Border());

    updateButton = new wxButton(this, 10344, Translated("Update Hosted Urls"));
    updateButton->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { this->events.updateHostedUrls(); });
    column->Add(updateButton, wxSizerFlags().Border());
    for (const Switch& one : switches)
        column->Add(checkBoxes.emplace_back(new wxCheckBox(this, wxID_ANY, Translated(one.label))),
                    wxSizerFlags().Border(wxLEFT | wxRIGHT | wxTOP));
    AddButton(10371, "Cancel", [this] { Close(); });
    AddButton(10372, "Save", [this] { OnSave(); });
    FitAndCentre();
}

void ShotgunPreferences::ShowInstance()
{
    LoadValues();
    Show();
    Raise();
}

void ShotgunPreferences::AllowUpdating(bool isAllowed)
{
    updateButton->Enable(isAllowed);
}

void ShotgunPreferences::LoadValues()
{
    const ApplicationPreferences settings = Preferences::GetInstance().Copy();
    account.host->ChangeValue(ToWx(settings.ShotgunUrl));
    account.user->ChangeValue(ToWx(settings.ShotgunUsername));
    account.ShowSavedPassword();
    searchFieldText->ChangeValue(ToWx(settings.ShotgunSearchPath));
    pageSizeChoice->SetSelection(FindPageSize(settings.ShotgunEntitiesPerPage));
    for (size_t index = 0; index < checkBoxes.size(); ++index)
        checkBoxes[index]->SetValue(settings.*switches[index].setting);
}

void ShotgunPreferences::OnSave()
{
    Preferences& preferences = Preferences::GetInstance();
    const bool usedProxy = preferences->ShotgunConnectViaProxy;
    account.Save();
    preferences->ShotgunSearchPath = FromWx(searchFieldText->GetValue());
    preferences->ShotgunEntitiesPerPage = pageSizes[pageSizeChoice->GetSelection()].entities;
    for (size_t index = 0; index < checkBoxes.size(); ++index)
        (*preferences.operator->()).*switches[index].setting = checkBoxes[index]->GetValue();
    preferences.Save();
    const bool usesProxy = preferences->ShotgunConnectViaProxy;
    if (usesProxy && !usedProxy)
        events.proxyTurnedOn();
    events.saved();
    Close();
}
