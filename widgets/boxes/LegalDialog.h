#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// The licences of the libraries in the program.
class LegalDialog : public QuorvaneDialog
{
public:
    explicit LegalDialog(wxWindow* parent);
};
