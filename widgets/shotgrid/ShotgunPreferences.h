#pragma once

#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/shotgrid/AccountFields.h"

#include <functional>
#include <vector>

class wxButton;
class wxCheckBox;
class wxChoice;

/// How the program talks to ShotGrid, and what it does with the site's media. Nothing counts before "Save".
class ShotgunPreferences : public QuorvaneDialog
{
public:
    struct Events {
        std::function<void()> saved, proxyTurnedOn, updateHostedUrls;
    };
    ShotgunPreferences(wxWindow* parent, Events events);

    void ShowInstance();
    void AllowUpdating(bool isAllowed); ///< of the hosted addresses: not while that is going on

private:
    void LoadValues();
    void OnSave();

    const Events events;
    AccountFields account;
    wxButton* updateButton;
    wxTextCtrl* searchFieldText;
    wxChoice* pageSizeChoice;
    std::vector<wxCheckBox*> checkBoxes; ///< in the order of their table
};
