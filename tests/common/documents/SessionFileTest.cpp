#include "common/documents/SessionFile.h"
#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/session/ChatLog.h"
#include "common/session/MovieAnnotations.h"
#include "common/session/SessionSnapshot.h"
#include "common/transfer/FileTransferAccount.h"
#include "tests/support/FullSession.h"
#include "tests/support/SavedRecords.h"
#include "tests/support/StoredItem.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <clocale>
#include <cmath>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace
{
const std::string head = R"(<session xmlns="http://www.quorvane.example/ns/session/3.0" version="3">)";
const std::string item =
    R"(<media movieIndex="4"><name>a.mov</name><locators><path>/a.mov</path></locators>)";

SessionFileReader Reader()
{
    return {"me", nullptr, [] { return JoinPath(GetTempDirectory(), "thumbnail.png"); }};
}

SessionFileContent Read(const std::string& document)
{
    return Reader().Read(document);
}

AddMovieOptions ReadItem(const std::string& inside)
{
    SessionFileContent content = Read(head + item + inside + "</media></session>");
    EXPECT_EQ(content.result, SessionFileContent::Read) << inside;
    return content.items.empty() ? AddMovieOptions() : content.items.front().options;
}

/// The snapshot of a session into which the content was read.
SessionSnapshot Apply(const SessionFileContent& content, const SessionSnapshot& original)
{
    SessionSnapshot session;
    session.noteUser = original.noteUser;
    session.userData = content.userData.value_or("");
    session.chatText = content.chat;
    session.stereo.enabled = content.stereo->enabled;
    session.stereo.outputLayout = content.stereo->outputLayout.value_or(StereoLayout_SideBySide);
    session.stereo.inputLayout = content.stereo->inputLayout.value_or(StereoLayout_SideBySide);
    session.stereo.aspectRatio = content.stereo->aspectRatio.value_or(StereoAspect_1To1);
    if (content.stereo->separation)
        session.stereo.settings = {content.stereo->separation->image, content.stereo->separation->annotation,
                                   content.stereo->eyes.value_or(StereoEyes_Both)};
    for (const auto& group : content.orderedGroups) {
        PlaylistGroup& made = session.groups.emplace_back(PlaylistGroup{group.name});
        for (const int number : group.fileMovieIndexes)
            made.movieIndexes.push_back(MovieIndex::FromNumber(number));
    }
    session.annotations.SetSessionMarker(FrameMarker("me", content.notes.value_or(""), "LabelSession"));
    for (const SessionFileContent::Item& item : content.items) {
        const AddMovieOptions& options = item.options;
        const auto index = MovieIndex::FromNumber(options.savedMovieIndex);
        MovieListEntry movie = Movie(index, item.path);
        movie.fileName = options.fileName;
        movie.hash = options.hash;
        movie.linkedHash = options.linkedHash;
        movie.userData = options.userData.value_or("");
        movie.lastDisplayedFrame = options.currentFrame.value();
        movie.playbackRate = options.playbackRate;
        movie.framesPerSecond = index == 3 ? 23.976f : 0; // found out by opening the file
        movie.enableFlip = options.enableFlip;
        movie.enableFlop = options.enableFlop;
        movie.inHandle = options.inHandle;
        movie.outHandle = options.outHandle;
        movie.inFrame = options.inFrame;
        movie.outFrame = options.outFrame;
        movie.playOnlyRange = options.playOnlyRange;
        movie.zoomState = *options.zoomState;
        movie.aspectRatioModifiers = *options.aspectRatio;
        movie.movieMask = *options.mask;
        movie.colourSettings = *options.colourSettings;
        movie.ocioLook = options.ocioLook;
        movie.ocioColourSpace = options.ocioColourSpace;
        movie.trackerIds = options.trackerIds;
        if (options.transferAccount) {
            movie.transferAccount = options.transferAccount;
            movie.uploaded = true;
        }
        if (options.annotations->notes)
            session.annotations.SetMovieMarker(index,
                                               FrameMarker("me", *options.annotations->notes, "LabelMovie"));
        for (auto& [frame, entries] : options.annotations->drawings)
            for (auto& entry : entries)
                session.annotations.AddEntry(index, frame, entry->Clone());
        for (const auto& [frame, marker] : options.annotations->markers)
            session.annotations.SetFrameMarker(index, frame, marker);
        session.movies.push_back(movie);
    }
    return session;
}
} // namespace

