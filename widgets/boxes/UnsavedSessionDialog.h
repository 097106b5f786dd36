#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// Asks before a session with changes is left. ShowModal gives wxID_CANCEL or one of the results; after
/// `Save` go on only when the session really was saved.
class UnsavedSessionDialog : public QuorvaneDialog
{
public:
    explicit UnsavedSessionDialog(wxWindow* parent);

    enum Result { DontSave = 10000, Save = 10001 };
};
