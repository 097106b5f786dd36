#include "widgets/session/SessionMenuBar.h"

#include "common/foundations/Log.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/MenuTable.h"

namespace
{

bool HasChoice(const wxMenu& menu)
{
    for (const wxMenuItem* item : menu.GetMenuItems()) {
        if (!item->IsSeparator() && item->IsEnabled())
            return true;
    }
    return false;
}

/// An item called "A & B" shall not underline the blank.
wxString ToLabel(const std::string& text)
{
    return wxControl::EscapeMnemonics(ToWx(text));
}

} // namespace

SessionMenuBar::SessionMenuBar(SessionFrame& frame) : frame(frame), nextId(Command_FirstDynamic)
{
    for (const MenuEntry& menu : GetMenus())
        Append(MakeMenu(menu.items), Translated(menu.label));
    frame.Bind(wxEVT_MENU_OPEN, &SessionMenuBar::OnMenuOpen, this);
    frame.Bind(wxEVT_MENU, &SessionMenuBar::OnCommand, this);
}

wxMenu* SessionMenuBar::MakeMenu(const std::vector<MenuEntry>& entries)
{
    auto* menu = new wxMenu;
    for (const MenuEntry& entry : entries) {
        if (entry.command == 0) {
            menu->AppendSeparator();
            continue;
        }
        const wxString label = labels[entry.command] = Translated(entry.label);
        if (entry.kind == MenuEntry::Submenu)
            menu->Append(entry.command, label, MakeMenu(entry.items));
        else
            menu->Append(entry.command, label, wxString(),
                         entry.kind == MenuEntry::Check ? wxITEM_CHECK : wxITEM_NORMAL);
    }
    return menu;
}

void SessionMenuBar::AttachMenu(int submenuId, std::function<std::vector<SessionFrame::MenuItem>()> getItems)
{
    if (!fillers.try_emplace(submenuId, std::move(getItems)).second)
        LogLine("The submenu " + std::to_string(submenuId) + " is attached already.");
}

void SessionMenuBar::RefreshAll()
{
    for (size_t index = 0; index < GetMenuCount(); ++index)
        Refresh(*GetMenu(index));
}

void SessionMenuBar::Refresh(wxMenu& menu)
{
    for (wxMenuItem* item : menu.GetMenuItems()) {
        if (item->IsSeparator())
            continue;
        if (wxMenu* submenu = item->GetSubMenu()) {
            if (fillers.count(item->GetId()))
                Fill(*item);
            else
                Refresh(*submenu);
            item->Enable(HasChoice(*submenu));
            continue;
        }
        const CommandState state = frame.StateOf(item->GetId());
        item->Enable(state.enabled);
        if (item->IsCheckable())
            item->Check(state.checked.value_or(false));
        const wxString label = state.label ? Translated(state.label) : labels[item->GetId()];
        if (item->GetItemLabel() != label)
            item->SetItemLabel(label);
    }
}

void SessionMenuBar::Fill(wxMenuItem& item)
{
    wxMenu& menu = *item.GetSubMenu();
    while (!menu.GetMenuItems().empty())
        menu.Destroy(menu.GetMenuItems().front());
    std::map<std::string, wxMenu*> submenus;
    for (const SessionFrame::MenuItem& entry : fillers[item.GetId()]()) {
        wxMenu* target = &menu;
        if (!entry.submenu.empty()) {
            wxMenu*& submenu = submenus[entry.submenu];
            if (!submenu) {
                submenu = new wxMenu;
                menu.AppendSubMenu(submenu, ToLabel(entry.submenu));
            }
            target = submenu;
        }
        nextId = nextId == Command_LastDynamic ? Command_FirstDynamic : nextId + 1;
        filled[nextId] = entry.run;
        const bool checkable = entry.state.checked.has_value();
        wxMenuItem* added = target->Append(nextId, ToLabel(entry.label), wxString(),
                                           checkable ? wxITEM_CHECK : wxITEM_NORMAL);
        added->Enable(entry.state.enabled);
        if (checkable)
            added->Check(*entry.state.checked);
    }
}

void SessionMenuBar::OnMenuOpen(wxMenuEvent& event)
{
    event.Skip();
    wxMenu* const menu = event.GetMenu();
    // A submenu was brought up to date with the menu that it belongs to.
    if (menu && !menu->GetParent() && menu->GetMenuBar() == this)
        Refresh(*menu);
}

void SessionMenuBar::OnCommand(wxCommandEvent& event)
{
    const auto item = filled.find(event.GetId());
    if (item == filled.end())
        frame.RunCommand(event.GetId());
    else
        std::function<void()>(item->second)(); // it may be filled anew meanwhile
}