TEST(SessionFile, WritesWhatOlderProgramsReadInTheirOrder)
{
    SessionSnapshot session;
    MovieListEntry film = Movie(3, "/films/a.mov");
    film.hash = std::string(40, 'a');
    film.lastDisplayedFrame = 9;
    film.playOnlyRange = false;
    film.ocioColourSpace.clear();
    film.zoomState = ZoomState{0.5f, 0.5f, 0.25f};
    film.colourSettings.brightness = std::log(2.0f);
    session.movies = {film};
    session.groups = {{"one", {3, 8}, {}}};
    session.annotations.AddEntry(
        3, 0, std::make_unique<LineDisplayEntry>("me", 0.5f, 0.00001f, 0x808000ff, 2.0f, "me:1"));
    const std::string written = WriteSessionXml(session);
    EXPECT_EQ(Read(written).items.at(0).options.ocioColourSpace, "") << "the user wants none";
    EXPECT_EQ(written, R"(<?xml version="1.0" encoding="UTF-8" ?>
<session xmlns="http://www.quorvane.example/ns/session/3.0" version="3" QuorvaneVersion=")" QUORVANE_VERSION
                       R"(" noteUser="Quorvane">
    <orderedGroup name="one">3;8</orderedGroup>
    <stereo enabled="false" outtype="side-by-side" intype="side-by-side" eyes="stereoEyesBoth" aspectRatio="stereoAspectRatio_1to1" />
    <media movieIndex="3" currentFrame="10">
        <name>a.mov</name>
        <locators>
            <path>/films/a.mov</path>
            <shortHash>aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa</shortHash>
        </locators>
        <group>one</group>
        <playRange>
            <inFrame value="0" />
            <outFrame value="0" />
            <playOnlyRange value="false" />
        </playRange>
        <zoomState>
            <scaleFactor value="2" />
            <center x="0.5" y="0.25" />
        </zoomState>
        <colorGrading enabled="true">
            <brightness rgb="2" red="1" green="1" blue="1" />
            <ocioColourSpace value="" />
        </colorGrading>
        <annotation frame="1">
            <line color="#ff0080" alpha="0.501961" thickness="0.005" id="me:1" yaw="-99999" pitch="-99999" fov="90">
                <point x="0.5" y="1e-05" alpha="0.501961" />
            </line>
        </annotation>
    </media>
</session>
)");
}

TEST(SessionFile, IsReadBackTheSame)
{
    const bool german = std::setlocale(LC_ALL, "de_DE.UTF-8"); // where it is installed
    const SessionSnapshot original = FullSession();
    const std::string written = WriteSessionXml(original);
    const SessionFileContent content = Read(written);
    ASSERT_EQ(content.result, SessionFileContent::Read);
    EXPECT_THAT(SavedRecords::Of(Apply(content, original)), testing::ContainerEq(SavedRecords::Of(original)));
    EXPECT_EQ(WriteSessionXml(Apply(content, original)), written);
    EXPECT_EQ(content.chat, original.chatText);
    EXPECT_THAT(written, Not(HasSubstr("secret")));
    EXPECT_EQ(content.items.back().options.transferAccount->url.host, "host");
    EXPECT_EQ(content.items.back().options.transferAccount->url.password, "");

    SessionSnapshot failedUpload = FullSession();
    failedUpload.movies.back().uploaded = false;
    EXPECT_FALSE(Read(WriteSessionXml(failedUpload)).items.back().options.transferAccount);
    if (german)
        std::setlocale(LC_ALL, "C");
}

