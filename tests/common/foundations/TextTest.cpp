#include "common/foundations/Text.h"
#include "common/foundations/ComposeText.h"
#include "common/foundations/JSONValue.h"
#include "common/foundations/Timing.h"
#include "tests/support/GermanLocale.h"

#include <climits>
#include <gmock/gmock.h>
#include <set>

using testing::ElementsAre;

TEST(Text, CaseOfAsciiAndOfAllScripts)
{
    EXPECT_EQ(StringToLower("ÀBC.Mov"), "Àbc.mov");
    EXPECT_EQ(StringToUpper("àbc"), "àBC");
    EXPECT_EQ(FoldCase("straße é ж ω"), FoldCase("STRAßE É Ж Ω"));
    EXPECT_EQ(FoldCase("istanbul ışık"), FoldCase("İSTANBUL IŞIK"));
    // As Macs write them in names of files: "u" with two dots, "か" with its mark, a syllable as its letters.
    EXPECT_EQ(FoldCase("u\u0308ber \u304b\u3099 \u1112\u1161\u11ab"), FoldCase("Über が 한"));
    EXPECT_EQ(FoldCase("\xfc"), FoldCase("\xfc")) << "no UTF-8";
}

TEST(Text, NamesThatPeopleTakeForTheSame)
{
    for (const char* name : {"über 1.mov", "1.mov", "é", "", "\xfc.mov"})
        EXPECT_TRUE(IsSameName(name, name)) << name;
    EXPECT_TRUE(IsSameName("u\u0308ber 1.mov", "über 1.mov"));
    EXPECT_TRUE(IsSameName("cafe\u0301.mov", "café.mov"));
    EXPECT_TRUE(IsSameName("2\u212a.mov", "2K.mov")) << "the sign for kelvins";
    for (const char* other : {"über 2.mov", "uber 1.mov", "u\u0308ber 11.mov", " 1.mov", "über 1.mo", ""})
        EXPECT_FALSE(IsSameName("über 1.mov", other)) << other;
}

TEST(Text, Pieces)
{
    EXPECT_THAT(SplitString("", ','), ElementsAre(""));
    EXPECT_THAT(SplitString(",a,,b,", ','), ElementsAre("", "a", "", "b", ""));
    EXPECT_THAT(SplitStringOnAny("", ", "), ElementsAre());
    EXPECT_THAT(SplitStringOnAny(" a, b;c ", ",; "), ElementsAre("a", "b", "c"));
    EXPECT_EQ(TrimWhiteSpace(" \t a b\r\n"), "a b");
}

TEST(Text, ReplaceAllGoesOnAfterWhatItInserted)
{
    std::string text = "aXaX";
    EXPECT_EQ(ReplaceAll(text, "X", "XX"), 2);
    EXPECT_EQ(text, "aXXaXX");
    EXPECT_EQ(ReplaceAll(text, "", "b"), -1);
    EXPECT_EQ(ReplaceAll(text, "a", "a"), -1);
    EXPECT_EQ(ReplaceAll(text, "c", "d"), 0);
    EXPECT_EQ(text, "aXXaXX");
}

TEST(Text, NamesFromOutsideBecomeNamesOfLocalFiles)
{
    const std::pair<const char*, const char*> cases[] = {{"shot 010.mov", "shot 010.mov"},
                                                         {"../../etc/passwd", "passwd"},
                                                         {"C:\\media\\été.mov", "été.mov"},
                                                         {"a/..\\b", "b"},
                                                         {"", ""},
                                                         {".", ""},
                                                         {"..", ""},
                                                         {"x/..", ""},
                                                         {".\x01.", ""},
                                                         {"folder/", ""},
                                                         {"a\nb", "ab"},
                                                         {"...", "..."}};
    for (const auto& [name, expected] : cases)
        EXPECT_EQ(LocalFileName(name), expected) << name;
}

TEST(Text, NamesAreCleaned)
{
    EXPECT_EQ(SanitizeFileName("a.b c<d>e:f/g\\h?i#j*k|l\tm-é"), "a_b_c_d_e_f_g_h_i_j_k_l_m-é");
    EXPECT_EQ(CleanFileName("a\\/:[]<>,';.\"?|\nb é#1"), "ab é#1");
    EXPECT_EQ(FilterPrintable("a b{é}z~\t", false), "a bz");
    EXPECT_EQ(FilterPrintable("a b", true), "ab");
}

TEST(Text, VisibleTextInAnyScript)
{
    for (const char* text : {"a", " . ", "ж", "\xE5\xB1\xB1"})
        EXPECT_TRUE(HasVisibleText(text)) << text;
    for (const char* text : {"", " \t\n", "\x01\x7F", "\xC2\xA0", "\xE3\x80\x80", "\xE2\x80\x83"})
        EXPECT_FALSE(HasVisibleText(text)) << text;
}

TEST(Text, IntegersStopAtTheFirstOtherCharacterAndAtTheLimits)
{
    const std::pair<const char*, int> cases[] = {{"", 0},
                                                 {"x", 0},
                                                 {" \t-12px", -12},
                                                 {"+7", 7},
                                                 {"+-7", 0},
                                                 {"2147483647", INT_MAX},
                                                 {"2147483648", INT_MAX},
                                                 {"-2147483648", INT_MIN},
                                                 {"-99999999999999999999999999", INT_MIN}};
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(ParseInt(text), expected) << text;
}

