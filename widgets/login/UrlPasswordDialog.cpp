/*
 * Asks for a user name and a password for an address and hands them back. The constructor fills in
 * what the URL holds and wires the events; AskUrlLogin runs the dialog and reads it with GetLogin
 * while it still exists. IsComplete is the one condition behind both the OK button and the Enter
 * key, so a log-in with an empty field is not accepted.
 */
#include "widgets/login/UrlPasswordDialog.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/foundations/URL.h"
#include "common/preferences/Preferences.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

/// As people read it, so that a name in another script does not become a wall of "%D0%BA". The server, which
/// must not be mistaken for another, stays escaped, and stands at the front, where nothing is cut off.
/// Without the query, which may hold a key.
static wxString GetReadableAddress(const URL& url)
{
    std::u32string text = ToCharacters(JoinPath(url.GetServerAddress(), url.GetPath()));
    // Line breaks and other control characters would upset the wrapping of the label.
    std::erase_if(text, [](char32_t character) { return character < ' '; });
    // Cut by whole characters, not bytes, so that a letter of several bytes is not torn apart.
    return ToWx(FromCharacters(text.substr(0, 200)));
}

UrlPasswordDialog::UrlPasswordDialog(const URL& url, wxWindow* parent)
    : QuorvaneDialog(parent, wxID_ANY, url.password.empty() ? "Login" : "Authentication Failed",
                     Leave::ByCloseBox, wxRESIZE_BORDER)
{
    auto* address = new wxStaticText(this, wxID_STATIC, wxString());
    address->SetLabelText(WrapText(*address, GetReadableAddress(url), ScaledForText(340)));
    userName = MakeField(url.user, 0);
    password = MakeField(url.password, wxTE_PASSWORD);
    auto* save = new wxCheckBox(this, wxID_ANY, Translated("Save username and password"));
    save->SetValue(Preferences::GetInstance()->saveUsernamePassword);
    // Stored at once; Cancel does not take it back.
    save->Bind(wxEVT_CHECKBOX, [](wxCommandEvent& event) {
        Preferences::GetInstance().Set(&ApplicationPreferences::saveUsernamePassword, event.IsChecked());
    });
    auto* note = new wxStaticText(this, wxID_STATIC,
                                  Translated("Usernames and passwords are stored in an encrypted format."));
    note->SetFont(MakeFont(7, false, "Tahoma"));

    auto* grid = new wxFlexGridSizer(2, 6, 10);
    grid->AddGrowableCol(1);
    // An empty label still fills its cell; without it the control would slip into the first
    // column.
    const auto addRow = [&](const char* label, wxWindow* control, int gapBelow = 0) {
        grid->Add(new wxStaticText(this, wxID_STATIC, *label ? Translated(label) : wxString()),
                  wxSizerFlags().CentreVertical().Border(wxBOTTOM, gapBelow));
        grid->Add(control, wxSizerFlags().Expand().Border(wxBOTTOM, gapBelow));
    };
    addRow("URL:", address, 10);
    addRow("Username:", userName);
    addRow("Password:", password);
    addRow("", save);
    addRow("", note);
    column->Add(grid, wxSizerFlags().Expand().Border(wxALL, 10));

    AddButton(Cancelled, "Cancel");
    wxButton* const ok = AddButton(Accepted, "OK");
    ok->Enable(IsComplete());
    // Text events rise from both fields to the dialog, so one handler serves them.
    Bind(wxEVT_TEXT, [this, ok](wxCommandEvent&) { ok->Enable(IsComplete()); });
    // With both fields filled Enter accepts; otherwise it moves on, from the name to the password
    // and from there to the check box.
    Bind(wxEVT_TEXT_ENTER, [this, save](wxCommandEvent& event) {
        if (IsComplete())
            End(Accepted);
        else if (event.GetEventObject() == userName)
            password->SetFocus();
        else
            save->SetFocus();
    });
    (userName->IsEmpty() ? userName : password)->SetFocus();
    password->SelectAll();
    FitAndCentre();
}

wxTextCtrl* UrlPasswordDialog::MakeField(const std::string& text, long style)
{
    // Without wxTE_PROCESS_ENTER the fields would send no wxEVT_TEXT_ENTER, and the constructor's
    // handler for it would not run.
    return new wxTextCtrl(this, wxID_ANY, ToWx(text), wxDefaultPosition, wxSize(ScaledForText(300), -1),
                          style | wxTE_PROCESS_ENTER);
}

bool UrlPasswordDialog::IsComplete() const
{
    return !userName->IsEmpty() && !password->IsEmpty();
}

UserPassword UrlPasswordDialog::GetLogin() const
{
    // The password is read straight from its field, so that blanks at its ends, which may belong
    // to it, are kept.
    return {GetTyped(*userName), FromWx(password->GetValue())};
}

std::optional<UserPassword> AskUrlLogin(const URL& url, wxWindow* parent)
{
    UrlPasswordDialog dialog(url, parent);
    if (dialog.ShowModal() != UrlPasswordDialog::Accepted)
        return std::nullopt;
    return dialog.GetLogin();
}
