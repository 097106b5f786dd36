/*
 * Drives a QuorvaneSlider in a real window with simulated mouse input and checks what it reports,
 * keeps and paints. The fixture records each drag step with the value the slider holds at that
 * moment, and the drag tests compare that list with the expected one. Positions follow one scale:
 * on the 208 pixels of width, value v of the range 1 to 100 lies at 5 + (v - 1) * 197 / 99.
 */
#include "widgets/controls/QuorvaneSlider.h"
#include "tests/support/Windows.h"

#include <gtest/gtest.h>
#include <wx/dialog.h>
#include <wx/frame.h>
#include <wx/panel.h>
#include <wx/uiaction.h>

#include <utility>
#include <vector>

namespace
{

class Timeline : public testing::Test
{
protected:
    Timeline()
    {
        slider->SetRange(1, 100);
        slider->SetSelection(1, 100);
        slider->dragged = [this](QuorvaneSlider::Drag step) { steps.emplace_back(step, slider->GetValue()); };
        ShowWindow(window);
    }
    // Two tests end with the button still down; letting go here keeps it from being held in the
    // next test.
    ~Timeline() override { wxUIActionSimulator().MouseUp(); }

    wxColour GetPixel(int x, int y)
    {
        const wxImage image = Grab(*slider);
        return wxColour(image.GetRed(x, y), image.GetGreen(x, y), image.GetBlue(x, y));
    }

    using Drag = QuorvaneSlider::Drag;
    using Steps = std::vector<std::pair<Drag, int>>;
    wxFrame window{nullptr, wxID_ANY, wxString(), wxDefaultPosition, wxSize(300, 100)};
    QuorvaneSlider* slider = new QuorvaneSlider(new wxPanel(&window), 1001, wxPoint(20, 20), wxSize(208, 16));
    Steps steps;
};

TEST_F(Timeline, TellsOfEachStepOfADrag)
{
    MoveTo(*slider, wxPoint(4, 8));
    RunFor(20);
    EXPECT_TRUE(steps.empty());
    wxUIActionSimulator().MouseDown();
    WaitFor([&] { return steps.size() == 1; });
    // (104 - 5) * 99 / 197 is 49.7, which rounds to 50 steps above 1, so the value is 51. Each
    // wait lets one move arrive before the next is sent.
    MoveTo(*slider, wxPoint(104, 8));
    WaitFor([&] { return steps.back().second == 51; });
    MoveTo(*slider, wxPoint(207, 8));
    WaitFor([&] { return steps.back().second == 100; });
    wxUIActionSimulator().MouseUp();
    WaitFor([&] { return steps.back().first == Drag::Release; });
    EXPECT_EQ(steps, (Steps{{Drag::Press, 1}, {Drag::Move, 51}, {Drag::Move, 100}, {Drag::Release, 100}}));
}

TEST_F(Timeline, IgnoresPressesWhileItIsDisabled)
{
    slider->Disable();
    Click(*slider);
    RunFor(50);
    EXPECT_TRUE(steps.empty());
}

TEST_F(Timeline, EndsADragThatABoxInterrupts)
{
    MoveTo(*slider, wxPoint(104, 8));
    wxUIActionSimulator().MouseDown();
    WaitFor([&] { return steps.size() == 1; });
    // The button is not released in this test: losing the mouse capture to the box has to report
    // the release.
    wxDialog box(&window, wxID_ANY, wxString());
    InDialog look([&](wxDialog&) { WaitFor([&] { return !slider->HasCapture(); }); });
    box.ShowModal();
    EXPECT_EQ(steps, (Steps{{Drag::Press, 51}, {Drag::Release, 51}}));
}

TEST_F(Timeline, EndsADragWhenItIsDisabled)
{
    MoveTo(*slider, wxPoint(104, 8));
    wxUIActionSimulator().MouseDown();
    WaitFor([&] { return steps.size() == 1; });
    slider->Disable();
    // There is no wait in between: Disable itself has to report the release before it returns.
    EXPECT_EQ(steps, (Steps{{Drag::Press, 51}, {Drag::Release, 51}}));
}

TEST_F(Timeline, KeepsItsValueWithinTheRange)
{
    for (const auto& [given, kept] : {std::pair{0, 1}, {1, 1}, {100, 100}, {1000, 100}}) {
        slider->SetValue(given);
        EXPECT_EQ(slider->GetValue(), kept);
    }
}

// The speed stays while there is room to play in its direction, or when looping. At or past the
// end it becomes 0: with the selection 20 to 70, value 70 stops forward play but not backward
// play. Without playRangeOnly the ends are 1 and 100.
TEST_F(Timeline, GoesOnAfterADragUnlessThatRunsOut)
{
    struct Case {
        int value;
        bool playRangeOnly;
        float speed;
        bool looping;
        float after;
    };
    slider->SetSelection(20, 70);
    for (const Case& c : std::vector<Case>{{50, true, 1, false, 1},
                                           {70, true, 1, false, 0},
                                           {90, true, 2, false, 0},
                                           {70, true, 1, true, 1},
                                           {70, true, -1, false, -1},
                                           {20, true, -1, false, 0},
                                           {20, true, -1, true, -1},
                                           {50, true, 0, false, 0},
                                           {90, false, 1, false, 1},
                                           {100, false, 1, false, 0},
                                           {1, false, -1, false, 0}}) {
        slider->SetPlayRangeOnly(c.playRangeOnly);
        slider->SetValue(c.value);
        EXPECT_EQ(slider->GetSpeedAfterDrag(c.speed, c.looping), c.after)
            << c.value << " at " << c.speed << (c.playRangeOnly ? " in the selection" : "");
    }
}

TEST_F(Timeline, DrawsRangeMarksAndPlayhead)
{
    const wxColour selection(192, 192, 166), groove(153, 153, 133), boundary(150, 31, 23),
        drawing(89, 94, 69);
    slider->SetSelection(26, 76); // 5 + 25 * 197 / 99 = 54, 5 + 75 * 197 / 99 = 154
    slider->SetValue(100);
    // Marks count from 0, unlike the selection: 49 stands where value 50 would.
    slider->SetMarks({{49}, {9}}); // 5 + 49 * 197 / 99 = 102, 5 + 9 * 197 / 99 = 22
    WaitFor([&] { return GetPixel(102, 0) == boundary; });
    EXPECT_EQ(GetPixel(102, 15), boundary);
    EXPECT_EQ(GetPixel(22, 8), drawing);
    // The selection includes its left edge, 54, but not its right one, 154.
    EXPECT_EQ(GetPixel(53, 8), groove);
    EXPECT_EQ(GetPixel(54, 8), selection);
    EXPECT_EQ(GetPixel(153, 8), selection);
    EXPECT_EQ(GetPixel(154, 8), groove);
    // The playhead for 100 stands at 5 + 197 = 202; its top reaches 5 pixels to the left, to 197.
    EXPECT_EQ(GetPixel(202, 9), *wxBLACK);
    EXPECT_EQ(GetPixel(197, 0), *wxBLACK);
    EXPECT_NE(GetPixel(196, 0), *wxBLACK);

    // A range of one value has no length to divide by; marks and selection give way to the plain
    // groove.
    slider->SetRange(1, 1);
    WaitFor([&] { return GetPixel(102, 8) == groove; });
    EXPECT_EQ(GetPixel(22, 8), groove);
}

} // namespace