TEST(Text, NumbersAreReadWhole)
{
    double value = 5;
    for (const char* text : {"", "1,5", "1.5 ", " 1.5", "1.5x", "inf", "nan", "1e999", "+-1", "0x10"})
        EXPECT_FALSE(ParseNumber(text, value)) << text;
    EXPECT_EQ(value, 5);
    EXPECT_TRUE(ParseNumber("-1.5e2", value));
    EXPECT_EQ(value, -150);
    EXPECT_TRUE(ParseNumber("+.25", value));
    EXPECT_EQ(value, 0.25);
    EXPECT_TRUE(ParseNumber("1e-999", value));
    EXPECT_EQ(value, 0);
}

TEST(Text, NumbersAreWritten)
{
    EXPECT_EQ(FormatFixed(2.345678, 3), "2.346");
    EXPECT_EQ(FormatFixed(-1e300, 0).size(), 302u);
    EXPECT_EQ(FormatShortest(0.1), "0.1");
    EXPECT_EQ(FormatShortest(-0.0), "0");
    EXPECT_EQ(FormatShortest(1234567), "1234567");
    EXPECT_EQ(FormatShortest(1e21), "1000000000000000000000");
    EXPECT_EQ(FormatText("%s-%04d", std::string(5000, 'x').c_str(), 42).size(), 5005u);
}

TEST(Text, ByteSizes)
{
    const std::pair<int64_t, const char*> cases[] = {{0, "Zero KB"},
                                                     {1, "0.00 KB"},
                                                     {1536, "1.50 KB"},
                                                     {(1 << 20) - 1, "1024.00 KB"},
                                                     {1 << 20, "1.00 MB"},
                                                     {int64_t(5) << 29, "2.50 GB"},
                                                     {int64_t(3) << 40, "3.00 TB"},
                                                     {int64_t(1) << 52, "4096.00 TB"}};
    for (const auto& [bytes, expected] : cases)
        EXPECT_EQ(FormatByteSize(bytes), expected);
}

/// With a comma for the decimal point, numbers in files and messages must not change.
TEST(Text, NumbersDoNotFollowTheLocale)
{
    const TestHome home;
    const GermanLocale locale(home);
    if (!locale.IsThere())
        GTEST_SKIP() << "no locales can be made here";
    double value = 0;
    EXPECT_TRUE(ParseNumber("0.5", value));
    EXPECT_EQ(value, 0.5);
    EXPECT_EQ(FormatFixed(0.5, 2), "0.50");
    EXPECT_EQ(FormatShortest(0.5), "0.5");
    EXPECT_EQ(FormatText("%.2f", 0.5), "0.50");
    EXPECT_EQ(FormatByteSize(1536), "1.50 KB");
    EXPECT_EQ(FormatTimeHMS(3, 2), "00:00:01.500");
    EXPECT_EQ(JSONValue::Parse("[0.5]")->Serialize(), "[0.5]");
}

TEST(Text, ChanceIsEvenAndBelowTheLimit)
{
    EXPECT_EQ(RandomNumber(0), 0u);
    EXPECT_EQ(RandomNumber(1), 0u);
    std::set<uint32_t> seen;
    for (int i = 0; i < 500; ++i)
        seen.insert(RandomNumber(5));
    EXPECT_THAT(seen, ElementsAre(0, 1, 2, 3, 4));
    const std::string text = RandomAlphanumericString(64);
    EXPECT_THAT(text, testing::MatchesRegex("[0-9A-Za-z]+"));
    EXPECT_EQ(text.size(), 64u);
    EXPECT_NE(text, RandomAlphanumericString(64));
}

TEST(Text, OtherCharacterSetsBecomeUtf8)
{
    EXPECT_EQ(ToValidUtf8("caf\xC3\xA9 \xF0\x9F\x8E\xAC"), "caf\xC3\xA9 \xF0\x9F\x8E\xAC");
    EXPECT_EQ(ToValidUtf8("caf\xE9 \x80"), "café €");
    // Overlong forms, half pairs, cut characters and codes beyond the last are no UTF-8.
    for (const char* text :
         {"\xC0\xAF", "\xE0\x80\xAF", "\xED\xA0\x80", "\xE2\x82", "\xF4\x90\x80\x80", "\x80"}) {
        const std::string valid = ToValidUtf8(text);
        EXPECT_NE(valid, text);
        EXPECT_EQ(ToValidUtf8(valid), valid);
        EXPECT_EQ(ToCharacters(text)[0], U'\xFFFD');
    }
    EXPECT_EQ(ToWindows1252("é € ж"), "\xE9 \x80 ?");
}

TEST(Text, CharactersAndBack)
{
    const std::string text = "aé山🎬";
    EXPECT_EQ(ToCharacters(text), U"aé山🎬");
    EXPECT_EQ(FromCharacters(ToCharacters(text)), text);
    EXPECT_EQ(ToCharacters("a\xFFz"), U"a\xFFFDz");
    EXPECT_EQ(FromCharacters(std::u32string{0xD800, 0x110000}), "\xEF\xBF\xBD\xEF\xBF\xBD");
}
