#pragma once

#include "widgets/boxes/ScrolledContent.h"

#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class wxButton;
class wxCheckBox;
class wxChoice;
class wxSizer;
class wxSpinCtrl;
class wxStaticText;
class wxTextCtrl;
struct ApplicationPreferences;

/// The base of the pages of the preferences dialog, with the controls that all of them are made of:
///
///     wxSizer& group = AddGroup("Playing");
///     AddRow(group, {MakeSwitch("Loop", &ApplicationPreferences::Looping)});
///
/// A control's action runs when the user changes it, never when the page is filled. Texts are shown
/// translated.
class PreferencesPage : public ScrolledContent
{
public:
    using Action = std::function<void()>;

    /// Shows the settings as they are now, and fits the dialog to the page.
    void RefreshPage();
    void ShowSwitches(); ///< only those, so that nothing is lost that is being typed
    /// The page is left: stores what its controls have not stored by themselves.
    virtual void Commit() {}
    /// After Commit and the save: tells the user about settings that cannot work.
    virtual void Check() {}

protected:
    explicit PreferencesPage(wxWindow* dialog);

    virtual void Fill() {} ///< everything but the switches, which fill themselves

    wxSizer& AddGroup(std::string_view title);
    static wxSizer& AddRow(wxSizer& column, std::initializer_list<wxWindow*> controls);

    /// A check box for a setting; the action follows the change.
    wxCheckBox* MakeSwitch(std::string_view label, bool ApplicationPreferences::*setting,
                           Action changed = nullptr);
    wxCheckBox* MakeCheckBox(std::string_view label, Action clicked);
    wxButton* MakeButton(std::string_view label, Action pressed);
    wxButton* MakePictureButton(const std::string& picture, std::string_view toolTip, Action pressed);
    // `name` is for assistive programs. Widths grow with the texts.
    wxChoice* MakeChoice(std::string_view name, std::initializer_list<const char*> entries, Action chosen);
    wxSpinCtrl* MakeSpin(std::string_view name, int least, int most, Action changed);
    wxTextCtrl* MakeField(std::string_view name, int width, Action changed = nullptr, long style = 0);
    wxStaticText* MakeLabel(std::string_view text);
    wxStaticText* MakeNote(std::string_view text, int width); ///< small and wrapped

    /// Of a path of more than 60 characters only the end is shown; the tool tip has all of it.
    static void SetPathLabel(const std::string& path, wxStaticText& label);
    std::string ChooseDirectory(const std::string& start);
    /// True only for the first button.
    bool Confirm(const std::string& message, const std::string& header, const char* yes, const char* no);
    void Tell(const std::string& message, const std::string& header);

private:
    std::vector<std::pair<wxCheckBox*, bool ApplicationPreferences::*>> switches;
};
