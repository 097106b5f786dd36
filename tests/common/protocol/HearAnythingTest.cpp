// Bodies that were meant to do harm, and those that tests/programs/protocol-fuzzer has found. Hearing them
// must end, without a crash and without using more than the body is long; run it with the sanitizers.
#include "HearAnything.h"

#include "common/foundations/GuiQueue.h"

#include <gtest/gtest.h>

#include <vector>

TEST(HearAnything, NoLineDoesHarm)
{
    GuiQueue::Start([] {});
    std::string longList = "PLAYLIST;200000",
                deepAccount = "SET_ACCOUNT;3;\"22+serialization%3A%3Aarchive+18";
    for (int i = 0; i < 200'000; ++i)
        longList += ";3";
    for (int i = 0; i < 10'000; ++i)
        deepAccount += "+9999999999";
    const std::vector<std::string> bodies = {
        "",
        std::string("STATE\0;1;2", 10),
        std::string(1'000'000, ';'),
        std::string(1'000'000, '\r'),
        "REPLAY_START_V13\r\n\"\r\n;\r\n\"\";;\r\n\"/\";STATE;1;1",
        longList,
        deepAccount + "\"",
        "PLAYLIST;9223372036854775807;3\r\nSET_PLAYLIST_GROUP;-9223372036854775808;\"a\";3",
        "LAST_FRAMES;1;3/-2147483648\r\nCHANGE_MOVIE;3;0\r\nCHANGE_MOVIE;3;-2147483648",
        "NEW_MOVIES_V13;2;0/4294967295/\"a\"/undefined;0/-1/\"b\"/undefined\r\nPLAYLIST;2;-1;4294967295",
        "NEW_MOVIES_V13;2;0/3/\"a\"/16#;0/3/\"a\"/16#\r\nPLAYLIST;3;3;3;3\r\nPLAYLIST;0\r\nPLAYLIST;1;3",
        "MOVIE_MASK_V21;3;1;1;1e38;1e-38;1e38;-1e38;1e38;-1e38\r\nMOVIE_ASPECT;3;1;0;0;0;-1e38",
        "TEXT_V26;\";3;1;1;1;0;0;0;0;0;0;0;%;0\r\nTEXT_UPDATE_TEXT;\"x\";\"y\";0\r\nTEXT_UPDATE_TEXT;\";\";0",
    };
    for (const std::string& body : bodies)
        HearAnything(body);
}
