#include "widgets/viewing/GhostingPanel.h"

#include "tests/support/SessionWindow.h"
#include "widgets/viewing/AttachViewingWindows.h"

#include <wx/checkbox.h>
#include <wx/spinctrl.h>

using testing::ElementsAre;

TEST_F(SessionWindow, GhostingIsForEverybody)
{
    AttachViewingWindows(*frame);
    Preferences::GetInstance()->GhostPostFrame = 7;
    Preferences::GetInstance()->ExportGhostFrames = true;
    AddFilm(0, Demo("test_video_1.mov"));
    WaitFor([&] { return frame->IsMediaOpen(); });
    frame->RunCommand(Command_Ghosting);
    GhostingPanel& panel = *GhostingPanel::instance.Get();
    WaitFor([&] { return panel.IsActive(); });
    std::vector<wxCheckBox*> boxes;
    std::vector<wxSpinCtrl*> counts;
    for (wxWindow* child : panel.GetChildren()) {
        if (auto* const box = dynamic_cast<wxCheckBox*>(child))
            boxes.push_back(box);
        if (auto* const count = dynamic_cast<wxSpinCtrl*>(child))
            counts.push_back(count);
    }
    EXPECT_FALSE(counts.at(0)->IsEnabled());
    EXPECT_TRUE(boxes.at(1)->GetValue());
    TakeLines();
    Click(*boxes.at(0));
    EXPECT_TRUE(WaitFor([&] { return counts[0]->IsEnabled(); }));
    EXPECT_THAT(TakeLines(), ElementsAre("GHOSTING_MODE;1;10;7"));
    EXPECT_TRUE(Preferences::GetInstance()->DisplayDrawingsWhilstPlaying);

    Preferences::GetInstance()->GhostPreFrame = 3; // as somebody else has set it
    frame->OnSessionChange(SessionChange::Everything);
    EXPECT_EQ(counts[0]->GetValue(), 3);
    controller->GetState()->isOwner = false;
    controller->GetState()->drawingLocked = true;
    frame->OnSessionChange(SessionChange::Everything);
    EXPECT_FALSE(boxes[0]->IsEnabled());
    EXPECT_TRUE(boxes.at(1)->IsEnabled());
}
