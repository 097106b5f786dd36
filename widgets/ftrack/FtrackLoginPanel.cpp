/*
 * Collects the address, user name and key, and logs in to ftrack with them. The saved connection
 * feeds the fields: TakeSavedValues copies it in, and OnConnect saves what was typed before
 * handing it to the client. OnConnect also locks the fields and the button through SetConnecting;
 * ShowFailure and StartOver unlock them again by way of TakeSavedValues. Prepare can start the
 * same log-in without the user.
 */
#include "widgets/ftrack/FtrackLoginPanel.h"

#include "common/ftrack/FtrackClient.h"
#include "common/ftrack/FtrackLogin.h"
#include "common/preferences/Preferences.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/statbmp.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

FtrackLoginPanel::FtrackLoginPanel(wxWindow* parent, FtrackClient& client, const char* addressLabel)
    : wxPanel(parent, 10397), client(client)
{
    auto* const fields = new wxFlexGridSizer(2, wxSize(10, 5));
    const auto addField = [&](int id, const char* label, long style = 0) {
        fields->Add(new wxStaticText(this, wxID_STATIC, Translated(label)),
                    wxSizerFlags().Right().CentreVertical());
        auto* const field = new wxTextCtrl(this, id, wxString(), wxDefaultPosition, {ScaledForText(250), -1},
                                           style | wxTE_PROCESS_ENTER);
        // Both handlers are bound once the field exists, and they rely on connectButton, which is
        // created further down.
        field->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { EnableConnect(); });
        field->Bind(wxEVT_TEXT_ENTER, [this](wxCommandEvent&) { OnConnect(); });
        fields->Add(field);
        return field;
    };
    hostnameText = addField(10000, addressLabel);
    usernameText = addField(10001, "Username:");
    apiKeyText = addField(10398, "Api Key:", wxTE_PASSWORD);

    // Two lines high and without autoresize, so the layout stays put when ShowMessage sets or
    // clears the text.
    loginMessageText =
        new wxStaticText(this, wxID_STATIC, wxString(), wxDefaultPosition, {-1, 2 * GetCharHeight()},
                         wxALIGN_CENTRE_HORIZONTAL | wxST_NO_AUTORESIZE);
    SetTextColour(*loginMessageText, wxColour(255, 0, 0));
    connectButton = new wxButton(this, 10399, Translated("Connect"));
    connectButton->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { OnConnect(); });
    loginStatusText = new wxStaticText(this, 10400, wxString(), wxDefaultPosition, wxDefaultSize,
                                       wxALIGN_RIGHT | wxST_NO_AUTORESIZE);

    auto* const column = new wxBoxSizer(wxVERTICAL);
    column->Add(
        new wxStaticBitmap(this, wxID_STATIC, ResourceBase::BitmapFromResource("../Images/ftracklogo.png")),
        wxSizerFlags().Centre().Border());
    column->Add(fields, wxSizerFlags().Centre().Border());
    column->Add(loginMessageText, wxSizerFlags().Expand());
    column->Add(connectButton, wxSizerFlags().Centre().Border(wxTOP));
    column->Add(loginStatusText, wxSizerFlags().Expand().Border(wxRIGHT));
    SetSizer(column);
    FitTextFields(*this);
    AdoptFtrackConnectAccount();
}

void FtrackLoginPanel::Prepare()
{
    ShowMessage("");
    // A log-in under way keeps its locked fields and its status; taking the saved values now would
    // unlock them.
    if (isConnecting)
        return;
    TakeSavedValues();
    // Runs from the bottom field to the top one: with the user name and the key both empty, the
    // key gets the focus first and the user name ends up with it.
    for (wxTextCtrl* const field : {apiKeyText, usernameText, hostnameText})
        if (field->IsEmpty())
            field->SetFocus(); // the first of them has the last word
    const bool workedLastTime = Preferences::GetInstance()->ftrackLastLoginSuccessful;
    // While the shared loginRunning flag is set, the panel starts no log-in of its own and just
    // shows the saved values.
    if (workedLastTime && !FtrackLogin::GetInstance().loginRunning)
        OnConnect();
}

void FtrackLoginPanel::StartOver()
{
    // The log-in is cancelled before the fields are unlocked, so that they are not open for typing
    // while it still runs.
    client.CancelLogin();
    ShowMessage("");
    TakeSavedValues();
}

void FtrackLoginPanel::TakeSavedValues()
{
    const FtrackConnection saved = GetSavedFtrackConnection();
    hostnameText->ChangeValue(ToWx(saved.serverUrl));
    usernameText->ChangeValue(ToWx(saved.userName));
    apiKeyText->ChangeValue(ToWx(saved.apiKey));
    // ChangeValue sends no text event, so the button's state has to be worked out again here,
    // which SetConnecting does. It also clears the status text.
    SetConnecting(false);
}

void FtrackLoginPanel::ShowMessage(const std::string& message)
{
    loginMessageText->SetLabelText(WrapText(*loginMessageText, Translated(message), ScaledForText(440)));
}

void FtrackLoginPanel::ShowFailure(IFtrackOwner::LoginResult result)
{
    // OnConnect has saved the typed values, so they come back for correction. This has to come
    // first: it enables the key field, which could not take the focus otherwise, and it empties
    // the status text that is set to "Error..." at the end.
    TakeSavedValues();
    apiKeyText->SetFocus(); // disabling the fields has taken it away
    ShowMessage(
        result == IFtrackOwner::LoginResult::NoAnswer
            ? "The server could not be reached, or its certificate is not trusted."
            : "The server did not accept the login. Please check the address, the username and the key.");
    loginStatusText->SetLabelText(Translated("Error..."));
}

void FtrackLoginPanel::OnConnect()
{
    // Enter in a field and Prepare get here without a click, so the button's own state serves as
    // the test that the three fields are filled and no log-in is running. IsThisEnabled leaves out
    // whether a parent window is disabled.
    if (!connectButton->IsThisEnabled())
        return;
    FtrackConnection connection{GetTyped(*hostnameText), GetTyped(*usernameText), GetTyped(*apiKeyText)};
    if (!connection.serverUrl.starts_with("https://")) {
        QuorvaneMessageBox(
            "Please use a fully qualified URL and the HTTPS protocol when specifying the host name.",
            "Protocol error", GetParent());
        // Nothing has been saved or locked yet, so the user can go on typing.
        return;
    }
    if (connection.serverUrl.ends_with('/'))
        connection.serverUrl.pop_back();
    SaveFtrackConnection(connection);
    ShowMessage("");
    // Set before Login is called, so that an answer arriving during that call would still have the
    // last word on the controls.
    SetConnecting(true);
    client.Login(connection);
}

void FtrackLoginPanel::SetConnecting(bool connecting)
{
    isConnecting = connecting;
    for (wxTextCtrl* const field : {hostnameText, usernameText, apiKeyText})
        field->Enable(!connecting);
    loginStatusText->SetLabelText(connecting ? Translated("Connecting...") : wxString());
    EnableConnect();
}

void FtrackLoginPanel::EnableConnect()
{
    connectButton->Enable(!isConnecting && !hostnameText->IsEmpty() && !usernameText->IsEmpty() &&
                          !apiKeyText->IsEmpty());
}
