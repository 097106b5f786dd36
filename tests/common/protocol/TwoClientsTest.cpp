// Whole clients in one session, with the service's stand-in between them.
#include "Lines.h"
#include "Participant.h"

#include "common/foundations/GuiQueue.h"
#include "common/foundations/Text.h"
#include "tests/support/GermanLocale.h"
#include "tests/support/SessionServer.h"
#include "tests/support/StoredItem.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <map>

namespace
{

class TwoClients : public testing::Test
{
protected:
    TwoClients()
    {
        GuiQueue::Start([] {});
    }

    /// Ann opens a session with the items 3 and 4, Ben joins it.
    void Meet()
    {
        ASSERT_TRUE(ann.Join(room, "Reel 1"));
        ASSERT_TRUE(ann.WaitFor("ReplayStop"));
        AddItems(*ann.state);
        std::vector<MovieListEntry> entries = ann.state->playList.CopyMovies();
        for (MovieListEntry& entry : entries)
            entry.offlineMovieIndex = entry.movieIndex;
        ann.sender.SendRegisterOfflineMovies(room, entries);
        ASSERT_TRUE(ben.Join(room));
        ASSERT_TRUE(ben.WaitFor("ReplayStop"));
        ASSERT_TRUE(ann.WaitFor("ParticipantPresent ben-1"));
        // The items are part of the history, or came after it.
        ASSERT_TRUE(GuiQueue::RunUntil([&] { return ben.state->playList.GetPlayListSize() == 2; },
                                       std::chrono::seconds(60)));
    }

    /// Everything that clients say to each other, and what only the server or older clients would say.
    void ExchangeEverything();

    const std::string key = "abc", room = key + "@conference.localhost";
    SessionServer server{{"ann ann", "ben ben"}};
    Participant ann{"ann", server.GetPort("plain")};
    Participant ben{"ben", server.GetPort("plain")};
};

void TwoClients::ExchangeEverything()
{
    std::vector<std::string> expected;
    const auto expect = [&](std::string signal) {
        ReplaceAll(signal, " ann ", " ann-1 ");
        if (!signal.empty())
            expected.push_back(signal);
    };
    const auto finish = [&](const std::string& word) {
        ann.sender.SendChat(room, word);
        expect("Chat ann " + word);
        return GuiQueue::RunUntil([&] { return !ben.heard.empty() && ben.heard.back() == expected.back(); },
                                  std::chrono::seconds(60));
    };
    ann.state->encryptionKeys.Set({"first", "second"});
    ben.heard.clear();
    for (const WrittenCase& written : GetWrittenCases()) {
        written.send(ann.sender, room);
        expect(written.signal);
    }
    EXPECT_TRUE(finish("Done."));
    for (const ReadCase& read : GetReadCases())
        if (ToValidUtf8(read.line) == read.line) { // others do not get through
            server.Command("say " + key + " ann-1 " + read.line);
            expect(read.signal);
        }
    EXPECT_TRUE(finish("All."));
    EXPECT_EQ(ben.heard, expected);
}

/// All letters and digits of a text belong to a signal, whoever it came from.
std::string WithoutAuthor(std::string signal)
{
    for (const char* author : {" ann-1", " ben-1", " me"})
        ReplaceAll(signal, author, "");
    return signal;
}

/// What a client hears when somebody sets the nth of the echoed settings to a value.
std::string GetSignal(size_t setting, int value)
{
    SessionHolder program;
    AddItems(*program.state);
    RecordingCommunication communication(program);
    SessionSender sender(communication);
    GetEchoedChanges()[setting](sender, "key@rooms", value);
    SignalRecord record;
    communication.Say("ben-1", communication.lines.at(0));
    return WithoutAuthor(WithoutRoom(record.Take().at(0), "key@rooms"));
}

/// What a client shows of the echoed settings: what its user has done last, or what it has heard since.
class Screen
{
public:
    Screen(Participant& participant, std::string room) : participant(participant), room(std::move(room))
    {
        participant.onSignal = [this](const std::string& signal) {
            const std::string text = WithoutAuthor(signal);
            const std::string name = text.substr(0, text.find(' '));
            if (shown.contains(name))
                shown[name] = text;
        };
    }
    void Set(size_t setting, int value)
    {
        const std::string text = GetSignal(setting, value);
        shown[text.substr(0, text.find(' '))] = text;
        GetEchoedChanges()[setting](participant.sender, room, value);
    }