TEST(SessionFile, TellsOfAnImageSequenceWhatItsFirstFrameDoesNot)
{
    SessionSnapshot session;
    session.movies = {Movie(0, "/game.0001.exr"), Movie(1, "/film.mov")};
    for (MovieListEntry& movie : session.movies) {
        movie.framesPerSecond = 60;
        movie.totalFrames = 300;
        movie.fileSize = 5'000'000'000;
    }
    session.movies[0].mediaKind = MediaKind_ImageSequence;
    const SessionFileContent content = Read(WriteSessionXml(session));
    EXPECT_EQ(content.items.at(0).options.framesPerSecond, 60);
    EXPECT_EQ(content.items.at(0).options.fileSize, 5'000'000'000);
    EXPECT_EQ(content.items.at(1).options.framesPerSecond, 0);
}

/// Messages from before one joined have no time, so the chat can begin with a name.
TEST(SessionFile, TheChatIsReadBackWhateverItBeginsWith)
{
    for (const char* const name : {"Alexandra Smith", "Ann", " ann", "Zoë", "%41"}) {
        SessionSnapshot session;
        session.chatText = MakeChatEntry(name, "100 % + more");
        EXPECT_EQ(Read(WriteSessionXml(session)).chat, session.chatText);
    }
}

TEST(SessionFile, APixelRatioThatIsSwitchedOffStaysOff)
{
    SessionSnapshot session;
    MovieListEntry& movie = session.movies.emplace_back(Movie(0, "/a.mov"));
    movie.aspectRatioModifiers = {.sourceWidth = 2, .enabled = false};
    const SessionFileContent content = Read(WriteSessionXml(session));
    ASSERT_EQ(content.items.size(), 1u);
    EXPECT_EQ(*content.items[0].options.aspectRatio, AspectRatioModifiers());
}

TEST(SessionFile, AFilmThatNobodyHasCutIsWholeHoweverLongItIsWhenTheSessionIsOpened)
{
    for (const int ownFrames :
         {0, 96, 90, 100}) { // not looked at yet, open here, and copies of other lengths
        SessionSnapshot session;
        MovieListEntry& movie = session.movies.emplace_back(Movie(0, "/a.mov"));
        movie.remoteInfo.totalFrames = 96;
        movie.totalFrames = movie.probedFrameCount = ownFrames;
        movie.inFrame = 0;
        movie.outFrame = 95;
        EXPECT_EQ(Read(WriteSessionXml(session)).items.at(0).options.outFrame, -1) << ownFrames;
        movie.outFrame = 94;
        EXPECT_EQ(Read(WriteSessionXml(session)).items.at(0).options.outFrame, 94) << ownFrames;
    }
}

TEST(SessionFile, ComparedItemsAreWrittenLastButKeepTheirPlaces)
{
    for (int compared = 0; compared < 16; ++compared) { // each of four items is, or is not
        SessionSnapshot session;
        for (int number = 0; number < 4; ++number) {
            session.movies.push_back(Movie(MovieIndex::FromNumber(number), "/films/a.mov"));
            if (compared >> number & 1)
                session.movies.back().linkedHash = std::string(40, 'b');
        }
        std::vector<int> order;
        for (const SessionFileContent::Item& each : Read(WriteSessionXml(session)).items)
            order.push_back(each.options.savedMovieIndex);
        EXPECT_THAT(order, ElementsAre(0, 1, 2, 3)) << compared;
    }
}

TEST(SessionFile, PicturesOfNotesTravelInside)
{
    const std::string picture = JoinPath(GetTempDirectory(), "note.png");
    ASSERT_TRUE(WriteWholeFile(picture, std::string("\x89PNG\0\xff", 6)));
    SessionSnapshot session;
    session.movies = {Movie(1, "/a.mov")};
    session.annotations.SetFrameMarker(1, 4, FrameMarker("me", "see", "Label", picture));
    const SessionFileContent content = Read(WriteSessionXml(session, false));
    const FrameMarker marker = content.items.at(0).options.annotations->markers.at(4);
    EXPECT_EQ(marker.text, "see");
    EXPECT_NE(marker.thumbnailPath, picture);
    EXPECT_EQ(ReadWholeFile(marker.thumbnailPath), ReadWholeFile(picture));
}

/// It would lie on the picture the next day, and be published with it.
TEST(SessionFile, ATextBoxThatWasOnlyOpenedIsNotSaved)
{
    SessionSnapshot session;
    session.movies = {Movie(1, "/a.mov")};
    for (const char* const text : {"", "darker"})
        session.annotations.AddEntry(
            1, *text ? 5 : 4,
            std::make_unique<TextDisplayEntry>("me", QVBox2<float>(0, 0, 1, 1), 0, 0, text));
    const SessionFileContent content = Read(WriteSessionXml(session));
    EXPECT_EQ(content.items.at(0).options.annotations->drawings.size(), 1u);
}

TEST(SessionFile, WhatIsLeftOutHasItsDefault)
{
    const AddMovieOptions options = ReadItem("");
    EXPECT_EQ(options.fileName, "a.mov");
    EXPECT_EQ(options.savedMovieIndex, 4);
    EXPECT_EQ(options.inFrame, -1);
    EXPECT_TRUE(options.playOnlyRange && options.keepWhenMissing && options.mask->awaitingSavedMask);
    EXPECT_EQ(*options.colourSettings, ColourSettings());
    EXPECT_EQ(*options.zoomState, ZoomState());
    EXPECT_EQ(options.playbackRate, 1);
}

TEST(SessionFile, MediaOfTrackersIsFetchedByEverybody)
{
    for (const char* tracker : {R"(<nim nimDailiesId="4" nimTaskId="3"/>)",
                                R"(<ftrack ftrackAssetVersionId="v" ftrackResourceId="r"/>)",
                                R"(<shotgun shotgunVersionId="4" shotgunProjectId="3"/>)"}) {
        const AddMovieOptions options = ReadItem(tracker);
        EXPECT_TRUE(options.ownerShouldAutomaticallyDownload) << tracker;
        EXPECT_TRUE(options.guestShouldAutomaticallyDownload) << tracker;
    }
}

TEST(SessionFile, GuestsAreNotAskedAtOnceForThePasswordOfAServerThatATrackersFilmWasUploadedTo)
{
    SessionSnapshot session;
    session.movies = {Movie(0, "/a.mov"), Movie(1, "/a.mov")};
    session.movies[0].transferAccount = CreateAccountForURL(URL("https://nim/a.mov"));
    session.movies[1].transferAccount = CreateAccountForURL(URL("ftp://host/a.mov"));
    for (MovieListEntry& movie : session.movies) {
        movie.uploaded = true;
        movie.trackerIds.nimDailiesId = movie.trackerIds.nimTaskId = 4;
    }
    const SessionFileContent content = Read(WriteSessionXml(session));
    EXPECT_TRUE(content.items.at(0).options.guestShouldAutomaticallyDownload);
    EXPECT_EQ(content.items.at(0).options.trackerIds.nimTaskId, 4);
    EXPECT_FALSE(content.items.at(1).options.guestShouldAutomaticallyDownload);
    EXPECT_TRUE(content.items.at(1).options.ownerShouldAutomaticallyDownload);
}

TEST(SessionFile, ValuesThatWouldBreakThePictureAreLeftOut)
{
    const AddMovieOptions options = ReadItem(R"(
        <zoomState><scaleFactor value="0"/><center x="0.5" y="0.5"/></zoomState>
        <pixelRatio><source width="0" height="1"/><target width="1" height="1"/></pixelRatio>
        <mask alpha="1"><center x="0" y="0"/><ratio width="16" height="0"/><scaleFactor value="-1"/></mask>
        <colorGrading><brightness rgb="0" red="-1" green="1" blue="1"/><gamma value="0"/></colorGrading>)");
    EXPECT_EQ(options.zoomState->scale, 1);
    EXPECT_EQ(*options.aspectRatio, AspectRatioModifiers());
    EXPECT_FALSE(options.mask->IsEnabled());
    EXPECT_EQ(*options.colourSettings, ColourSettings());
}

TEST(SessionFile, AMaskThatIsSwitchedOffComesBackAsItWasWhenItIsSwitchedOnAgain)
{
    SessionSnapshot session;
    session.movies = {Movie(1, "/a.mov"), Movie(2, "/b.mov")};
    MovieMask mask;
    mask.SetRatio(2.39f, 1);
    mask.SetAlpha(0.6f);
    session.movies[0].movieMask = mask;
    const std::string written = WriteSessionXml(session);
    EXPECT_EQ(written.find("<mask"), std::string::npos) << "older programs would switch it on";
    const SessionFileContent content = Read(written);
    EXPECT_EQ(*content.items.at(0).options.mask, mask);
    EXPECT_TRUE(content.items.at(1).options.mask->awaitingSavedMask) << "nobody has chosen one";
}

TEST(SessionFile, OpacityIsRounded)
{
    for (int alpha = 0; alpha < 256; ++alpha) {
        SessionSnapshot session;
        session.movies = {Movie(1, "/a.mov")};
        const uint32_t colour = static_cast<uint32_t>(alpha) << 24 | 0x123456;
        session.annotations.AddEntry(1, 0,
                                     std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{}, colour));
        const SessionFileContent content = Read(WriteSessionXml(session));
        const auto& drawings = content.items.at(0).options.annotations->drawings.at(0);
        EXPECT_EQ(EntryAs<CircleDisplayEntry>(drawings.at(0).get())->colour, colour);
    }
}

