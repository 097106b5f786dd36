#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

#include <string>

class wxTextCtrl;
struct NimSettings;

/// Asks for the NIM server and the user's name there. Use the texts only when ShowModal gave wxID_OK.
class NIMSetup : public QuorvaneDialog
{
public:
    /// Settings that are there have failed, and the dialog says so.
    NIMSetup(wxWindow* parent, const NimSettings& known);

    std::string GetServerUrl() const;
    std::string GetUserName() const;

private:
    wxTextCtrl *host, *userName;
};
