/*
 * Checks that colours and pictures adapt to GTK's light or dark theme, both when computed and in
 * windows that are already open. The tests switch the theme through the default GtkSettings, which
 * the whole process shares, so a test that turns it dark turns it light again before it ends.
 */
#include "widgets/controls/Theme.h"

#include "tests/support/Windows.h"
#include "widgets/controls/BitmapButton.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/ThemeChanges.h"

#include <gtest/gtest.h>
#include <wx/bmpbuttn.h>
#include <wx/frame.h>
#include <wx/gdicmn.h>
#include <wx/listctrl.h>
#include <wx/settings.h>
#include <wx/statbmp.h>
#include <wx/stattext.h>

#include <gtk/gtk.h>

namespace
{

void UseDarkTheme(bool dark)
{
    g_object_set(gtk_settings_get_default(), "gtk-application-prefer-dark-theme", dark, nullptr);
    // Announces the theme's name as changed though it is not, so that whatever listens to that
    // property reacts as well.
    g_object_notify(G_OBJECT(gtk_settings_get_default()), "gtk-theme-name");
}

TEST(Theme, EveryTextIsReadableOnEveryGround)
{
    for (int grey = 0; grey < 256; grey += 15) {
        const wxColour ground(grey, grey, grey);
        // Samples the colours in wide steps instead of trying all 16 million; 4.5 is the contrast
        // WCAG asks of normal text.
        for (unsigned long rgb = 0; rgb <= 0xffffff; rgb += 0x01f3a7)
            ASSERT_GE(GetContrast(ReadableOn(ground, wxColour(rgb)), ground), 4.5) << grey << " " << rgb;
    }
}

TEST(Theme, ColoursStayOnLightGroundAndKeepTheirHueOnDark)
{
    const wxColour light(246, 245, 244), dark(53, 53, 53);
    for (const wxColour& colour : {wxColour(0, 128, 0), wxColour(128, 0, 0), *wxBLUE, *wxBLACK})
        EXPECT_EQ(ReadableOn(light, colour), colour);
    const wxColour red = ReadableOn(dark, wxColour(200, 0, 0));
    EXPECT_GT(red.Red(), red.Green() + 50);
    EXPECT_EQ(red.Green(), red.Blue());
    // On dark ground the order of lightness turns round: black ends up brighter than mid grey.
    EXPECT_GT(ReadableOn(dark, *wxBLACK).Red(), ReadableOn(dark, wxColour(128, 128, 128)).Red() + 40);
}

TEST(Theme, FillsAndIconsFollowTheTheme)
{
    const wxColour stripe(237, 243, 254);
    const auto getInk = [] {
        // Loads the picture anew at each call, as its ink is fitted to the theme of that moment.
        return ResourceBase::BitmapFromResource("../Images/play.png").ConvertToImage().GetRed(15, 16);
    };
    EXPECT_EQ(ThemedFill(stripe), stripe);
    EXPECT_LT(getInk(), 100);

    UseDarkTheme(true);
    EXPECT_TRUE(IsDark(ThemedFill(stripe)));
    EXPECT_NE(ThemedFill(stripe), ThemedFill(*wxWHITE));
    EXPECT_GT(getInk(), 200);
    UseDarkTheme(false);
}

TEST(Theme, OpenWindowsFollowAChangeOfTheTheme)
{
    FollowThemeChanges();
    wxFrame frame(nullptr, wxID_ANY, wxString(), wxDefaultPosition, wxSize(400, 200));
    KeepDialogGround(frame);
    const wxBitmap play = ResourceBase::BitmapFromResource("../Images/play.png");
    auto* const label = new wxStaticText(&frame, wxID_ANY, L"Failed", wxPoint(0, 0));
    SetTextColour(*label, wxColour(200, 0, 0));
    wxWindow* const pictures[] = {new wxStaticBitmap(&frame, wxID_ANY, play, wxPoint(0, 50)),
                                  new wxBitmapButton(&frame, wxID_ANY, play, wxPoint(100, 50)),
                                  new BitmapButton(&frame, wxID_ANY, play, wxPoint(200, 50))};
    auto* const list = new wxListView(&frame, wxID_ANY, wxPoint(0, 120), wxSize(100, 60));
    ShowWindow(frame);

    // Dark comes first, so the second round also tests the way back and leaves the light theme for
    // later tests.
    for (const bool dark : {true, false}) {
        UseDarkTheme(dark);
        for (wxWindow* const picture : pictures)
            WaitFor([&] {
                const wxImage seen = Grab(*picture);
                const int ink = seen.GetRed(seen.GetWidth() / 2, seen.GetHeight() / 2);
                return dark ? ink > 200 : ink < 100;
            });
        EXPECT_EQ(IsDark(GetGround(*label)), dark);
        EXPECT_EQ(IsDark(list->GetBackgroundColour()), dark);
        // Computed from the red that was set, not from the shade last shown; otherwise the
        // brightened red would remain on light ground.
        EXPECT_EQ(label->GetForegroundColour(), ReadableOn(GetGround(*label), wxColour(200, 0, 0)));
    }
}

} // namespace
