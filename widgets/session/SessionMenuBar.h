#pragma once

#include "widgets/session/SessionFrame.h"

#include <wx/menu.h>

#include <map>

struct MenuEntry;

/// The menu bar of the session window. Each menu asks the window about its items as it opens.
class SessionMenuBar : public wxMenuBar
{
public:
    explicit SessionMenuBar(SessionFrame& frame);

    void AttachMenu(int submenuId, std::function<std::vector<SessionFrame::MenuItem>()> getItems);
    bool IsFilled(int menuId) const { return fillers.contains(menuId); } ///< by AttachMenu
    void RefreshAll();

private:
    wxMenu* MakeMenu(const std::vector<MenuEntry>& entries);
    void Refresh(wxMenu& menu, int menuId);
    void RemoveFilled(wxMenu& menu);
    void Fill(wxMenu& menu, int menuId);
    void OnMenuOpen(wxMenuEvent& event);
    void OnCommand(wxCommandEvent& event);

    SessionFrame& frame;
    std::map<int, wxString> labels; ///< as the table has them, translated
    std::map<int, std::function<std::vector<SessionFrame::MenuItem>()>> fillers;
    std::map<int, std::function<void()>> filled; ///< by the identifiers of the items
    int nextId;
};
