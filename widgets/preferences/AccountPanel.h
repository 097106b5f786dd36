#pragma once

#include "widgets/preferences/AccountForm.h"

#include <wx/panel.h>

#include <functional>
#include <vector>

class wxCheckBox;
class wxChoice;
class wxFlexGridSizer;
class wxStaticText;

/// The fields of one transfer account. Only those that its type needs are shown.
class AccountPanel : public wxPanel
{
public:
    explicit AccountPanel(wxWindow* parent);

    const AccountForm& GetForm() const { return form; }
    void SetForm(const AccountForm& changed);

    std::function<void()> edited;      ///< the user has changed a field
    std::function<void()> typeChanged; ///< so that other fields are shown

private:
    /// A set of AccountType, one bit each.
    using Types = unsigned;

    void AddServerFields();
    void AddFtpOptions();
    void AddAsperaFields();
    void AddRow(Types types, const char* label, const std::vector<wxWindow*>& controls);
    wxWindow* MakeText(const char* name, std::string AccountForm::*field, int width = 270, long style = 0);
    wxWindow* MakeCombo(const char* name, std::string AccountForm::*field,
                        const std::vector<const char*>& entries);
    wxCheckBox* MakeTick(const char* label, bool AccountForm::*field);
    void AddText(Types types, const char* label, std::string AccountForm::*field, long style = 0);
    void OnEdited();
    void UpdateControls();

    AccountForm form;
    wxFlexGridSizer* const grid;
    std::vector<std::function<void()>> fillers;     ///< each shows one field of the form
    std::vector<std::pair<size_t, Types>> shownFor; ///< by the place of a row's label in the grid
    wxChoice* sslMode;
    wxCheckBox *extendedPassive, *verifyCertificate;
};
