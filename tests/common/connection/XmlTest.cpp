#include "common/connection/Xml.h"

#include <gtest/gtest.h>
#include <tinyxml.h>

namespace
{
const bool keepsWhiteSpace = (TiXmlBase::SetCondenseWhiteSpace(false), true); // as a connection sees to

/// As another client reads what this one wrote.
std::string Send(const std::string& text)
{
    const auto document =
        ParseXmlString(WriteElement("m", {{"a", text}}, WriteElement("body", {}, XmlText(text))));
    if (!document)
        return "unreadable";
    EXPECT_EQ(TextOrEmpty(document->RootElement()->Attribute("a")),
              ChildElementText(document->RootElement(), "body"));
    return ChildElementText(document->RootElement(), "body");
}
} // namespace

TEST(Xml, TextsArriveAsTheyWereSent)
{
    for (const std::string text : {"CHAT;a\r\nCHAT;b\r\n", "  two blanks  ", "<b> & \"c\" 'd' ]]>",
                                   "&#x41; &#x; &amp;", "\xC3\xA9\xE6\x97\xA5\xF0\x9F\x8E\xAC"})
        EXPECT_EQ(Send(text), text);
}

TEST(Xml, LeavesOutWhatEndsTheStream)
{
    EXPECT_EQ(Send(std::string("a\0b\x01\x0B\x1F", 6) + "c"), "abc");
    EXPECT_EQ(Send("caf\xE9"), "caf\xC3\xA9");
    EXPECT_EQ(Send("a\xEF\xBF\xBE\xEF\xBF\xBF"), "a");
}

TEST(Xml, ReadsLinesOfOlderClientsInTheirCodePage)
{
    const auto document = ParseXmlString("<m><b>1 caf\xE9\n2 caf\xC3\xA9\n3 \xE9</b></m>");
    ASSERT_TRUE(document);
    EXPECT_EQ(ChildElementText(document->RootElement(), "b"), "1 caf\xC3\xA9\n2 caf\xC3\xA9\n3 \xC3\xA9");
}

TEST(Xml, JoinsTheTextOfAnElementAndRefusesHalfOnes)
{
    const auto document = ParseXmlString("<m><b>a<![CDATA[<&>]]>b</b></m>");
    ASSERT_TRUE(document);
    EXPECT_EQ(ChildElementText(document->RootElement(), "b"), "a<&>b");
    EXPECT_EQ(ChildElementText(document->RootElement(), "c"), "");
    for (const char* text : {"", " ", "<a>", "<a><b></a>", "<a>&#1</a>"})
        EXPECT_FALSE(ParseXmlString(text)) << text;
}
