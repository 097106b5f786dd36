#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// Asks the owner of a session before it is closed for everybody. Close it only when ShowModal gave
/// `Confirmed`.
class CloseSessionConfirmationDialog : public QuorvaneDialog
{
public:
    explicit CloseSessionConfirmationDialog(wxWindow* parent);

    enum Result { DontClose = 10048, Confirmed = 10049 };
};
