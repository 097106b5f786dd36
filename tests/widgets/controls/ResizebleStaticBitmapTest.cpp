/*
 * Checks, by reading pixels back, that a ResizebleStaticBitmap scales its picture to fit without
 * distortion and centres it.
 */
#include "widgets/controls/ResizebleStaticBitmap.h"
#include "tests/support/Windows.h"

#include <gtest/gtest.h>
#include <wx/frame.h>
#include <wx/panel.h>

namespace
{

TEST(ResizebleStaticBitmap, ShowsThePictureAsLargeAsFitsInTheMiddle)
{
    wxFrame window(nullptr, wxID_ANY, wxString(), wxDefaultPosition, wxSize(300, 300));
    auto* control = new ResizebleStaticBitmap(new wxPanel(&window), wxID_ANY, wxBitmap(), wxPoint(20, 20),
                                              wxSize(100, 100));
    control->opaque = true;
    wxImage picture(20, 10);
    picture.SetRGB(wxRect(0, 0, 20, 10), 255, 0, 0);
    control->SetImage(picture);
    ShowWindow(window);
    const auto red = [control](int x, int y) { return Grab(*control).GetRed(x, y); };
    WaitFor([&] { return red(50, 50) == 255; });
    // 20 by 10 grows five times to 100 by 50, which leaves 25 rows free above and below: 27 and 72
    // are inside, 22 and 77 outside.
    EXPECT_EQ(red(1, 27), 255);
    EXPECT_EQ(red(98, 72), 255);
    EXPECT_EQ(red(50, 22), 0);
    EXPECT_EQ(red(50, 77), 0);

    // At a width of 40 the picture is 40 by 20 and covers rows 40 to 59, so row 30 loses its red.
    control->SetSize(40, 100);
    WaitFor([&] { return red(20, 30) == 0; });
    EXPECT_EQ(red(20, 50), 255);

    control->SetImage(wxImage());
    WaitFor([&] { return red(20, 50) == 0; });
}

TEST(ResizebleStaticBitmap, IsAsLargeAsItsPictureUnlessToldOtherwise)
{
    wxFrame window(nullptr, wxID_ANY, wxString());
    EXPECT_EQ((new ResizebleStaticBitmap(new wxPanel(&window), wxID_ANY, wxBitmap(60, 40)))->GetSize(),
              wxSize(60, 40));
}

} // namespace
