#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// Name and version of the program.
class AboutDialog : public QuorvaneDialog
{
public:
    explicit AboutDialog(wxWindow* parent);
};
