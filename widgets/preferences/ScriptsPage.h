#pragma once

#include "widgets/preferences/PreferencesPage.h"

class UserScript;
class wxListView;
class wxRadioBox;

/// The user's scripts in the order of the menus, and the fields of the selected one. Every edit changes the
/// list in Preferences at once.
class ScriptsPage : public PreferencesPage
{
public:
    explicit ScriptsPage(wxWindow* dialog);

    void Commit() override;
    void AddDroppedScripts(const std::vector<std::string>& paths);

private:
    class DropTarget;

    void MakeList();
    wxSizer* MakeFields();
    wxSizer* MakeIncludedElements();
    wxRadioBox* MakeScopeBox(const char* title, const char* nothing,
                             std::function<void(UserScript&, int)> set);
    /// An action that changes the selected script, and then shows what follows from that.
    Action Edit(std::function<void(UserScript&)> change);

    void Fill() override;
    void FillScriptList(long selected);
    void FillScriptFields();
    void FillOptions();
    UserScript* GetSelectedScript() const;

    void OnAddScript();
    void OnRemoveScript();
    void OnScriptDrag(long row);
    void ShowScriptListMenu();

    wxListView* list;
    wxSizer* details;
    wxTextCtrl *name, *command, *subMenuName;
    wxCheckBox *triggerOnEvent, *blocking, *inIntegrationsMenu, *includePdf;
    wxChoice* event;
    wxStaticText *every, *minutes;
    wxSpinCtrl* periodicTime;
    wxRadioBox *drawingsScope, *framesScope;
    wxButton* remove;
    long dropRow = -1; ///< where the row that is being dragged was dropped
};

/// The address by which the script is started from outside.
std::string GetScriptUrl(const std::string& name);
