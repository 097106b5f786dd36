#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

#include <string>

class wxTextCtrl;

/// Asks for the key that a NIM server demands. Use it only when ShowModal gave wxID_OK.
class NIMAPIKey : public QuorvaneDialog
{
public:
    NIMAPIKey(wxWindow* parent, const std::string& refusedKey); ///< empty: none was known

    std::string GetKey() const;

private:
    wxTextCtrl* key;
};
