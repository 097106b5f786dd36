// What leaves this client, and what does not.
#include "SignalRecord.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/GuiQueue.h"
#include "common/protocol/OfflineRoom.h"
#include "common/session/MovieAnnotations.h"
#include "common/transfer/AccountArchive.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/S3Account.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/StoredItem.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>
#include <stdexcept>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

namespace
{

class Sender : public testing::Test
{
protected:
    Sender()
    {
        GuiQueue::Start([] {});
        state.playList.AddRemoteMovies({{-1, "three.mov", "aa", 3}});
    }

    std::vector<std::string> TakeLines() { return std::exchange(communication.lines, {}); }

    const std::string room = "key@rooms";
    SessionHolder program;
    SessionState& state = *program.state;
    RecordingCommunication communication{program};
    SessionSender sender{communication};
};

} // namespace

TEST_F(Sender, NothingLeavesWithoutASessionOnTheServer)
{
    const std::string offlineRoom = NewOfflineRoom();
    EXPECT_TRUE(sender.MaySend(room));
    EXPECT_FALSE(sender.MaySend(offlineRoom));
    state.phase = SessionPhase::Local;
    EXPECT_FALSE(sender.MaySend(room));

    sender.SendChat(room, "Hello");
    sender.SendMovieLocated(room, 3);
    sender.SendRegisterMoviesV13(room, {MovieListEntry()});

    communication.ClearCallback();
    sender.SendMovieLocated(room, 3);
    sender.SendEncryptionKeys();
    EXPECT_THAT(communication.lines, IsEmpty());
}

TEST_F(Sender, ThePointerIsSentNowAndThen)
{
    for (int i = 1; i <= 12; ++i)
        sender.SendCursor(room, float(i), 0);
    EXPECT_THAT(TakeLines(), ElementsAre("CURSOR;4.000000;0.000000", "CURSOR;8.000000;0.000000",
                                         "CURSOR;12.000000;0.000000"));
    for (int i = 0; i < 12; ++i)
        sender.SendCursor(room, 12.004f, -0.004f);
    for (int i = 0; i < 4; ++i)
        sender.SendCursor(room, std::numeric_limits<float>::infinity(), 0);
    EXPECT_THAT(TakeLines(), IsEmpty());
}

TEST_F(Sender, ManyLinesTravelTogetherUntilAllAreDone)
{
    {
        const LineBatch batch(sender);
        {
            const LineBatch inner(sender);
        }
        EXPECT_EQ(communication.batchSize, 999);
    }
    EXPECT_EQ(communication.batchSize, 1);
    try {
        const LineBatch batch(sender);
        throw std::runtime_error("in between");
    } catch (const std::runtime_error&) {
    }
    EXPECT_EQ(communication.batchSize, 1);
}

