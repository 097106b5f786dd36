#include "widgets/shotgrid/ShotgunLoginPanel.h"

#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/shotgrid/DesktopAppLogin.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/shotgrid/ShotgunTwoFactorAuth.h"

#include <wx/button.h>
#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/statbmp.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <utility>

ShotgunLoginPanel::ShotgunLoginPanel(wxWindow* parent, Events events)
    : wxPanel(parent, 10347), events(std::move(events))
{
    auto* const rows = new wxFlexGridSizer(2, wxSize(10, 5));
    const auto addLabel = [&](const char* text) {
        auto* const label = new wxStaticText(this, wxID_STATIC, Translated(text));
        rows->Add(label, wxSizerFlags().CentreVertical());
        return label;
    };
    const auto addField = [&](int id, long style = 0) {
        auto* const field = new wxTextCtrl(this, id, wxString(), wxDefaultPosition, {ScaledForText(250), -1},
                                           style | wxTE_PROCESS_ENTER);
        field->Bind(wxEVT_TEXT_ENTER, [this](wxCommandEvent&) { OnLogin(); });
        rows->Add(field, wxSizerFlags().Expand());
        return field;
    };
    addLabel("ShotGrid Host");
    fields.host = addField(10348);
    userLabel = addLabel("Username");
    fields.user = addField(10349);
    passwordLabel = addLabel("Password");
    fields.password = addField(10350, wxTE_PASSWORD);
    for (wxTextCtrl* const field : {fields.host, fields.user})
        field->Bind(wxEVT_TEXT, [this](wxCommandEvent&) {
            if (modeChoice->GetSelection() == Username)
                fields.FollowEdit();
        });

    addLabel("Login using");
    modeChoice = new wxChoice(this, 10004);
    for (const char* const mode : {"Username", "Desktop App", "API Key"})
        modeChoice->Append(Translated(mode));
    modeChoice->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { ShowMode(); });
    loginButton = new wxButton(this, 10351, Translated("Login"));
    loginButton->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { OnLogin(); });
    auto* const lastRow = new wxBoxSizer(wxHORIZONTAL);
    lastRow->Add(modeChoice);
    lastRow->AddStretchSpacer();
    lastRow->Add(loginButton);
    rows->Add(lastRow, wxSizerFlags().Expand());

    loginNeededNote = new wxStaticText(this, wxID_STATIC, wxString(), wxDefaultPosition, wxDefaultSize,
                                       wxALIGN_CENTRE_HORIZONTAL);
    loginNeededNote->SetLabelText(
        WrapText(*loginNeededNote,
                 Translated("You need to login so that new files can be added to this "
                            "session and existing files can be updated"),
                 ScaledForText(420)));
    SetTextColour(*loginNeededNote, wxColour(251, 36, 79));
    loginNeededNote->Hide();

    auto* const column = new wxBoxSizer(wxVERTICAL);
    column->Add(new wxStaticBitmap(this, wxID_STATIC,
                                   ResourceBase::BitmapFromResource("../Images/sgr_login_logo.png")),
                wxSizerFlags().Centre().Border(wxALL, 10));
    column->Add(rows, wxSizerFlags().Centre().Border());
    column->Add(loginNeededNote, wxSizerFlags().Centre().Border(wxALL, 10).ReserveSpaceEvenIfHidden());
    SetSizer(column);
}

void ShotgunLoginPanel::FillLoginPanel()
{
    if (!loginButton->IsThisEnabled())
        return;
    const ApplicationPreferences settings = Preferences::GetInstance().Copy();
    modeChoice->SetSelection(settings.ShotgunConnectViaDesktopApp ? DesktopApp
                             : settings.ShotgunConnectViaApiKey   ? ApiKey
                                                                  : Username);
    fields.host->ChangeValue(ToWx(settings.ShotgunUrl));
    ShowMode();
    for (wxTextCtrl* const field : {fields.host, fields.user, fields.password})
        if (field->IsThisEnabled() && field->IsEmpty())
            return field->SetFocus();
    loginButton->SetFocus();
}

