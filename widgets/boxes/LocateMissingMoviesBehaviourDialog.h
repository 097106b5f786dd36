#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// Asks how media that was not found is to be looked for. ShowModal gives wxID_CANCEL or one of the results.
class LocateMissingMoviesBehaviourDialog : public QuorvaneDialog
{
public:
    explicit LocateMissingMoviesBehaviourDialog(wxWindow* parent);

    enum Result { UseFolder = 10072, LocateEach = 10073 };
};
