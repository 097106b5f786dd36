#pragma once

#include "common/shotgrid/ShotgunLogin.h"
#include "widgets/shotgrid/AccountFields.h"

#include <wx/panel.h>

#include <functional>
#include <string>

class wxButton;
class wxChoice;
class wxStaticText;

/// Logs the user in: with a password, as a script, or through ShotGrid's desktop application.
class ShotgunLoginPanel : public wxPanel
{
public:
    struct Events {
        std::function<void()> loggedIn;
        std::function<void(const char* text)> showStatus;
    };
    ShotgunLoginPanel(wxWindow* parent, Events events);

    void FillLoginPanel();               ///< from the preferences, unless a log-in is under way
    void ShowLoginNeeded(bool isNeeded); ///< the note that something waits for it
    void Logout();

private:
    enum Mode { Username, DesktopApp, ApiKey }; ///< in the order of the choice

    void ShowMode();
    void OnLogin();
    void LoginThroughDesktopApp(const std::string& host);
    void OnLoginResult(ShotgunLogin::Result result);
    void SetIdle(const char* status);

    const Events events;
    ShotgunLogin login{[this](ShotgunLogin::Result result) { OnLoginResult(result); }};
    AccountFields fields;
    wxStaticText *userLabel, *passwordLabel, *loginNeededNote;
    wxChoice* modeChoice;
    wxButton* loginButton;
};
