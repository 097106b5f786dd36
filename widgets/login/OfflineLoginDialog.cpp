#include "widgets/login/OfflineLoginDialog.h"

#include "common/application/ApplicationInterface.h"
#include "common/application/IApplication.h"
#include "common/foundations/IBusyBox.h"
#include "common/foundations/Text.h"
#include "common/preferences/WebPages.h"
#include "widgets/boxes/QuorvaneConnectionFailed.h"
#include "widgets/controls/ClickableStaticText.h"
#include "widgets/controls/FocusAwareTextCtrl.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/login/GuestAuthentication.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/gbsizer.h>
#include <wx/radiobut.h>
#include <wx/stattext.h>

namespace
{

/// The entry of the saved passwords that the session service's has, for whatever account.
constexpr char savedLogin[] = "LoginPassword";

std::string GetSavedPassword()
{
    std::string user = savedLogin, password;
    App().credentials.passwords.GetWithUser(savedLogin, user, password);
    return password;
}

} // namespace

OfflineLoginDialog::OfflineLoginDialog(wxWindow* parent, std::function<bool()> loadSession)
    : QuorvaneDialog(parent, 10003, " Login", Leave::ByCloseBox), loadSession(std::move(loadSession)),
      grid(new wxGridBagSizer(5, 10))
{
    const auto makeChoice = [this](int id, const char* label, long style = 0) {
        auto* choice =
            new wxRadioButton(this, id, Translated(label), wxDefaultPosition, wxDefaultSize, style);
        choice->Bind(wxEVT_RADIOBUTTON, [this](wxCommandEvent&) {
            UpdateControls();
            FocusFirstField();
        });
        AddChoice(choice);
        return choice;
    };
    const auto makeField = [this](int id, const char* label, wxRadioButton* choice, long style = 0) {
        auto* field = new FocusAwareTextCtrl(this, id, wxString(), wxDefaultPosition,
                                             wxSize(ScaledForText(230), -1), style);
        // Also when the field loses the focus: to the other choice, maybe.
        field->Bind(wxEVT_TEXT, [this, field, choice](wxCommandEvent&) {
            if (field->HasFocus())
                choice->SetValue(true);
            UpdateControls();
        });
        AddField(label, field);
        return field;
    };

    AddLogo();
    AddHeader("How would you like to start?");
    column->Add(grid, wxSizerFlags(1).Expand().Border());
    join = makeChoice(JoinSession, "Join Session", wxRB_GROUP);
    sessionKey = makeField(10002, "Session key:", join);
    logOn = makeChoice(LogOn, "Create Session");
    userName = makeField(10005, "User name:", logOn);
    password = makeField(10006, "Password:", logOn, wxTE_PASSWORD);
    rememberPassword = new wxCheckBox(this, 10094, Translated("Remember password"));
    AddField("", rememberPassword);
    AddWide(MakeAccountLinks());
    load = makeChoice(SessionLoaded, "Load Session");
    load->Enable(this->loadSession != nullptr);
    grid->AddGrowableCol(1);
    column->Add(MakeProxyLink(), wxSizerFlags().Border());

    AddButton(Cancel, "Cancel");
    continueButton = AddButton(10093, "Continue", [this] { Continue(); });
    continueButton->SetDefault();
    FitAndCentre();
}

// -- Layout -------------------------------------------------------------------------------------------------

void OfflineLoginDialog::AddChoice(wxRadioButton* choice)
{
    const int above = grid->GetRows() ? ScaledForText(8) : 0;
    grid->Add(choice, wxGBPosition(grid->GetRows(), 0), wxGBSpan(1, 2), wxTOP, above);
}

void OfflineLoginDialog::AddField(const char* label, wxWindow* field)
{
    const int row = grid->GetRows();
    if (*label)
        grid->Add(new wxStaticText(this, wxID_STATIC, Translated(label)), wxGBPosition(row, 0), wxGBSpan(),
                  wxLEFT | wxALIGN_CENTRE_VERTICAL, ScaledForText(22));
    grid->Add(field, wxGBPosition(row, 1), wxGBSpan(), wxEXPAND);
}

void OfflineLoginDialog::AddWide(wxSizer* row)
{
    grid->Add(row, wxGBPosition(grid->GetRows(), 0), wxGBSpan(1, 2), wxLEFT, ScaledForText(22));
}

