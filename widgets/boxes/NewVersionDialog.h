#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// Offers a newer version. ShowModal gives wxID_CANCEL for "Later" or one of the results.
class NewVersionDialog : public QuorvaneDialog
{
public:
    NewVersionDialog(wxWindow* parent, const std::string& latest);

    enum Result { Ignore = 10000, Download = 10001 };
};

/// Shows the dialog and does what was answered: opens the download page, or keeps the version in the
/// preferences as the one to be silent about.
void ShowNewVersionDialog(wxWindow* parent, const std::string& latest);
