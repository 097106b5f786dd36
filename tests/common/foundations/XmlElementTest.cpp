#include "common/foundations/XmlElement.h"

#include <gtest/gtest.h>

TEST(XmlElement, RefusesWhatOnlyTakesSpace)
{
    std::string deep;
    for (int i = 0; i < 100'000; ++i)
        deep += "<a>";
    EXPECT_THROW(XmlElement::Parse(deep), XmlFault);
    EXPECT_EQ(XmlElement::Parse("<a> \n<b x='1'/> </a>").FindChild("b")->GetInt("x"), 1);
}
