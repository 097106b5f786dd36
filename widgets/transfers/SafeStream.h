#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

class ResizebleStaticBitmap;
class wxChoice;
class wxStaticBoxSizer;
class wxTextCtrl;

/// The settings of the watermarks: a preset with its preview, or a template of the user's own. Every edit
/// counts at once, and is saved when the window is closed.
class SafeStream : public QuorvaneDialog
{
public:
    SafeStream();
    static inline OneWindow<SafeStream> instance;

    void UpdateControls(); ///< from the settings

private:
    wxSizer* MakeSettings();
    void StoreSettings();
    void OnResetTemplate();

    wxChoice* preset = nullptr;
    wxTextCtrl *customText = nullptr, *customTemplate = nullptr;
    ResizebleStaticBitmap* preview = nullptr;
    wxStaticBoxSizer *previewBox = nullptr, *customBox = nullptr;
    wxButton* reset = nullptr;
};

/// Shows the window, once the user has accepted the service's terms.
void ShowSafeStreamDialog();
