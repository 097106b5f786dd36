// All play the same film, whatever copy of it each has and whenever it has come.
#include "TestSession.h"

#include "common/annotations/CircleDisplayEntry.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/FrameSaving.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/AddMovieOptions.h"

#include <thread>

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace
{

/// The others have a film of a thousand frames a second, so that they get on during the test.
class SharedPlaying : public TestSession
{
protected:
    SharedPlaying()
    {
        AddItems(2);
        home.Put("film", "64 36 100000 film");
        for (const MovieIndex movie : MovieIndexes{0, 1}) {
            Item(movie).hash = ComputeFileFingerprint(home / "film") + std::to_string(movie.ToNumber());
            Item(movie).remoteInfo.totalFrames = 100'000;
            Item(movie).remoteInfo.framesPerSecond = 1000;
        }
        Item(0).hash.pop_back();
        view.frameCount = 100'000;
        Say("CHANGE_MOVIE;0;0");
    }
    void OthersPlayFrom(int frame)
    {
        Say("STATE;1;" + std::to_string(frame));
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        Clear();
    }
    void Open(int frameCount)
    {
        Item(0).fullPathFileName = view.media = home / "film";
        Item(0).totalFrames = view.frameCount = frameCount;
    }
};

} // namespace

TEST_F(SharedPlaying, AFilmThatArrivesPlaysWhereTheOthersAreWhoeverBringsIt)
{
    MediaLocator& locator = controller.GetLocator();
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"the user",
         [&] {
             view.chosenFile = home / "film";
             operations.LocateMovie(0, true);
         }},
        {"a drop on the window", [&] { operations.AddMovies(home / "film", {}, {}); }},
        {"a search by content", [&] { locator.LocateMoviesByHash({home / "film"}); }},
        {"a tracker", [&] { locator.GiveFile(0, home / "film"); }},
        {"a download",
         [&] {
             Item(0).transferAccount->url = URL("ftp://host/film");
             Item(0).transferStream.reset();
             Item(0).transferHandled = false;
             operations.DownloadMovie(0);
             PretendedTransfer& stream = *session.streams.back();
             WriteWholeFile(stream.files[0].localPath, ReadWholeFile(home / "film").value());
             stream.SetStatus(0, DataStreamStatus::Finished);
             SignalCentre::GetInstance().DataStreamStatus(session.streams.back());
         }},
    };
    Preferences::GetInstance()->DefaultDownloadFolder = home.GetPath();
    for (const auto& [name, bring] : ways) {
        SCOPED_TRACE(name);
        operations.UnlocateMovie(0);
        OthersPlayFrom(500);
        bring();
        EXPECT_TRUE(WaitFor([&] { return view.IsMediaOpen(); }));
        RunQueue();
        EXPECT_EQ(view.speed, 1);
        EXPECT_GE(view.frame, 510);
        EXPECT_THAT(Sent(), Not(Contains(StartsWith("STATE"))));

        view.frame = 700; // plays on: the file of another item changes nothing
        controller.GetLocator().GiveFile(1, home / "film");
        RunQueue();
        EXPECT_EQ(std::pair(view.speed, view.frame), std::pair(1.f, 700));
        operations.UnlocateMovie(1);
        RunQueue();
    }
}

