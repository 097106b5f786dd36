/*
 * Asks for the log-in to a proxy, with the saved name and password filled in. The constructor
 * builds the fields from a copy of the preferences; the caller runs the dialog and, after wxID_OK,
 * reads what was typed with GetLogin. Configure can end it early, as if it had been cancelled.
 */
#include "widgets/login/ProxyAuthenticate.h"

#include "common/preferences/Preferences.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/login/ProxyServerDetails.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

ProxyAuthenticate::ProxyAuthenticate()
    : QuorvaneDialog(nullptr, wxID_ANY, "Quorvane - Login", Leave::ByButtons)
{
    const ApplicationPreferences preferences = Preferences::GetInstance().Copy();
    // Appends to the dialog's column, so the order of the calls is the order on the screen.
    const auto makeField = [this](const char* label, const std::string& text, long style = 0) {
        auto* field = new wxTextCtrl(this, wxID_ANY, ToWx(text), wxDefaultPosition,
                                     wxSize(ScaledForText(300), -1), style);
        column->Add(new wxStaticText(this, wxID_STATIC, Translated(label)),
                    wxSizerFlags().Border(wxLEFT | wxRIGHT | wxTOP));
        column->Add(field, wxSizerFlags().Expand().Border());
        return field;
    };
    AddLogo(10);
    AddHeader("Authentication Required.", 270);
    AddText("Please enter your username and password for the proxy server \"" + preferences.LocalProxy + ":" +
                std::to_string(preferences.LocalProxyPort) + "\".",
            300);
    userName = makeField("User Name:", preferences.ProxyUsername);
    password = makeField("Password:", Preferences::GetInstance().credentials.GetProxyCredentials().password,
                         wxTE_PASSWORD);
    AddButton(wxID_ANY, "Configure...", [this] { Configure(); });
    AddButtonGap(50);
    AddButton(wxID_OK, "&OK")->SetDefault();
    AddButton(wxID_CANCEL, "&Cancel");
    (userName->IsEmpty() ? userName : password)->SetFocus();
    FitAndCentre();
}

UserPassword ProxyAuthenticate::GetLogin() const
{
    return {GetTyped(*userName), FromWx(password->GetValue())};
}

/// With another proxy the log-in is begun anew.
void ProxyAuthenticate::Configure()
{
    // Cancelling the settings leaves this dialog open with what was typed. After OK there, the
    // name and password here may belong to the former proxy, so the result says that they are not
    // to be used.
    if (ProxyServerDetails(this).ShowModal() == wxID_OK)
        End(wxID_CANCEL);
}
