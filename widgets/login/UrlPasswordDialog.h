#pragma once

#include "common/foundations/UserPassword.h"
#include "widgets/boxes/QuorvaneDialog.h"

#include <optional>

class wxTextCtrl;
struct URL;

/// Asks for another user name and password when a server has refused those of a file transfer.
class UrlPasswordDialog : public QuorvaneDialog
{
public:
    enum Result { Cancelled = 10090, Accepted = 10091 };

    UrlPasswordDialog(const URL& url, wxWindow* parent);

    UserPassword GetLogin() const; ///< as typed

private:
    wxTextCtrl* MakeField(const std::string& text, long style);
    bool IsComplete() const;

    wxTextCtrl *userName, *password;
};

/// Runs the dialog. Nothing when the user gives up.
std::optional<UserPassword> AskUrlLogin(const URL& url, wxWindow* parent = nullptr);
