// The text of each line, and what is heard when it comes in.
#include "Lines.h"
#include "SignalRecord.h"

#include "common/foundations/GuiQueue.h"
#include "common/protocol/Keywords.h"
#include "tests/support/GermanLocale.h"
#include "tests/support/RecordingCommunication.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

std::vector<std::string> Expect(const std::string& signal)
{
    return signal.empty() ? std::vector<std::string>() : std::vector<std::string>{signal};
}

class Lines : public testing::Test
{
protected:
    Lines()
    {
        GuiQueue::Start([] {});
        AddItems(*program.state);
        program.state->encryptionKeys.Set({"first", "second"});
    }

    /// What is heard when somebody says the line, without the room.
    std::vector<std::string> Hear(const std::string& nickname, const std::string& line)
    {
        communication.Say(nickname, line);
        std::vector<std::string> signals = record.Take();
        for (std::string& signal : signals)
            signal = WithoutRoom(signal, room);
        return signals;
    }
    std::vector<std::string> Hear(const std::string& line) { return Hear("ann", line); }

    void ExpectThatLinesAreWrittenAndReadAsListed()
    {
        for (const WrittenCase& written : GetWrittenCases()) {
            communication.lines.clear();
            written.send(sender, room);
            EXPECT_THAT(communication.lines, ElementsAre(written.line));
            program.state->drawingsUnderWay = {}; // the one who hears it has not sent it
            EXPECT_EQ(Hear(written.line), Expect(written.signal)) << written.line;
        }
        for (const ReadCase& read : GetReadCases()) // older forms, and foreign ways of writing
            EXPECT_EQ(Hear(read.line), Expect(read.signal)) << read.line;
    }

    const std::string room = "key@rooms";
    SessionHolder program;
    RecordingCommunication communication{program};
    SessionSender sender{communication};
    SignalRecord record;
};

std::string GetName(const std::string& line)
{
    return line.substr(0, line.find(';'));
}

} // namespace

TEST_F(Lines, WhatOneSaysTheOthersHear)
{
    ExpectThatLinesAreWrittenAndReadAsListed();
}

TEST_F(Lines, ACommaInNumbersIsNobodysBusiness)
{
    const TestHome home;
    const GermanLocale locale(home);
    ASSERT_TRUE(locale.IsThere());
    ExpectThatLinesAreWrittenAndReadAsListed();
}

TEST_F(Lines, ALineWithAnotherNumberOfFieldsIsNoLine)
{
    std::vector<std::string> lines;
    for (const WrittenCase& written : GetWrittenCases())
        lines.push_back(written.line);
    for (const ReadCase& read : GetReadCases())
        if (read.line.find(";more") == std::string::npos)
            lines.push_back(read.line);
    const std::set<std::string> open = {"SESSION_USERDATA", "MOVIE_USERDATA"};
    for (const std::string& line : lines) {
        const bool hasFields = line.find(';') < line.size() - 1;
        if (hasFields) {
            EXPECT_THAT(Hear(line.substr(0, line.rfind(';', line.find_last_not_of(';')))), IsEmpty()) << line;
        }
        if (!open.contains(GetName(line))) {
            EXPECT_THAT(Hear(line + ";1"), IsEmpty()) << line;
        }
    }
}

