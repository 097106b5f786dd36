#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

#include <vector>

/// Tells which files were not added to the session: those that it has already, and those that could not be
/// read.
class AddMovieListFeedbackDialog : public QuorvaneDialog
{
public:
    AddMovieListFeedbackDialog(wxWindow* parent, const std::vector<std::string>& duplicates,
                               const std::vector<std::string>& invalid);
};
