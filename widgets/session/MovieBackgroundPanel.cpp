#include "widgets/session/MovieBackgroundPanel.h"

#include "common/foundations/Text.h"
#include "widgets/controls/DroppedFiles.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/clipbrd.h>
#include <wx/control.h>
#include <wx/dcbuffer.h>
#include <wx/menu.h>

#include <algorithm>

MovieBackgroundPanel::MovieBackgroundPanel(wxWindow* parent, int id, Actions actions)
    : wxPanel(parent, id, wxDefaultPosition, wxDefaultSize, wxBORDER_NONE | wxFULL_REPAINT_ON_RESIZE),
      actions(std::move(actions)), largeFont(MakeFont(16, true)), smallFont(MakeFont(10, true))
{
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    SetBackgroundColour(*wxBLACK);
    Bind(wxEVT_PAINT, &MovieBackgroundPanel::OnPaint, this);
    Bind(wxEVT_CONTEXT_MENU, &MovieBackgroundPanel::OnContextMenu, this);
    Bind(wxEVT_ENTER_WINDOW, [this](wxMouseEvent&) { Hover(true); });
    Bind(wxEVT_LEAVE_WINDOW, [this](wxMouseEvent&) { Hover(false); });
    Bind(wxEVT_LEFT_DOWN, [this](wxMouseEvent& event) {
        event.Skip(); // the panel takes the focus
        if (clicked)
            CallAfter(clicked);
    });
    AcceptDroppedFiles(*this, [this](const std::vector<std::string>& paths, const wxPoint&) {
        this->actions.dropped(paths);
    });
}

void MovieBackgroundPanel::SetText(const std::string& newFirst, const std::string& newSecond,
                                   std::function<void()> newClicked)
{
    const bool wasLink = clicked != nullptr;
    clicked = std::move(newClicked);
    if (firstText == newFirst && secondText == newSecond && wasLink == (clicked != nullptr))
        return;
    firstText = newFirst;
    secondText = newSecond;
    SetName(ToWx(firstText + "\n" + secondText)); // painted texts cannot be asked for otherwise
    first = Measure(firstText, largeFont);
    second = Measure(secondText, smallFont);
    SetCursor(clicked ? wxCursor(wxCURSOR_HAND) : wxNullCursor);
    Refresh();
}

MovieBackgroundPanel::Block MovieBackgroundPanel::Measure(const std::string& text, const wxFont& font) const
{
    Block block;
    for (const std::string& line : SplitStringOnAny(text, "\n")) {
        const wxString shown = ToWx(line);
        wxSize size;
        GetTextExtent(shown, &size.x, &size.y, nullptr, nullptr, &font);
        block.push_back({shown, size});
    }
    return block;
}

int MovieBackgroundPanel::GetHeight(const Block& block)
{
    int height = 0;
    for (const Line& line : block)
        height += line.size.y;
    return height;
}

void MovieBackgroundPanel::DrawBlock(wxDC& dc, const Block& block, int& y) const
{
    const int width = GetClientSize().x;
    for (const Line& line : block) {
        const wxString shown =
            wxControl::Ellipsize(line.text, dc, wxELLIPSIZE_MIDDLE, width, wxELLIPSIZE_FLAGS_NONE);
        dc.DrawText(shown, std::max(0, (width - line.size.x) / 2), y);
        y += line.size.y;
    }
}

void MovieBackgroundPanel::OnPaint(wxPaintEvent&)
{
    wxAutoBufferedPaintDC dc(this);
    dc.SetBackground(*wxBLACK_BRUSH);
    dc.Clear();
    constexpr int gap = 10;
    int y = (GetClientSize().y - GetHeight(first) - gap - GetHeight(second)) / 2;
    dc.SetTextForeground(*wxWHITE);
    dc.SetFont(largeFont);
    DrawBlock(dc, first, y);
    y += gap;
    const bool asLink = clicked && hovered;
    dc.SetTextForeground(asLink ? wxColour(128, 128, 255) : *wxWHITE);
    dc.SetFont(asLink ? smallFont.Underlined() : smallFont);
    DrawBlock(dc, second, y);
}

void MovieBackgroundPanel::OnContextMenu(wxContextMenuEvent&)
{
    const std::string key = actions.getSessionKey();
    if (key.empty())
        return;
    wxMenu menu;
    const int copy = menu.Append(wxID_ANY, Translated("Copy session key"))->GetId();
    if (GetPopupMenuSelectionFromUser(menu) == copy)
        CopyToClipboard(key);
}

void MovieBackgroundPanel::Hover(bool inside)
{
    hovered = inside;
    if (clicked)
        Refresh();
}

bool CopyToClipboard(const std::string& text)
{
    const wxClipboardLocker lock;
    return !!lock && wxTheClipboard->SetData(new wxTextDataObject(ToWx(text)));
}