    std::map<std::string, std::string> shown;

private:
    Participant& participant;
    const std::string room;
};

} // namespace

TEST_F(TwoClients, ExchangeEveryLine)
{
    Meet();
    ExchangeEverything();
}

TEST_F(TwoClients, ExchangeEveryLineWithDecimalCommas)
{
    const TestHome home;
    const GermanLocale locale(home);
    ASSERT_TRUE(locale.IsThere());
    Meet();
    ExchangeEverything();
}

/// Both change the same settings at the same time, and their lines overtake each other.
TEST_F(TwoClients, EndWithTheSameSettings)
{
    Meet();
    Screen screens[] = {{ann, room}, {ben, room}};
    const size_t count = GetEchoedChanges().size();
    for (size_t setting = 0; setting < count; ++setting)
        for (Screen& screen : screens)
            screen.Set(setting, 1);

    for (const std::string command : {"hold", "delay 0-0.02", "delay 0"}) {
        server.Command(command);
        for (int value = 2; value < 8; ++value)
            for (size_t setting = 0; setting < count; ++setting) {
                screens[0].Set(setting, value);
                if (value % 3 == 0)
                    screens[1].Set(setting, value + 10);
                GuiQueue::RunNext();
            }
        ann.sender.SendChat(room, command + " ");
        ben.sender.SendChat(room, command + " ");
        if (command == "hold")
            server.Command("release");
        for (Participant* participant : {&ann, &ben}) {
            const auto heardBoth = [&] {
                return std::count(participant->heard.begin(), participant->heard.end(),
                                  "Chat ann-1 [" + command + " ]") +
                           std::count(participant->heard.begin(), participant->heard.end(),
                                      "Chat ben-1 [" + command + " ]") ==
                       2;
            };
            ASSERT_TRUE(GuiQueue::RunUntil(heardBoth, std::chrono::seconds(60))) << command;
        }
        EXPECT_EQ(screens[0].shown, screens[1].shown) << command;
        EXPECT_EQ(screens[0].shown.size(), count);
    }
}

/// A late comer hears everything, and somebody who comes back hears of their earlier visit.
TEST_F(TwoClients, HearWhatWasSaidBefore)
{
    Meet();
    ann.heard.clear();
    MovieListEntry entry;
    entry.fileName = "new.mov";
    entry.hash = "cc";
    ann.state->playList.AddPendingEntry(entry);
    ann.sender.SendRegisterMoviesV13(room, {entry});
    ASSERT_TRUE(
        ann.WaitFor("NewMovies ann-1 { " + std::to_string(entry.registrationSerial) + " 5 new.mov cc } 1 0"));
    ASSERT_TRUE(ann.WaitFor("PlaylistReceived { 3 4 5 } 1"));
    ann.sender.SendEraserMove(room, "x:1", 0, 0);
    ASSERT_TRUE(ben.WaitFor("EraserMove ann-1 x:1"));
    ben.sender.SendEraserMove(room, "x:2", 0, 0);
    ASSERT_TRUE(ann.WaitFor("EraserMove ben-1 x:2"));
    server.Command("kill ann-1");
    ASSERT_TRUE(ann.WaitFor("ConnectionLost"));
    ASSERT_TRUE(ben.WaitFor("ParticipantLeft ann-1"));

    Participant again("ann", server.GetPort("plain"));
    ASSERT_TRUE(again.Join(room));
    ASSERT_TRUE(again.WaitFor("RoomSubjectChanged [Reel 1]")); // a quiet entry does not take the name away
    ASSERT_TRUE(again.WaitFor("ReplayStart"));
    ASSERT_TRUE(again.WaitFor("NewMovies ann-1"));
    ASSERT_TRUE(again.WaitFor("EraserMove ann-1 x:1"));
    ASSERT_TRUE(again.WaitFor("EraserMove ben-1 x:2"));
    ASSERT_TRUE(again.WaitFor("ReplayStop"));
    EXPECT_EQ(again.state->playList.GetPlayList(), ben.state->playList.GetPlayList());
    EXPECT_EQ(StoredItem(again.state->playList, 5).fileName, "new.mov");
    again.sender.SendEraserMove(room, "x:3", 0, 0);
    again.sender.SendChat(room, "back");
    ASSERT_TRUE(again.WaitFor("Chat ann-1 back"));
    EXPECT_EQ(again.heard, std::vector<std::string>());
}
