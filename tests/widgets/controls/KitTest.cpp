// The tools that all other window tests rely on.

#include "tests/support/TestHome.h"
#include "tests/support/Windows.h"

#include <gmock/gmock.h>
#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>
#include <wx/filedlg.h>
#include <wx/wx.h>

namespace
{

using testing::ElementsAre;

class Kit : public testing::Test
{
protected:
    int Ask(const wxString& question)
    {
        wxDialog dialog(&window, wxID_ANY, question);
        new wxButton(&dialog, wxID_OK, L"&Yes");
        new wxButton(&dialog, wxID_CANCEL, L"&No", wxPoint(0, 50));
        return dialog.ShowModal();
    }

    TestHome home;
    wxFrame window{nullptr, wxID_ANY, L"Kit", wxDefaultPosition, wxSize(400, 300)};
    wxPanel* panel = new wxPanel(&window);
    std::vector<int> seen;
};

TEST_F(Kit, TellsClicksFromDoubleClicksAndDrags)
{
    panel->Bind(wxEVT_LEFT_DCLICK, [&](wxMouseEvent&) { seen.push_back(-2); });
    panel->Bind(wxEVT_LEFT_UP,
                [&](wxMouseEvent& event) { seen.push_back(event.GetX() + event.ControlDown()); });
    ShowWindow(window);
    Click(*panel, {10, 10});
    Click(*panel, {10, 10}, 1, wxMOD_CONTROL);
    DoubleClick(*panel, {10, 10});
    Drag(*panel, {{30, 30}, {50, 30}});
    EXPECT_THAT(seen, ElementsAre(10, 11, 10, -2, 10, 50));
}

TEST_F(Kit, ChoosesFromMenusAndLists)
{
    const auto makeMenu = [](int id) {
        auto* inner = new wxMenu;
        inner->Append(id, L"&Notes...\tCtrl+N");
        auto* menu = new wxMenu;
        menu->Append(9, L"Never")->Enable(false);
        menu->AppendSubMenu(inner, L"Export");
        return menu;
    };
    window.SetMenuBar(new wxMenuBar);
    window.GetMenuBar()->Append(makeMenu(1), L"&File");
    auto* choice = new wxChoice(new wxPanel(panel), 3);
    choice->Append(std::vector<wxString>{L"Text", L"PDF"});
    choice->SetName(L"format");
    for (const auto& type : {wxEVT_MENU, wxEVT_CHOICE})
        window.Bind(type, [&](wxCommandEvent& event) { seen.push_back(event.GetId()); });
    ShowWindow(window);

    ChooseFromMenuBar(window, {"File", "Export", "Notes..."});
    const InPopupMenu popup({"Export", "Notes..."});
    window.PopupMenu(std::unique_ptr<wxMenu>(makeMenu(2)).get());
    ChooseItem(Find(window, "format"), "PDF");
    EXPECT_THAT(seen, ElementsAre(1, 2, 3));
    EXPECT_THAT(popup.entries, ElementsAre("(Never)", "Export"));
}

TEST_F(Kit, AnswersExpectedDialogsInTheirOrderAndFailsOnOthers)
{
    ShowWindow(window);
    const AnswerDialog first("First?", "No"), second("Second?", "Yes");
    EXPECT_EQ(Ask(L"First?"), wxID_CANCEL);
    EXPECT_EQ(Ask(L"Second?"), wxID_OK);
    EXPECT_NONFATAL_FAILURE(Ask(L"Third?"), "nobody expects this dialog: Third?");
}

TEST_F(Kit, AnswersFileDialogs)
{
    ShowWindow(window);
    for (const auto& [style, path] :
         {std::pair(wxFD_OPEN, home.Put("films/old.mov", "x")), std::pair(wxFD_SAVE, home / "new.txt")}) {
        wxFileDialog dialog(&window, L"File", wxString(), wxString(), L"*", style);
        const AnswerFileDialog answer(path);
        EXPECT_EQ(dialog.ShowModal(), wxID_OK);
        EXPECT_EQ(dialog.GetPath().utf8_string(), path);
    }
}

TEST(KitDeathTest, AWaitThatFailsNamesItsLineAndEndsTheCase)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto wait = [] {
        patienceInSeconds = 0;
        WaitFor([] { return false; });
    };
    EXPECT_EXIT(wait(), testing::ExitedWithCode(1), "KitTest.cpp:[0-9]+: waited in vain");
}

} // namespace
