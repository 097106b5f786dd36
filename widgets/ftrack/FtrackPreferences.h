#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

#include <functional>

class wxCheckBox;
class wxChoice;
class wxTextCtrl;

/// The settings of ftrack. Nothing is kept unless "Save" is pressed.
class FtrackPreferences : public QuorvaneDialog
{
public:
    FtrackPreferences(wxWindow* parent, std::function<void()> onSaved);
    void UpdateControls(); ///< from the preferences

private:
    void OnSave();

    const std::function<void()> onSaved;
    wxTextCtrl *hostnameText, *usernameText, *apiKeyText, *componentSearchText;
    wxChoice* entitiesPerPageChoice;
    wxCheckBox *downloadOriginalCheck, *encryptCheck, *proxyCheck;
};
