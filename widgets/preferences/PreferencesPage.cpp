/*
 * Gives the pages their layout, their controls and their questions to the user. The controls are
 * children of the page, get their action from WithAction and are placed with AddGroup and AddRow.
 * Check boxes from MakeSwitch are also kept in `switches` with their setting, so that they store
 * and show themselves; a page sets its other controls in Fill. The message and question boxes take
 * the page's parent as their own.
 */
#include "widgets/preferences/PreferencesPage.h"

#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "widgets/boxes/FolderChooser.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/PlainControls.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/SmallPrint.h"
#include "widgets/controls/Texts.h"

#include <wx/bmpbuttn.h>
#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/spinctrl.h>
#include <wx/statbox.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

// An empty action binds nothing, since calling an empty std::function would throw. The control is
// handed back, so that a maker can create, bind and return it in one statement.
template <class Control, class Event> static Control*
WithAction(Control* control, const wxEventTypeTag<Event>& type, PreferencesPage::Action action)
{
    if (action)
        control->Bind(type, [action = std::move(action)](Event&) { action(); });
    return control;
}

PreferencesPage::PreferencesPage(wxWindow* dialog) : ScrolledContent(dialog)
{
    Hide();
}

void PreferencesPage::RefreshPage()
{
    ShowSwitches();
    Fill();
    // Comes last, since Fill may change texts and with them the size that the page needs.
    FitDialog();
}

void PreferencesPage::ShowSwitches()
{
    const ApplicationPreferences settings = Preferences::GetInstance().Copy();
    for (const auto& [box, setting] : switches)
        box->SetValue(settings.*setting);
}

// -- Layout

wxSizer& PreferencesPage::AddGroup(std::string_view title)
{
    auto* group = new wxStaticBoxSizer(wxVERTICAL, this, Translated(title));
    GetSizer()->Add(group, wxSizerFlags().Expand().Border(wxALL, 5));
    return *group;
}

wxSizer& PreferencesPage::AddRow(wxSizer& column, std::initializer_list<wxWindow*> controls)
{
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    for (wxWindow* control : controls)
        row->Add(control, wxSizerFlags().CentreVertical().Border(wxLEFT | wxRIGHT, 4));
    column.Add(row, wxSizerFlags().CentreHorizontal().Border(wxALL, 3));
    return *row;
}

// -- Controls

wxCheckBox* PreferencesPage::MakeSwitch(std::string_view label, bool ApplicationPreferences::*setting,
                                        Action changed)
{
    // Made without an action, because the handler below needs the box itself.
    wxCheckBox* const box = MakeCheckBox(label, nullptr);
    switches.emplace_back(box, setting);
    return WithAction(box, wxEVT_CHECKBOX, [box, setting, changed] {
        // Stored before `changed` runs, so that an action such as RefreshPage reads the new value.
        Preferences::GetInstance().Set(setting, box->GetValue());
        if (changed)
            changed();
    });
}

wxCheckBox* PreferencesPage::MakeCheckBox(std::string_view label, Action clicked)
{
    return WithAction(new wxCheckBox(this, wxID_ANY, Translated(label)), wxEVT_CHECKBOX, std::move(clicked));
}

wxButton* PreferencesPage::MakeButton(std::string_view label, Action pressed)
{
    return WithAction(new wxButton(this, wxID_ANY, Translated(label)), wxEVT_BUTTON, std::move(pressed));
}

wxButton* PreferencesPage::MakePictureButton(const std::string& picture, std::string_view toolTip,
                                             Action pressed)
{
    auto* button = new wxBitmapButton(this, wxID_ANY, ResourceBase::BitmapFromResource(picture));
    button->SetToolTip(Translated(toolTip));
    return WithAction(button, wxEVT_BUTTON, std::move(pressed));
}

wxChoice* PreferencesPage::MakeChoice(std::string_view name, std::initializer_list<const char*> entries,
                                      Action chosen)
{
    // The :: is needed, because this member hides the free function of the same name.
    return WithAction(::MakeChoice(this, name, entries), wxEVT_CHOICE, std::move(chosen));
}

wxSpinCtrl* PreferencesPage::MakeSpin(std::string_view name, int least, int most, Action changed)
{
    // The last argument is the starting value, so the control holds `least` until a page fills it.
    auto* spin = new wxSpinCtrl(this, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, wxSP_ARROW_KEYS,
                                least, most, least);
    spin->SetName(Translated(name));
    return WithAction(spin, wxEVT_SPINCTRL, std::move(changed));
}

wxTextCtrl* PreferencesPage::MakeField(std::string_view name, int width, Action changed, long style)
{
    auto* field = new wxTextCtrl(this, wxID_ANY, wxString(), wxDefaultPosition,
                                 wxSize(ScaledForText(width), -1), style);
    field->SetName(Translated(name));
    // wxTextCtrl::SetValue raises wxEVT_TEXT as well, so a page must fill a field with ChangeValue
    // if the action is to run only for the user.
    return WithAction(field, wxEVT_TEXT, std::move(changed));
}

wxStaticText* PreferencesPage::MakeLabel(std::string_view text)
{
    return ::MakeLabel(this, text);
}

wxStaticText* PreferencesPage::MakeNote(std::string_view text, int width)
{
    return MakeSmallPrint(this, text, width);
}

void PreferencesPage::SetPathLabel(const std::string& path, wxStaticText& label)
{
    // Counted in characters, not bytes, so that a letter of several bytes is not cut in two. A
    // path of 75 characters loses its first 15 and shows ".." and the last 60; one of exactly 60
    // stays whole.
    const std::u32string characters = ToCharacters(path);
    label.SetToolTip(ToWx(path));
    // SetLabelText shows an & in a folder's name as it is, where SetLabel would take it for a
    // mnemonic.
    label.SetLabelText(ToWx(
        characters.size() <= 60 ? path : ".." + FromCharacters(characters.substr(characters.size() - 60))));
}

// -- Questions

std::string PreferencesPage::ChooseDirectory(const std::string& start)
{
    // The pages take an empty answer as no choice and leave the setting alone.
    return AskForFolder(GetParent(), "Select a directory", start, NewFolders::Yes);
}

bool PreferencesPage::Confirm(const std::string& message, const std::string& header, const char* yes,
                              const char* no)
{
    return QuorvaneQuestionBox(message, header, GetParent(), yes, no).answer == QuorvaneQuestionBox::First;
}

void PreferencesPage::Tell(const std::string& message, const std::string& header)
{
    QuorvaneMessageBox(message, header, GetParent());
}
