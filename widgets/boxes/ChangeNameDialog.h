#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

class wxTextCtrl;

/// Edits the name by which the other participants see the user. "OK" stores it in the preferences.
class ChangeNameDialog : public QuorvaneDialog
{
public:
    explicit ChangeNameDialog(wxWindow* parent);

private:
    wxTextCtrl* name;
};
