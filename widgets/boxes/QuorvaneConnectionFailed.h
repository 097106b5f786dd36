#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// Opens the connection's settings above the window. Set once at start-up.
inline std::function<void(wxWindow* parent)> OpenConnectionPreferences;

/// Tells that the server cannot be reached, with ways to the connection's settings and to the support.
class QuorvaneConnectionFailed : public QuorvaneDialog
{
public:
    /// The detail tells why, or what to do now.
    explicit QuorvaneConnectionFailed(wxWindow* parent, const std::string& detail = "");
};
