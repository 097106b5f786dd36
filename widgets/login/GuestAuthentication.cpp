#include "widgets/login/GuestAuthentication.h"

#include "common/connection/GuestAuthenticationManager.h"
#include "common/preferences/Preferences.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

GuestAuthentication::GuestAuthentication(wxWindow* parent, const std::string& managedKey)
    : QuorvaneDialog(parent, wxID_ANY, "Guest Authentication", Leave::Freely), managedKey(managedKey)
{
    auto* grid = new wxFlexGridSizer(2, 5, 10);
    grid->AddGrowableCol(1);
    const auto makeField = [&](const char* label, const std::string& text, long style = 0) {
        auto* field = new wxTextCtrl(this, wxID_ANY, ToWx(text), wxDefaultPosition,
                                     wxSize(ScaledForText(200), -1), style);
        field->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { UpdateControls(); });
        grid->Add(new wxStaticText(this, wxID_STATIC, Translated(label)), wxSizerFlags().CentreVertical());
        grid->Add(field, wxSizerFlags().Expand());
        return field;
    };
    AddLogo();
    AddHeader("Please log in to join this session.");
    userName = makeField("User name:", Preferences::GetInstance()->LastGuestAuthenticationUserName);
    password = makeField("Password:", "", wxTE_PASSWORD);
    column->Add(grid, wxSizerFlags().Expand().Border());
    error = new wxStaticText(this, wxID_STATIC, wxString(), wxDefaultPosition,
                             wxSize(ScaledForText(300), 2 * GetCharHeight()), wxST_NO_AUTORESIZE);
    SetTextColour(*error, wxColour(200, 0, 0));
    column->Add(error, wxSizerFlags().Expand().Border());
    AddButton(wxID_CANCEL, "Cancel");
    logIn = AddButton(wxID_ANY, "Log In", [this] { LogIn(); });
    logIn->SetDefault();
    UpdateControls();
    (userName->IsEmpty() ? userName : password)->SetFocus();
    FitAndCentre();
}

void GuestAuthentication::UpdateControls()
{
    userName->Enable(!waiting);
    password->Enable(!waiting);
    logIn->Enable(!waiting && !userName->IsEmpty() && !password->IsEmpty());
}

void GuestAuthentication::LogIn()
{
    waiting = true;
    UpdateControls();
    error->SetLabelText(wxString());
    const wxWeakRef<GuestAuthentication> dialog(this);
    GuestAuthenticationManager::GetInstance().JoinManagedSession(
        GetTyped(*userName), FromWx(password->GetValue()), managedKey,
        [dialog](const ManagedSessionAnswer& answer) {
            if (dialog && dialog->IsModal()) // else nobody waits for it any more
                dialog->OnAnswer(answer);
        });
}

void GuestAuthentication::OnAnswer(const ManagedSessionAnswer& answer)
{
    if (answer.code == "ok" && !answer.value.empty()) {
        sessionKey = answer.value;
        Preferences::GetInstance().Set(&ApplicationPreferences::LastGuestAuthenticationUserName,
                                       GetTyped(*userName));
        End(Admitted);
    } else if (answer.value.empty()) {
        ShowError("Sorry, the server could not be reached. Please try again.");
    } else if (answer.value == "Invalid session key") {
        ShowError("Sorry, you entered an invalid session key.");
    } else {
        ShowError("Sorry, you entered an invalid username or password.");
    }
}

void GuestAuthentication::ShowError(const std::string& text)
{
    waiting = false;
    UpdateControls();
    error->SetLabelText(WrapText(*error, Translated(text), error->GetSize().x));
    password->SetFocus();
    password->SelectAll();
}
