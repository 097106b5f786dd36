/*
 * Clicks, hovers over and types into the text controls in a real window and checks their looks,
 * sizes and events. Show binds the window to button and text events, which travel up from the
 * controls, and collects their ids in commands, so a test that sends input calls it first. Looks
 * are compared by grabbing pixels, with waits because painting comes later.
 */
#include "tests/support/Windows.h"
#include "widgets/controls/ClickableStaticText.h"
#include "widgets/controls/FocusAwareTextCtrl.h"
#include "widgets/controls/Texts.h"

#include <gtest/gtest.h>
#include <wx/button.h>
#include <wx/frame.h>
#include <wx/panel.h>
#include <wx/stattext.h>

#include <vector>

namespace
{

class TextControls : public testing::Test
{
protected:
    void Show()
    {
        for (const auto& type : {wxEVT_BUTTON, wxEVT_TEXT})
            window.Bind(type, [this](wxCommandEvent& event) { commands.push_back(event.GetId()); });
        ShowWindow(window);
    }

    /// The darkest letter's brightness.
    int GetDarkest(wxWindow& control)
    {
        const wxImage image = Grab(control);
        const unsigned char* first = image.GetData();
        // The least of all colour bytes; with grey text on lighter ground that is the text's own
        // shade.
        return *std::min_element(first, first + 3 * image.GetWidth() * image.GetHeight());
    }

    wxFrame window{nullptr, wxID_ANY, wxString(), wxDefaultPosition, wxSize(400, 200)};
    wxPanel* panel = new wxPanel(&window);
    std::vector<int> commands;
};

using Kind = ClickableStaticText::Kind;

TEST_F(TextControls, AClickDarkensTheTextForAMoment)
{
    auto* text = new ClickableStaticText(panel, 1001, ToWx("MMMM"), Kind::Text, wxPoint(20, 20));
    text->SetForegroundColour(wxColour(100, 100, 100));
    Show();
    WaitFor([&] { return GetDarkest(*text) == 100; });
    Click(*text);
    // A click darkens 100 to 25, a quarter, and the next wait sees it come back by itself.
    WaitFor([&] { return GetDarkest(*text) == 25; });
    WaitFor([&] { return GetDarkest(*text) == 100; });
    EXPECT_EQ(commands, std::vector{1001});
}

TEST_F(TextControls, OnlyALinkIsUnderlinedUnderThePointer)
{
    auto* link = new ClickableStaticText(panel, 1001, ToWx("more"), Kind::Link, wxPoint(20, 20));
    auto* text = new ClickableStaticText(panel, 1002, ToWx("more"), Kind::Text, wxPoint(20, 60));
    Show();
    // Keeps the pointer off both controls while their plain looks are taken.
    MoveTo(*panel, wxPoint(300, 20));
    const auto look = [](wxWindow& control) {
        const wxImage image = Grab(control);
        return std::string(reinterpret_cast<char*>(image.GetData()),
                           3 * image.GetWidth() * image.GetHeight());
    };
    WaitFor([&] { return GetDarkest(*link) < 128 && GetDarkest(*text) < 128; });
    const std::string plainLink = look(*link), plainText = look(*text);
    MoveTo(*link);
    WaitFor([&] { return look(*link) != plainLink; });
    MoveTo(*text);
    WaitFor([&] { return look(*link) == plainLink; });
    // The text should not change, so there is nothing to wait for; the delay gives an underline
    // time to show up.
    RunFor(50);
    EXPECT_EQ(look(*text), plainText);
}

TEST_F(TextControls, ALinkCanBePressedByKeyboard)
{
    new ClickableStaticText(panel, 1001, ToWx("only a text"), Kind::Text, wxPoint(20, 20));
    auto* link = new ClickableStaticText(panel, 1002, ToWx("a link"), Kind::Link, wxPoint(20, 60));
    (new wxButton(panel, 1003, ToWx("last"), wxPoint(20, 100)))->SetFocus();
    Show();
    // From the last control Tab wraps round to the start and has to pass over the plain text,
    // which takes no focus.
    Type(WXK_TAB);
    WaitFor([&] { return link->HasFocus(); });
    Type(WXK_RETURN);
    Type(WXK_SPACE);
    WaitFor([&] { return commands.size() == 2; });
    EXPECT_EQ(commands, (std::vector{1002, 1002}));
}

TEST_F(TextControls, AClickableTextShowsEveryLetterAndGrowsWithIt)
{
    auto* text = new ClickableStaticText(panel, 1001, ToWx("A&B"), Kind::Text);
    const int width = text->GetSize().x;
    // The & must stay a letter and not become the mark of an access key.
    EXPECT_EQ(FromWx(text->GetLabelText()), "A&B");
    text->SetLabelText(ToWx("A&B and more"));
    EXPECT_GT(text->GetSize().x, width);
    auto* fixed = new ClickableStaticText(panel, 1002, ToWx("0"), Kind::Text, wxDefaultPosition,
                                          wxSize(50, 20), wxST_NO_AUTORESIZE | wxALIGN_RIGHT);
    // With wxST_NO_AUTORESIZE the given size stays, however long the new text is.
    fixed->SetLabelText(ToWx("00:00:00.000 and more"));
    EXPECT_EQ(fixed->GetSize(), wxSize(50, 20));
}

TEST_F(TextControls, AFieldTellsWhenTheFocusComesAndGoes)
{
    auto* first = new FocusAwareTextCtrl(panel, 1001, wxString(), wxPoint(20, 20));
    auto* second = new FocusAwareTextCtrl(panel, 1002, wxString(), wxPoint(20, 60));
    Show();
    first->SetFocus();
    WaitFor([&] { return first->HasFocus() && !commands.empty(); });
    // Drops what the first focus reported, so that Tab leaves two entries: 1001 for the field that
    // loses the focus and 1002 for the one that gets it.
    commands.clear();
    Type(WXK_TAB);
    WaitFor([&] { return second->HasFocus() && commands.size() == 2; });
    EXPECT_EQ(commands, (std::vector{1001, 1002}));
    Type('x');
    WaitFor([&] { return second->GetValue() == ToWx("x"); });
}

} // namespace