void ShotgunLoginPanel::ShowMode()
{
    Preferences& preferences = Preferences::GetInstance();
    const int mode = modeChoice->GetSelection();
    preferences->ShotgunConnectViaDesktopApp = mode == DesktopApp;
    preferences->ShotgunConnectViaApiKey = mode == ApiKey;
    const ApplicationPreferences settings = preferences.Copy();
    userLabel->SetLabelText(Translated(mode == ApiKey ? "Script Name" : "Username"));
    passwordLabel->SetLabelText(Translated(mode == ApiKey ? "API Key" : "Password"));
    fields.user->ChangeValue(ToWx(mode == ApiKey ? settings.ShotgunApiUsername : settings.ShotgunUsername));
    if (mode == Username)
        fields.ShowSavedPassword();
    else
        fields.password->ChangeValue(mode == ApiKey ? ToWx(settings.ShotgunApiKey) : wxString());
    fields.user->Enable(mode != DesktopApp);
    fields.password->Enable(mode != DesktopApp);
    Layout();
}

void ShotgunLoginPanel::ShowLoginNeeded(bool isNeeded)
{
    loginNeededNote->Show(isNeeded);
    Layout();
}

void ShotgunLoginPanel::Logout()
{
    login.Logout();
    SetIdle("");
}

void ShotgunLoginPanel::SetIdle(const char* status)
{
    loginButton->Enable();
    events.showStatus(status);
}

void ShotgunLoginPanel::OnLogin()
{
    if (!loginButton->IsThisEnabled())
        return;
    const std::string host = fields.GetHost(), user = fields.GetUser(),
                      password = FromWx(fields.password->GetValue());
    if (!host.starts_with("https://")) {
        QuorvaneMessageBox(
            "Please use a fully qualified URL and the HTTPS protocol when specifying the host name.",
            "Protocol error", GetParent());
        return;
    }
    loginButton->Disable();
    ShowLoginNeeded(false);
    events.showStatus("Connecting...");
    Preferences& preferences = Preferences::GetInstance();
    preferences->ShotgunUrl = host;
    if (modeChoice->GetSelection() == DesktopApp) {
        LoginThroughDesktopApp(host);
    } else if (modeChoice->GetSelection() == ApiKey) {
        preferences->ShotgunApiUsername = user;
        const std::string key = TrimWhiteSpace(password);
        preferences->ShotgunApiKey = key;
        login.LoginWithApiKey(user, key, host);
    } else {
        fields.Save();
        login.LoginWithPassword(user, password, host);
    }
    preferences.Save();
}

void ShotgunLoginPanel::LoginThroughDesktopApp(const std::string& host)
{
    const DesktopLogin found = ReadDesktopAppLogin(GetDesktopAppLoginPath(host));
    if (found.token.empty()) {
        SetIdle("");
        QuorvaneMessageBox("Please install and login via the ShotGrid desktop app",
                           "ShotGrid desktop app login error", GetParent());
        return;
    }
    Preferences::GetInstance()->ShotgunUsername = found.login;
    login.LoginWithSessionToken(found.token, found.login, host);
}

void ShotgunLoginPanel::OnLoginResult(ShotgunLogin::Result result)
{
    using enum ShotgunLogin::Result;
    switch (result) {
    case LoggedIn:
        SetIdle("");
        return events.loggedIn();
    case NeedsCode:
        if (const std::optional<std::string> code = ShotgunTwoFactorAuth(GetParent()).Ask())
            return login.SubmitTwoFactorCode(*code);
        [[fallthrough]];
    case ConnectionFailed:
        return SetIdle("Connection failed...");
    case AuthenticationError:
        return SetIdle("Authentication error...");
    case AccountLocked:
        return SetIdle("Account locked...");
    case BadAddress:
        SetIdle("");
        QuorvaneMessageBox(
            "Please use a fully qualified URL when specifying the ShotGrid host, including either "
            "HTTPS or HTTP.",
            "ShotGrid URL error.");
        return;
    case SiteTooOld:
        SetIdle("");
        QuorvaneMessageBox(FormatText("To use the Quorvane ShotGrid integration you must be using at least "
                                      "ShotGrid version %d.%d",
                                      ShotgunLogin::oldestMajor, ShotgunLogin::oldestMinor),
                           "ShotGrid Version Error");
    }
}
