#include "common/foundations/Timing.h"
#include "tests/support/Windows.h"
#include "widgets/controls/ContinuousBitmapButton.h"
#include "widgets/controls/FlashingButton.h"

#include <gtest/gtest.h>
#include <wx/frame.h>
#include <wx/panel.h>
#include <wx/uiaction.h>

namespace
{

wxBitmap Plain(const wxColour& colour)
{
    wxImage image(32, 32);
    image.SetRGB(wxRect(0, 0, 32, 32), colour.Red(), colour.Green(), colour.Blue());
    return wxBitmap(image);
}

wxColour GetMiddle(wxWindow& window)
{
    const wxImage image = Grab(window);
    const int x = image.GetWidth() / 2, y = image.GetHeight() / 2;
    return wxColour(image.GetRed(x, y), image.GetGreen(x, y), image.GetBlue(x, y));
}

template <class Button> class Window : public wxFrame
{
public:
    Window() : wxFrame(nullptr, wxID_ANY, wxString(), wxDefaultPosition, wxSize(300, 200))
    {
        Bind(wxEVT_BUTTON, [this](wxCommandEvent& event) {
            EXPECT_EQ(event.GetId(), 1001);
            ++clicks;
        });
        ShowWindow(*this);
    }

    int clicks = 0;
    wxPanel* panel = new wxPanel(this);
    Button* button = new Button(panel, 1001, Plain(*wxGREEN), wxPoint(50, 50), wxSize(40, 40));
};

using PlainButton = Window<BitmapButton>;
using HeldButton = Window<ContinuousBitmapButton>;

TEST(BitmapButton, ShowsItsState)
{
    PlainButton window;
    window.button->SetBitmapSelected(Plain(*wxRED));
    window.button->SetBitmapDisabled(Plain(*wxBLUE));
    WaitFor([&] { return GetMiddle(*window.button) == *wxGREEN; });
    MoveTo(*window.button);
    wxUIActionSimulator().MouseDown();
    WaitFor([&] { return GetMiddle(*window.button) == *wxRED; });
    wxUIActionSimulator().MouseUp();
    WaitFor([&] { return GetMiddle(*window.button) == *wxGREEN; });
    window.button->Disable();
    WaitFor([&] { return GetMiddle(*window.button) == *wxBLUE; });
}

TEST(BitmapButton, ClicksAtTheReleaseOfEveryMouseButton)
{
    PlainButton window;
    for (const int mouseButton : {wxMOUSE_BTN_LEFT, wxMOUSE_BTN_MIDDLE, wxMOUSE_BTN_RIGHT}) {
        const int before = window.clicks;
        Click(*window.button, wxDefaultPosition, mouseButton);
        WaitFor([&] { return window.clicks == before + 1; });
    }
    wxUIActionSimulator().MouseDblClick();
    WaitFor([&] { return window.clicks == 5; });
    RunFor(50);
    EXPECT_EQ(window.clicks, 5);
}

TEST(BitmapButton, DoesNotClickWhenReleasedOutsideOrPressedElsewhereOrDisabled)
{
    PlainButton window;
    wxUIActionSimulator mouse;
    MoveTo(*window.button);
    mouse.MouseDown();
    MoveTo(*window.panel, wxPoint(200, 20));
    mouse.MouseUp();
    mouse.MouseDown();
    MoveTo(*window.button);
    mouse.MouseUp();
    window.button->Disable();
    Click(*window.button);
    RunFor(100);
    EXPECT_EQ(window.clicks, 0);
}

TEST(ContinuousBitmapButton, AnOrdinaryClickIsOne)
{
    HeldButton window;
    MoveTo(*window.button);
    for (const int milliseconds : {0, 100, 180}) {
        const int before = window.clicks;
        wxUIActionSimulator().MouseDown();
        RunFor(milliseconds);
        wxUIActionSimulator().MouseUp();
        WaitFor([&] { return window.clicks > before; });
        RunFor(50);
        EXPECT_EQ(window.clicks, before + 1) << milliseconds;
    }
    wxUIActionSimulator().MouseDblClick();
    WaitFor([&] { return window.clicks == 5; });
    RunFor(50);
    EXPECT_EQ(window.clicks, 5);
}

TEST(ContinuousBitmapButton, ClicksFasterAndFasterWhileHeld)
{
    HeldButton window;
    MoveTo(*window.button);
    wxUIActionSimulator().MouseDown();
    WaitFor([&] { return window.clicks == 1; });
    // From the first click on the others follow after 300, 135, 120, 105, 90, 75, 60, 45 and 30 ms. A busy
    // machine may be late, but nobody is early.
    const Stopwatch sinceFirst;
    WaitFor([&] { return window.clicks >= 10; });
    EXPECT_GT(sinceFirst.GetElapsedMs(), 800);
    EXPECT_EQ(window.clicks, 10);

    wxUIActionSimulator().MouseUp();
    WaitFor([&] { return !window.button->HasCapture(); });
    RunFor(20);
    const int atRelease = window.clicks;
    RunFor(150);
    EXPECT_EQ(window.clicks, atRelease);
}

TEST(ContinuousBitmapButton, StopsWhenItIsDisabledWhileHeld)
{
    HeldButton window;
    MoveTo(*window.button);
    wxUIActionSimulator().MouseDown();
    WaitFor([&] { return window.clicks >= 2; });
    window.button->Disable();
    WaitFor([&] { return !window.button->HasCapture(); });
    const int before = window.clicks;
    RunFor(200);
    EXPECT_EQ(window.clicks, before);
    wxUIActionSimulator().MouseUp();
}

TEST(FlashingButton, AlternatesUntilItIsStopped)
{
    wxFrame window(nullptr, wxID_ANY, wxString());
    auto* button = new FlashingButton(new wxPanel(&window), 1001, Plain(*wxGREEN));
    button->SetFlashBitmaps(Plain(*wxGREEN), Plain(*wxRED), 20);
    ShowWindow(window);
    const auto shows = [button](const wxColour& colour) {
        return [button, colour] { return GetMiddle(*button) == colour; };
    };
    button->StopFlashing();
    button->StartFlashing();
    button->StartFlashing();
    WaitFor(shows(*wxRED));
    WaitFor(shows(*wxGREEN));
    WaitFor(shows(*wxRED));
    button->StopFlashing();
    WaitFor(shows(*wxGREEN));
    RunFor(100);
    EXPECT_EQ(GetMiddle(*button), *wxGREEN);
}

} // namespace
