/*
 * Checks the reading and writing of JSON and the lenient access to values. Most texts are parsed
 * and then written again, so both directions are tested together, and the written form is a normal
 * one without spaces and with sorted keys. Parsing is strict and gives nothing for a faulty text,
 * whereas asking a value for the wrong kind gives zero or empty.
 */
#include "common/foundations/JSONValue.h"

#include <climits>
#include <cmath>
#include <gtest/gtest.h>

namespace
{

// Nest(2) gives "[[]]", arrays within each other with nothing inside.
std::string Nest(int levels)
{
    return std::string(levels, '[') + std::string(levels, ']');
}

} // namespace

TEST(JSONValue, TextsAreReadAndWrittenBack)
{
    // Of two equal keys the later one wins. Half of a surrogate pair becomes U+FFFD, a byte that
    // is not valid UTF-8 is read as Latin-1, and a number too large for a double is written as
    // null, while one too small becomes 0.
    const std::pair<const char*, const char*> cases[] = {
        {" { \"b\" : [ 1 , true , null ] , \"a\" : { } } ", R"({"a":{},"b":[1,true,null]})"},
        {"[1234567, 0.1, 1e21, -0.0, 1E-7, 1e-999]", "[1234567,0.1,1000000000000000000000,0,1e-07,0]"},
        {R"(["\ud83c\udfac \u00e9 \/ \b\f\n\r\t \u0001"])", R"(["🎬 é \/ \b\f\n\r\t \u0001"])"},
        {R"(["\ud83c", "\udfac\ud83c\u0041"])", "[\"\uFFFD\",\"\uFFFD\uFFFDA\"]"},
        {R"({"a":1,"a":2})", R"({"a":2})"},
        {"\"caf\xE9\"", "\"café\""},
        {"\"\"", "\"\""},
        {"1e999", "null"}};
    for (const auto& [text, written] : cases) {
        const auto value = JSONValue::Parse(text);
        ASSERT_TRUE(value) << text;
        EXPECT_EQ(value->Serialize(), written);
    }
}

TEST(JSONValue, WhatIsNotOneCompleteValueIsRefused)
{
    for (const char* text : {"",        " ",          "{",           "[1,]", "[1 2]", "{\"a\"}", "{\"a\":}",
                             "{a:1}",   "{\"a\":1,}", "[1] x",       "tru",  "'a'",   "\"a",     "\"\n\"",
                             "\"\\x\"", "\"\\u12\"",  "\"\\u12G4\"", "01",   "1.",    ".5",      "+1",
                             "-",       "1e",         "NaN",         "0x1",  "]"})
        EXPECT_FALSE(JSONValue::Parse(text)) << text;
    EXPECT_TRUE(JSONValue::Parse(Nest(200)));
    // 200 levels are the limit. Without one, the million brackets below could use up the stack of
    // a parser that calls itself for each level.
    EXPECT_FALSE(JSONValue::Parse(Nest(201)));
    EXPECT_FALSE(JSONValue::Parse(std::string(1'000'000, '[')));
}

TEST(JSONValue, NumbersSurvive)
{
    // Each number must come back as exactly the same double, including the largest one there is.
    for (double number : {0.1, 1 / 3.0, 1e-300, 1.7976931348623157e308, 9007199254740993.0, 123456789.125})
        EXPECT_EQ(JSONValue::Parse(JSONValue(number).Serialize())->GetNumber(), number);
    EXPECT_EQ(JSONValue(std::nan("")).Serialize(), "null");
}

TEST(JSONValue, OtherKindsReadAsNothing)
{
    const JSONValue value =
        *JSONValue::Parse(R"({"text":"12x","none":"","number":-2.9,"big":1e99,"null":null})");
    EXPECT_EQ(value.Child("text")->GetNumber(), 0);
    EXPECT_EQ(value.Child("text")->GetArray().size(), 0u);
    EXPECT_EQ(value.Child("number")->GetString(), "");
    EXPECT_FALSE(value.Child("number")->GetBool());
    // The fraction is cut off towards zero, and a number beyond the range of int is held at its
    // end.
    EXPECT_EQ(value.Child("number")->GetInt(), -2);
    EXPECT_EQ(value.Child("big")->GetInt(), INT_MAX);
    // A member that is null gives a value, while an absent one gives a null pointer, so the two
    // can be told apart.
    ASSERT_TRUE(value.Child("null"));
    EXPECT_TRUE(value.Child("null")->IsNull());
    EXPECT_FALSE(value.Child("absent"));
    EXPECT_FALSE(value.Child("text")->Child("text"));

    EXPECT_EQ(GetJSONString(nullptr), "");
    // Here the leading digits of a text count, so "12x" gives 12, although GetNumber gives 0 for
    // it. Without digits or without a value the result is -1.
    EXPECT_EQ(GetJSONIntFromString(value.Child("text")), 12);
    EXPECT_EQ(GetJSONIntFromString(value.Child("none")), -1);
    EXPECT_EQ(GetJSONIntFromString(nullptr), -1);
}

TEST(JSONValue, LiteralsKeepTheirKind)
{
    // In C++ a string literal turns into a bool more readily than into a std::string, so "a" could
    // end up as true without a constructor of its own.
    EXPECT_EQ(JSONValue(JSONValue::Array{"a", 1, true, nullptr, 0.5}).Serialize(),
              R"(["a",1,true,null,0.5])");
    EXPECT_EQ(MakeJSONStringArray({"b", "a"}).Serialize(), R"(["b","a"])");
}
