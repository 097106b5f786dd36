#include "widgets/nim/NimDialog.h"

#include "common/nim/NIMClient.h"
#include "widgets/controls/Fonts.h"
#include "widgets/nim/NIMAPIKey.h"
#include "widgets/nim/NIMSetup.h"

#include <utility>

NimDialog::NimDialog(wxWindow* parent, int id, const char* title, NIMClient& client)
    : QuorvaneDialog(parent, id, title, Leave::Freely, wxRESIZE_BORDER), client(client)
{
}

void NimDialog::SetUsualSize()
{
    const wxSize size(ScaledForText(560), ScaledForText(460));
    SetSizeHints(wxSize(ScaledForText(500), ScaledForText(360)), wxSize(1920, 2048));
    SetSize(size);
    Centre();
}

bool NimDialog::Show(bool show)
{
    if (!show)
        queries.CancelAll();
    return QuorvaneDialog::Show(show);
}

void NimDialog::Open()
{
    queries.CancelAll();
    Show();
    Raise();
    if (std::exchange(mayBeWrongUser, false) && client.GetUserId() == -1)
        OnServerSetupNeeded();
    else
        RequestUserID();
}

void NimDialog::RequestUserID()
{
    client.RequestUserID(queries, [this](NIMClient::Identity identity) {
        if (identity == NIMClient::Identity::SetupNeeded)
            return OnServerSetupNeeded();
        if (identity == NIMClient::Identity::KeyNeeded)
            return OnApiKeyNotFound([this] { RequestUserID(); });
        WriteNimPreferences(client.GetSettings());
        OnUserIDReceived();
    });
}

/// Both windows may be refused at once; one question is enough.
bool NimDialog::Ask(QuorvaneDialog& question)
{
    static bool isAsking = false;
    bool isAccepted = false;
    if (!std::exchange(isAsking, true)) {
        isAccepted = question.ShowModal() == wxID_OK;
        isAsking = false;
    }
    if (!isAccepted)
        Hide();
    return isAccepted;
}

void NimDialog::OnServerSetupNeeded()
{
    NIMSetup setup(this, client.GetSettings());
    if (!Ask(setup))
        return;
    client.SetServer(setup.GetServerUrl(), setup.GetUserName());
    CallAfter(
        [this] { RequestUserID(); }); // when this dialog is gone: blank fields bring the next one at once
}

void NimDialog::OnApiKeyNotFound(const std::function<void()>& again)
{
    NIMAPIKey question(this, client.GetSettings().key);
    mayBeWrongUser = !Ask(question);
    if (mayBeWrongUser)
        return;
    client.SetKey(question.GetKey());
    again();
}