/// The window was busy when the line came, as mostly when somebody joins.
TEST_F(SharedPlaying, WhoHearsLateThatTheOthersPlayGoesOnWhereTheyAre)
{
    const auto hearLate = [&](const std::string& rate) {
        const ServerEvent line{
            ServerEvent::ProtocolLine, "key@rooms", "key@rooms/ben", {"STATE", rate, "500"}};
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        session.communication.HandleServerEvent(line);
    };
    hearLate("1");
    EXPECT_GE(state.GetPlayedFrame(false), 800) << "the film is still to be opened";
    Open(100'000);
    hearLate("1");
    EXPECT_GE(view.frame, 800);
    hearLate("0");
    EXPECT_EQ(view.frame, 500);
}

/// At half speed, two frames too few are seen at a glance.
TEST_F(SharedPlaying, WhoeverJoinsWhileFramesLastLongBeginsWithTheNearestOne)
{
    Open(100'000);
    Item(0).remoteInfo.framesPerSecond = 2;
    const ServerEvent line{ServerEvent::ProtocolLine, "key@rooms", "key@rooms/ben", {"STATE", "1", "500"}};
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    session.communication.HandleServerEvent(line);
    EXPECT_GE(view.frame, 501);

    Item(0).remoteInfo.framesPerSecond = 0.25f; // backwards, each of them lasts half as long
    const ServerEvent back{ServerEvent::ProtocolLine, "key@rooms", "key@rooms/ben", {"STATE", "-1", "500"}};
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    session.communication.HandleServerEvent(back);
    EXPECT_EQ(view.frame, 500);
    OthersPlayFrom(600);

    view.frame = 600;
    const struct {
        MediaKind kind;
        float framesPerSecond;
        const char* told;
    } cases[] = {{MediaKind_Movie, 2, "STATE;1.000000;601"},
                 {MediaKind_Movie, 20, "STATE;1.000000;602"}, // which waits for the sound
                 {MediaKind_ImageSequence, 20, "STATE;1.000000;601"}};
    for (const auto& [kind, framesPerSecond, told] : cases) {
        Item(0).mediaKind = kind;
        Item(0).remoteInfo.framesPerSecond = framesPerSecond;
        state.participants[ben].drawingColour = 0;
        Clear();
        Say("USER_INFO;\"Ben\";255");
        EXPECT_THAT(Sent(), ElementsAre(told));
    }
}

TEST_F(SharedPlaying, AComparedFilmThatArrivesIsShownBesideAFilmAndASequence)
{
    for (const char* name : {"cut.refA1.ref", "one.mov"}) {
        SCOPED_TRACE(name);
        Item(0).fileName = name;
        LinkItems(state.playList, 0, 1);
        view.calls.clear();
        controller.GetLocator().GiveFile(1, home / "film");
        RunQueue();
        EXPECT_TRUE(view.Was("ReloadCurrentMovie"));
        operations.UnlocateMovie(1);
        RunQueue();
    }
}

TEST_F(SharedPlaying, AFilmThatArrivesInAPauseStandsWhereTheOthersStand)
{
    Say("STATE;0;42");
    controller.GetLocator().GiveFile(0, home / "film");
    RunQueue();
    EXPECT_EQ(std::pair(view.speed, view.frame), std::pair(0.f, 42));
}

TEST_F(SharedPlaying, AFilmThatIsFoundAfterTheSessionStandsWhereTheOthersWere)
{
    OthersPlayFrom(500);
    controller.MakeLocal();
    controller.GetLocator().GiveFile(0, home / "film");
    EXPECT_EQ(view.speed, 0);
    EXPECT_GE(view.frame, 500);
}

TEST_F(SharedPlaying, WhoeverJoinsIsToldOnceWhereTheFilmIs)
{
    const auto join = [&](const std::string& colour) {
        Clear();
        Say("USER_INFO;\"Ben\";" + colour);
        return Sent();
    };
    OthersPlayFrom(100);
    const std::vector<std::string> told = join("255");
    ASSERT_THAT(told, ElementsAre(StartsWith("STATE;1.000000;")));
    EXPECT_GE(std::stoi(told[0].substr(told[0].rfind(';') + 1)), 180)
        << "he hears it and begins a little later";
    EXPECT_THAT(join("254"), IsEmpty()) << "another colour";

    state.participants[ben].drawingColour = 0;
    Say("STATE;0;200");
    EXPECT_THAT(join("255"), IsEmpty()) << "a pause is told by the history";
    state.participants[ben].drawingColour = 0;
    Open(100'000);
    operations.EndPlayback(99'999);
    EXPECT_THAT(join("255"), ElementsAre("STATE;0.000000;99999")) << "nobody has told of the end";
}

/// Anna is the host. Others who have an account may have come later.
TEST_F(SharedPlaying, OnlyTheHostOrElseTheFirstGuestTellsWhoeverJoins)
{
    const struct {
        std::string own, alsoThere;
        bool isTold;
    } cases[] = {{"guest-3", "anna-1", false}, {"guest-3", "guest-2", false}, {"guest-3", "guest-4", true},
                 {"guest-3", "anna-9", true}, // her lost line: she comes back
                 {"guest-3", "anna-3", true}, // she was that, and is back
                 {"anna-3", "aaron-1", true},  {"aaron-3", "anna-1", false},  {"zoe-3", "guest-4", true}};
    for (const auto& [own, alsoThere, isTold] : cases) {
        state.isOwner = own == "anna-3";
        state.ownUserId.Set("key@rooms/" + own);
        state.participants.clear();
        for (const std::string& who : {own, std::string("guest-9"), alsoThere})
            state.AddParticipant("key@rooms/" + who);
        OthersPlayFrom(100);
        Say("USER_INFO;\"Anna\";255", "guest-9");
        EXPECT_EQ(Sent().size(), isTold) << own << " " << alsoThere;
    }
}

/// Their film opens again, or somebody joins and is told by them where it is.
TEST_F(SharedPlaying, WhoWaitsForHisDiskDoesNotTakeHisFrameForThatOfTheOthers)
{
    Open(100'000);
    OthersPlayFrom(5000);
    view.frame = 100;
    for (const bool isHeldUp : {true, false}) {
        view.isHeldUp = isHeldUp;
        Clear();
        state.participants[ben].drawingColour = 0;
        Say("USER_INFO;\"Ben\";255");
        const std::vector<std::string> told = Sent();
        ASSERT_THAT(told, ElementsAre(StartsWith("STATE;1.000000;")));
        operations.NotePlaying();
        for (const int frame :
             {std::stoi(told[0].substr(told[0].rfind(';') + 1)), state.GetPlayedFrame(false)})
            EXPECT_EQ(frame >= 5010, isHeldUp) << frame;
    }
}

/// The recording of a screen holds a frame until something moves; each film of a sequence has its own rate.
TEST_F(SharedPlaying, WhereTheOthersAreFollowsTheTimesOfTheFrames)
{
    const std::vector<int64_t> heldForLong{0, 1, 2, 3, 10'000, 20'000};
    Item(0).frameTimes = heldForLong;
    Item(0).durationScale = 1000;
    Item(0).totalFrames = 6;
    Item(0).remoteInfo.totalFrames = 100'000; // theirs are at the rate that was announced
    const auto playFrom = [&](int frame) {
        OthersPlayFrom(frame);
        return state.GetPlayedFrame(false);
    };
    EXPECT_EQ(playFrom(1), 3);
    EXPECT_EQ(playFrom(4), 4);
    EXPECT_GE(playFrom(5), 15);
    EXPECT_GE(playFrom(500), 510);
    Item(0).inFrame = 1;
    Item(0).outFrame = 2;
    Item(0).playOnlyRange = true;
    EXPECT_EQ(playFrom(1), 2);
    EXPECT_THAT(state.GetPlayedFrame(true), testing::AnyOf(1, 2));
}

/// Else whoever gets the file later is on another page, and Space on the last one leads to the first.
TEST_F(SharedPlaying, PagesAndPicturesHaveNoRate)
{
    Open(3);
    Item(0).remoteInfo.totalFrames = 3;
    const struct {
        MediaKind kind;
        int announcedScale;
        bool forwards, backwards;
    } cases[] = {{MediaKind_Pdf, 1, false, false},
                 {MediaKind_Exr, 1, false, false},
                 {MediaKind_Unknown, 1, false, false},
                 {MediaKind_Unknown, 1000, true, true},
                 {MediaKind_ImageSequence, 1000, true, false},
                 {MediaKind_Movie, 1000, true, true}};
    for (const auto& [kind, scale, forwards, backwards] : cases) {
        Item(0).mediaKind = kind;
        Item(0).remoteInfo.durationScale = scale;
        for (const float rate : {1.0f, -1.0f}) {
            const bool plays = rate > 0 ? forwards : backwards;
            Say("STATE;0;" + std::string(rate > 0 ? "2" : "0"));
            Clear();
            operations.Play(rate);
            EXPECT_EQ(Sent().size(), plays ? 1 : 0) << kind << " " << rate;

            Say("STATE;" + std::to_string(rate) + ";1"); // of an older program
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            EXPECT_EQ(state.GetPlayedFrame(false) != 1, plays) << kind << " " << rate;
            EXPECT_EQ(view.speed, plays ? rate : 0);
        }
    }
}

/// Two people may have told theirs at the same moment: the last one holds for both.
TEST_F(SharedPlaying, ASequenceOfPicturesIsOpenedAgainWhenEverybodysRateIsAnother)
{
    Open(72);
    Item(0).mediaKind = MediaKind_ImageSequence;
    Item(0).framesPerSecond = 24;
    Item(0).remoteInfo = {.totalFrames = 72};
    for (const auto& [rate, isOther] : {std::pair("24", false), {"25", true}, {"24", true}, {"24", false}}) {
        Clear();
        Say("MOVIE_INFO_V21;0;64;36;72;1000;1;" + std::string(rate) + ";0;-1;-1;\"\";\"PNG\";\"/a.1.png\"");
        EXPECT_EQ(view.Was("ReloadCurrentMovie"), isOther) << rate;
    }
}

/// As when the film was missing where it was announced first.
TEST_F(SharedPlaying, AFilmIsOpenedAgainWhenEverybodysIsLonger)
{
    Open(72);
    Item(0).remoteInfo.totalFrames = 0;
    for (const auto& [frameCount, isLonger] : {std::pair(72, false), {100, true}, {100, false}}) {
        Clear();
        Say("MOVIE_INFO_V21;0;64;36;" + std::to_string(frameCount) +
            ";1000;4000;24.000000;0;-1;-1;\"\";\"H.264\";\"/film.mov\"");
        EXPECT_EQ(Item(0).remoteInfo.totalFrames, frameCount);
        EXPECT_EQ(view.Was("ReloadCurrentMovie"), isLonger) << frameCount;
    }
}

/// The others hear of it some frames later, when they may have begun the next lap.
TEST_F(SharedPlaying, WhoeverOpensTheEndOfALoopSaysWhereTheFilmIs)
{
    Open(100'000);
    operations.SetMoviePlayRange(100, 900, true);
    EXPECT_THAT(Sent(), ElementsAre(StartsWith("SET_MOVIE_PLAY_RANGE"))) << "in a pause";
    OthersPlayFrom(500);
    view.frame = 890;
    const struct {
        int in, out;
        bool playOnly, isTold;
    } cases[] = {
        {200, 895, true, false}, {200, 950, true, true}, {150, 940, true, true}, {150, 940, false, true}};
    for (const auto& [in, out, playOnly, isTold] : cases) {
        Clear();
        operations.SetMoviePlayRange(in, out, playOnly);
        const std::vector<std::string> sent = Sent();
        ASSERT_EQ(sent.size(), isTold ? 2 : 1) << in << " " << out;
        EXPECT_THAT(sent.back(), StartsWith(isTold ? "STATE;1.000000;9" : "SET_MOVIE_PLAY_RANGE"));
    }
}

/// His own picture waits for the disk, or for a jump. By the new range, there would have been no laps.
TEST_F(SharedPlaying, WhereTheOthersAreDoesNotDependOnTheRangeThatComes)
{
    Open(100'000);
    view.SetLooping(true);
    view.isHeldUp = true;
    const std::function<void()> endLoop[] = {[&] { operations.SetMoviePlayRange(0, 99'999, true); },
                                             [&] { Say("SET_MOVIE_PLAY_RANGE;0;0;99999;1"); }};
    for (const auto& end : endLoop) {
        operations.SetMoviePlayRange(100, 149, true);
        OthersPlayFrom(100);
        std::this_thread::sleep_for(std::chrono::milliseconds(500)); // ten laps
        end();
        EXPECT_LT(state.GetPlayedFrame(true), 500);
    }
}

/// Else it would be over for this user alone, while the others are in the next lap, or the other way round.
TEST_F(SharedPlaying, WhoeverSwitchesTheLoopSaysWhereTheFilmIsAndTellsItsEnd)
{
    Open(1000);
    Item(0).inFrame = 0;
    Item(0).outFrame = 999;
    Item(0).playOnlyRange = true;
    operations.SetLooping(true);
    EXPECT_THAT(Sent(), ElementsAre("LOOP_MODE;1")) << "in a pause";
    for (const bool looping : {false, true}) {
        view.SetLooping(true);
        Say("STATE;1;990");
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        view.frame = 10; // in the next lap
        Clear();
        operations.SetLooping(looping);
        const std::vector<std::string> sent = Sent();
        ASSERT_THAT(sent, ElementsAre(StartsWith("LOOP_MODE"), StartsWith("STATE;1.000000;")));
        EXPECT_NE(sent[1], "STATE;1.000000;999") << "it is not over";
        Clear();
        operations.EndPlayback(999);
        EXPECT_THAT(Sent(), ElementsAre("STATE;0.000000;999"));
    }
}

/// Whoever is a line's delay ahead or behind would jump. Where a film is by now, they all know.
TEST_F(SharedPlaying, NobodyJumpsWhenTheLoopIsSwitchedFarFromItsEnd)
{
    Open(100'000);
    OthersPlayFrom(5000);
    view.frame = 5010;
    operations.SetLooping(true);
    EXPECT_THAT(Sent(), ElementsAre("LOOP_MODE;1"));

    OthersPlayFrom(99'995);
    view.frame = 0;
    Say("LOOP_MODE;0");
    EXPECT_LT(state.GetPlayedFrame(false), 50'000) << "they are in the next lap";
}

/// On a slow line the film ends later for the others. By then whoever began it may play it again, or may have
/// gone on to the next one.
TEST_F(SharedPlaying, OnlyWhoHasBegunTellsThatTheFilmIsOver)
{
    Open(100'000);
    const auto end = [&] {
        Clear();
        operations.EndPlayback(99'999);
        EXPECT_EQ(std::pair(view.speed, view.frame), std::pair(0.f, 99'999));
        return Sent();
    };
    OthersPlayFrom(500);
    EXPECT_THAT(end(), IsEmpty());
    operations.SetPlayState(1, 500);
    operations.NotePlaying();
    EXPECT_THAT(end(), ElementsAre("STATE;0.000000;99999"));
    operations.SetPlayState(1, 500);
    OthersPlayFrom(700);
    EXPECT_THAT(end(), IsEmpty()) << "somebody else has jumped";
    OthersPlayFrom(700);
    Say("USER_INFO;\"Ben\";255"); // the owner has told him where the film is
    EXPECT_THAT(end(), ElementsAre("STATE;0.000000;99999"));

    operations.SetPlayState(1, 99'990);
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));
    EXPECT_THAT(end(), IsEmpty()) << "his computer has slept, and they may be elsewhere";
}

TEST_F(SharedPlaying, WhoeverChoosesTheItemThatPlaysPausesItForEverybody)
{
    Open(100'000);
    OthersPlayFrom(500);
    EXPECT_EQ(view.speed, 1);
    Say("CHANGE_MOVIE;0;7");
    EXPECT_EQ(std::pair(view.speed, view.frame), std::pair(0.f, 7));
    Say("CHANGE_MOVIE;-1;0");
    EXPECT_EQ(state.currentMovieIndex, MovieIndex_Invalid);
}

TEST_F(SharedPlaying, ALongerCopyAddsNoFramesForTheOthers)
{
    Open(200'000);
    Item(0).probedFrameCount = 200'000;
    EXPECT_EQ(Item(0).GetWholeFrameCount(), 100'000);
    Item(0).probedFrameCount = 100'000;
    EXPECT_EQ(Item(0).GetWholeFrameCount(), 200'000) << "the same film, whose length was estimated";
}

TEST_F(SharedPlaying, WhoeverSavesFramesWhilePlayingGoesOnWithTheOthers)
{
    Open(2'000'000'000);
    Item(0).framesPerSecond = 1e7; // saving takes much longer than a frame
    OthersPlayFrom(500);
    view.frame = 600;
    Preferences::GetInstance()->SaveDrawingsFolder = home / "saved";
    state.AddDisplayEntry(0, 5, std::make_unique<CircleDisplayEntry>(own, QVBox2<float>{0, 0, 1, 1}, 255));
    EXPECT_EQ(FrameSaving(controller).SaveAllAnnotatedFramesInPlaylist().images.size(), 1u);
    EXPECT_EQ(view.speed, 1);
    EXPECT_GT(view.frame, 600);
    EXPECT_THAT(Sent(), IsEmpty());
}
