#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// Asks beside the session window, which goes on working, whether to look at a film in 360 degrees. The box
/// is made hidden; whoever owns it shows and hides it, and acts on the answer. A button hides it too.
class Quorvane360VideoMessageBox : public QuorvaneDialog
{
public:
    Quorvane360VideoMessageBox(const std::string& message, const std::string& header, wxWindow* parent,
                               std::function<void(bool enable)> answered);
};
