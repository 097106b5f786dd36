#pragma once

#include <wx/panel.h>

#include <functional>
#include <string>
#include <vector>

/// The black ground around the picture. While nothing is shown it says why, in two blocks of lines, of which
/// the second can be a link.
class MovieBackgroundPanel : public wxPanel
{
public:
    struct Actions {
        std::function<void(const std::vector<std::string>& paths)> dropped; ///< links to files are resolved
        std::function<std::string()> getSessionKey;                         ///< empty: there is none to copy
    };
    MovieBackgroundPanel(wxWindow* parent, int id, Actions actions);

    /// Blocks without text take no place. With `clicked` the second one is a link.
    void SetText(const std::string& first, const std::string& second,
                 std::function<void()> clicked = nullptr);

private:
    struct Line {
        wxString text;
        wxSize size;
    };
    using Block = std::vector<Line>;

    Block Measure(const std::string& text, const wxFont& font) const;
    static int GetHeight(const Block& block);
    void DrawBlock(wxDC& dc, const Block& block, int& y) const;
    void OnPaint(wxPaintEvent& event);
    void OnContextMenu(wxContextMenuEvent& event);
    void Hover(bool inside);

    const Actions actions;
    const wxFont largeFont, smallFont;
    std::string firstText, secondText;
    Block first, second;
    std::function<void()> clicked;
    bool hovered = false;
};

bool CopyToClipboard(const std::string& text); ///< false: another program holds it
