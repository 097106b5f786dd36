// From what the connection reports to the signals.
#include "Lines.h"
#include "SignalRecord.h"

#include "common/foundations/GuiQueue.h"
#include "common/protocol/MovieAnnouncement.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/StoredItem.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

class Receiving : public testing::Test
{
protected:
    Receiving()
    {
        GuiQueue::Start([] {});
        AddItems(state);
    }

    std::vector<std::string> Hear(const std::string& jid, const std::string& body)
    {
        communication.OnGroupChatBody(jid, body);
        while (GuiQueue::RunNext()) {
        }
        std::vector<std::string> signals = record.Take();
        for (std::string& signal : signals)
            signal = WithoutRoom(signal, room);
        return signals;
    }

    const std::string room = "key@rooms", ann = "key@rooms/ann", me = "key@rooms/me";
    SessionHolder program;
    SessionState& state = *program.state;
    RecordingCommunication communication{program};
    SignalRecord record;
};

} // namespace

TEST_F(Receiving, ABodyHoldsLinesWithAnyEnds)
{
    EXPECT_THAT(Hear(ann, "LOOP_MODE;1\r\n\r\nLOCK_GUESTS;1\nLOCK_DRAWING;0"),
                ElementsAre("LoopMode 1", "LockGuests 1", "LockDrawing 0"));
    EXPECT_THAT(Hear(ann, "\r\n\n"), IsEmpty());
    EXPECT_THAT(Hear("other@rooms/ann", "LOOP_MODE;1\r\n"), IsEmpty());
}

TEST_F(Receiving, TheHistoryNamesTheAuthorOfEachLine)
{
    const std::string history = "REPLAY_START_V13\r\n\"key@rooms/ann\";CHAT;\"a\"\r\n;;\r\n"
                                "\"key@rooms/me\";ERASER_MOVE;\"x:1\";0;0\r\n"
                                "\"other@rooms/ben\";CHAT;\"b\"\r\n\"key@rooms\";LAST_FRAMES;1;3/5\r\n";
    const auto heard =
        ElementsAre("ReplayStart", "Chat ann a", "EraserMove me x:1 0 0", "LastFrames { 3 5 }");
    EXPECT_THAT(Hear(room, history), heard);
    EXPECT_THAT(Hear(me, history), heard);
    EXPECT_THAT(Hear(room, "REPLAY_STOP_V13\r\n"), ElementsAre("ReplayStop"));

    // Anybody else would speak in the name of others.
    EXPECT_THAT(Hear(ann, history), IsEmpty());
    EXPECT_THAT(Hear(room, "REPLAY_START_V13;\r\n\"key@rooms/ann\";CHAT;\"a\"\r\n"),
                ElementsAre("ReplayStart"));
}

TEST_F(Receiving, AnnouncedNamesLeadNowhere)
{
    EXPECT_THAT(
        Hear(ann, "NEW_MOVIES_V13;4;1/5/\"a%22+b.mov\"/16#aa;2/6/\"%2E%2E%2F%2e%2e%2Fetc%2Fa.mov\"/undefined;"
                  "3/7/\"C%3A%5Cb%01.mov\"/undefined;4/8/\"%2E%2E\"/undefined"),
        ElementsAre("NewMovies ann { 1 5 [a\" b.mov] aa 2 6 a.mov [] 3 7 b.mov [] 4 8 [] [] } 0 0"));
    EXPECT_THAT(Hear(ann, "NEW_MOVIES;1;5/\"a.mov\"/16#aa"),
                ElementsAre("NewMovies ann { -1 5 a.mov aa } 0 0"));
    EXPECT_THAT(Hear(ann, "NEW_MOVIES_V13;0"), ElementsAre("NewMovies ann { } 0 0"));
    EXPECT_THAT(Hear(ann, "MOVIE_RELOCATE;3;\"../../a.ref\""), ElementsAre("MovieRelocate ann 3 a.ref"));
}

