#pragma once

#include "common/ftrack/IFtrackOwner.h"

#include <wx/panel.h>

#include <string>

class FtrackClient;
class wxButton;
class wxStaticText;
class wxTextCtrl;

/// What the browser and the export dialog show until the user is logged in.
class FtrackLoginPanel : public wxPanel
{
public:
    FtrackLoginPanel(wxWindow* parent, FtrackClient& client, const char* addressLabel);

    /// As its window is shown: takes the saved values, and logs in by itself when they worked the last time.
    void Prepare();
    void StartOver(); ///< with other saved values; a log-in that is under way is given up
    void ShowMessage(const std::string& message); ///< why a log-in is needed
    void ShowFailure(IFtrackOwner::LoginResult result);

private:
    void TakeSavedValues();
    void OnConnect();
    void SetConnecting(bool connecting);
    void EnableConnect();

    FtrackClient& client;
    wxTextCtrl *hostnameText, *usernameText, *apiKeyText;
    wxStaticText *loginMessageText, *loginStatusText;
    wxButton* connectButton;
    bool isConnecting = false;
};