/// Older programs put the mirrored film on the sphere, so what was drawn on it lies on the opposite side.
TEST(SessionFile, DrawingsOnAMirrored360FilmStayOnWhatTheyMark)
{
    SessionSnapshot session;
    session.movies = {Movie(1, "/a.mov")};
    session.movies[0].enableFlip = session.movies[0].enableFlop = true;
    const DrawingCamera camera{0.5f, 0.25f, 80};
    session.annotations.AddEntry(1, 0, std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{}, 255))
        .camera = camera;
    const std::string written = WriteSessionXml(session);
    EXPECT_THAT(written, HasSubstr(R"(yaw="-0.25" pitch="-0.5" fov="80")"));
    EXPECT_EQ(Read(written).items.at(0).options.annotations->drawings.at(0).at(0)->camera, camera);
}

TEST(SessionFile, DamagedDrawingsAreLeftOutAlone)
{
    const AddMovieOptions options = ReadItem(R"(<annotation frame="1">
        <line color="#ff0080"><point x="0" y="0"/></line>
        <circle color="ff0080"><startPoint x="0" y="0"/><endPoint x="1" y="1"/></circle>
        <circle color="#ff008" id="a;b&quot;"><startPoint x="0" y="0"/><endPoint x="1" y="1"/></circle>
        <circle color="#ff0080"><startPoint x="nan" y="0"/><endPoint x="1" y="1"/></circle>
        <erase thickness="0.01"><point x="0" y="0"/><point x="1" y="1"/></erase>
        <unknown/></annotation>)");
    const auto& drawings = options.annotations->drawings.at(0);
    ASSERT_EQ(drawings.size(), 2u);
    EXPECT_EQ(drawings[0]->objectId, "a_b_"); // it travels between quotes
    EXPECT_EQ(EntryAs<CircleDisplayEntry>(drawings[0].get())->colour, 0xff0800ff);
    EXPECT_EQ(EntryAs<EraseDisplayEntry>(drawings[1].get())->GetPoints().size(), 2u);
}