TEST_F(Lines, LinesWithoutSenseChangeNothing)
{
    const std::string many(100'000, '9');
    for (const std::string line : {
             "",
             ";",
             "state;1;2",
             "UNKNOWN;1",
             "MARKER;3;12;\"a\"",
             "MOVIE_MARKER;3",
             "SESSION_MARKER;\"a\"",
             // Items that are not there
             "MOVIE_LOCATED;5",
             "MOVIE_LOCATED;-1",
             "MOVIE_LOCATED;4294967295",
             "MOVIE_LOCATED;99999999999",
             "ARROW_V10;\"x:1\";9;12;1;0;0;1;1;0",
             "TEXT_UPDATE_TEXT",
             "LINK_MOVIE;9;16#aa",
             "MOVIE_HANDLE;9;1;2",
             "SET_URL;9;\"ftp%3A//a/b\";0",
             "CHANGE_MOVIE;9;0",
             // Hashes that are none
             "MOVIE_HASH;3;aa;undefined",
             "LINK_MOVIE;3;undefined",
             // Numbers that no picture has
             "STATE;1e39;1",
             "CURSOR;1e999;0",
             "MOVIE_ZOOM;3;0.5;-1e40;1",
             "MOVIE_MASK;3;1;1;1e60;1;1;0;0",
             // Lists that do not say how long they are
             "PLAYLIST;2;3",
             "PLAYLIST;-1",
             "PLAYLIST;9999999999999999999;3",
             "SET_PLAYLIST_GROUP;0",
             "SET_PLAYLIST_GROUP;0;\"a\"",
             "LAST_FRAMES;2;3/1;4/1;3/2",
             "NEW_MOVIES_V13;2;1/5/\"a\"/undefined",
             // Announcements that are broken in one place
             "NEW_MOVIES_V13;2;1/5/\"a\"/undefined;1/6/\"b\"",
             "NEW_MOVIES_V13;1;1/5/a/undefined",
             "NEW_MOVIES_V13;1;1/5/\"/undefined",
             "NEW_MOVIES_V13;1;1/5/\"a/b\"/undefined",
             "NEW_MOVIES_V13;1;1/5/\"a\"/aa",
             "NEW_MOVIES;1;5/\"a\"/undefined",
             // Names that are none
             "MOVIE_RELOCATE;3;\"..\"",
             "MOVIE_RELOCATE;3;\"folder/\"",
         })
        EXPECT_THAT(Hear(line), IsEmpty()) << line;
    EXPECT_THAT(Hear("STATE;" + many + ";1"), IsEmpty());
    EXPECT_THAT(Hear("STATE;0.5;" + many), ElementsAre("PlayState 0.5 2147483647"));
}

/// What comes back to the one who wrote it.
TEST_F(Lines, OwnLinesAreHeardWhereTheyChangeSomething)
{
    // Nothing was sent here, so no line is an echo.
    const std::string never = " CURSOR ";
    const std::string replayedOnly =
        " CIRCLE_V26 CIRCLE_V10 LINE_START_V26 LINE_START_V10"
        " LINE_MOVE_V10 ERASER_START_V26 ERASER_START ERASER_MOVE TEXT_V26 TEXT MOVE_TO_TOP"
        " ENCRYPTION_KEYS SET_URL SET_ACCOUNT SET_ENCRYPTED_ACCOUNT ";
    std::vector<ReadCase> cases = GetReadCases();
    for (const WrittenCase& written : GetWrittenCases())
        cases.push_back({written.line, written.signal});
    for (const bool isReplayed : {false, true}) {
        Hear("me", isReplayed ? "REPLAY_START_V13" : "REPLAY_STOP");
        for (const auto& [line, signal] : cases) {
            const std::string name = " " + GetName(line) + " ";
            const bool counts = never.find(name) == std::string::npos &&
                                (isReplayed || replayedOnly.find(name) == std::string::npos);
            EXPECT_EQ(Hear("me", line).size(), counts && !signal.empty()) << line;
        }
    }
}

TEST_F(Lines, TheTableHasEveryKeywordOnce)
{
    std::set<std::string_view> names;
    for (const Keyword& keyword : GetKeywords()) {
        names.insert(keyword.name);
        EXPECT_EQ(FindKeyword(keyword.name), &keyword);
        // The rows of one keyword show the same fields in the same places.
        const Keyword& newest = *FindKeyword(keyword.newestName);
        ASSERT_EQ(keyword.fields.size(), newest.fields.size()) << keyword.name;
        for (size_t i = 0; i < keyword.fields.size(); ++i)
            EXPECT_TRUE(keyword.fields[i] == '-' || keyword.fields[i] == newest.fields[i]) << keyword.name;
        EXPECT_TRUE(keyword.echo.size() <= keyword.fields.size()) << keyword.name;
    }
    EXPECT_EQ(names.size(), GetKeywords().size());
}
