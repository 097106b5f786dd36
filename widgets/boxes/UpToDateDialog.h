#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// Tells whoever asked for updates that there is none.
class UpToDateDialog : public QuorvaneDialog
{
public:
    UpToDateDialog(wxWindow* parent, const std::string& versions);
};
