#include "widgets/application/AttachWindows.h"

#include "common/foundations/Files.h"
#include "tests/support/SessionWindow.h"
#include "widgets/preferences/PreferencesDialog.h"
#include "widgets/session/MenuTable.h"
#include "widgets/viewing/GhostingPanel.h"

#include <gtest/gtest.h>
#include <wx/checkbox.h>

#include <regex>
#include <string>
#include <vector>

namespace
{

class WholeProgram : public SessionWindow
{
protected:
    WholeProgram() { AttachWindows(*frame); }

    /// A submenu without items of its own needs somebody who fills it.
    void ExpectAttached(const std::vector<MenuEntry>& entries) const
    {
        for (const MenuEntry& entry : entries) {
            if (!entry.items.empty())
                ExpectAttached(entry.items);
            else if (entry.command != 0 && !frame->IsAttached(entry.command))
                ADD_FAILURE() << "nothing is attached to \"" << entry.label << '"';
        }
    }
};

} // namespace

TEST_F(WholeProgram, EveryItemOfTheMenuBarIsAttached)
{
    ASSERT_FALSE(GetMenus().empty());
    ExpectAttached(GetMenus());
}

/// Keys, buttons and popup menus run commands that the menu bar lacks, and only the enumeration lists those.
TEST_F(WholeProgram, EveryCommandIsAttached)
{
    const std::string header = ReadWholeFile(SOURCE_FOLDER "/widgets/controls/CommandId.h").value();
    const std::regex enumerator(R"(\n +(Command_\w+)(?: = (\d+))?)");
    int commands = 0;
    for (std::sregex_iterator found(header.begin(), header.end(), enumerator), end; found != end; ++found) {
        const std::string name = found->str(1), number = found->str(2);
        if (name.ends_with("Menu") || name.ends_with("Dynamic"))
            continue;
        ASSERT_FALSE(number.empty()) << name << " has no number";
        EXPECT_TRUE(frame->IsAttached(std::stoi(number))) << name;
        ++commands;
    }
    EXPECT_GT(commands, 100);
}

TEST_F(WholeProgram, CtrlSSavesFromTheWindowsBesideTheSessionToo)
{
    AddFilm(0, Demo("test_video_1.mov"));
    const TestFolder home;
    SessionState& state = *controller->GetState();
    state.sessionFilePath = home / "monday.qvj";
    for (const CommandId panel : {Command_ShowNotes, Command_ViewPlaylist, Command_ViewMinimalPlaylist,
                                  Command_BuddyList, Command_ColourGrading}) {
        state.SetUserData("before the window of command " + std::to_string(panel));
        ASSERT_FALSE(state.IsSaved());
        frame->RunCommand(panel);
        WaitFor([&] { return !frame->IsActive() && wxGetActiveWindow(); });
        Type('S', wxMOD_CONTROL);
        WaitFor([&] { return state.IsSaved(); });
        wxGetTopLevelParent(wxGetActiveWindow())->Close();
        WaitFor([&] { return frame->IsActive(); });
    }
}

TEST_F(WholeProgram, OpenPreferencesFollowTheGhostingPanel)
{
    AddFilm(0, Demo("test_video_1.mov"));
    ShowPreferencesDialog(frame, PreferencesDialog::Page::General);
    PreferencesDialog& preferences = *PreferencesDialog::instance;
    preferences.ShowPage(PreferencesDialog::Page::Drawings);
    const wxCheckBox& whilePlaying = Find<wxCheckBox>(preferences, "Display drawings while playing");
    EXPECT_FALSE(whilePlaying.GetValue());
    frame->RunCommand(Command_Ghosting);
    GhostingPanel& panel = *GhostingPanel::instance.Get();
    WaitFor([&] { return panel.IsActive(); });
    Click(Find<wxCheckBox>(panel, "Show drawings of neighbouring frames"));
    EXPECT_TRUE(WaitFor([&] { return whilePlaying.GetValue(); }));
}
