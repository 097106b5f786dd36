#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// Asks before drawings that were not saved as pictures are removed. ShowModal gives wxID_CANCEL or one of
/// the results; after `Save` go on only when no frame is left unsaved.
class UnsavedDrawingsDialog : public QuorvaneDialog
{
public:
    explicit UnsavedDrawingsDialog(wxWindow* parent);

    enum Result { Save = 10042, DontSave = 10043 };
};