TEST(SessionFile, DrawingsThatTheSessionHasAreNotReadAgain)
{
    SessionFileReader reader = Reader();
    reader.takeMissingPart = [](std::unique_ptr<IDisplayEntry> drawing) {
        return drawing->objectId == "me:1" ? nullptr : std::move(drawing);
    };
    const SessionFileContent content = reader.Read(WriteSessionXml(FullSession()));
    EXPECT_EQ(content.items.at(0).options.annotations->drawings.at(11).size(), 2u);
}

TEST(SessionFile, TellsWhatItCouldNotRead)
{
    const std::string good = item + "</media>";
    const std::string longText(4097, 'x');
    const struct {
        std::string document;
        SessionFileResult result;
        size_t items;
    } cases[] = {
        {head + good + "</session>", SessionFileResult::Read, 1},
        {R"(<session xmlns="http://www.quorvane.example/ns/session/3.0" version="5">)" + good + "</session>",
         SessionFileResult::Newer, 1},
        {R"(<session xmlns="http://elsewhere/ns/session/3.0" version="3"/>)",
         SessionFileResult::NoSessionFile, 0},
        {R"(<session xmlns="http://www.quorvane.example/ns/session/3.0"/>)", SessionFileResult::Damaged, 0},
        {"<session/>", SessionFileResult::NoSessionFile, 0},
        {R"(<session version="1"/>)", SessionFileResult::NoSessionFile, 0},
        {R"(<session version="2" movies="0"/>)", SessionFileResult::Damaged, 0},
        {"<other/>", SessionFileResult::NoSessionFile, 0},
        {"", SessionFileResult::NoSessionFile, 0},
        {head + good, SessionFileResult::NoSessionFile, 0}, // cut off
        {head + good + good + "<media/>" + good + "</session>", SessionFileResult::Damaged, 2},
        {head + good + "<media><name>b.mov</name></media></session>", SessionFileResult::Damaged, 1},
        {head + good + "<media><name>..</name><locators/></media></session>", SessionFileResult::Damaged, 1},
        {head + good + R"(<media enableFlip="yes"><name>b</name><locators/></media></session>)",
         SessionFileResult::Damaged, 1},
        {head + good + "<media userData=\"" + longText + "\"><name>b</name><locators/></media></session>",
         SessionFileResult::Damaged, 1},
        {head + "<group></group>" + good + "</session>", SessionFileResult::Damaged, 0},
        {"<!DOCTYPE session [<!ENTITY a \"aaaa\">]>" + head + good + "</session>",
         SessionFileResult::NoSessionFile, 0},
    };
    for (const auto& [document, result, items] : cases) {
        const SessionFileContent content = Read(document);
        EXPECT_EQ(content.result, result) << document.substr(0, 300);
        EXPECT_EQ(content.items.size(), items) << document.substr(0, 300);
    }
}

TEST(SessionFile, NamesCannotLeadElsewhere)
{
    const SessionFileContent content = Read(head + "<media><name>../../escape.ref</name></media>" +
                                            "<media><name>C:\\films\\a.mov</name><locators><shortHash>12</"
                                            "shortHash></locators></media></session>");
    ASSERT_EQ(content.items.size(), 2u);
    EXPECT_EQ(content.items[0].path, JoinPath(GetTempDirectory(), "escape.ref"));
    EXPECT_EQ(content.items[1].options.fileName, "a.mov");
    EXPECT_EQ(content.items[1].options.hash, std::string(38, '0') + "12");
}

/// Found by damaging files by chance.
TEST(SessionFile, NumbersStayWithinTheirBounds)
{
    const AddMovieOptions options = ReadItem(R"(
        <playRange><inFrame value="-2147483648"/><outFrame value="9999999999"/><playOnlyRange/></playRange>
        <annotation frame="0"><circle color="#000000"><startPoint x="0" y="0"/><endPoint x="1" y="1"/></circle>
        </annotation>)");
    EXPECT_LT(options.inFrame, 0);
    EXPECT_GT(options.outFrame, 0);
    EXPECT_TRUE(options.annotations->drawings.empty()) << "no frame comes before the first";
    const SessionFileContent old = Read(R"(<session version="2" movies="1"><movie><name>a</name><path>b</path>
        <hash>12;"</hash><playRange outFrame="9999999999"/></movie></session>)");
    EXPECT_LT(old.items.at(0).options.outFrame, std::numeric_limits<int>::max());
    EXPECT_EQ(old.items.at(0).options.hash, "");
}

TEST(SessionFile, OldFilesHaveTheirOwnUnits)
{
    const SessionFileContent content = Read(R"(<session version="2" movies="2">
        <groups groupSize="2000000000" groupElement_0="A" groupElement_7="B" groupElement_x="C"/>
        <movie><name>no path</name></movie>
        <movie><name>a.mov</name><path>/a.mov</path><url>ftp://host/a.mov</url>
            <playRange inFrame="3" outFrame="9" playOnlyRange="false"/>
            <groups><group>C</group></groups><Zoom factor="0.5" centerx="0.5" centery="0.5"/>
            <ColourSettings redMul="1" lin2log="1"/>
            <Mask enabled="1" width_ratio="2" height_ratio="1" alpha="0.5"/>
            <marker><in>0</in><name>first</name></marker>
            <drawing><in>12</in><objects>
                <line colour="4278190335" thickness="2">
                    <p alpha="1" x="0.1" y="0.1"/><p x="0.2" y="0.2"/><p alpha="1" x="0.3" y="0.3"/></line>
                <arrow colour="1" x1="0" y1="0" x2="1" y2="1"/>
                <text backgroundColour="1" textColour="2" left="0" right="1" top="1" bottom="0">Hé</text>
            </objects></drawing></movie></session>)");
    ASSERT_EQ(content.result, SessionFileContent::Read);
    EXPECT_THAT(content.groups, ElementsAre("A", "B", "C"));
    ASSERT_EQ(content.items.size(), 1u);
    const AddMovieOptions& options = content.items[0].options;
    EXPECT_EQ(options.zoomState->scale, 0.5f);
    EXPECT_EQ(options.colourSettings->multiplierRed, 1);
    EXPECT_TRUE(options.colourSettings->linearToLog && options.mask->IsEnabled());
    EXPECT_FALSE(options.playOnlyRange || options.keepWhenMissing);
    EXPECT_EQ(options.inFrame, 3);
    EXPECT_EQ(options.transferAccount->url.host, "host");
    EXPECT_EQ(options.annotations->markers.at(0).text, "first");
    const auto& drawings = options.annotations->drawings.at(12);
    ASSERT_EQ(drawings.size(), 2u);
    EXPECT_EQ(EntryAs<LineDisplayEntry>(drawings[0].get())->GetPoints().size(), 3u);
    EXPECT_EQ(EntryAs<TextDisplayEntry>(drawings[1].get())->GetText(), "Hé");
}

/// Python's ElementTree writes so what it has read.
TEST(SessionFile, NamesWithAPrefixCount)
{
    const SessionFileContent content = Read(
        "<ns0:session xmlns:ns0=\"http://www.quorvane.example/ns/session/3.0\" version=\"3\"><ns0:notes>dark"
        "</ns0:notes><ns0:media><ns0:name>a.mov</ns0:name><ns0:locators><ns0:path>/a.mov</ns0:path></"
        "ns0:locators></ns0:media></ns0:session>");
    EXPECT_EQ(content.result, SessionFileContent::Read);
    EXPECT_EQ(content.notes, "dark");
    ASSERT_EQ(content.items.size(), 1u);
    EXPECT_EQ(content.items[0].options.fileName, "a.mov");
}

TEST(SessionFile, WhatOlderProgramsWroteIsUnderstood)
{
    EXPECT_EQ(ReadItem("<notes>one&#x0B;&#x0A;two</notes>").annotations->notes, "one\ntwo");
    EXPECT_EQ(ReadItem("<notes>caf\xe9</notes>").annotations->notes, "café");
}