wxSizer* OfflineLoginDialog::MakeAccountLinks()
{
    auto* forgotten = new ClickableStaticText(this, 10052, Translated("Forgot your password,"));
    forgotten->Bind(wxEVT_BUTTON, [](wxCommandEvent&) { OpenServicePage(GetPasswordPage()); });
    auto* help = new ClickableStaticText(this, 10261, Translated("need help?"));
    help->Bind(wxEVT_BUTTON, [](wxCommandEvent&) { OpenHelp(); });
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    for (ClickableStaticText* link : {forgotten, help}) {
        link->SetForegroundColour(*wxBLUE);
        row->Add(link, wxSizerFlags().Border(wxRIGHT, 4));
    }
    return row;
}

wxSizer* OfflineLoginDialog::MakeProxyLink()
{
    auto* link = new ClickableStaticText(this, 10277, Translated("click here."));
    link->SetForegroundColour(*wxBLUE);
    link->Enable(OpenConnectionPreferences != nullptr);
    link->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { OpenConnectionPreferences(this); });
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(new wxStaticText(this, wxID_STATIC, Translated("If you connect through a proxy server,")),
             wxSizerFlags().Border(wxRIGHT, 4));
    row->Add(link);
    return row;
}

// -- Running ------------------------------------------------------------------------------------------------

OfflineLoginDialog::Choice OfflineLoginDialog::RunModal(const std::string& preset,
                                                        const Remembered& remembered)
{
    FillIn(preset, remembered);
    UpdateControls();
    FocusFirstField();
    return static_cast<Choice>(ShowModal());
}

void OfflineLoginDialog::FillIn(const std::string& preset, const Remembered& remembered)
{
    const std::string lastLogon = App().preferences->LastLogon;
    const std::string user = preset.empty() ? lastLogon : preset, saved = GetSavedPassword();
    userName->ChangeValue(ToWx(user));
    password->ChangeValue(ToWx(user == lastLogon ? saved : ""));
    rememberPassword->SetValue(!saved.empty());
    if (preset.empty()) {
        sessionKey->ChangeValue(ToWx(remembered.sessionKey));
        if (!remembered.password.empty())
            password->ChangeValue(ToWx(remembered.password));
    }
    const bool hasOnlyUser = !user.empty() && remembered.sessionKey.empty();
    (!preset.empty() || remembered.logOn || hasOnlyUser ? logOn : join)->SetValue(true);
}

/// The first empty one of the choice, else its last.
void OfflineLoginDialog::FocusFirstField()
{
    if (load->GetValue())
        return continueButton->SetFocus();
    const bool needsPassword = logOn->GetValue() && !userName->IsEmpty();
    (join->GetValue() ? sessionKey : needsPassword ? password : userName)->SetFocus();
}

void OfflineLoginDialog::UpdateControls()
{
    const auto isFilled = [](const FocusAwareTextCtrl* field) { return !GetTyped(*field).empty(); };
    continueButton->Enable(join->GetValue()    ? isFilled(sessionKey)
                           : logOn->GetValue() ? isFilled(userName) && isFilled(password)
                                               : true);
}

void OfflineLoginDialog::EndFromOutside()
{
    if (checkingKey)
        App().application->BusyBox().Close();
    if (guest && guest->IsModal())
        guest->EndModal(wxID_CANCEL);
    if (IsModal())
        EndModal(EndedFromOutside);
}

std::string OfflineLoginDialog::GetUserName() const
{
    return GetTyped(*userName);
}

std::string OfflineLoginDialog::GetPassword() const
{
    return FromWx(password->GetValue());
}

std::string OfflineLoginDialog::GetSessionKey() const
{
    return FromWx(sessionKey->GetValue());
}

// -- Continue -----------------------------------------------------------------------------------------------

void OfflineLoginDialog::Continue()
{
    if (join->GetValue())
        return ContinueJoining();
    if (logOn->GetValue())
        return ContinueLoggingOn();
    if (loadSession() && IsModal())
        End(SessionLoaded);
}

/// Whenever another dialog was open above this one, this one may have been ended meanwhile.
void OfflineLoginDialog::ContinueJoining()
{
    std::string key = TrimWhiteSpace(GetSessionKey());
    checkingKey = true;
    const bool isManaged = App().session.CheckSessionKey(key);
    checkingKey = false;
    if (!IsModal())
        return;
    if (isManaged) {
        GuestAuthentication dialog(this, key);
        guest = &dialog;
        const int result = dialog.ShowModal();
        guest = nullptr;
        if (result != GuestAuthentication::Admitted || !IsModal())
            return;
        key = dialog.GetSessionKey();
    }
    resolvedSessionKey = key;
    End(JoinSession);
}

void OfflineLoginDialog::ContinueLoggingOn()
{
    if (rememberPassword->GetValue()) {
        App().credentials.passwords.Set(savedLogin, savedLogin, GetPassword());
    } else if (App().credentials.passwords.Remove(savedLogin, savedLogin)) {
        App().preferences.Save();
    }
    End(LogOn);
}
