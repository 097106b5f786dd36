#pragma once

#include "common/foundations/UserPassword.h"
#include "widgets/boxes/QuorvaneDialog.h"

class wxTextCtrl;

/// Asks for the user name and the password that the proxy on the way to the server demands. Ends with wxID_OK
/// when they are to be used.
class ProxyAuthenticate : public QuorvaneDialog
{
public:
    ProxyAuthenticate();

    UserPassword GetLogin() const;

private:
    void Configure();

    wxTextCtrl *userName, *password;
};
