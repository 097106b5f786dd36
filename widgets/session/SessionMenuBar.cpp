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

/// Most submenus open even when none of their entries can be chosen, so that the user sees what there is.
bool CanBeOpened(const wxMenu& submenu, int id)
{
    if (id == Command_PixelAspectMenu || id == Command_LineThicknessMenu)
        return HasChoice(submenu);
    return submenu.GetMenuItemCount() > 0;
}

/// An item called "A & B" shall not underline the blank.
wxString ToLabel(const std::string& text)
{
    return wxControl::EscapeMnemonics(ToWx(text));
}

/// The submenu of that label, enabled. It is added when there is none.
wxMenu* OpenSubmenu(wxMenu& menu, const wxString& label)
{
    for (wxMenuItem* item : menu.GetMenuItems()) {
        if (item->IsSubMenu() && item->GetItemLabel() == label) {
            item->Enable();
            return item->GetSubMenu();
        }
    }
    return menu.AppendSubMenu(new wxMenu, label)->GetSubMenu();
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
        Refresh(*GetMenu(index), GetMenus()[index].command);
}

void SessionMenuBar::Refresh(wxMenu& menu, int menuId)
{
    const bool isFilled = IsFilled(menuId);
    if (isFilled)
        RemoveFilled(menu);
    for (wxMenuItem* item : menu.GetMenuItems()) {
        if (item->IsSeparator())
            continue;
        if (wxMenu* submenu = item->GetSubMenu()) {
            Refresh(*submenu, item->GetId());
            item->Enable(CanBeOpened(*submenu, item->GetId()));
            continue;
        }
        const CommandState state = frame.StateOf(static_cast<CommandId>(item->GetId()));
        item->Enable(state.enabled);
        if (item->IsCheckable()) {
            const bool isChecked = state.checked.value_or(false);
            if (item->IsChecked() != isChecked)
                item->Check(!isChecked); // the toolkit has not noticed what the shortcut of a grey entry did
            item->Check(isChecked);
        }
        const wxString label = state.label ? Translated(state.label) : labels[item->GetId()];
        if (item->GetItemLabel() != label)
            item->SetItemLabel(label);
    }
    if (isFilled)
        Fill(menu, menuId);
}

/// Leaves the items that the table has.
void SessionMenuBar::RemoveFilled(wxMenu& menu)
{
    for (wxMenuItem* item :
         std::vector<wxMenuItem*>(menu.GetMenuItems().begin(), menu.GetMenuItems().end())) {
        if (!item->IsSeparator() && !labels.contains(item->GetId()))
            menu.Destroy(item);
        else if (item->IsSubMenu())
            RemoveFilled(*item->GetSubMenu());
    }
}

void SessionMenuBar::Fill(wxMenu& menu, int menuId)
{
    for (const SessionFrame::MenuItem& entry : fillers[menuId]()) {
        wxMenu* const target = entry.submenu.empty() ? &menu : OpenSubmenu(menu, ToLabel(entry.submenu));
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
    // A submenu was brought up to date with the menu that it belongs to.
    for (size_t index = 0; index < GetMenuCount(); ++index)
        if (GetMenu(index) == event.GetMenu())
            Refresh(*GetMenu(index), GetMenus()[index].command);
}

void SessionMenuBar::OnCommand(wxCommandEvent& event)
{
    const auto item = filled.find(event.GetId());
    if (item == filled.end())
        frame.RunCommand(static_cast<CommandId>(event.GetId()));
    else
        std::function<void()>(item->second)(); // it may be filled anew meanwhile
}
