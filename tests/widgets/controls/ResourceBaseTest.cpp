/*
 * Checks how ResourceBase loads pictures and icons by path, and what a caller gets when there is
 * none.
 */
#include "widgets/controls/ResourceBase.h"

#include <gtest/gtest.h>

namespace
{

TEST(Pictures, AreFoundByTheirPath)
{
    EXPECT_EQ(ResourceBase::BitmapFromResource("../Images/AboutLogo.png").GetSize(), wxSize(75, 75));
    EXPECT_EQ(ResourceBase::BitmapFromResource("Images/play.png").GetSize(), wxSize(32, 32));
}

TEST(Pictures, OfOneCallerAreNotChangedByAnother)
{
    wxImage changed = ResourceBase::NewImageFromResource("../Images/AboutLogo.png");
    const unsigned char before = ResourceBase::NewImageFromResource("../Images/AboutLogo.png").GetRed(40, 40);
    // Flipping the bits makes sure the new value differs; if callers shared one set of pixels, the
    // next load would show it.
    changed.SetRGB(40, 40, before ^ 0xFF, 0, 0);
    EXPECT_EQ(ResourceBase::NewImageFromResource("../Images/AboutLogo.png").GetRed(40, 40), before);
}

TEST(Pictures, ThatAreMissingLeaveTheWindowWorking)
{
    const wxBitmap bitmap = ResourceBase::BitmapFromResource("../Images/no such picture.png");
    // A missing picture gives a transparent bitmap of 16 by 16 rather than an invalid one, so
    // controls can still use it.
    ASSERT_EQ(bitmap.GetSize(), wxSize(16, 16));
    EXPECT_EQ(bitmap.ConvertToImage().GetAlpha(8, 8), wxIMAGE_ALPHA_TRANSPARENT);
    EXPECT_TRUE(ResourceBase::IconsFromResource("../Images/no such icon.ico").IsOk());
    EXPECT_FALSE(ResourceBase::NewImageFromResource("").IsOk());
}

TEST(Pictures, OfTheProgramsIconComeInAllSizes)
{
    const wxIconBundle icons = ResourceBase::IconsFromResource("../Images/Quorvane.ico");
    for (const int side : {16, 32, 48, 256})
        EXPECT_EQ(icons.GetIconOfExactSize(wxSize(side, side)).GetWidth(), side);
}

} // namespace
