#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// Tells the user something. The constructor returns when "OK" was pressed, which alone ends the box:
///
///     QuorvaneMessageBox("The file could not be written.", "Unable to save.", this);
class QuorvaneMessageBox : public QuorvaneDialog
{
public:
    QuorvaneMessageBox(const std::string& message, const std::string& header, wxWindow* parent = nullptr);
};
