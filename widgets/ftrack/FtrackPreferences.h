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
    using Saved = std::function<void(bool isNewConnection)>;
    FtrackPreferences(wxWindow* parent, Saved onSaved);
    void UpdateControls(); ///< from the preferences

private:
    void OnSave();

    const Saved onSaved;
    wxTextCtrl *hostnameText, *usernameText, *apiKeyText, *componentSearchText;
    wxChoice* entitiesPerPageChoice;
    wxCheckBox *downloadOriginalCheck, *encryptCheck, *proxyCheck;
};
