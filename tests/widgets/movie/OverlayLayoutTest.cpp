#include "widgets/movie/OverlayLook.h"

#include <gtest/gtest.h>

using enum OverlayControl;

TEST(OverlayLayout, EveryControlCanBeHitAtAnyWidth)
{
    const struct {
        float picture, room, width;
    } cases[] = {{500, 800, 625}, {1001, 1001, 900}, {2000, 2000, 1500}, {500, 500, 500}, {233, 233, 400}};
    for (const auto& [picture, room, width] : cases) {
        OverlayLayout layout{OverlayLayout::GetWidthFor(picture, room), 100};
        EXPECT_EQ(layout.width, width);
        for (int number = int(Play); number < int(Count); ++number) {
            const auto control = OverlayControl(number);
            const OverlayRect rect = layout.GetRect(control);
            const QVPoint<float> middle{rect.left + rect.width / 2, rect.bottom + rect.height / 2};
            layout.popup = control >= Stereo ? DisplayTools : control >= Zoom ? DrawTools : None;
            EXPECT_EQ(layout.HitTest(middle), control) << number << " at " << layout.width;
            layout.popup = None;
            EXPECT_EQ(layout.HitTest(middle) == control, control < Zoom) << "closed pop-ups are not there";
        }
    }
}

TEST(OverlayLayout, TheTimelineKeepsWithinTheMedia)
{
    const OverlayLayout layout; // its timeline runs from 50 to 550
    const struct {
        float x;
        int frameCount, frame;
    } cases[] = {{50, 101, 0},     {300, 101, 50}, {550, 101, 100}, {-90, 101, 0},
                 {9000, 101, 100}, {300, 1, 0},    {300, 0, 0}};
    for (const auto& each : cases)
        EXPECT_EQ(layout.GetFrameAt(each.x, each.frameCount), each.frame)
            << each.x << " of " << each.frameCount;
    EXPECT_EQ(layout.GetPlaceOf(0, 1), 50);
    EXPECT_EQ(layout.GetPlaceOf(500, 101), 550);
}

TEST(OverlayLook, Texts)
{
    const std::string half(26, 'a');
    EXPECT_EQ(ShortenOverlayTitle(half + "é" + half), half + "é" + half);
    EXPECT_EQ(ShortenOverlayTitle(half + "éé" + half), half + "..." + half);
    EXPECT_EQ(ShortenOverlayTitle(half + "e\u0301" + half), half + "e\u0301" + half)
        << "as a Mac names files";
    for (const auto& [speed, text] : {std::pair(1.0f, "t"), {-1.0f, "t"}, {2.0f, "t  x2"}, {-3.5f, "t  x3"}})
        EXPECT_EQ(AddSpeed("t", speed), text);
    EXPECT_EQ(GetShownFrameRate(0, 24, 23), 0);
    EXPECT_EQ(GetShownFrameRate(1, 24, 23.2f), 24);
    EXPECT_EQ(GetShownFrameRate(2, 24, 31), 31);
}