TEST_F(Sender, ALineIsAsLongAsItsTextsAndEndsOnce)
{
    const std::string longText = std::string(100'000, 'x') + "é";
    sender.SendAddPlaylistGroup(room, longText);
    sender.SendMovieRelocate(room, 3, "a\";b\r\nSTATE;1;1");
    sender.SendRemoveAnnotation(room, "x:1\"\r\nRESET_PLAYLIST");
    sender.SendLinkMovie(room, 3, "aa;\n1");
    EXPECT_THAT(TakeLines(), ElementsAre("ADD_PLAYLIST_GROUP;\"" + UrlEncode(longText) + "\"",
                                         "MOVIE_RELOCATE;3;\"abSTATE11\"",
                                         "REMOVE_ANNOTATION;\"x:1RESET_PLAYLIST\"", "LINK_MOVIE;3;16#aa1"));
}

TEST_F(Sender, ItemsAreRegisteredByNumberNameAndHash)
{
    MovieListEntry plain, unread;
    plain.fileName = "sh1/Süß \"1\".mov"; // with another "/" whoever joins would drop the whole line
    plain.hash = "aa";
    unread.offlineMovieIndex = 7;
    const std::string first = std::to_string(plain.registrationSerial);
    const std::string second = std::to_string(unread.registrationSerial);

    sender.SendRegisterMoviesV13(room, {plain, unread});
    sender.SendRegisterMoviesV13(room, {plain});
    sender.SendRegisterOfflineMovies(room, {unread});
    sender.SendSetPlaylist(room, {4, 3});
    sender.SendSetPlaylist(room, {});
    sender.SendRemoveMovie(room, 3);
    const std::string item = first + "/\"sh1_S%C3%BC%C3%9F+%221%22.mov\"/16#aa";
    EXPECT_THAT(TakeLines(),
                ElementsAre("REGISTER_MOVIES_V13;2;" + item + ";" + second + "/\"\"/undefined",
                            "REGISTER_MOVIES_V13;1;" + item, "REGISTER_OFFLINE_MOVIES;1;7/\"\"/undefined",
                            "SET_PLAYLIST;2;4;3", "SET_PLAYLIST;0", "REMOVE_MOVIE;3"));
}

TEST_F(Sender, AnAccountTravelsWithoutPasswords)
{
    auto account = std::make_shared<FTPAccount>();
    account->url = URL("ftp://ann:secret@host/films/three.mov");
    account->url.password = "secret";
    sender.SendMovieAccount(room, 3, account);
    std::vector<std::string> lines = TakeLines();
    ASSERT_THAT(lines, SizeIs(2));
    EXPECT_THAT(lines, testing::Each(Not(testing::HasSubstr("secret"))));
    EXPECT_EQ(lines[1], "SET_URL;3;\"ftp%3A//host/films/three.mov\";0");

    SignalRecord record;
    communication.Say("ann", lines[0]);
    const std::string signal = record.Take().at(0);
    const size_t begin = signal.find('[') + 1;
    EXPECT_EQ(ReadAccount(signal.substr(begin, signal.size() - begin - 1))->url.host, "host");
    EXPECT_FALSE(account->hostsMedia);

    // Where the item says that the media lies there, and where it was uploaded to, everybody may fetch it.
    const auto hosts = [&](const std::shared_ptr<FileTransferAccount>& sent) {
        sender.SendMovieAccount(room, 3, sent);
        communication.Say("ann", TakeLines().at(0));
        const std::string text = record.Take().at(0);
        return ReadAccount(text.substr(text.find('[') + 1))->hostsMedia;
    };
    EXPECT_FALSE(hosts(std::make_shared<S3Account>()));
    StoredItem(state.playList, 3).uploaded = true;
    EXPECT_TRUE(hosts(std::make_shared<S3Account>()));
    EXPECT_FALSE(hosts(account));
    StoredItem(state.playList, 3).accountHostsMedia = true;
    EXPECT_TRUE(hosts(account));

    account->encryptFiles = true;
    sender.SendMovieAccount(room, 3, account);
    EXPECT_THAT(TakeLines().at(0), testing::StartsWith("SET_ENCRYPTED_ACCOUNT;3;"));

    account->url = URL("https://tracker/component/get?id=1&username=ann&apiKey=secret");
    sender.SendMovieAccount(room, 3, account);
    EXPECT_THAT(TakeLines(), IsEmpty());
}

TEST_F(Sender, TheSettingsOfAnItemComeInTheirOrder)
{
    MovieListEntry entry;
    entry.sequenceCrc = "E3";
    entry.cameraPitch = 0.5f; // the horizontal angle
    entry.cameraYaw = 0.25f;
    entry.inFrame = 1;
    sender.SendMovieSettings(room, 3, entry);
    std::vector<std::string> lines = TakeLines();
    EXPECT_EQ(lines.at(6), "360_CAMERA_MOVIE;3;0.500000;0.250000");
    for (std::string& line : lines)
        line.erase(line.find(';'));
    EXPECT_THAT(lines, ElementsAre("MOVIE_SEQCRC", "MOVIE_USERDATA", "MOVIE_MASK_V21", "MOVIE_ASPECT",
                                   "MOVIE_ZOOM", "COLOUR_SETTINGS_V27", "360_CAMERA_MOVIE", "FLIPFLOP_MOVIE",
                                   "PLAYBACK_RATE_MOVIE", "MOVIE_HANDLE", "SET_MOVIE_PLAY_RANGE"));

    // In the 360-degree view each client leaves the pixel ratio out by itself. It comes back afterwards.
    state.view->is360 = true;
    sender.SendMovieAspect(room, 3, AspectRatioModifiers());
    EXPECT_THAT(TakeLines().at(0), testing::StartsWith("MOVIE_ASPECT;3;1;"));
}

TEST_F(Sender, ADrawingIsSentAsItWasDrawn)
{
    const auto lines = [&](std::unique_ptr<IDisplayEntry> entry) {
        sender.SendDisplayEntry(room, state.AddDisplayEntry(3, 12, std::move(entry)));
        return TakeLines();
    };
    const QVBox2<float> box{0, 0, 1, 1};
    const std::string flat = "-99999.000;-99999.000;90", corners = "0.000000;0.000000;1.000000;1.000000";
    EXPECT_THAT(lines(std::make_unique<ArrowDisplayEntry>("me", box, 5, 1, "x:1")),
                ElementsAre("ARROW_V26;\"x:1\";3;12;5;" + corners + ";1;\"\";" + flat));
    EXPECT_THAT(lines(std::make_unique<CircleDisplayEntry>("me", box, 5, "x:2")),
                ElementsAre("CIRCLE_V26;\"x:2\";3;12;5;" + corners + ";" + flat));
    EXPECT_THAT(lines(std::make_unique<TextDisplayEntry>("me", box, 5, 6, "Hi", "x:3")),
                ElementsAre("TEXT_V26;\"x:3\";3;12;5;6;" + corners + ";" + flat + ";\"Hi\";0"));

    auto line = std::make_unique<LineDisplayEntry>("me", 0.5f, 0.5f, 5, 2, "x:4");
    line->AddPoint({0.75f, 0.5f, 0.25f}, false);
    EXPECT_THAT(lines(std::move(line)),
                ElementsAre("LINE_START_V26;\"x:4\";3;12;0.500000;0.500000;5;2.000;" + flat,
                            "LINE_MOVE_V10;\"x:4\";0.500000;0.500000;0.25",
                            "LINE_MOVE_V10;\"x:4\";0.750000;0.500000;0.25"));
    auto stroke = std::make_unique<EraseDisplayEntry>("me", 0.5f, 0.5f, 5, 2, "x:5");
    stroke->AddPoint({0.75f, 0.5f, 1}, false);
    EXPECT_THAT(lines(std::move(stroke)),
                ElementsAre("ERASER_START_V26;\"x:5\";3;12;0.500000;0.500000;2.000;" + flat,
                            "ERASER_MOVE;\"x:5\";0.750000;0.500000"));
}
