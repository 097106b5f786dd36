#include "tests/widgets/viewing/ViewingWindows.h"

#include <wx/button.h>
#include <wx/choice.h>
#include <wx/textctrl.h>

using FramePlaybackSettings = ViewingWindows;

TEST_F(FramePlaybackSettings, NothingIsStoredWithAPatternThatFindsNoNumber)
{
    Preferences::GetInstance()->FramePlaybackFPS = 23;
    wxWindow& dialog = Open(Command_FramePlayback, "Frame Playback");
    auto& rate = Find<wxChoice>(dialog, "Frame rate:");
    auto& pattern = Find<wxTextCtrl>(dialog, "Frame number pattern:");
    EXPECT_EQ(rate.GetStringSelection(), wxS("23 FPS"));
    ChooseItem(rate, "50 FPS");
    for (const wxString wrong : {wxS("([0-9]"), wxS("frame")}) {
        pattern.ChangeValue(wrong);
        const AnswerDialog refusal("Invalid frame number pattern.", "OK");
        Click(FindButton(dialog, "OK"));
        WaitFor([&] { return refusal.IsDone(); });
        EXPECT_EQ(Preferences::GetInstance().Copy().FramePlaybackFPS, 23);
    }
    pattern.ChangeValue(wxS("[0-9][0-9]"));
    Click(FindButton(dialog, "OK"));
    WaitFor([&] { return !dialog.IsShown(); });
    EXPECT_EQ(Preferences::GetInstance().Copy().FramePlaybackFPS, 50);
}
