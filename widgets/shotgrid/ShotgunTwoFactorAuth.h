#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

#include <optional>
#include <string>

class wxTextCtrl;

/// Asks for the code of the user's authenticator.
class ShotgunTwoFactorAuth : public QuorvaneDialog
{
public:
    explicit ShotgunTwoFactorAuth(wxWindow* parent);

    std::optional<std::string> Ask(); ///< modal; nothing when the user has cancelled

private:
    wxTextCtrl* codeField;
};