TEST_F(Receiving, AnnouncedItemsEnterThePlaylist)
{
    MovieListEntry entry;
    entry.fileName = "mine.mov";
    entry.hash = "aa";
    entry.fullPathFileName = "/media/mine.mov";
    state.playList.AddPendingEntry(entry);
    const NewMovieRecord mine{entry.registrationSerial, "mine.mov", "aa", 5};
    const NewMovieRecord earlier{entry.registrationSerial + 1000, "earlier.mov", "bb", 6};
    const NewMovieRecord nameless{1, "", "cc", 7};
    const auto isThere = [&](MovieIndex movieIndex) { return state.playList.IsMovieIndexValid(movieIndex); };

    // Somebody else's number means nothing here.
    EXPECT_THAT((MovieAnnouncement{{nameless}, false, false}.AddTo(state.playList).movieIndexes), IsEmpty());
    EXPECT_FALSE(isThere(7));
    EXPECT_THAT((MovieAnnouncement{{mine, earlier}, true, false}.AddTo(state.playList).movieIndexes),
                ElementsAre(MovieIndex(5)));
    EXPECT_EQ(StoredItem(state.playList, 5).fullPathFileName, "/media/mine.mov");
    EXPECT_FALSE(isThere(6));

    // After leaving and coming back this client finds what it has added on its earlier visit.
    EXPECT_THAT((MovieAnnouncement{{mine, earlier}, true, true}.AddTo(state.playList).movieIndexes),
                IsEmpty());
    EXPECT_EQ(StoredItem(state.playList, 5).fullPathFileName, "/media/mine.mov");
    ASSERT_TRUE(isThere(6));
    EXPECT_EQ(StoredItem(state.playList, 6).fileName, "earlier.mov");
}

TEST_F(Receiving, AnItemOpensWhereItWasLeft)
{
    StoredItem(state.playList, 4).lastDisplayedFrame = 250;

    // Chosen here, and another one since: its frame would be taken for the other's.
    const auto choose = [&](MovieIndex movie) {
        state.currentMovieIndex = movie;
        SessionSender(communication).SendChangeMovie(state.roomAddress, movie, 0);
        communication.lines.clear();
    };
    choose(4);
    choose(3);
    EXPECT_THAT(Hear(me, "CHANGE_MOVIE;4;0"), IsEmpty());
    EXPECT_THAT(Hear(me, "CHANGE_MOVIE;3;0"), IsEmpty());
    EXPECT_EQ(state.currentMovieIndex, 3);
    EXPECT_THAT(communication.lines, IsEmpty());

    // Chosen here: everybody goes to that frame.
    choose(4);
    EXPECT_THAT(Hear(me, "CHANGE_MOVIE;4;0"), ElementsAre("ChangeMovie 4 250 0"));
    EXPECT_THAT(communication.lines, ElementsAre("STATE;0.000000;250"));
    EXPECT_THAT(Hear(me, "STATE;0.000000;250"), IsEmpty());

    // The first item of all is opened by the line itself.
    state.currentMovieIndex = MovieIndex_Invalid;
    EXPECT_THAT(Hear(me, "CHANGE_MOVIE;4;0"), ElementsAre("ChangeMovie 4 250 0"));

    // Chosen by somebody else
    communication.lines.clear();
    state.currentMovieIndex = 4;
    EXPECT_THAT(Hear(ann, "CHANGE_MOVIE;4;7"), ElementsAre("ChangeMovie 4 7 0"));
    EXPECT_THAT(Hear(ann, "CHANGE_MOVIE;3;0"), ElementsAre("ChangeMovie 3 0 0"));
    EXPECT_THAT(Hear(ann, "CHANGE_MOVIE;-1;0"), ElementsAre("ChangeMovie -1 0 0"));
    EXPECT_THAT(communication.lines, IsEmpty());
}

