#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// Tells that the server no longer takes the user's account, with a link to the page that helps.
class AccountExpired : public QuorvaneDialog
{
public:
    explicit AccountExpired(wxWindow* parent);
};
