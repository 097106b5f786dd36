#pragma once

#include "widgets/preferences/PreferencesPage.h"

/// Switches for troublesome machines. Each change is saved at once and needs a restart.
class DebugPage : public PreferencesPage
{
public:
    explicit DebugPage(wxWindow* dialog);

private:
    void OnUseColourGrading();
    void OnDisableYuvRenderer();
    void ClearCachedDirectories();
    void AskForRestart();
};