TEST_F(Receiving, EventsBecomeSignals)
{
    struct Case {
        ServerEvent event;
        std::string signal;
    };
    for (const auto& [event, signal] : std::vector<Case>{
             {{ServerEvent::LoggedIn}, "LoggedIn"},
             {{ServerEvent::ConnectionLost}, "ConnectionLost"},
             {{ServerEvent::ConnectionClosed}, "ConnectionClosed"},
             {{ServerEvent::LoginRefused}, "LoginRefused"},
             {{ServerEvent::ProxyLoginRequired}, "ProxyLoginRequired"},
             {{ServerEvent::ConnectMethodChanged, "", "", {}, 2}, "ConnectMethodChanged 2"},
             {{ServerEvent::ServerMessage, "", "", {"Maintenance"}}, "ServerMessage Maintenance"},
             {{ServerEvent::RoomJoined, "key@rooms", me}, "RoomJoined key@rooms"},
             {{ServerEvent::RoomDestroyed, "key@rooms", me}, "RoomDestroyed key@rooms"},
             {{ServerEvent::RoomNotFound, "", "", {"key@rooms"}}, "RoomNotFound key@rooms"},
             {{ServerEvent::RoomFullRejected}, "RoomFullRejected"},
             {{ServerEvent::RoomFull, "key@rooms", "", {}, 1}, "RoomFull key@rooms 1"},
             {{ServerEvent::RoomSubjectChanged, "key@rooms", me, {"S%C3%BC%C3%9F+1"}},
              "RoomSubjectChanged key@rooms [Süß 1]"},
             {{ServerEvent::NewSessionKeyGranted, "", "", {"k", "rooms"}}, "NewSessionKeyGranted k rooms"},
             {{ServerEvent::SessionHostFound, "", "", {"k", "rooms"}}, "SessionHostFound k rooms"},
             {{ServerEvent::SessionKeyNotFound, "", "", {"k"}}, "SessionKeyNotFound k"},
             {{ServerEvent::NewSessionKeyError402}, "NewSessionKeyError402"},
             {{ServerEvent::NewSessionKeyError403}, "NewSessionKeyError403"},
             {{ServerEvent::NewSessionKeyError405}, "NewSessionKeyError405"},
             {{ServerEvent::RequestRefused, "key@rooms", "", {"busy"}}, "RequestRefused key@rooms busy"},
             {{ServerEvent::OwnRoomAdded, "key@rooms", "", {"A%2BB"}, 3}, "OwnRoomAdded key A+B 3"},
             {{ServerEvent::OwnRoomChanged, "key@rooms", "", {"A"}, 4}, "OwnRoomChanged key A 4"},
             {{ServerEvent::OwnRoomRemoved, "key@rooms"}, "OwnRoomRemoved key"},
             {{ServerEvent::ProtocolLine, "key@rooms", ann}, ""},
         }) {
        communication.HandleServerEvent(event);
        const std::vector<std::string> signals = record.Take();
        EXPECT_EQ(signals, signal.empty() ? std::vector<std::string>() : std::vector<std::string>{signal});
    }
}

/// Those who are in a room are announced before this client is in it itself.
TEST_F(Receiving, ParticipantsAreThereWhenTheyAreAnnounced)
{
    const std::string ben = "new@rooms/ben";
    std::string seen;
    const auto look = [&](const std::string&, const std::string& who) {
        seen += state.participants.contains(who) ? "+" : "-";
    };
    const SignalConnection connections[] = {SignalCentre::GetInstance().ParticipantPresent.Connect(look),
                                            SignalCentre::GetInstance().ParticipantLeaving.Connect(look),
                                            SignalCentre::GetInstance().ParticipantLeft.Connect(look)};
    communication.HandleServerEvent({ServerEvent::ParticipantPresent, "new@rooms", ben});
    communication.HandleServerEvent({ServerEvent::ParticipantLeft, "new@rooms", ben});
    EXPECT_EQ(seen, "++-");

    state.phase = SessionPhase::Local;
    communication.HandleServerEvent({ServerEvent::ParticipantPresent, "new@rooms", ben});
    EXPECT_FALSE(state.participants.contains(ben)) << "it was on its way when the client left";
}

TEST_F(Receiving, SignalsBelongToTheGuiThread)
{
    Signal<void(int)>& signal = SignalCentre::GetInstance().ConnectMethodChanged;
    std::string order;
    const auto note = [&](const char* text) { return [&order, text](int) { order += text; }; };
    const SignalConnection window = signal.Connect(note("w"), 1), other = signal.Connect(note("o"));
    SignalConnection controller = signal.Connect(note("c"), 0);
    signal(1);
    EXPECT_EQ(order, "cwo");
    controller.reset();
    signal(1);
    EXPECT_EQ(order, "cwowo");
    std::thread([&] { signal(1); }).join();
    EXPECT_EQ(order, "cwowo");
}

/// Events that are on their way when the client ends lead nowhere.
TEST_F(Receiving, NobodyIsToldAfterTheEnd)
{
    {
        RecordingCommunication ended(program);
        ended.OnGroupChatBody(ann, "LOOP_MODE;1\r\n");
    }
    communication.OnGroupChatBody(ann, "LOOP_MODE;1\r\n");
    communication.ClearCallback();
    EXPECT_THAT(Hear(ann, "LOOP_MODE;0"), IsEmpty());
}
