#include "common/documents/SessionFile.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/FilmsFirst.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/NotesExport.h"
#include "common/operations/SequenceMembers.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/ChatLog.h"
#include "common/session/MovieAnnotations.h"
#include "common/session/SequenceParts.h"
#include "common/session/SessionNotes.h"
#include "common/transfer/FileTransferAccount.h"
#include "tests/common/operations/TestSession.h"
#include "tests/support/CommandOutput.h"
#include "tests/support/FullSession.h"
#include "tests/support/SavedRecords.h"

#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <filesystem>
#include <random>
#include <stdexcept>
#include <thread>

namespace
{
/// Another computer's program without a server.
struct Program {
    Program()
    {
        SessionState& state = *session.controller->GetState();
        state.phase = SessionPhase::Local;
        state.AddParticipant("offline");
        state.participants["offline"].displayName = "Zoë";
        session.controller->CreateSessionWindow();
    }
    SessionState& State() { return *session.controller->GetState(); }
    SessionOperations& Operations() { return session.controller->GetOperations(); }

    static inline int programs = 0;
    HeadlessSession<RecordingCommunication, RecordingView> session{std::to_string(++programs) + "@offline"};
};

class SessionFiles : public TestSession
{
protected:
    SessionFiles()
    {
        home.Put("films/été & 日本.mov", "640 480 100");
        home.Put("films/still.png", "64 48 1");
        home.Put("note.png", "a picture");
        SessionSnapshot full = FullSession(home / "films");
        for (MovieListEntry& movie : full.movies) {
            if (movie.IsRefFile())
                continue;
            movie.SetContent(
                ReadMediaContent(movie.fullPathFileName)); // else it would count as rendered again
            movie.remoteInfo.width = movie.fileName == "still.png" ? 64 : 640;
            if (!movie.linkedHash.empty())
                movie.linkedHash = ComputeFileFingerprint(home / "films/still.png");
        }
        full.annotations.SetFrameMarker(5, 0, FrameMarker("me", "", "Label", home / "note.png"));
        records = SavedRecords::Of(full);
        written = WriteSessionXml(full);
        home.Put("full.qvj", written);
    }
    /// Whoever saves a session knows afterwards where their films are, also the next morning.
    static std::string WriteSessionXml(const SessionSnapshot& saved)
    {
        FilmsHere().Remember(saved.movies);
        return ::WriteSessionXml(saved);
    }
    /// As its user saves it.
    static MovieListEntry& AddFilm(SessionSnapshot& saved, const std::string& path)
    {
        MovieListEntry& item = saved.movies.emplace_back();
        item.SetFullPath(path);
        item.ComputeHash();
        return item;
    }
    /// A colleague has this film on a laptop, which may be read here, too.
    void BringFormer(const std::string& hash, const std::string& readable)
    {
        Say("NEW_MOVIES_V13;1;0/0/\"comp.mov\"/16#" + hash);
        Say("PLAYLIST;1;0");
        Say("MOVIE_INFO_V21;0;640;480;100;1000;4000;25.0;9;-1;-1;\"\";\"\";\"" + (home / "laptop/comp.mov") +
            "\"");
        if (!readable.empty()) {
            home.Put("laptop/comp.mov", readable);
            ASSERT_TRUE(controller.GetLocator().LocateMovie(0, {home / "laptop"}, false));
        }
    }
    /// The server gives the new items their numbers, from the first on. Sent() then holds what is sent
    /// because of that.
    void Number(int count, int first = 0)
    {
        std::string answer = "NEW_MOVIES_V13;" + std::to_string(count);
        int movie = first;
        for (const std::string& line : Sent()) { // a slow machine registers them in several steps
            if (!line.starts_with("REGISTER_MOVIES_V13;"))
                continue;
            const std::vector<std::string> fields = SplitString(line, ';');
            for (std::string record : std::vector(fields.begin() + 2, fields.end()))
                answer += ";" + record.insert(record.find('/'), "/" + std::to_string(movie++));
        }
        ASSERT_EQ(movie, first + count);
        std::string order = "PLAYLIST;" + std::to_string(first + count);
        for (movie = 0; movie < first + count; ++movie)
            order += ";" + std::to_string(movie);
        Clear();
        Say(answer, "me");
        Say(order, "me");
    }

    std::vector<std::string> records;
    std::string written;
};
} // namespace

TEST_F(SessionFiles, GoFromProgramToProgramWithoutADifference)
{
    Program first, second;
    ASSERT_EQ(first.Operations().OpenSessionFile(home / "full.qvj"), SessionFileResult::Read);
    EXPECT_TRUE(first.State().IsSaved());
    ASSERT_TRUE(first.Operations().SaveSession(home / "first.qvj"));
    // Items get new numbers, and their frame rates from the files.
    for (const auto& [old, now] : {std::pair("movieIndex=\"5\"", "movieIndex=\"2\""),
                                   {"movieIndex=\"3\"", "movieIndex=\"0\""},
                                   {"movieIndex=\"7\"", "movieIndex=\"1\""},
                                   {">7;3<", ">1;0<"},
                                   {" framesPerSecond=\"23.976\"", ""}})
        ReplaceAll(written, old, now);
    EXPECT_EQ(TestHome::Slurp(home / "first.qvj"), written);

    ASSERT_EQ(second.Operations().OpenSessionFile(home / "first.qvj"), SessionFileResult::Read);
    ASSERT_TRUE(second.Operations().SaveSession(home / "second.qvj"));
    EXPECT_EQ(TestHome::Slurp(home / "second.qvj"), written);
    EXPECT_THAT(SavedRecords::Of(second.Operations().TakeSnapshot()), testing::ContainerEq(records));
}

/// Over a slow line they may wait for a while.
TEST_F(SessionFiles, HoldTheItemsThatTheServerHasNotNumberedYet)
{
    ASSERT_EQ(operations.OpenSessionFile(home / "full.qvj"), SessionFileResult::Read);
    ASSERT_TRUE(operations.SaveSession(home / "early.qvj"));
    ASSERT_EQ(state.playList.GetPlayListSize(), 0);
    Program next;
    ASSERT_EQ(next.Operations().OpenSessionFile(home / "early.qvj"), SessionFileResult::Read);
    EXPECT_THAT(SavedRecords::Of(next.Operations().TakeSnapshot()), testing::ContainerEq(records));
}

/// The items of the file take the window's time one after the other, or all at once for whoever needs them.
TEST_F(SessionFiles, LargeOnesComeInSteps)
{
    Program program;
    program.session.probe.onProbe = [] {
        for (const Stopwatch slow; slow.GetElapsedMs() < 50;) {
        }
    };
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "full.qvj"), SessionFileResult::Read);
    EXPECT_LT(program.State().playList.GetPlayListSize(), 3);
    const auto areAllThere = [&] { return program.State().playList.GetPlayListSize() == 3; };
    EXPECT_TRUE(WaitFor(areAllThere));
    EXPECT_TRUE(program.State().IsSaved());

    Program hasty;
    hasty.session.probe.onProbe = program.session.probe.onProbe;
    ASSERT_EQ(hasty.Operations().OpenSessionFile(home / "full.qvj"), SessionFileResult::Read);
    EXPECT_EQ(hasty.Operations().TakeSnapshot().movies.size(), 3u);
    while (GuiQueue::RunNext()) {
    }
    EXPECT_EQ(hasty.State().playList.GetPlayListSize(), 3);
}

/// Each announcement brings the whole order, which everybody has to go through.
TEST_F(SessionFiles, LargeOnesAreAnnouncedInFewLines)
{
    constexpr int count = 40;
    SessionSnapshot large;
    for (int film = 0; film < count; ++film) {
        const std::string name = std::to_string(film) + "x.mov";
        home.Put(name, "64 48 100 " + name);
        large.movies.emplace_back().SetFullPath(home / name);
    }
    home.Put("large.qvj", WriteSessionXml(large));
    session.probe.onProbe = [] { // each film takes a step of its own
        for (const Stopwatch slow; slow.GetElapsedMs() < 21;) {
        }
    };
    ASSERT_EQ(operations.OpenSessionFile(home / "large.qvj"), SessionFileResult::Read);
    EXPECT_TRUE(WaitFor([&] { return state.playList.CopyPendingEntries().size() == size_t(count); }));
    EXPECT_LT(Sent().size(), size_t(count / 2)) << "about one a second";
}

TEST_F(SessionFiles, GoIntoAPdfThatIsMadeWhileTheyAreOpened)
{
    Program program;
    program.session.probe.onProbe = [] { std::this_thread::sleep_for(std::chrono::milliseconds(30)); };
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "full.qvj"), SessionFileResult::Read);
    ASSERT_TRUE(program.Operations().IsOpeningSessionFile());
    const std::string path = ExportNotesOnlyPDF(*program.session.controller);
    EXPECT_THAT(GetCommandOutput("pdftotext '" + path + "' -"), testing::HasSubstr("look here"));

    ASSERT_EQ(operations.OpenSessionFile(home / "full.qvj"), SessionFileResult::Read);
    std::thread server([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        RunLater([&] { Number(3); });
    });
    const std::string online = ExportNotesOnlyPDF(controller);
    server.join();
    EXPECT_THAT(GetCommandOutput("pdftotext '" + online + "' -"), testing::HasSubstr("look here"));
}

TEST_F(SessionFiles, TheOthersHearWhatTheyBring)
{
    ASSERT_EQ(operations.OpenSessionFile(home / "full.qvj"), SessionFileResult::Read);
    operations.FinishOpening();
    Number(3);
    EXPECT_THAT(Sent(),
                testing::Contains("LINK_MOVIE;0;16#" + ComputeFileFingerprint(home / "films/still.png")));
    EXPECT_THAT(Sent(), testing::Contains("SET_PLAYLIST_GROUP;3;\"Szene+1\";1;0"));
    EXPECT_THAT(Sent(), testing::Contains(testing::StartsWith("LINE_START_V26;\"me:1\";0;11;")));
    EXPECT_EQ(state.GetDisplayStore()->GetFrameMarkerText(0, 2), "look here");
    EXPECT_TRUE(state.IsSaved()) << "all of it is in the file";
}

TEST_F(SessionFiles, BringTheirNotesAndGroupsToAnItemThatWaitsForItsNumber)
{
    home.Put("a.mov", "64 48 100");
    home.Put("old.qvj", "<session version=\"2\" movies=\"1\"><movie><name>a.mov</name><path>" +
                            home / "a.mov" + "</path><hash>" + ComputeFileFingerprint(home / "a.mov") +
                            "</hash><marker><in>5</in><name>dark</name></marker>"
                            "<groups><group>day</group></groups></movie></session>");
    operations.AddMovies(home / "a.mov", {}, {});
    std::string item = SplitString(Sent().front(), ';').at(2);
    ASSERT_EQ(operations.OpenSessionFile(home / "old.qvj"), SessionFileResult::Read);
    operations.FinishOpening();
    Say("NEW_MOVIES_V13;1;" + item.insert(item.find('/'), "/0"), "me");
    Say("PLAYLIST;1;0", "me");
    EXPECT_EQ(state.GetDisplayStore()->GetFrameMarkerText(0, 5), "dark");
    EXPECT_TRUE(state.playList.IsMovieInGroup("day", 0));
}

TEST_F(SessionFiles, AreAddedToWhatIsThere)
{
    Program program;
    SessionState& open = program.State();
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "full.qvj"), SessionFileResult::Read);
    program.Operations().FinishOpening();
    open.sessionFilePath = home / "full.qvj";
    const int points = open.GetDisplayStore()->GetLinePointCount();
    open.AddDisplayEntry(0, 3, std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0, 0, 1, 1}, 255));
    program.Operations().TakeSnapshot(); // written by itself, which is no saving
    std::vector<MovieIndex> members = open.playList.GetGroupMovieIndexes("Szene 1", false);
    std::erase(members, MovieIndex(0));
    open.playList.SetGroupMovies("Szene 1", members);
    EXPECT_TRUE(open.view->stereoEnabled);
    open.view->stereoEnabled = false;
    program.session.view.changes.clear();

    EXPECT_EQ(program.Operations().OpenSessionFile(home / "full.qvj"), SessionFileResult::Read);
    program.Operations().FinishOpening();
    EXPECT_THAT(program.session.view.changes, testing::Contains(SessionChange::Drawings))
        << "the file's drawings on the shown frame would stay unseen";
    EXPECT_FALSE(open.view->stereoEnabled) << "drawings would lie elsewhere from now on";
    EXPECT_FALSE(open.IsSaved()) << "the circle is in no file";
    EXPECT_EQ(open.GetDisplayStore()->GetLinePointCount(), points);
    EXPECT_TRUE(open.playList.IsMovieInGroup("Szene 1", 0));
}

/// A colleague's notes were put to this user's own, and the program quit without a question.
TEST_F(SessionFiles, HaveToBeSavedTogetherWithWhatWasThere)
{
    Program colleague, program;
    ASSERT_EQ(colleague.Operations().OpenSessionFile(home / "full.qvj"), SessionFileResult::Read);
    colleague.Operations().FinishOpening();
    colleague.State().GetDisplayStore()->SetFrameMarker(0, 4, FrameMarker("her", "too loud", "Label"));
    ASSERT_TRUE(colleague.Operations().SaveSession(home / "hers.qvj"));

    const auto open = [&](const std::string& name) {
        ASSERT_EQ(program.Operations().OpenSessionFile(home / name), SessionFileResult::Read);
        program.Operations().FinishOpening();
    };
    open("full.qvj");
    program.State().sessionFilePath = home / "full.qvj";
    open("full.qvj");
    EXPECT_TRUE(program.State().IsSaved()) << "it is the session's own";
    open("hers.qvj");
    EXPECT_FALSE(program.State().IsSaved());
}

/// Two people had added it at the same time. Each of the two may have been drawn on since.
TEST_F(SessionFiles, AFilmThatIsInOneTwiceStaysTwoItems)
{
    SessionSnapshot twice;
    for (const auto& [number, text] : {std::pair(0, "darker"), {1, "warmer"}}) {
        const MovieIndex movie = MovieIndex::FromNumber(number);
        MovieListEntry& item = twice.movies.emplace_back();
        item.movieIndex = movie;
        item.SetFullPath(home / "films/still.png");
        item.ComputeHash();
        twice.annotations.SetMovieMarker(movie, FrameMarker("me", text, "Label"));
        twice.annotations.SetFrameMarker(movie, 0, FrameMarker("me", text, "Label"));
        twice.annotations.AddEntry(
            movie, 0, std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0, 0, 1, 1}, 255, text));
    }
    home.Put("twice.qvj", WriteSessionXml(twice));
    Program program;
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "twice.qvj"), SessionFileResult::Read);
    program.Operations().FinishOpening();
    ASSERT_EQ(program.State().playList.GetPlayListSize(), 2);
    const LockedStore store = program.State().GetDisplayStore();
    for (const auto& [number, text] : {std::pair(0, "darker"), {1, "warmer"}}) {
        const MovieIndex movie = MovieIndex::FromNumber(number);
        EXPECT_EQ(store->GetMovieMarkerText(movie), text);
        EXPECT_EQ(store->GetFrameMarkerText(movie, 0), text);
        EXPECT_EQ(store->GetFrameEntries(movie, 0).size(), 1u);
    }
}

/// "mv v2.mov latest.mov": both are found there, and each has notes of its own.
TEST_F(SessionFiles, ItemsWithOneFileStayTwo)
{
    const std::string names[] = {"v2.mov", "latest.mov"}, path = home.Put("latest.mov", "640 480 102");
    SessionSnapshot saved;
    for (const std::string& name : names) {
        MovieListEntry& item = saved.movies.emplace_back();
        item.movieIndex = MovieIndex::FromNumber(static_cast<int>(saved.movies.size()) - 1);
        item.SetFullPath(path);
        item.fileName = name;
        item.SetContent(ReadMediaContent(path));
        saved.annotations.SetFrameMarker(item.movieIndex, 0, FrameMarker("me", name, "Label"));
    }
    home.Put("moved.qvj", WriteSessionXml(saved));
    for (const bool isThere : {true, false}) {
        if (!isThere)
            std::filesystem::remove(path);
        Program program;
        for (int time = 0; time < 2; ++time) {
            ASSERT_EQ(program.Operations().OpenSessionFile(home / "moved.qvj"), SessionFileResult::Read);
            program.Operations().FinishOpening();
        }
        ASSERT_EQ(program.State().playList.GetPlayListSize(), 2) << isThere;
        for (const int movie : {0, 1}) {
            const MovieIndex index = MovieIndex::FromNumber(movie);
            EXPECT_EQ(program.State().playList.GetEntry(index).fileName, names[movie]);
            EXPECT_EQ(program.State().GetDisplayStore()->GetFrameMarkerText(index, 0), names[movie]);
        }
    }
}

/// "mv v3.mov latest.mov", before or after the session was saved. Then the next version is rendered there.
TEST_F(SessionFiles, AMovedFilmKeepsItsItemAndWhatIsRenderedOverItBelongsToTheItemOfThatName)
{
    const std::string place = home / "latest.mov";
    const std::string former = "640 480 100", moved = "640 480 102", next = "640 480 104";
    for (const auto& [isSavedBefore, present] : {std::pair(false, moved), {false, next}, {true, moved}}) {
        SCOPED_TRACE(present + (isSavedBefore ? ", saved before" : ""));
        SessionSnapshot saved;
        std::vector<std::string> hashes;
        for (const std::string name : {"latest.mov", "v3.mov"}) {
            MovieListEntry& item = saved.movies.emplace_back();
            item.movieIndex = MovieIndex::FromNumber(static_cast<int>(hashes.size()));
            item.SetFullPath(home.Put(name, hashes.empty() ? former : moved));
            item.SetContent(ReadMediaContent(item.fullPathFileName));
            item.copy = {item.GetContent()};
            hashes.push_back(item.hash);
        }
        if (!isSavedBefore) {
            FilmsHere().Remember(saved.movies);
            saved.movies[0].missingFilePath = std::exchange(saved.movies[0].fullPathFileName, "");
            saved.movies[1].fullPathFileName = place;
        }
        MovieListEntry& cut = saved.movies.emplace_back();
        cut.movieIndex = 2;
        cut.SetFullPath(home /
                        ("cut.ref" + GetSequenceCrc(hashes[0]) + "," + GetSequenceCrc(hashes[1]) + ".ref"));
        home.Put("moved.qvj", WriteSessionXml(saved));
        std::filesystem::remove(home / "v3.mov");
        const auto render = [&](const std::string& content) {
            home.Put("latest.mov", content);
            std::filesystem::last_write_time(place, std::filesystem::last_write_time(home / "note.png") -
                                                        std::chrono::minutes(1)); // it is whole
        };
        render(present);

        Program program;
        const OrderedMovieList& items = program.State().playList;
        const MovieIndex latest = 0, v3 = 1;
        const auto look = [&] {
            for (const MovieIndex movie : {latest, v3, latest})
                program.Operations().SelectMovie(movie);
        };
        const auto expectBoth = [&](MovieIndex owner, MovieIndex other) {
            EXPECT_TRUE(WaitFor([&] {
                return items.GetEntry(owner).fullPathFileName == place &&
                       items.GetEntry(owner).hash == ComputeFileFingerprint(place);
            }));
            EXPECT_EQ(items.GetEntry(other).fullPathFileName, "");
            EXPECT_EQ(items.GetEntry(other).hash, hashes[other.ToNumber()]);
            EXPECT_EQ(items.GetEntry(2).fileName, "cut.ref" + items.GetEntry(latest).sequenceCrc + "," +
                                                      items.GetEntry(v3).sequenceCrc + ".ref");
        };
        ASSERT_EQ(program.Operations().OpenSessionFile(home / "moved.qvj"), SessionFileResult::Read);
        program.Operations().FinishOpening();
        look();
        present == next ? expectBoth(latest, v3) : expectBoth(v3, latest);
        std::this_thread::sleep_for(std::chrono::milliseconds(1100)); // disks tell seconds
        render("640 480 106");
        look();
        expectBoth(latest, v3);
    }
}

/// Films that were whole a minute ago, and the items that were made of them.
class FilmsOfYesterday : public SessionFiles
{
protected:
    std::string Render(const std::string& name, const std::string& content)
    {
        const std::string path = home.Put(name, content);
        std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() -
                                                   std::chrono::minutes(1));
        return path;
    }
    MovieListEntry& Save(const std::string& path)
    {
        MovieListEntry& item = AddFilm(saved, path);
        item.movieIndex = MovieIndex::FromNumber(static_cast<int>(saved.movies.size()) - 1);
        return item;
    }
    void Open(Program& program)
    {
        home.Put("evening.qvj", WriteSessionXml(saved));
        ASSERT_EQ(program.Operations().OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
        program.Operations().FinishOpening();
    }

    SessionSnapshot saved;
};

TEST_F(FilmsOfYesterday, CanBeDownloadedAlsoWhereTheSessionHasThem)
{
    const std::string path = Render("comp.mov", "640 480 100");
    MovieListEntry& item = Save(path);
    item.transferAccount = CreateAccountForURL(URL("ftp://server/comp.mov"));
    item.uploaded = true;
    Program program;
    program.Operations().AddMovies(path, {}, {});
    Open(program);
    const OrderedMovieList& items = program.State().playList;
    ASSERT_EQ(items.GetPlayListSize(), 1);
    EXPECT_EQ(items.GetEntry(0).transferAccount->url.host, "server");
    EXPECT_TRUE(items.GetEntry(0).uploaded);
}

/// "mv v002/sh01.mov latest/sh01.mov", and whoever had both open has saved that.
TEST_F(FilmsOfYesterday, StayTwoItemsWhenOneWasMovedOverTheOtherOfTheSameName)
{
    const std::string latest = Render("latest/sh01.mov", "640 480 100"),
                      v002 = Render("v002/sh01.mov", "640 480 102");
    Save(latest);
    Save(v002);
    for (const auto& [movie, text] : {std::pair(0, "latest"), {1, "v002"}})
        saved.annotations.SetMovieMarker(MovieIndex::FromNumber(movie), FrameMarker("ben", text, "Label"));
    std::filesystem::rename(v002, latest);
    for (const bool isNoticedBefore : {false, true}) {
        if (isNoticedBefore) {
            saved.movies[0].LoseFile();
            saved.movies[1].fullPathFileName = latest;
        }
        Program program;
        Open(program);
        const OrderedMovieList& items = program.State().playList;
        ASSERT_EQ(items.GetPlayListSize(), 2);
        EXPECT_TRUE(WaitFor([&] { return items.GetEntry(1).fullPathFileName == latest; }));
        EXPECT_EQ(items.GetEntry(0).fullPathFileName, "");
        EXPECT_EQ(program.State().GetDisplayStore()->GetMovieMarkerText(0), "latest");
        EXPECT_EQ(program.State().GetDisplayStore()->GetMovieMarkerText(1), "v002");
    }
}

/// Somebody has begun the morning with the new rendering, and opens yesterday's session for its notes.
TEST_F(FilmsOfYesterday, JoinTheItemThatHasWhatWasRenderedOverNight)
{
    for (const std::string name : {"disk/comp.mov", "disk/frame.png"}) {
        saved = {};
        const std::string path = Render(name, "640 480 100");
        Save(path);
        saved.annotations.SetMovieMarker(0, FrameMarker("ben", "darker", "Label"));
        Render(name, "640 480 168");
        for (const bool isAway : {false, true}) { // the disk, when the file is opened
            Program program;
            program.Operations().AddMovies(path, {}, {});
            if (isAway)
                std::filesystem::rename(home / "disk", home / "unplugged");
            Open(program);
            RunQueue();
            ASSERT_EQ(program.State().playList.GetPlayListSize(), 1) << name << isAway;
            EXPECT_EQ(program.State().GetDisplayStore()->GetMovieMarkerText(0), "darker");
        }
        std::filesystem::rename(home / "unplugged", home / "disk");
        Program program;
        program.Operations().AddMovies(path, {}, {});
        std::filesystem::remove(path);
        Open(program);
        RunQueue();
        EXPECT_EQ(program.State().playList.GetPlayListSize(), 2) << "a later download may have its name";
    }
}

/// It is there all the same, and not the next version of the other one.
TEST_F(FilmsOfYesterday, BelongToTheirItemsWhereTheyWereMovedFromADiskThatIsAway)
{
    const std::string latest = Render("studio/latest.mov", "640 480 100"),
                      v3 = Render("disk/v3.mov", "640 480 102");
    const std::string hashes[] = {Save(latest).hash, Save(v3).hash};
    std::filesystem::rename(v3, latest);
    std::filesystem::remove(home / "disk");
    Program program;
    Open(program);
    const OrderedMovieList& items = program.State().playList;
    EXPECT_TRUE(WaitFor([&] { return items.GetEntry(1).fullPathFileName == latest; }));
    EXPECT_EQ(items.GetEntry(0).fullPathFileName, "");
    for (const int movie : {0, 1})
        EXPECT_EQ(items.GetEntry(MovieIndex::FromNumber(movie)).hash, hashes[movie]);
}

/// The links of session files name the former pictures, which the others may never have had.
TEST_F(FilmsOfYesterday, AreComparedWithWhatWasRenderedOverNight)
{
    const std::string path = Render("b.mov", "640 480 100");
    Save(Render("a.mov", "640 480 102")).linkedHash = ComputeFileFingerprint(path);
    Save(path);
    Render("b.mov", "640 480 168");
    home.Put("evening.qvj", WriteSessionXml(saved));
    ASSERT_EQ(operations.OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
    operations.FinishOpening();
    Number(2);
    const auto link = std::ranges::find_if(Sent().rbegin(), Sent().rend(), [](const std::string& line) {
        return line.starts_with("LINK_MOVIE;");
    });
    ASSERT_NE(link, Sent().rend());
    EXPECT_EQ(*link, "LINK_MOVIE;0;16#" + ComputeFileFingerprint(path));
}

/// Participants upload over HTTP, too, and not only trackers offer their films there.
TEST_F(FilmsOfYesterday, AreFollowedByWhatWasRenderedOverNightAlsoAfterAnUpload)
{
    const std::string path = Render("comp.mov", "640 480 100");
    for (const char* const address : {"http://host/comp.mov", "sftp://host/comp.mov"}) {
        saved.movies.clear();
        MovieListEntry& item = Save(Render("comp.mov", "640 480 100"));
        item.transferAccount = CreateAccountForURL(URL(address));
        item.uploaded = true;
        Program before;
        Open(before);
        EXPECT_TRUE(before.State().playList.GetEntry(0).uploaded);

        Render("comp.mov", "640 480 168");
        Program program;
        Open(program);
        const MovieListEntry opened = program.State().playList.GetEntry(0);
        EXPECT_EQ(opened.hash, ComputeFileFingerprint(path));
        EXPECT_FALSE(opened.uploaded);
    }
}

/// What an encrypted session has downloaded rests enciphered. That is no new rendering.
TEST_F(FilmsOfYesterday, AreWhatTheyWereWhenTheyRestEnciphered)
{
    MovieListEntry& item = Save(Render("downloads/comp.mov", "640 480 100"));
    item.transferAccount = CreateAccountForURL(URL("https://host/comp.mov"));
    item.uploaded = true;
    const MediaContent shared = {std::string(40, '5')};
    item.SetContent(shared);
    item.AcceptCopy(item.copy);
    const std::string text = WriteSessionXml(saved);
    const size_t copy = text.find("<standInHash"), end = text.find("</standInHash>");
    ASSERT_NE(end, std::string::npos);
    for (const std::string& file :
         {text, text.substr(0, copy) + text.substr(end + 14)}) { // of former programs
        home.Put("evening.qvj", file);
        Program program;
        ASSERT_EQ(program.Operations().OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
        program.Operations().FinishOpening();
        const MovieListEntry opened = program.State().playList.GetEntry(0);
        EXPECT_EQ(opened.hash, shared.hash);
        EXPECT_EQ(opened.fullPathFileName, item.fullPathFileName);
        EXPECT_FALSE(opened.LacksMedia());
    }
}

/// "cp v3.mov latest.mov", and the next version a day later.
TEST_F(SessionFiles, ACutKeepsItsFilmsWhenOneWasCopiedOverAnother)
{
    SessionSnapshot saved;
    std::vector<std::string> crcs;
    for (const std::string name : {"latest.mov", "v3.mov", "other.mov"}) {
        MovieListEntry& item = saved.movies.emplace_back();
        item.movieIndex = MovieIndex::FromNumber(static_cast<int>(crcs.size()));
        item.SetFullPath(home.Put(name, "640 480 10" + std::to_string(crcs.size())));
        item.SetContent(ReadMediaContent(item.fullPathFileName));
        item.copy = {item.GetContent()};
        crcs.push_back(item.sequenceCrc);
    }
    const std::string others = crcs[1] + "," + crcs[2] + ".ref";
    for (const std::string& name : {"all.ref" + crcs[0] + "," + others, "some.ref" + others}) {
        MovieListEntry& cut = saved.movies.emplace_back();
        cut.movieIndex = MovieIndex::FromNumber(static_cast<int>(saved.movies.size()) - 1);
        cut.SetFullPath(home / name);
    }
    home.Put("first.qvj", WriteSessionXml(saved));
    const auto render = [&](const std::string& content) {
        home.Put("latest.mov", content);
        std::filesystem::last_write_time(home / "latest.mov",
                                         std::filesystem::last_write_time(home / "note.png") -
                                             std::chrono::minutes(1)); // it is whole
    };
    const auto expectCuts = [&](Program& program, const std::string& what) {
        const auto getFilms = [&](MovieIndex cut) {
            const std::string name = program.State().playList.GetEntry(cut).fileName;
            return GetSequenceParts(program.State(), name).GetMovieIndexes();
        };
        EXPECT_EQ(getFilms(3), (std::vector<MovieIndex>{0, 1, 2})) << what;
        EXPECT_EQ(getFilms(4), (std::vector<MovieIndex>{1, 2})) << what;
    };
    const auto open = [&](Program& program, const std::string& name) {
        ASSERT_EQ(program.Operations().OpenSessionFile(home / name), SessionFileResult::Read);
        program.Operations().FinishOpening();
    };
    render("640 480 101");
    Program tuesday, wednesday;
    open(tuesday, "first.qvj");
    expectCuts(tuesday, "copied while the session was closed");
    ASSERT_TRUE(tuesday.Operations().SaveSession(home / "second.qvj"));

    render("640 480 104");
    tuesday.Operations().SelectMovie(1);
    tuesday.Operations().SelectMovie(0);
    EXPECT_TRUE(WaitFor([&] { return tuesday.State().playList.GetEntry(0).totalFrames == 104; }));
    expectCuts(tuesday, "rendered again while it was open");
    open(wednesday, "second.qvj");
    expectCuts(wednesday, "rendered again while it was closed");
}

/// Two uncompressed films of one length may begin and end alike. The second one has come later and was put
/// before the first, and then the session was saved. Whoever opens it may have a third one.
TEST_F(SessionFiles, ACutKeepsItsFilmWhenAnotherThatBeginsAlikeStandsBeforeIt)
{
    const std::string ends(1500, ' ');
    const auto put = [&](const std::string& name) {
        return home.Put(name, "640 480 100" + ends + name + ends);
    };
    Program first;
    OrderedMovieList& playList = first.State().playList;
    first.Operations().AddMovies(put("first/comp.mov"), {}, {});
    first.Operations().AddMovies(home / ("cut.ref" + playList.GetNameInSequences(0) + ".ref"), {}, {});
    first.Operations().AddMovies(put("other/comp.mov"), {}, {});
    ASSERT_EQ(playList.GetEntry(0).hash, playList.GetEntry(2).hash);
    playList.SetPlayListOrder({2, 1, 0});
    ASSERT_TRUE(first.Operations().SaveSession(home / "saved.qvj"));
    for (const bool hasThird : {false, true}) {
        Program next;
        if (hasThird)
            next.Operations().AddMovies(put("third/comp.mov"), {}, {});
        for (int time = 0; time < 2; ++time) {
            ASSERT_EQ(next.Operations().OpenSessionFile(home / "saved.qvj"), SessionFileResult::Read);
            next.Operations().FinishOpening();
            EXPECT_EQ(next.State().playList.GetPlayListSize(), hasThird ? 4 : 3);
            for (const MovieListEntry& item : next.State().playList.CopyMovies())
                for (const MovieIndex film : GetSequenceParts(next.State(), item.fileName).GetMovieIndexes())
                    EXPECT_EQ(next.State().playList.GetEntry(film).fullPathFileName, home / "first/comp.mov");
        }
    }
}

/// Two days have a cut of the same name, and the films have the same numbers in both files. On the second one
/// it stands before them. The session may have the films from another disk.
TEST_F(SessionFiles, ACutOfFilmsThatBeginAlikeIsThereOnce)
{
    const std::string ends(1500, ' ');
    const auto put = [&](const std::string& disk, const std::string& name) {
        return home.Put(disk + name, "640 480 100" + ends + name + ends);
    };
    const std::vector<std::string> days = {"monday", "tuesday"};
    for (const std::string& day : days) {
        Program program;
        OrderedMovieList& playList = program.State().playList;
        for (const std::string shot : {"_sh1", "_sh2"})
            program.Operations().AddMovies(put("", day + shot), {}, {});
        const std::string members = playList.GetNameInSequences(0) + "," + playList.GetNameInSequences(1);
        program.Operations().AddMovies(home / ("cut.ref" + members + ".ref"), {}, {});
        if (day == "tuesday")
            playList.SetPlayListOrder({2, 1, 0});
        ASSERT_TRUE(program.Operations().SaveSession(home / (day + ".qvj")));
    }
    for (const bool hasFilms : {false, true}) {
        Program next;
        const OrderedMovieList& playList = next.State().playList;
        if (hasFilms)
            for (const std::string film : {"tuesday_sh2", "tuesday_sh1", "monday_sh2", "monday_sh1"})
                next.Operations().AddMovies(put("disk/", film), {}, {});
        for (int time = 0; time < 2; ++time)
            for (const std::string& day : days) {
                ASSERT_EQ(next.Operations().OpenSessionFile(home / (day + ".qvj")), SessionFileResult::Read);
                next.Operations().FinishOpening();
            }
        std::string order;
        for (const MovieListEntry& item : playList.CopyMovies()) {
            for (const MovieIndex film : GetSequenceFilms(playList, item.fileName))
                order += playList.GetEntry(film).fileName + "+";
            order += item.IsRefFile() ? " " : item.fileName + " ";
        }
        EXPECT_EQ(order, hasFilms ? "tuesday_sh2 tuesday_sh1 monday_sh2 monday_sh1 monday_sh1+monday_sh2+ "
                                    "tuesday_sh1+tuesday_sh2+ "
                                  : "monday_sh1 monday_sh2 monday_sh1+monday_sh2+ "
                                    "tuesday_sh1+tuesday_sh2+ tuesday_sh2 tuesday_sh1 ");
    }
}

/// Somebody has copied the second half over the first one, or the same slate over both.
TEST_F(SessionFiles, FilmsThatAreTheSameFileMeanwhileStayTwo)
{
    const std::string names[] = {"first half.mov", "second half.mov"};
    SessionSnapshot saved;
    for (const std::string& name : names) {
        MovieListEntry& item = saved.movies.emplace_back();
        item.movieIndex = MovieIndex::FromNumber(static_cast<int>(saved.movies.size()) - 1);
        item.SetFullPath(home.Put(name, "640 480 10" + std::to_string(saved.movies.size())));
        item.SetContent(ReadMediaContent(item.fullPathFileName));
        saved.annotations.SetFrameMarker(item.movieIndex, 0, FrameMarker("me", name, "Label"));
    }
    home.Put("match.qvj", WriteSessionXml(saved));
    for (const std::string contents : {"640 480 102", "640 480 200"}) {
        SCOPED_TRACE(contents);
        for (const std::string& name : names)
            home.Put(name, contents);
        Program program;
        for (int time = 0; time < 2; ++time) {
            ASSERT_EQ(program.Operations().OpenSessionFile(home / "match.qvj"), SessionFileResult::Read);
            program.Operations().FinishOpening();
        }
        ASSERT_EQ(program.State().playList.GetPlayListSize(), 2);
        for (const int movie : {0, 1}) {
            const MovieIndex index = MovieIndex::FromNumber(movie);
            EXPECT_EQ(program.State().playList.GetEntry(index).fileName, names[movie]);
            EXPECT_EQ(program.State().GetDisplayStore()->GetFrameMarkerText(index, 0), names[movie]);
        }
    }
}

TEST_F(SessionFiles, BringNoDrawingsOfAGuestWhoMayNotDraw)
{
    home.Put("new.mov", "64 36 100");
    SessionSnapshot saved;
    MovieListEntry& item = saved.movies.emplace_back();
    item.movieIndex = 0;
    item.SetFullPath(home / "new.mov");
    item.ComputeHash();
    saved.annotations.SetFrameMarker(0, 0, FrameMarker("me", "darker", "Label"));
    saved.annotations.AddEntry(
        0, 0, std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0, 0, 1, 1}, 255, "circle"));
    home.Put("saved.qvj", WriteSessionXml(saved));
    operations.AddMovies(home / "new.mov", {}, {});
    std::string record = SplitStringOnAny(Sent().back(), ";").back();
    Say("NEW_MOVIES_V13;1;" + record.insert(record.find('/'), "/0"), "me");
    Say("PLAYLIST;1;0", "me");
    state.isOwner = false;

    for (const bool mayDraw : {false, true}) {
        state.drawingLocked = !mayDraw;
        Clear();
        ASSERT_EQ(operations.OpenSessionFile(home / "saved.qvj"), SessionFileResult::Read);
        operations.FinishOpening();
        EXPECT_EQ(state.FindDisplayEntry("circle") != nullptr, mayDraw);
        EXPECT_EQ(Sent().empty(), !mayDraw) << "the others get it, too";
        EXPECT_EQ(state.GetDisplayStore()->GetFrameMarkerText(0, 0), "darker") << "notes are each user's own";
    }
}

/// Only the folders tell them apart, and where the file is opened these have other names or do not exist.
TEST_F(SessionFiles, VersionsThatBeginWithTheSameFrameStayTwo)
{
    const auto put = [&](const std::string& version) {
        home.Put(version + "/comp.0002.png", version);
        return home.Put(version + "/comp.0001.png", "64 36 2");
    };
    const std::string versions[] = {put("v1"), put("v2")};
    SessionSnapshot saved;
    for (const std::string& path : versions) {
        MovieListEntry& item = saved.movies.emplace_back();
        item.movieIndex = MovieIndex::FromNumber(static_cast<int>(saved.movies.size()) - 1);
        item.SetFullPath("/elsewhere" + path.substr(home.GetPath().size()));
        item.hash = ComputeFileFingerprint(path);
        saved.annotations.AddEntry(item.movieIndex, 0,
                                   std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0, 0, 1, 1}, 255,
                                                                        "on " + item.fullPathFileName));
    }
    home.Put("versions.qvj", WriteSessionXml(saved));
    for (MovieListEntry& item : saved.movies)
        item.fullPathFileName.clear(); // it was missing where the file was saved
    home.Put("missing.qvj", WriteSessionXml(saved));
    for (const auto& [file, areHere] :
         {std::pair("versions.qvj", false), {"versions.qvj", true}, {"missing.qvj", false}}) {
        Program program;
        if (areHere)
            for (const int version : {1, 0})
                program.Operations().AddMovies(versions[version], {}, {});
        for (int time = 0; time < 2; ++time) {
            program.Operations().OpenSessionFile(home / file);
            program.Operations().FinishOpening();
        }
        ASSERT_EQ(program.State().playList.GetPlayListSize(), 2) << file << areHere;
        for (const int movie : {0, 1}) {
            const LockedStore store = program.State().GetDisplayStore();
            const auto drawings = store->GetFrameEntries(MovieIndex::FromNumber(movie), 0);
            ASSERT_EQ(drawings.size(), 1u);
            EXPECT_THAT(drawings[0]->objectId, testing::HasSubstr(movie == areHere ? "v1" : "v2"));
        }
    }
}

/// Uncompressed boards of one size often have the same fingerprint.
TEST_F(SessionFiles, BoardsStayApartWhereTheirFilesAreMissing)
{
    for (const std::vector<std::string>& paths :
         {std::vector<std::string>{"sc1/a.tif", "sc1/b.tif"}, {"sc1/a.tif", "sc2/a.tif"}}) {
        SessionSnapshot saved;
        for (const std::string& path : paths) {
            MovieListEntry& item = saved.movies.emplace_back();
            item.movieIndex = MovieIndex::FromNumber(static_cast<int>(saved.movies.size()) - 1);
            item.SetFullPath("/elsewhere/" + path);
            item.hash = ComputeFileFingerprint(home.Put("white", "64 36 1"));
            saved.annotations.AddEntry(
                item.movieIndex, 0,
                std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0, 0, 1, 1}, 255, "on " + path));
        }
        home.Put("boards.qvj", WriteSessionXml(saved));
        Program program;
        for (int time = 0; time < 2; ++time) {
            program.Operations().OpenSessionFile(home / "boards.qvj");
            program.Operations().FinishOpening();
        }
        ASSERT_EQ(program.State().playList.GetPlayListSize(), 2) << paths[1];
        const LockedStore store = program.State().GetDisplayStore();
        for (const int movie : {0, 1}) {
            const auto drawings = store->GetFrameEntries(MovieIndex::FromNumber(movie), 0);
            ASSERT_EQ(drawings.size(), 1u);
            EXPECT_EQ(drawings[0]->objectId, "on " + paths[static_cast<size_t>(movie)]);
        }
    }
}

/// Their pictures are the same, and so is their fingerprint. At home, none of the files is there.
TEST_F(SessionFiles, AReelInTwoLanguagesStaysTwoWithoutItsFiles)
{
    SessionSnapshot saved;
    for (const char* name : {"reel_de.mov", "reel_en.mov"}) {
        MovieListEntry& item = saved.movies.emplace_back();
        item.movieIndex = MovieIndex::FromNumber(static_cast<int>(saved.movies.size()) - 1);
        item.SetFullPath(std::string("/studio/") + name);
        item.hash = std::string(40, 'a');
        saved.annotations.AddEntry(
            item.movieIndex, 0,
            std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0, 0, 1, 1}, 255, name));
    }
    home.Put("reel.qvj", WriteSessionXml(saved));
    Program program;
    for (int time = 0; time < 2; ++time) { // the second may be a colleague's
        program.Operations().OpenSessionFile(home / "reel.qvj");
        program.Operations().FinishOpening();
    }
    ASSERT_EQ(program.State().playList.GetPlayListSize(), 2);
    for (const int movie : {0, 1}) {
        const MovieIndex index = MovieIndex::FromNumber(movie);
        const LockedStore store = program.State().GetDisplayStore();
        ASSERT_EQ(store->GetFrameEntries(index, 0).size(), 1u);
        EXPECT_EQ(store->GetFrameEntries(index, 0)[0]->objectId, saved.movies[movie].fileName);
    }
}

/// A delivery has the same reel twice. One of the two files was moved away, and a second session is opened.
TEST_F(SessionFiles, TheSameReelUnderTwoNamesStaysTwo)
{
    struct : IMediaProbe {
        bool Probe(const std::string&, MovieListEntry& item) override
        {
            item.mediaKind = MediaKind_Movie;
            return item.hasEvenSound = true;
        }
    } reels;
    const std::string ends(2000, ' ');
    SessionSnapshot saved;
    for (const std::string name : {"ov.mov", "uk.mov", "fr.mov"}) {
        MovieListEntry& item = saved.movies.emplace_back();
        item.movieIndex = MovieIndex::FromNumber(static_cast<int>(saved.movies.size()) - 1);
        item.SetFullPath(home.Put("films/" + name, ends + (name == "fr.mov" ? "fr" : "en") + ends));
        std::filesystem::last_write_time(
            item.fullPathFileName, std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
        item.ComputeHash();
        item.GetFullHash();
    }
    home.Put("delivery.qvj", WriteSessionXml(saved));
    std::filesystem::remove(home / "films/ov.mov");
    Program program;
    program.session.probe.realProbe = &reels;
    OrderedMovieList& playList = program.State().playList;
    for (const char* file : {"delivery.qvj", "full.qvj"}) {
        program.Operations().OpenSessionFile(home / file);
        program.Operations().FinishOpening();
    }
    const int count = playList.GetPlayListSize();
    MediaLocator& locator = program.session.controller->GetLocator();
    locator.GetComparison().Compare(1);
    StoredItem(playList, 2).copy.fullHash.clear();
    locator.GetComparison().Compare(2); // when the other was compared
    ASSERT_TRUE(WaitFor([&] { return !playList.GetEntry(2).copy.fullHash.empty(); }));
    RunQueue();
    EXPECT_EQ(playList.GetPlayListSize(), count);
    EXPECT_EQ(playList.GetEntry(0).fullPathFileName, "");
}

/// Their fingerprint is the same, so the second one is named by its whole content.
TEST_F(SessionFiles, FilmsThatBeginAlikeAreStillComparedAndInTheirSequence)
{
    SessionSnapshot saved;
    const std::string ends(1500, ' ');
    for (const char* name : {"sh010.mov", "sh020.mov", "cut.mov", "both"}) {
        MovieListEntry& item = saved.movies.emplace_back();
        item.movieIndex = MovieIndex::FromNumber(static_cast<int>(saved.movies.size()) - 1);
        if (item.movieIndex == MovieIndex::FromNumber(3))
            continue;
        item.SetFullPath(home.Put(std::string("films/") + name, "640 480 100" + ends + name + ends));
        item.ComputeHash();
        item.GetFullHash();
    }
    ASSERT_EQ(saved.movies[0].hash, saved.movies[1].hash);
    saved.movies[2].linkedHash = saved.movies[1].fullHash;
    saved.movies[3].SetFullPath("both.ref" + GetSequenceCrc(saved.movies[0].hash) + "," +
                                GetSequenceCrc(saved.movies[1].fullHash) + ".ref");
    home.Put("films.qvj", WriteSessionXml(saved));
    Program program;
    program.Operations().OpenSessionFile(home / "films.qvj");
    program.Operations().FinishOpening();
    const OrderedMovieList& playList = program.State().playList;
    ASSERT_EQ(playList.GetPlayListSize(), 4);
    EXPECT_EQ(playList.GetLinkedEntry(2)->fileName, "sh020.mov");
    const auto members = FindSequenceMembers(*program.session.controller, playList.GetEntry(3).fileName);
    ASSERT_EQ(members.size(), 2u);
    EXPECT_EQ(members[1].path, home / "films/sh020.mov");
}

TEST_F(SessionFiles, WhatStandsBeforeTheDamageIsOpened)
{
    const std::string good =
        "<media><name>NAME</name><locators><shortHash>NAME</shortHash></locators></media>";
    std::string document = written.substr(0, written.find('>', written.find("<session")) + 1);
    for (const char* const name : {"a1", "a2", "", "a4", "a5"}) {
        std::string media = *name ? good : "<media/>";
        ReplaceAll(media, "NAME", name);
        document += media;
    }
    home.Put("damaged.qvj", document + "</session>");
    Program program;
    EXPECT_EQ(program.Operations().OpenSessionFile(home / "damaged.qvj"), SessionFileResult::Damaged);
    program.Operations().FinishOpening();
    EXPECT_EQ(program.State().playList.GetPlayListSize(), 2);
    EXPECT_FALSE(program.State().IsSaved());
}

TEST_F(SessionFiles, AFullDiskLeavesTheOldOne)
{
    Program program;
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "full.qvj"), SessionFileResult::Read);
    program.State().SetUserData("new");
    program.State().chatText.assign(100'000, 'x');
    std::filesystem::create_directory(home / "disk");
    home.Put("disk/old.qvj", "the old one");

    std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    const rlimit full{64 * 1024, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    const bool isSaved = program.Operations().SaveSession(home / "disk/old.qvj");
    setrlimit(RLIMIT_FSIZE, &limit);

    EXPECT_FALSE(isSaved);
    EXPECT_FALSE(program.State().IsSaved());
    EXPECT_TRUE(program.State().NeedsSaving());
    EXPECT_EQ(TestHome::Slurp(home / "disk/old.qvj"), "the old one");
    EXPECT_EQ(ListDirectory(home / "disk").size(), 1u);

    std::filesystem::remove_all(home / "disk");
    EXPECT_FALSE(program.Operations().SaveSession(home / "disk/old.qvj"));
}

/// Two people draw and chat while the session is written by itself, again and again.
static void ReviewAndAutoSave(Program& program, const std::string& path, int saves)
{
    SessionState& state = program.State();
    for (int save = 0; save < saves; ++save) {
        const SessionSnapshot snapshot = program.Operations().TakeSnapshot();
        std::atomic<bool> isWritten = false;
        std::thread writer(
            [&] { isWritten = SessionOperations::SaveSessionFromThread(path, snapshot).has_value(); });
        for (int stroke = 0; stroke < 20 && !isWritten; ++stroke) {
            auto line = std::make_unique<LineDisplayEntry>(stroke % 2 ? "ann" : "ben", 0, 0, 255, 2.0f);
            const std::string id = state.AddDisplayEntry(0, stroke, std::move(line)).objectId;
            state.GetDisplayStore()->AddLinePoint(id, {0.2f, 0.3f, 1}, false);
            state.chatText += "Ben: darker\n";
            state.userData += "x";
        }
        writer.join();
    }
}

TEST_F(SessionFiles, AreWrittenWhileTheReviewGoesOn)
{
    Program program;
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "full.qvj"), SessionFileResult::Read);
    ReviewAndAutoSave(program, home / "auto.qvj", 20);
    Program next;
    EXPECT_EQ(next.Operations().OpenSessionFile(home / "auto.qvj"), SessionFileResult::Read);
}

TEST_F(SessionFiles, TheNewestOpensWhateverHasEndedTheProgram)
{
    const std::vector<std::string> paths = {home / "1.qvj", home / "2.qvj", home / "3.qvj"};
    std::minstd_rand random(std::random_device{}());
    for (const std::string& path : paths) {
        const pid_t child = fork(); // without the threads that opening a session starts here
        if (child == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            Program program;
            program.Operations().OpenSessionFile(home / "full.qvj");
            program.Operations().FinishOpening();
            ReviewAndAutoSave(program, path, std::numeric_limits<int>::max());
            _exit(1);
        }
        const bool began = GuiQueue::RunUntil([&] { return FileExists(path); }, std::chrono::seconds(60));
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 50'000)); // any moment
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        ASSERT_TRUE(began);
    }
    for (const std::string& path : paths) {
        Program next;
        EXPECT_EQ(next.Operations().OpenSessionFile(path), SessionFileResult::Read);
        EXPECT_EQ(next.Operations().TakeSnapshot().movies.size(), 3u);
    }
}

/// Whoever closes the session is asked about work, and about nothing else. What has a line before it comes
/// from somebody else; the rest is this user's own.
TEST_F(SessionFiles, AllWorkLeavesTheSessionUnsavedAndLookingDoesNot)
{
    AddItems(2);
    Say("TEXT;\"n\";0;1;1;2;0;1;1;0;\"first\";0");
    Say("LINE_START_V10;\"l\";0;1;0.1;0.1;255;2");
    Say("CIRCLE_V10;\"c\";0;1;255;0;0;1;1");
    home.Put("new.mov", "64 36 100");
    enum Expected { Unsaved, Saved };
    const struct {
        Expected expected;
        std::string name; ///< of an own change, else the line
        std::function<void()> change = nullptr;
    } cases[] = {
        {Unsaved, "TEXT_UPDATE_TEXT;\"n\";\"more\";0"},
        {Unsaved, "LINE_MOVE_V10;\"l\";0.5;0.5;1"},
        {Unsaved, "MOVE_TO_TOP;\"n\""},
        {Unsaved, "REMOVE_ANNOTATION;\"c\""},
        {Unsaved, "MOVIE_ASPECT;1;1;2;1;1;1"},
        {Unsaved, "MOVIE_MASK;1;1;1;16;9;1;0;0"},
        {Unsaved, "FLIPFLOP_MOVIE;1;1;0"},
        {Unsaved, "SET_MOVIE_PLAY_RANGE;1;2;3;1"},
        {Unsaved, "MOVIE_HANDLE;1;2;3"},
        {Unsaved, "LINK_MOVIE;1;16##a"},
        {Unsaved, "SET_PLAYLIST_GROUP;2;\"day\";1"},
        {Unsaved, "PLAYLIST;2;1;0"},
        {Unsaved, "MOVIE_USERDATA;1;\"take+3\""},
        {Unsaved, "SESSION_USERDATA;\"day+3\""},
        {Saved, "MOVIE_USERDATA;1;\"take+3\""}, // once more
        {Saved, "MOVIE_HANDLE;1;2;3"},
        {Saved, "MOVIE_ZOOM;1;0.5;0.5;0.5"},
        {Saved, "MOVIE_LOCATED;1"},
        {Saved, "CHANGE_MOVIE;1;5"},
        {Saved, "CHAT;\"bye\""},

        {Unsaved, "order",
         [&] {
             operations.RequestOrder({0, 1});
             Say("PLAYLIST;2;0;1", "me");
         }},
        {Unsaved, "sorted", [&] { operations.SortByName(false); }},
        {Unsaved, "user data", [&] { operations.SetMovieUserData(0, "take 4"); }},
        {Unsaved, "grading", [&] { operations.SetColourSettings(0, {.gamma = 0.5f}); }},
        {Unsaved, "group", [&] { operations.AddPlaylistGroup("night"); }},
        {Unsaved, "new item", [&] { operations.AddMovies(home / "new.mov", {}, {}); }},
        {Unsaved, "removed item", [&] { controller.GetOperations().RemoveMovie(1); }},
        {Saved, "zoom", [&] { operations.SetMovieZoom(0, {0.5f}); }},
        {Saved, "next frame", [&] { operations.SetPlayState(0, 3); }},
        {Saved, "view", [&] { operations.Set360Settings(true, 80); }},
    };
    for (const auto& [expected, name, change] : cases) {
        ASSERT_TRUE(operations.SaveSession(home / "saved.qvj"));
        ASSERT_TRUE(state.IsSaved());
        change ? change() : Say(name);
        EXPECT_EQ(state.IsSaved() ? Saved : Unsaved, expected) << name;
    }
}

/// It was counted when it was added.
TEST_F(SessionFiles, TheNumberOfAnItemThatWasSavedBeforeItIsNoWork)
{
    home.Put("new.mov", "64 36 100");
    AddMovieOptions options;
    options.annotations = std::make_shared<MovieAnnotations>();
    options.annotations->markers[5] = FrameMarker("me", "dark", "Label");
    operations.AddPlaylistGroup("day");
    operations.AddMovies(home / "new.mov", options, {"day"});
    ASSERT_TRUE(operations.SaveSession(home / "saved.qvj"));
    std::string item = SplitStringOnAny(Sent().back(), ";").back();
    Say("NEW_MOVIES_V13;1;" + item.insert(item.find('/'), "/0"), "me");
    Say("PLAYLIST;1;0", "me");
    EXPECT_TRUE(state.playList.IsMovieInGroup("day", 0));
    EXPECT_TRUE(state.IsSaved());
}

TEST_F(SessionFiles, AnItemThatCannotBePlayedKeepsItsPathAndDrawings)
{
    const auto openAndWrite = [&] {
        Program program;
        program.Operations().OpenSessionFile(home / "full.qvj");
        const SessionSnapshot snapshot = program.Operations().TakeSnapshot();
        EXPECT_EQ(snapshot.movies.size(), 3u);
        EXPECT_EQ(snapshot.annotations.GetLinePointCount(), 4);
        EXPECT_THAT(WriteSessionXml(snapshot), testing::HasSubstr(home / "films/still.png"));
    };
    home.Put("films/still.png", "half copied");
    home.Put("films/été & 日本.mov", "half copied");
    openAndWrite();
    std::filesystem::remove_all(home / "films");
    openAndWrite();
}

TEST_F(SessionFiles, AFilmWhoseCopyingBrokeOffIsMissingUntilItIsWhole)
{
    const std::string path = home.Put("cut.mov", "64 48 96"), whole = ComputeFileFingerprint(path);
    operations.AddMovies(path, {}, {});
    ASSERT_TRUE(operations.SaveSession(home / "cut.qvj"));
    home.Put("cut.mov", "64 48 60 of 96");
    Program program;
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "cut.qvj"), SessionFileResult::Read);
    ASSERT_TRUE(WaitFor([&] { return program.State().playList.IsMovieIndexValid(0); }));
    const auto getItem = [&] { return program.State().playList.GetEntry(0); };
    EXPECT_EQ(getItem().fullPathFileName, "");
    EXPECT_EQ(getItem().hash, whole);
    home.Put("cut.mov", "64 48 96");
    program.Operations().SelectMovie(0);
    EXPECT_TRUE(WaitFor([&] { return getItem().fullPathFileName == path; }));
}

/// Somebody without the frames may add a note and pass the session on.
TEST_F(SessionFiles, AnImageSequenceKeepsItsLengthAndRateWhereItIsMissing)
{
    SessionSnapshot saved;
    MovieListEntry& item = saved.movies.emplace_back();
    item.SetFullPath(home / "render/game.0001.exr");
    item.hash = "game";
    item.mediaKind = MediaKind_ImageSequence;
    item.totalFrames = 300;
    item.framesPerSecond = 60;
    home.Put("game.qvj", WriteSessionXml(saved));
    Program program;
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "game.qvj"), SessionFileResult::Read);
    EXPECT_THAT(WriteSessionXml(program.Operations().TakeSnapshot()),
                testing::HasSubstr("framesPerSecond=\"60\" totalFrames=\"300\""));
}

/// A guest gets the files of the films that are looked at. The rest has none when the session is saved.
TEST_F(SessionFiles, WhatAGuestHasNotLookedAtIsFoundWhereTheOthersHaveIt)
{
    const std::string paths[] = {home.Put("sh010/comp.mov", "640 480 100"),
                                 home.Put("sh020/comp.mov", "640 480 200"),
                                 home.Put("sh030/comp.mov", "640 480 300")};
    for (const int film : {0, 1, 2}) {
        const auto movie = MovieIndex::FromNumber(film);
        state.playList.AddRemoteMovies({{-1, "comp.mov", ComputeFileFingerprint(paths[film]), movie}});
        Item(movie).remoteInfo.fullPathFileName = paths[film];
    }
    state.playList.SetPlayList({0, 1, 2});
    ASSERT_TRUE(operations.SaveSession(home / "guest.qvj"));

    Program next, last;
    ASSERT_EQ(next.Operations().OpenSessionFile(home / "guest.qvj"), SessionFileResult::Read);
    next.Operations().FinishOpening();
    const auto getPath = [](Program& program, int film) {
        return program.State().playList.GetEntry(MovieIndex::FromNumber(film)).fullPathFileName;
    };
    EXPECT_TRUE(WaitFor([&] { return getPath(next, 0) == paths[0]; })) << "the first is shown";
    ASSERT_TRUE(next.Operations().SaveSession(home / "guest.qvj"));
    FilmsHere().Remember(next.State().playList.CopyMovies()); // at once
    home.Put("sh030/comp.mov", "640 480 333");
    ASSERT_EQ(last.Operations().OpenSessionFile(home / "guest.qvj"), SessionFileResult::Read);
    last.Operations().FinishOpening();
    EXPECT_TRUE(WaitFor([&] { return getPath(last, 1) == paths[1]; }));
    EXPECT_EQ(getPath(last, 2), paths[2]);
    EXPECT_EQ(last.State().playList.GetEntry(2).hash, ComputeFileFingerprint(paths[2]))
        << "it was rendered again overnight";
}

/// The host's has the film's path, and the guest's only what was announced.
TEST_F(SessionFiles, OfAHostAndAGuestBringAFilmOnceThatWasRenderedAgain)
{
    const std::string path = home.Put("sh010/comp.mov", "640 480 100");
    SessionSnapshot host, guest;
    for (SessionSnapshot* const saved : {&host, &guest}) {
        MovieListEntry& item = saved->movies.emplace_back();
        item.fileName = "comp.mov";
        item.hash = ComputeFileFingerprint(path);
        (saved == &host ? item.fullPathFileName : item.remoteInfo.fullPathFileName) = path;
    }
    home.Put("host.qvj", WriteSessionXml(host));
    home.Put("guest.qvj", WriteSessionXml(guest));
    home.Put("sh010/comp.mov", "640 480 168");
    for (const std::vector<std::string>& order :
         {std::vector<std::string>{"host.qvj", "guest.qvj"}, {"guest.qvj", "host.qvj"}}) {
        Program next;
        for (const std::string& file : order) {
            ASSERT_EQ(next.Operations().OpenSessionFile(home / file), SessionFileResult::Read);
            next.Operations().FinishOpening();
        }
        EXPECT_EQ(next.State().playList.GetPlayListSize(), 1) << order.front();
    }
}

/// A client reviews a film of the frames that the studio has.
TEST_F(SessionFiles, AProxyStandsInForItsItemWhereverItIsSaved)
{
    const std::string proxy = home.Put("client/proxy.mov", "64 48 100");
    SessionSnapshot session;
    MovieListEntry& item = session.movies.emplace_back();
    item.SetFullPath(proxy);
    item.ComputeHash();
    item.fileName = "comp.mov";
    item.hash = ComputeFileFingerprint(home.Put("studio/comp.mov", "640 480 100"));
    session.annotations.SetMovieMarker(item.movieIndex = 0, FrameMarker("client", "too dark", "Label"));
    home.Put("client.qvj", WriteSessionXml(session));

    Program client, studio;
    ASSERT_EQ(client.Operations().OpenSessionFile(home / "client.qvj"), SessionFileResult::Read);
    client.Operations().FinishOpening();
    EXPECT_EQ(client.State().playList.GetEntry(0).fullPathFileName, proxy);
    ASSERT_TRUE(client.Operations().SaveSession(home / "client.qvj"));
    studio.Operations().AddMovies(home / "studio/comp.mov", {}, {});
    ASSERT_EQ(studio.Operations().OpenSessionFile(home / "client.qvj"), SessionFileResult::Read);
    studio.Operations().FinishOpening();
    EXPECT_EQ(studio.State().playList.GetPlayListSize(), 1);
    EXPECT_EQ(studio.State().GetDisplayStore()->GetMovieMarkerText(0), "too dark");
}

/// Their endings are others than those of the studio's scans. The client has lost the connection and joins
/// again.
TEST_F(SessionFiles, AProxyOfScansComesBackInASessionThatHasTheScans)
{
    const std::string proxy = home.Put("client/reel_0001.jpg", "64 48 1");
    home.Put("client/reel_0002.jpg", "64 48 1");
    SessionSnapshot saved;
    MovieListEntry& item = saved.movies.emplace_back();
    item.SetFullPath(proxy);
    item.ComputeHash();
    item.fileName = "reel_0001.dpx";
    item.hash = ComputeFileFingerprint(home.Put("studio/reel_0001.dpx", "2048 1556 1"));
    item.AcceptCopy(item.copy);
    home.Put("client.qvj", WriteSessionXml(saved));

    Say("NEW_MOVIES_V13;1;0/0/\"reel_0001.dpx\"/16#" + item.hash);
    Say("PLAYLIST;1;0");
    ASSERT_EQ(operations.OpenSessionFile(home / "client.qvj"), SessionFileResult::Read);
    operations.FinishOpening();
    EXPECT_EQ(state.playList.GetPlayListSize(), 1);
    EXPECT_EQ(Item(0).fullPathFileName, proxy);
    EXPECT_THAT(Sent(), testing::Contains("MOVIE_LOCATED;0"));
}

/// The others have had a longer one since. Whoever saves the session may open it for all of them the next
/// day.
TEST_F(SessionFiles, AFormerRenderingIsStillKnownAsOne)
{
    const std::string path = home.Put("copy/comp.mov", "640 480 100");
    SessionSnapshot saved;
    MovieListEntry& item = AddFilm(saved, path);
    item.hash = ComputeFileFingerprint(home.Put("studio/comp.mov", "640 480 168"));
    item.remoteInfo.fullPathFileName = path;   // the disks of the others have the same folders
    for (const bool wasAway : {false, true}) { // its disk, when the session was saved
        if (wasAway)
            item.missingFilePath = std::exchange(item.fullPathFileName, "");
        home.Put("evening.qvj", WriteSessionXml(saved));
        Program next;
        ASSERT_EQ(next.Operations().OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
        next.Operations().FinishOpening();
        const MovieListEntry opened = next.State().playList.GetEntry(0);
        EXPECT_EQ(opened.fullPathFileName, path);
        EXPECT_TRUE(opened.HasDifferingMedia());
        EXPECT_EQ(opened.outFrame, -1) << "the others would play no more than it has";
    }

    Say("NEW_MOVIES_V13;1;0/0/\"comp.mov\"/16#" + item.hash); // the others are still in the session
    Say("PLAYLIST;1;0");
    Clear();
    ASSERT_EQ(operations.OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
    operations.FinishOpening();
    EXPECT_EQ(Item(0).fullPathFileName, path);
    EXPECT_TRUE(Item(0).HasDifferingMedia());
    EXPECT_THAT(Sent(), testing::Not(testing::Contains("MOVIE_LOCATED;0")));
}

/// All states of an uncompressed board have one fingerprint, and a folder of downloads may hold several.
TEST_F(SessionFiles, APaintedOverBoardIsTheOneThatWasSaved)
{
    const auto paint = [&](const std::string& name, char drawing) {
        const std::string border(2000, ' ');
        return home.Put(name, "64 36 1 " + border + drawing + border);
    };
    const std::string former = paint("downloads/board.tif", 'a'),
                      painted = paint("downloads/board (2).tif", 'b');
    Preferences::GetInstance()->DefaultDownloadFolder = home / "downloads";
    SessionSnapshot saved;
    MovieListEntry& item = saved.movies.emplace_back();
    item.SetFullPath(painted);
    item.ComputeHash();
    item.SetFullPath("/elsewhere/board.tif");
    home.Put("evening.qvj", WriteSessionXml(saved));
    const auto open = [&] {
        Program next;
        EXPECT_EQ(next.Operations().OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
        next.Operations().FinishOpening();
        next.session.controller->GetLocator().LocateMovie(0, false);
        return next.State().playList.GetEntry(0);
    };
    EXPECT_EQ(open().fullPathFileName, painted);
    std::filesystem::remove(painted);
    EXPECT_EQ(open().fullPathFileName, "");

    item.SetFullPath(former); // somebody who has not fetched the new one yet
    item.copy = {ReadMediaContent(former)};
    home.Put("evening.qvj", WriteSessionXml(saved));
    EXPECT_EQ(open().fullPathFileName, former);
    EXPECT_TRUE(open().HasDifferingMedia());

    Say("NEW_MOVIES_V13;1;0/0/\"board.tif\"/16#" + item.hash); // the others are still in the session
    Say("MOVIE_HASH;0;16#" + item.hash + ";16#" + item.fullHash);
    Say("PLAYLIST;1;0");
    Clear();
    ASSERT_EQ(operations.OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
    operations.FinishOpening();
    EXPECT_EQ(state.playList.GetPlayListSize(), 1);
    EXPECT_FALSE(state.playList.HasPendingEntries());
    EXPECT_EQ(Item(0).fullPathFileName, former);
    EXPECT_TRUE(Item(0).HasDifferingMedia());
    EXPECT_THAT(Sent(), testing::Not(testing::Contains("MOVIE_LOCATED;0")));
}

/// Disks with the same folders get new renderings at different times.
TEST_F(SessionFiles, AFormerCopyAtTheSavedPathDoesNotPassForANewRendering)
{
    const std::string path = home.Put("studio/comp.mov", "640 480 100 former"),
                      fetched = home.Put("downloads/comp.mov", "640 480 100 new");
    Preferences::GetInstance()->DefaultDownloadFolder = home / "downloads";
    const auto open = [&](int placedLater, int writtenLater) {
        SessionSnapshot saved;
        MovieListEntry& item = saved.movies.emplace_back();
        item.SetFullPath(fetched);
        item.ComputeHash();
        item.fullPathFileName = path;
        item.copy.age.placed += placedLater;
        item.copy.age.written += writtenLater;
        MovieListEntry sequence;
        sequence.movieIndex = 1;
        sequence.fileName = "cut.ref" + item.sequenceCrc + ".ref";
        saved.movies.push_back(sequence);
        home.Put("evening.qvj", WriteSessionXml(saved));
        Program next;
        EXPECT_EQ(next.Operations().OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
        next.Operations().FinishOpening();
        next.session.controller->GetLocator().LocateMovie(0, false);
        const MovieListEntry opened = next.State().playList.GetEntry(0);
        EXPECT_EQ(next.State().playList.GetEntry(1).fileName, "cut.ref" + opened.sequenceCrc + ".ref");
        return opened.fullPathFileName;
    };
    EXPECT_EQ(open(60, 60), fetched);
    EXPECT_EQ(open(60, 0), fetched) << "some copies have no dates of their own";
    EXPECT_EQ(open(-60, -60), path) << "it was rendered again since";
    EXPECT_EQ(open(60, -60), path) << "a slow line had brought the former one to whoever saved the session";
}

TEST_F(SessionFiles, ABoardIsStillComparedWithTheOneThatWasPaintedOverSince)
{
    const std::string border(2000, ' ');
    SessionSnapshot saved;
    for (const std::string name : {"a", "b", "c"}) {
        MovieListEntry& item = saved.movies.emplace_back();
        item.movieIndex = MovieIndex::FromNumber(static_cast<int>(saved.movies.size()) - 1);
        item.SetFullPath(home.Put(name + ".tif", "64 36 1 " + border + name + border));
        item.ComputeHash();
    }
    saved.movies[0].linkedHash = saved.movies[2].fullHash;
    home.Put("evening.qvj", WriteSessionXml(saved));
    home.Put("c.tif", "64 36 1 " + border + "d" + border);
    Program next;
    ASSERT_EQ(next.Operations().OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
    next.Operations().FinishOpening();
    const OrderedMovieList& playList = next.State().playList;
    const std::vector<MovieIndex> compared = playList.FindMovieIndexesByName("a.tif");
    ASSERT_EQ(compared.size(), 1u);
    EXPECT_EQ(playList.GetLinkedEntry(compared[0])->fileName, "c.tif");
}

/// The user had saved and lost the connection. What is here cannot be the new one, and the others' disk is
/// far away.
TEST_F(SessionFiles, BelongToAFilmThatWasRenderedAgainMeanwhile)
{
    const std::string former = home.Put("laptop/comp.mov", "640 480 100"),
                      proxy = home.Put("laptop/proxy.mov", "64 48 100"),
                      hash = ComputeFileFingerprint(home.Put("new", "640 480 168"));
    Say("NEW_MOVIES_V13;1;0/0/\"comp.mov\"/16#" + ComputeFileFingerprint(former));
    Say("PLAYLIST;1;0");
    Say("MOVIE_HASH;0;16#" + hash + ";undefined");
    for (const std::string& path : {std::string(), former, proxy}) {
        SessionSnapshot saved;
        MovieListEntry& item = saved.movies.emplace_back();
        item.fullPathFileName = path;
        item.ComputeHash();
        item.fileName = "comp.mov";
        item.hash = ComputeFileFingerprint(former);
        item.remoteInfo.fullPathFileName = former; // this disk has the same folders, with the former films
        saved.annotations.SetMovieMarker(item.movieIndex = 0, FrameMarker("ben", "too dark" + path, "Label"));
        home.Put("train.qvj", WriteSessionXml(saved));
        Clear();
        Item(0).fullPathFileName.clear();
        ASSERT_EQ(operations.OpenSessionFile(home / "train.qvj"), SessionFileResult::Read);
        operations.FinishOpening();
        EXPECT_EQ(state.playList.GetPlayListSize(), 1) << path;
        EXPECT_THAT(Sent(), testing::Not(testing::Contains(testing::StartsWith("REGISTER_MOVIES")))) << path;
        EXPECT_THAT(state.GetDisplayStore()->GetMovieMarkerText(0), testing::HasSubstr("too dark" + path));
        EXPECT_EQ(Item(0).hash, hash);
        EXPECT_EQ(Item(0).HasDifferingMedia(), !path.empty()) << path;
        EXPECT_THAT(Sent(), testing::Not(testing::Contains("MOVIE_LOCATED;0"))) << path;
    }
}

/// All states of the board, and another board that waits for its file, have one fingerprint.
TEST_F(SessionFiles, BelongToABoardThatWasPaintedOverMeanwhile)
{
    const auto paint = [&](const std::string& name, char drawing) {
        const std::string border(2000, ' ');
        return home.Put(name, "64 36 1 " + border + drawing + border);
    };
    const std::string former = paint("laptop/sh020.tif", 'a');
    const MediaContent content = ReadMediaContent(former);
    Say("NEW_MOVIES_V13;2;0/0/\"sh010.tif\"/16#" + content.hash + ";1/1/\"sh020.tif\"/16#" + content.hash);
    Say("PLAYLIST;2;0;1");
    for (const std::string& state : {content.fullHash, ComputeFileSha1(paint("new", 'b'))})
        Say("MOVIE_HASH;1;16#" + content.hash + ";16#" + state);
    for (const std::string& path : {std::string(), former}) {
        SCOPED_TRACE(path);
        SessionSnapshot saved;
        MovieListEntry& item = saved.movies.emplace_back();
        item.fullPathFileName = path;
        item.SetContent(content);
        item.copy = {path.empty() ? MediaContent() : content};
        item.fileName = "sh020.tif";
        saved.annotations.SetMovieMarker(item.movieIndex = 0, FrameMarker("ben", "too dark" + path, "Label"));
        home.Put("train.qvj", WriteSessionXml(saved));
        Clear();
        ASSERT_EQ(operations.OpenSessionFile(home / "train.qvj"), SessionFileResult::Read);
        operations.FinishOpening();
        EXPECT_THAT(Sent(), testing::Not(testing::Contains(testing::StartsWith("REGISTER_MOVIES"))));
        EXPECT_THAT(state.GetDisplayStore()->GetMovieMarkerText(1), testing::HasSubstr("too dark" + path));
        EXPECT_EQ(Item(1).HasDifferingMedia(), !path.empty());
        EXPECT_THAT(Sent(), testing::Not(testing::Contains("MOVIE_LOCATED;1")));
    }
}

/// Versions of a shot that begin alike.
TEST_F(SessionFiles, BelongToTheRenderingWithTheirName)
{
    const std::string former = std::string(40, 'a');
    Say("NEW_MOVIES_V13;2;0/0/\"comp_v1.mov\"/16#" + former + ";1/1/\"comp_v2.mov\"/16#" + former);
    Say("PLAYLIST;2;0;1");
    for (const std::string movie : {"0", "1"})
        Say("MOVIE_HASH;" + movie + ";16#" + std::string(39, 'b') + movie + ";undefined");
    SessionSnapshot saved;
    MovieListEntry& item = saved.movies.emplace_back();
    item.fileName = "comp_v2.mov";
    item.hash = former;
    saved.annotations.SetMovieMarker(item.movieIndex = 0, FrameMarker("ben", "too dark", "Label"));
    home.Put("train.qvj", WriteSessionXml(saved));
    ASSERT_EQ(operations.OpenSessionFile(home / "train.qvj"), SessionFileResult::Read);
    operations.FinishOpening();
    EXPECT_EQ(state.playList.GetPlayListSize(), 2);
    EXPECT_EQ(state.GetDisplayStore()->GetMovieMarkerText(1), "too dark");
}

/// The studio opens its session again on the next two mornings. Only then comes the file of somebody who was
/// away.
TEST_F(SessionFiles, BelongToMediaThatWasRenderedAgainBeforeTheSessionBegan)
{
    const auto paint = [](char colour) { // only its middle, which the fingerprint leaves out
        return "64 48 1 " + std::string(2000, ' ') + colour + std::string(2000, ' ');
    };
    struct Case {
        std::string name, former, monday, tuesday;
    };
    for (const auto& [name, former, monday, tuesday] :
         {Case{"comp.mov", "640 480 100", "640 480 168", "640 480 170"},
          Case{"board.tif", paint('a'), paint('b'), paint('c')}}) {
        SCOPED_TRACE(name);
        const std::string path = home.Put("studio/" + name, former);
        SessionSnapshot saved;
        MovieListEntry& item = AddFilm(saved, path);
        saved.annotations.SetMovieMarker(item.movieIndex = 0, FrameMarker("ben", name, "Label"));
        home.Put("studio.qvj", WriteSessionXml(saved));
        item.fullPathFileName = home.Put("laptop/" + name, former);
        home.Put("train.qvj", WriteSessionXml(saved));
        MovieListEntry opened;
        for (const std::string& rendered : {monday, tuesday}) {
            home.Put("studio/" + name, rendered);
            Program morning;
            ASSERT_EQ(morning.Operations().OpenSessionFile(home / "studio.qvj"), SessionFileResult::Read);
            morning.Operations().FinishOpening();
            ASSERT_TRUE(morning.Operations().SaveSession(home / "studio.qvj"));
            opened = morning.State().playList.GetEntry(0);
        }
        const auto changeUser = [&](const std::string& folder) {
            controller.GetLocator().GetSearch().filmsHere.Flush(); // it still belongs to the former one
            setenv("XDG_DATA_HOME", (home / folder).c_str(), 1);
        };
        const auto enter = [&] {
            state.playList.AddRemoteMovies({{-1, name, ComputeFileFingerprint(path), 0}});
            state.playList.SetPlayList({0});
        };
        changeUser("laptop"); // who was away
        enter();
        Item(0) = opened;
        Clear();
        operations.SendSessionToRoom();
        const std::vector<std::string> lines = Sent();
        enter(); // as somebody else
        for (const std::string& line : lines)
            if (line.starts_with("MOVIE_HASH;"))
                Say(line);
        const MediaContent present = ReadMediaContent(path);
        EXPECT_TRUE(Item(0).GetContent().IsSameAs(present));
        ASSERT_EQ(operations.OpenSessionFile(home / "train.qvj"), SessionFileResult::Read);
        operations.FinishOpening();
        EXPECT_EQ(state.playList.GetPlayListSize(), 1);
        EXPECT_FALSE(state.playList.HasPendingEntries());
        EXPECT_THAT(state.GetDisplayStore()->GetMovieMarkerText(0), testing::HasSubstr(name));
        EXPECT_TRUE(Item(0).GetContent().IsSameAs(present));
        EXPECT_TRUE(Item(0).HasDifferingMedia());
        changeUser("data");
    }
}

/// Somebody who was away has opened their file first. Their own copy is the former one, and may be read here,
/// too. The file that is opened now was saved before the rendering or after it.
TEST_F(SessionFiles, BringTheNewRenderingOfAFilmThatAColleagueHasBroughtAsItWas)
{
    const std::string former = "640 480 100", rendered = "640 480 168";
    for (const auto& [isReadable, isSavedBefore] :
         {std::pair(false, true), {true, true}, {false, false}, {true, false}}) {
        SCOPED_TRACE(std::to_string(isReadable) + std::to_string(isSavedBefore));
        const std::string studio = "studio" + std::to_string(isReadable + 2 * isSavedBefore),
                          path = home.Put(studio + "/comp.mov", former);
        SessionSnapshot saved;
        MovieListEntry& item = AddFilm(saved, path);
        BringFormer(item.hash, isReadable ? former : "");
        home.Put(studio + "/comp.mov", rendered);
        using namespace std::chrono_literals; // long enough ago to be whole
        std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - 1h);
        if (!isSavedBefore) {
            item.copy = {ReadMediaContent(path)};
            item.SetRenderedContent(item.copy);
        }
        home.Put("studio.qvj", WriteSessionXml(saved));
        ASSERT_EQ(operations.OpenSessionFile(home / "studio.qvj"), SessionFileResult::Read);
        operations.FinishOpening();
        EXPECT_EQ(state.playList.GetPlayListSize(), 1);
        EXPECT_FALSE(state.playList.HasPendingEntries());
        EXPECT_TRUE(WaitFor([&] { return Item(0).fullPathFileName == path && Item(0).totalFrames == 168; }));
        EXPECT_THAT(Sent(),
                    testing::Contains("MOVIE_HASH;0;16#" + ComputeFileFingerprint(path) + ";undefined"));
        operations.RemoveMovies({0});
        std::filesystem::remove_all(home / "laptop");
        std::filesystem::remove_all(home / studio);
        Clear();
    }
}

/// It has another name, or stands beside the new one.
TEST_F(SessionFiles, LeaveAFormerRenderingThatSomebodyHasKept)
{
    const std::string former = "640 480 100", rendered = "640 480 168";
    for (const auto& [kept, isNewThere] : {std::pair("comp_old.mov", false), {"kept/comp.mov", true}}) {
        SCOPED_TRACE(kept);
        const std::string path = home.Put("comp.mov", former);
        SessionSnapshot saved;
        AddFilm(saved, path);
        home.Put("evening.qvj", WriteSessionXml(saved));
        home.Put("comp.mov", rendered);
        Program program;
        program.Operations().AddMovies(home.Put(kept, former), {}, {});
        if (isNewThere)
            program.Operations().AddMovies(path, {}, {});
        program.Operations().OpenSessionFile(home / "evening.qvj");
        program.Operations().FinishOpening();
        ASSERT_EQ(program.State().playList.GetPlayListSize(), 2);
        EXPECT_EQ(program.State().playList.GetEntry(0).fullPathFileName, home / kept);
        EXPECT_EQ(program.State().playList.GetEntry(1).fullPathFileName, path);
    }
}

/// With the same pictures, sound that is not compressed takes the same room, and the fingerprint stays.
TEST_F(SessionFiles, TellOfASoundMixThatWasMadeOvernightAndOfNoCopy)
{
    struct : IMediaProbe {
        bool Probe(const std::string&, MovieListEntry& item) override
        {
            item.mediaKind = MediaKind_Movie;
            item.hasEvenSound = true;
            return true;
        }
    } reels;
    session.probe.realProbe = &reels;
    const std::string path = home / "films/reel.mov", border(2000, ' ');
    const auto mix = [&](const std::string& sound, std::chrono::hours age) {
        home.Put("films/reel.mov", border + sound + border);
        std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - age);
    };
    for (const auto& [sound, isCompared] :
         {std::pair("morning", false), {"morning", true}, {"evening", true}}) { // the last is only a copy
        SCOPED_TRACE(sound + std::to_string(isCompared));
        mix("evening", std::chrono::hours(9));
        SessionSnapshot saved;
        MovieListEntry& item = AddFilm(saved, path);
        if (isCompared)
            item.GetFullHash();
        item.movieIndex = 0;
        item.transferAccount = CreateAccountForURL(URL("sftp://host/reel.mov"));
        item.uploaded = true;
        home.Put("day.qvj", WriteSessionXml(saved));
        mix(sound, std::chrono::hours(1));
        Clear();
        ASSERT_EQ(operations.OpenSessionFile(home / "day.qvj"), SessionFileResult::Read);
        operations.FinishOpening();
        Number(1);
        const std::string line = "MOVIE_HASH;0;16#" + item.hash + ";16#" + ComputeFileSha1(path);
        EXPECT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), line) == 1; }));
        EXPECT_EQ(Item(0).uploaded, !isCompared || std::string("evening") == sound) << "nothing tells";
        operations.RemoveMovies({0});
    }
}

/// Versions of a shot that begin with the same slate are compared before they join, which the shots behind
/// them do not wait for.
TEST_F(SessionFiles, KeepTheirOrderWhileFilmsAreCompared)
{
    struct : IMediaProbe {
        bool Probe(const std::string&, MovieListEntry& item) override
        {
            item.mediaKind = MediaKind_Movie;
            return true;
        }
    } films;
    session.probe.realProbe = &films;
    for (const SessionPhase phase : {SessionPhase::Live, SessionPhase::Local}) {
        const bool isOnline = phase == SessionPhase::Live;
        SCOPED_TRACE(isOnline);
        SessionSnapshot saved;
        for (const auto& [name, shot] : {std::pair("former.mov", "a"), {"new.mov", "b"}, {"next.mov", ""}}) {
            const std::string border(5'000'000, *shot ? ' ' : '.');
            home.Put(name, border + shot + border);
            saved.movies.emplace_back().SetFullPath(home / name);
            saved.movies.back().ComputeHash();
            const auto number = std::ssize(saved.movies); // off line they were put into another order
            saved.movies.back().movieIndex = MovieIndex::FromNumber(isOnline ? number : 10 - number);
        }
        saved.movies.erase(saved.movies.begin());
        home.Put("new.qvj", WriteSessionXml(saved));
        state.phase = phase;
        operations.AddMovies(home / "former.mov", {}, {});
        if (isOnline)
            Number(1);
        TellThatFilmPlays(); // a film plays
        operations.OpenSessionFile(home / "new.qvj");
        operations.AddOpenedItems();
        if (isOnline)
            Number(1, 1);
        ASSERT_EQ(state.playList.GetPlayListSize(), 2) << "the new one is still compared";
        ASSERT_TRUE(WaitFor([&] { return !operations.IsOpeningSessionFile(); }));
        if (isOnline) {
            Number(1, 2);
            Say("NEW_MOVIES_V13;1;0/3/\"bens.mov\"/16#1234"); // it has come meanwhile
            Say("PLAYLIST;4;0;1;2;3");
            RunQueue();
            EXPECT_THAT(Sent(), testing::Contains("SET_PLAYLIST;4;0;2;1;3"));
            Say("PLAYLIST;0", "me");
        }
    }
    std::vector<std::string> names;
    for (const MovieIndex movie : state.playList.GetPlayList())
        names.push_back(Item(movie).fileName);
    EXPECT_THAT(names, testing::ElementsAre("former.mov", "new.mov", "next.mov"));
}

/// The server has the former one. Whoever has that, too, had counted as seeing the same pictures.
TEST_F(SessionFiles, WhatWasRenderedAgainSinceItsUploadIsTheNewOne)
{
    const auto paint = [](char colour) { // only its middle, which the fingerprint leaves out
        return "64 48 1 " + std::string(2000, ' ') + colour + std::string(2000, ' ');
    };
    struct Case {
        const char* name;
        std::string former, rendered;
    };
    for (const auto& [name, former, rendered] :
         {Case{"comp.mov", "640 480 100 former", "640 480 100 new"}, {"board.tif", paint('a'), paint('b')}}) {
        SCOPED_TRACE(name);
        const std::string path = home.Put(name, former);
        SessionSnapshot saved;
        MovieListEntry& item = AddFilm(saved, path);
        item.transferAccount = CreateAccountForURL(URL("sftp://host/" + item.fileName));
        item.uploaded = true;
        home.Put("evening.qvj", WriteSessionXml(saved));
        const auto open = [&] {
            Program next;
            EXPECT_EQ(next.Operations().OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
            next.Operations().FinishOpening();
            return next.State().playList.GetEntry(0);
        };
        EXPECT_TRUE(open().uploaded);

        home.Put(name, rendered);
        const MovieListEntry opened = open();
        EXPECT_TRUE(opened.GetContent().IsSameAs(ReadMediaContent(path)));
        EXPECT_FALSE(opened.uploaded);

        item.SetContent(opened.GetContent());
        home.Put(name, former);
        home.Put("evening.qvj", WriteSessionXml(saved));
        EXPECT_TRUE(open().HasDifferingMedia());
        EXPECT_TRUE(open().uploaded) << "it can be fetched";
    }
}

TEST_F(SessionFiles, TheOthersHearWhereAGuestsFilmsAre)
{
    SessionSnapshot guest;
    for (const int film : {0, 1, 2}) {
        const std::string path = home.Put(std::to_string(film) + ".mov", "640 480 10" + std::to_string(film));
        MovieListEntry& item = guest.movies.emplace_back();
        item.fileName = GetFileNameFromPath(path);
        item.hash = ComputeFileFingerprint(path);
        (film == 2 ? item.fullPathFileName : item.remoteInfo.fullPathFileName) = path;
    }
    std::filesystem::remove(home / "2.mov"); // the studio's disk is not here
    home.Put("guest.qvj", WriteSessionXml(guest));
    ASSERT_EQ(operations.OpenSessionFile(home / "guest.qvj"), SessionFileResult::Read);
    operations.FinishOpening();
    Number(3);
    for (const int film : {0, 1, 2}) // the others know only what is sent
        Item(MovieIndex::FromNumber(film)).remoteInfo.fullPathFileName.clear();
    for (const std::string& line : std::vector(Sent()))
        if (line.starts_with("MOVIE_INFO"))
            Say(line, "me"); // everybody gets it
    for (const int film : {0, 1, 2})
        EXPECT_EQ(Item(MovieIndex::FromNumber(film)).remoteInfo.fullPathFileName,
                  home / std::to_string(film) + ".mov");
}

/// Old clients do not tell whether their films are ShotGrid's, which was once taken for number 0 there.
TEST_F(SessionFiles, FilmsOfOldClientsStayApart)
{
    AddItems(3);
    for (const char* film : {"0", "1", "2"})
        Say(std::string("MOVIE_INFO;") + film + ";640;480;100;25;100;25;1000;\"h264\";\"C:\\theirs\\a.mov\"");
    EXPECT_EQ(Item(0).trackerIds.shotgunVersionId, -1);
    Item(0).hash = std::string(40, 'a');
    Item(0).transferAccount = CreateAccountForURL(URL("ftp://server/a.mov"));
    for (const int number : {-1, 0}) {
        for (const MovieIndex movie : state.playList.GetPlayList())
            Item(movie).trackerIds.shotgunVersionId = Item(movie).trackerIds.shotgunProjectId = number;
        ASSERT_TRUE(operations.SaveSession(home / "guest.qvj"));
        Program next;
        ASSERT_EQ(next.Operations().OpenSessionFile(home / "guest.qvj"), SessionFileResult::Read);
        next.Operations().FinishOpening();
        ASSERT_EQ(next.State().playList.GetPlayListSize(), 3) << number;
        const MovieListEntry film = next.State().playList.GetEntry(0);
        EXPECT_EQ(film.hash, Item(0).hash) << number;
        EXPECT_FALSE(film.IsOnShotGrid()) << number;
    }
}

TEST_F(SessionFiles, AFilmWhoseNameIsNotUtf8IsFoundAgain)
{
    const std::string name = "caf\xE9/r\xE9sum\xE9.mov";
    home.Put(name, "64 48 10");
    Program first, second;
    first.Operations().AddMovies(home / name, {}, {});
    ASSERT_TRUE(first.Operations().SaveSession(home / "latin.qvj"));
    second.Operations().OpenSessionFile(home / "latin.qvj");
    second.Operations().FinishOpening();
    EXPECT_EQ(second.State().playList.GetEntry(0).fullPathFileName, home / name);
}

/// On another computer a memory stick has another path.
TEST_F(SessionFiles, FindTheFilmsThatWereTakenAlong)
{
    home.Put("stick/films/été/cut.mov", "640 480 100");
    home.Put("stick/films/other.mov", "640 480 200");
    home.Put("stick/top.mov", "640 480 300");
    Program first, second;
    for (const char* const film : {"stick/films/été/cut.mov", "stick/films/other.mov", "stick/top.mov"})
        first.Operations().AddMovies(home / film, {}, {});
    ASSERT_TRUE(first.Operations().SaveSession(home / "stick/class.qvj"));
    std::filesystem::rename(home / "stick", home / "elsewhere");
    home.Put("elsewhere/films/other.mov", "640 480 222");

    second.Operations().OpenSessionFile(home / "elsewhere/class.qvj");
    second.Operations().FinishOpening();
    const OrderedMovieList& playList = second.State().playList;
    EXPECT_EQ(playList.GetEntry(0).fullPathFileName, home / "elsewhere/films/été/cut.mov");
    EXPECT_EQ(playList.GetEntry(1).fullPathFileName, "") << "that is another film";
    EXPECT_EQ(playList.GetEntry(2).fullPathFileName, home / "elsewhere/top.mov");
}

TEST_F(SessionFiles, AnItemThatFailsCostsOnlyItself)
{
    Program program;
    program.session.probe.onProbe = [count = 0]() mutable {
        if (++count == 1)
            throw std::runtime_error("no memory");
    };
    program.Operations().OpenSessionFile(home / "full.qvj");
    program.Operations().FinishOpening();
    EXPECT_EQ(program.State().playList.GetPlayListSize(), 2);

    program.session.controller->GetServices().makeReceiveStream = nullptr;
    MovieListEntry remote, next;
    remote.fileName = next.fileName = "remote.mov";
    remote.transferAccount->url = URL("ftp://host/remote.mov");
    remote.downloadAfterRegistration = true;
    const auto notes = std::make_shared<MovieAnnotations>();
    notes->notes = "kept";
    program.Operations().RegisterMovies({remote, next}, {nullptr, notes});
    EXPECT_EQ(
        program.State().GetDisplayStore()->GetMovieMarkerText(program.State().playList.GetPlayList().back()),
        "kept");
}

TEST_F(SessionFiles, AFileThatFailsInAFolderCostsOnlyItself)
{
    home.Put("more/a.mov", "64 48 10");
    home.Put("more/b.mov", "64 48 20");
    Program program;
    program.session.probe.onProbe = [count = 0]() mutable {
        if (++count == 1)
            throw std::runtime_error("no memory");
    };
    const AddMoviesResult result = program.Operations().AddMovieFiles({home / "more"}, false, false, {});
    EXPECT_EQ(result.notAddedFiles.size(), 1u);
    EXPECT_EQ(result.addedEntries.size(), 1u);
}

TEST_F(SessionFiles, AWriteProtectedOneStays)
{
    std::filesystem::permissions(home / "full.qvj", std::filesystem::perms::owner_read);
    EXPECT_FALSE(operations.SaveSession(home / "full.qvj"));
    EXPECT_EQ(ReadWholeFile(home / "full.qvj"), written);
}

TEST_F(SessionFiles, NoteAndDrawingsStandInTheOrderInWhichTheyCame)
{
    AddItems(1);
    const auto draw = [&](int frame) {
        state.AddDisplayEntry(0, frame,
                              std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0, 0, 1, 1}, 255));
    };
    state.GetDisplayStore()->SetFrameMarker(0, 1, FrameMarker("me", "early", "Label"));
    draw(1);
    draw(2);
    state.GetDisplayStore()->SetFrameMarker(0, 2, FrameMarker("me", "late", "Label"));
    const std::string text = WriteSessionXml(operations.TakeSnapshot());
    EXPECT_LT(text.find("early"), text.find("<circle"));
    EXPECT_GT(text.find("late"), text.rfind("<circle"));
}

TEST_F(SessionFiles, OpenedAgainTheyLeaveNotesChatAndGroupsAsTheyAre)
{
    Program program;
    SessionState& open = program.State();
    const auto openFile = [&] {
        ASSERT_EQ(program.Operations().OpenSessionFile(home / "full.qvj"), SessionFileResult::Read);
        program.Operations().FinishOpening();
    };
    const auto getTexts = [&] {
        std::string texts = open.chatText + open.GetDisplayStore()->GetSessionMarker().text;
        for (const int movie : {0, 1, 2})
            texts += "\n" + ListNotes(open, MovieIndex::FromNumber(movie));
        return texts;
    };
    openFile();
    open.GetDisplayStore()->SetFrameMarker(0, 0, {"me", "typed", "Label"}); // the file has an empty one there
    std::vector<MovieIndex> members = open.playList.GetGroupMovieIndexes("Szene 1", false);
    ASSERT_EQ(members.size(), 2u);
    std::ranges::reverse(members);
    open.playList.SetGroupMovies("Szene 1", members);
    const std::string before = getTexts();
    openFile();
    EXPECT_EQ(getTexts(), before);
    std::vector<MovieIndex> after = open.playList.GetGroupMovieIndexes("Szene 1", false);
    after.resize(2);
    EXPECT_EQ(after, members);
}

/// The others never get them, so a room does not give them back. What was chosen since then stays.
TEST_F(SessionFiles, GiveLooksAndColourSpacesBackToWhoHasJoinedAgain)
{
    SessionSnapshot saved;
    MovieListEntry& item = saved.movies.emplace_back();
    item.SetFullPath(home.Put("comp.mov", "640 480 100"));
    item.ComputeHash();
    item.movieIndex = 0;
    item.ocioLook = "night";
    item.ocioColourSpace = "ACEScct";
    item.colourSettings.applyColourGradingLUTToAllMovies = true;
    home.Put("saved.qvj", WriteSessionXml(saved));
    using Profile = std::tuple<std::string, std::string, bool>; // colour space, look, for all items
    const Profile own{"ACEScct", "night", true};
    for (const auto& [before, after] : {std::pair(Profile("default", "", false), own),
                                        {{"sRGB", "", false}, own},
                                        {{"sRGB", "warm", false}, {"sRGB", "warm", false}},
                                        {{"raw", "", false}, {"raw", "", false}},
                                        {{"sRGB", "", true}, {"sRGB", "", true}}}) {
        state.playList.AddRemoteMovies({{-1, "comp.mov", item.hash, 0}});
        state.playList.SetPlayList({0});
        bool& isForAll = Item(0).colourSettings.applyColourGradingLUTToAllMovies;
        std::tie(Item(0).ocioColourSpace, Item(0).ocioLook, isForAll) = before;
        view.changes.clear();
        ASSERT_EQ(operations.OpenSessionFile(home / "saved.qvj"), SessionFileResult::Read);
        operations.FinishOpening();
        EXPECT_EQ(Profile(Item(0).ocioColourSpace, Item(0).ocioLook, isForAll), after);
        EXPECT_THAT(view.changes, testing::Contains(SessionChange::Colours));
    }
}

/// Of a shot some have a film in place of the frames, whose numbers mean other colours.
TEST_F(SessionFiles, LeaveTheFramesOrTheProxyThatIsHereAndItsColourSpace)
{
    for (const bool wasProxy : {true, false}) {
        const std::string frame = home.Put("studio/shot.0001.exr", "64 48 1"),
                          proxy = home.Put("home/shot.mov", "64 48 10");
        SessionSnapshot saved;
        MovieListEntry& item = saved.movies.emplace_back();
        item.SetFullPath(wasProxy ? proxy : frame);
        item.ComputeHash();
        item.fileName = "shot.0001.exr";
        item.hash = ComputeFileFingerprint(frame);
        item.AcceptCopy(item.copy);
        item.ocioColourSpace = wasProxy ? "sRGB" : "linear";
        item.ocioLook = "night";
        home.Put("saved.qvj", WriteSessionXml(saved));
        std::filesystem::remove(item.fullPathFileName);

        state.playList.AddRemoteMovies({{-1, "shot.0001.exr", item.hash, 0}});
        state.playList.SetPlayList({0});
        const std::string present = wasProxy ? frame : proxy;
        Item(0).fullPathFileName = present;
        Item(0).AcceptCopy(ReadMediaContent(present));
        Item(0).codecName = wasProxy ? "EXR" : "H.264";
        Item(0).ocioColourSpace = Item(0).GetColourSpaceOfFile();
        ASSERT_EQ(operations.OpenSessionFile(home / "saved.qvj"), SessionFileResult::Read);
        operations.FinishOpening();
        EXPECT_EQ(state.playList.GetPlayListSize(), 1);
        EXPECT_EQ(Item(0).fullPathFileName, present);
        EXPECT_EQ(Item(0).ocioLook, "night");
        EXPECT_EQ(Item(0).ocioColourSpace, wasProxy ? "linear" : "sRGB");
    }
}

/// The history of a room tells no time of its messages.
TEST_F(SessionFiles, DoNotRepeatTheChatForWhoHasJoinedAgain)
{
    Program program;
    std::string& chat = program.State().chatText;
    const std::tm time{.tm_min = 5, .tm_hour = 14};
    const std::string saved = MakeChatEntry("Ann", "dark", time) + MakeChatEntry("Ben", "yes", time);
    chat = saved;
    ASSERT_TRUE(program.Operations().SaveSession(home / "chat.qvj"));
    const std::string first = MakeChatEntry("Ann", "dark"), whole = first + MakeChatEntry("Ben", "yes"),
                      longer = whole + MakeChatEntry("Ann", "bye"), other = MakeChatEntry("Zoë", "hi");
    for (const auto& [before, after] :
         {std::pair(longer, longer), {whole, whole}, {first, saved}, {other, other + saved}}) {
        chat = before;
        ASSERT_EQ(program.Operations().OpenSessionFile(home / "chat.qvj"), SessionFileResult::Read);
        EXPECT_EQ(chat, after);
    }
}

TEST_F(SessionFiles, ASecondOneAddsToAGroupBehindItsMembers)
{
    const auto put = [&](const std::string& letter, const std::string& order) {
        std::string document = written.substr(0, written.find('>', written.find("<session")) + 1) +
                               "<orderedGroup name=\"Day\">" + order + "</orderedGroup>";
        for (const char* const number : {"0", "1", "2"}) {
            const std::string name = letter + number + ".mov";
            home.Put(name, "10 10 10 " + name);
            document += "<media movieIndex=\"" + std::string(number) + "\"><name>" + name +
                        "</name><locators><path>" + home / name +
                        "</path></locators><group>Day</group></media>";
        }
        return home.Put(letter + ".qvj", document + "</session>");
    };
    Program program;
    program.Operations().OpenSessionFile(put("a", "2;0;1"));
    program.Operations().FinishOpening();
    program.Operations().OpenSessionFile(put("b", "1;2;0"));
    program.Operations().FinishOpening();
    std::string names;
    for (const MovieIndex movie : program.State().playList.GetGroupMovieIndexes("Day", false))
        names += program.State().playList.GetEntry(movie).fileName.substr(0, 2) + " ";
    EXPECT_EQ(names, "a2 a0 a1 b0 b1 b2 ");
}

/// Scripts write such files.
TEST_F(SessionFiles, AGroupHasTheMembersThatOnlyItsOrderNames)
{
    std::string document = written.substr(0, written.find('>', written.find("<session")) + 1) +
                           "<orderedGroup name=\"Empty\">\n</orderedGroup>"
                           "<orderedGroup name=\"Day\">\n 2;0;2\n</orderedGroup>";
    for (const char* const number : {"0", "1", "2"}) {
        const std::string name = std::string("a") + number + ".mov";
        document += "<media movieIndex=\"" + std::string(number) + "\"><name>" + name +
                    "</name><locators><path>" + home.Put(name, "10 10 10 " + name) +
                    "</path></locators></media>";
    }
    Program program;
    program.Operations().OpenSessionFile(home.Put("a.qvj", document + "</session>"));
    program.Operations().FinishOpening();
    std::string names;
    for (const MovieIndex movie : program.State().playList.GetGroupMovieIndexes("Day", false))
        names += program.State().playList.GetEntry(movie).fileName + " ";
    EXPECT_EQ(names, "a2.mov a0.mov ");
    EXPECT_TRUE(program.State().playList.GetGroupMovieIndexes("Empty", false).empty());
}

/// Nobody has the old file any more.
TEST_F(SessionFiles, AFilmThatWasRenderedAgainIsKnownByWhatItIsNow)
{
    for (const char* const name : {"a.mov", "b.mov"})
        home.Put(name, std::string("10 10 10 ") + name);
    Program first;
    for (const char* const name : {"a.mov", "b.mov"})
        first.Operations().AddMovies(home / name, {}, {});
    const auto getCrc = [](Program& program, MovieIndex movie) {
        return program.State().playList.GetEntry(movie).sequenceCrc;
    };
    first.Operations().LinkMovies(0, 1);
    first.Operations().LinkMovies(1, 0);
    first.Operations().AddMovies(home / ("cut.ref" + getCrc(first, 0) + "," + getCrc(first, 1) + ".ref"), {},
                                 {});
    ASSERT_TRUE(first.Operations().SaveSession(home / "saved.qvj"));
    FilmsHere().Remember(first.State().playList.CopyMovies()); // at once
    home.Put("a.mov", "10 10 12 a, better");

    Program next;
    ASSERT_EQ(next.Operations().OpenSessionFile(home / "saved.qvj"), SessionFileResult::Read);
    next.Operations().FinishOpening();
    OrderedMovieList& playList = next.State().playList;
    ASSERT_EQ(playList.GetPlayListSize(), 3);
    const MovieIndex a = playList.FindMovieIndexesByHash(ComputeFileFingerprint(home / "a.mov")).at(0);
    ASSERT_NE(a, MovieIndex_Invalid);
    const MovieListEntry b = playList.GetEntry(playList.GetLinkedEntry(a)->movieIndex);
    EXPECT_EQ(b.fileName, "b.mov");
    EXPECT_EQ(playList.GetLinkedEntry(b.movieIndex)->movieIndex, a);
    const std::string cut = "cut.ref" + getCrc(next, a) + "," + b.sequenceCrc + ".ref";
    EXPECT_EQ(playList.FindMovieIndexesByName(cut).size(), 1u) << cut;

    next.Operations().OpenSessionFile(home / "saved.qvj");
    next.Operations().FinishOpening();
    EXPECT_EQ(playList.FindMovieIndexesByName("a.mov").size(), 1u) << "the session has it";
}

/// The session was saved before anybody noticed, and its playlist was put into another order.
TEST_F(SessionFiles, ASequencePlaysBothFilmsAgainAfterOneWasCopiedOverTheOther)
{
    const std::vector<std::string> names = {"a.mov", "b.mov"}, contents = {"10 10 10 a", "10 10 12 b"};
    for (const size_t overwritten : {0, 1}) {
        SCOPED_TRACE(overwritten);
        const std::string path = home / names[overwritten];
        Program first, next;
        OrderedMovieList& playList = first.State().playList;
        for (const size_t each : {0, 1})
            first.Operations().AddMovies(home.Put(names[each], contents[each]), {}, {});
        first.Operations().AddMovies(home / ("cut.ref" + playList.GetNameInSequences(0) + "," +
                                             playList.GetNameInSequences(1) + ".ref"),
                                     {}, {});
        const auto put = [&](const std::string& content) {
            using namespace std::chrono_literals;
            home.Put(names[overwritten], content);
            std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - 1h);
        };
        put(contents[1 - overwritten]);
        ASSERT_TRUE(first.session.controller->GetLocator().LocateMovie(
            MovieIndex::FromNumber(static_cast<int>(overwritten)), {}, false));
        ASSERT_EQ(playList.GetEntry(0).hash, playList.GetEntry(1).hash);
        playList.SetPlayListOrder({1, 0, 2});
        ASSERT_TRUE(first.Operations().SaveSession(home / "saved.qvj"));

        put(contents[overwritten]);
        ASSERT_EQ(next.Operations().OpenSessionFile(home / "saved.qvj"), SessionFileResult::Read);
        next.Operations().FinishOpening();
        std::string played;
        for (const MovieListEntry& item : next.State().playList.CopyMovies())
            for (const MovieIndex film : GetSequenceParts(next.State(), item.fileName).GetMovieIndexes())
                played += next.State().playList.GetEntry(film).fileName + " ";
        EXPECT_EQ(played, "a.mov b.mov ");
    }
}

TEST_F(SessionFiles, AFilmThatIsCalledNearlyLikeASequenceStaysAFilm)
{
    Program first, next;
    const std::vector<std::string> names = {"sh010.ref.mov", "plate.reference_v2.mov"};
    for (const std::string& name : names)
        first.Operations().AddMovies(home.Put(name, "10 10 10 " + name), {}, {});
    ASSERT_TRUE(first.Operations().SaveSession(home / "saved.qvj"));
    ASSERT_EQ(next.Operations().OpenSessionFile(home / "saved.qvj"), SessionFileResult::Read);
    next.Operations().FinishOpening();
    for (const MovieListEntry& film : next.State().playList.CopyMovies()) {
        EXPECT_EQ(film.fileName, names.at(film.movieIndex.ToNumber()));
        EXPECT_EQ(film.fullPathFileName, home / film.fileName);
    }
    EXPECT_EQ(next.State().playList.GetPlayListSize(), 2);
}

/// A colleague has put its films into another order while this user's line was broken.
TEST_F(SessionFiles, OpenedAgainTheyDoNotBringBackASequenceThatWasEditedMeanwhile)
{
    Program program;
    OrderedMovieList& playList = program.State().playList;
    for (const std::string film : {"a", "b"})
        program.Operations().AddMovies(home.Put(film + ".mov", "10 10 10 " + film), {}, {});
    const auto name = [&](MovieIndex first, MovieIndex second) {
        return "cut.ref" + playList.GetEntry(first).sequenceCrc + "," +
               playList.GetEntry(second).sequenceCrc + ".ref";
    };
    program.Operations().AddMovies(home / name(0, 1), {}, {});
    ASSERT_TRUE(program.Operations().SaveSession(home / "saved.qvj"));
    program.Operations().SetSequenceName(2, name(1, 0));
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "saved.qvj"), SessionFileResult::Read);
    program.Operations().FinishOpening();
    EXPECT_EQ(playList.GetPlayListSize(), 3);
    EXPECT_EQ(playList.GetEntry(2).fileName, name(1, 0));
}

/// As everybody does who goes back into a session after their connection was lost.
TEST_F(SessionFiles, OpenedAgainTheyAddNoSequenceTwice)
{
    Program program;
    OrderedMovieList& playList = program.State().playList;
    program.Operations().AddMovies(home.Put("a.mov", "10 10 10 a"), {}, {});
    const std::string cut = "cut.ref" + playList.GetEntry(0).sequenceCrc + ".ref";
    for (int copy = 0; copy < 2; ++copy) // one for each of two play ranges, maybe
        program.Operations().AddMovies(home / cut, {}, {});
    ASSERT_TRUE(program.Operations().SaveSession(home / "saved.qvj"));
    for (Program next; Program* const opener : {&program, &next, &next}) {
        ASSERT_EQ(opener->Operations().OpenSessionFile(home / "saved.qvj"), SessionFileResult::Read);
        opener->Operations().FinishOpening();
        EXPECT_EQ(opener->State().playList.FindMovieIndexesByName(cut).size(), 2u);
    }
}

/// Their films are gone with the program that had fetched them, and their links are not in the file.
TEST_F(SessionFiles, OpenedAgainTheyAddNoVersionOfATrackerTwice)
{
    SessionSnapshot saved;
    for (const int number : {0, 1, 2, 3, 4}) {
        MovieListEntry& item = saved.movies.emplace_back();
        item.movieIndex = MovieIndex::FromNumber(number);
        item.fileName = "sh010_comp";
        item.missingFilePath = home / "gone" + std::to_string(number) + ".mp4";
        item.hash = std::string(39, 'f') + std::to_string(number);
        item.transferAccount = CreateAccountForURL(URL("https://storage/film.mp4"));
        if (number < 2)
            item.trackerIds.ftrackAssetVersionId = std::to_string(number);
        else if (number < 4)
            item.trackerIds.shotgunVersionId = item.trackerIds.shotgunProjectId = number;
        else
            item.trackerIds.nimDailiesId = item.trackerIds.nimTaskId = number;
        saved.annotations.SetMovieMarker(item.movieIndex, FrameMarker("me", "Darker", "Label"));
    }
    home.Put("versions.qvj", WriteSessionXml(saved));
    Program program;
    OrderedMovieList& playList = program.State().playList;
    for (const int times : {1, 2}) {
        ASSERT_EQ(program.Operations().OpenSessionFile(home / "versions.qvj"), SessionFileResult::Read);
        program.Operations().FinishOpening();
        EXPECT_EQ(playList.GetPlayListSize(), 5) << times;
    }
    EXPECT_EQ(program.State().GetDisplayStore()->GetMovieMarkerText(0), "Darker");
    EXPECT_EQ(playList.GetLockedEntry(playList.GetPlayList().at(1))->trackerIds.ftrackAssetVersionId, "1");

    Program next; // that knows of a colleague's version only what it shows
    AddMovieOptions options;
    options.keepWhenMissing = true;
    options.hash = std::string(39, 'f') + "1";
    next.Operations().AddMovies("", options, {});
    next.Operations().OpenSessionFile(home / "versions.qvj");
    next.Operations().FinishOpening();
    EXPECT_EQ(next.State().playList.GetPlayListSize(), 5);
    EXPECT_EQ(next.State().playList.GetEntry(0).trackerIds.ftrackAssetVersionId, "1");
}

TEST_F(SessionFiles, AnItemWithoutANameGetsOneAndOnesOfScriptsNeedNoWatermark)
{
    AddMovieOptions options;
    options.keepWhenMissing = true;
    Program program;
    program.Operations().AddMovies("", options, {});
    EXPECT_EQ(program.State().playList.GetEntry(0).fileName, "Untitled");

    std::string document =
        written.substr(0, written.find('>', written.find("<session"))) + " fromScript=\"True\">";
    for (const char* const name : {"a.mov", "", "b.mov"})
        document +=
            "<media><name>" + std::string(name) + "</name><locators><path>" +
            home.Put(std::string("films/") + (*name ? name : "c.mov"), "10 10 10 " + std::string(name)) +
            "</path></locators></media>";
    home.Put("script.qvj", document + "</session>");
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "script.qvj"), SessionFileResult::Read);
    program.Operations().FinishOpening();
    ASSERT_EQ(program.State().playList.GetPlayListSize(), 4);
    EXPECT_EQ(program.State().playList.GetEntry(2).fileName, "c.mov");
    EXPECT_TRUE(program.State().playList.GetEntry(2).packageExcluded);
}

/// It does not tell when they were written.
TEST_F(SessionFiles, OfAFormerProgramFindUploadedFilmsThatTravelWithThem)
{
    home.Put("stick/films/cut.mov", "640 480 100");
    Program first, second;
    first.Operations().AddMovies(home / "stick/films/cut.mov", {}, {});
    first.State().playList.ChangeEntry(0, [](MovieListEntry& item) {
        item.transferAccount = CreateAccountForURL(URL("https://host/cut.mov"));
        item.uploaded = true;
    });
    ASSERT_TRUE(first.Operations().SaveSession(home / "stick/class.qvj"));
    std::string text = *ReadWholeFile(home / "stick/class.qvj");
    for (const std::string name : {"placed", "written"}) {
        const size_t from = text.find("<" + name + ">"), end = text.find("</" + name + ">");
        ASSERT_NE(end, std::string::npos);
        text.erase(from, end + name.size() + 3 - from);
    }
    std::filesystem::rename(home / "stick", home / "elsewhere");
    home.Put("elsewhere/class.qvj", text);
    second.Operations().OpenSessionFile(home / "elsewhere/class.qvj");
    second.Operations().FinishOpening();
    EXPECT_EQ(second.State().playList.GetEntry(0).fullPathFileName, home / "elsewhere/films/cut.mov");
}

TEST_F(SessionFiles, MayBeAddedWhileAWorkerLooksThroughWhatIsStillToCome)
{
    MediaSearch& search = controller.GetLocator().GetSearch();
    std::map<int, MovieListEntry> coming;
    for (int place = 0; place < 300; ++place) {
        coming[place].fileName = "a film with a long name, number " + std::to_string(place);
        coming[place].hash = std::string(40, 'a');
        coming[place].missingFilePath = home / coming[place].fileName;
    }
    std::atomic<bool> isOver = false;
    std::thread reading([&] {
        const MovieListEntry item;
        while (!isOver) {
            search.FindOtherOwner(item, home / "films/x", {std::string(40, 'b')});
            std::this_thread::sleep_for(std::chrono::microseconds(50)); // else the other never gets the lock
        }
    });
    for (int time = 0; time < 20; ++time) {
        search.SetComing(coming);
        for (int place = 0; place < 300; ++place)
            search.HasCome(place);
    }
    isOver = true;
    reading.join();
}

TEST_F(FilmsOfYesterday, KeepTheRangeOfEverybodysPicturesWhereTheFormerOnesAreShorter)
{
    MovieListEntry& item = Save(Render("comp.mov", "640 480 150"));
    item.SetContent({std::string(40, '5')});
    item.totalFrames = 150;
    item.remoteInfo.totalFrames = 200;
    item.inFrame = 99;
    item.outFrame = 179;
    Program program;
    Open(program);
    const MovieListEntry opened = program.State().playList.GetEntry(0);
    EXPECT_EQ(opened.fullPathFileName, item.fullPathFileName);
    EXPECT_TRUE(opened.HasDifferingMedia());
    EXPECT_EQ(opened.inFrame, 99);
    EXPECT_EQ(opened.outFrame, 179);
}

TEST_F(SessionFiles, BringNoProxyOfANewRendering)
{
    const std::string former = "640 480 100", rendered = "640 480 168";
    for (const bool isReadable : {false, true}) {
        SCOPED_TRACE(isReadable);
        const std::string path = home.Put("studio/comp.mov", former);
        SessionSnapshot saved;
        MovieListEntry& item = AddFilm(saved, path);
        BringFormer(item.hash, isReadable ? former : "");
        home.Put("studio/comp.mov", rendered);
        item.copy = {ReadMediaContent(path)};
        item.SetRenderedContent(item.copy);
        std::filesystem::remove(path); // this user only has a proxy
        const std::string proxy = home.Put("proxies/comp.mov", "320 240 168");
        using namespace std::chrono_literals;
        std::filesystem::last_write_time(proxy, std::filesystem::file_time_type::clock::now() - 1h);
        item.fullPathFileName = proxy;
        item.AcceptCopy(ReadMediaContent(proxy));
        home.Put("studio.qvj", WriteSessionXml(saved));
        Clear();
        ASSERT_EQ(operations.OpenSessionFile(home / "studio.qvj"), SessionFileResult::Read);
        operations.FinishOpening();
        GuiQueue::RunUntil([] { return false; }, std::chrono::seconds(3));
        EXPECT_NE(Item(0).hash, ComputeFileFingerprint(proxy));
        EXPECT_THAT(Sent(), testing::Not(testing::Contains("MOVIE_HASH;0;16#" +
                                                           ComputeFileFingerprint(proxy) + ";undefined")));
        operations.RemoveMovies({0});
        std::filesystem::remove_all(home / "laptop");
        Clear();
    }
}

/// A guest has saved the session, whose own disk still had the former film.
TEST_F(SessionFiles, TakeNoFilmForNewThatWasThereWhenTheyWereSaved)
{
    const std::string path = home.Put("films/comp.mov", "640 480 100");
    using namespace std::chrono_literals;
    std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - 1h);
    const std::string present = ComputeFileFingerprint(home.Put("theirs", "640 480 168"));
    GuiQueue::RunUntil([] { return false; }, std::chrono::milliseconds(1100)); // disks tell seconds
    Say("NEW_MOVIES_V13;1;0/0/\"comp.mov\"/16#" + present);
    Say("PLAYLIST;1;0");
    Say("MOVIE_INFO_V21;0;640;480;168;1000;4000;25.0;9;-1;-1;\"\";\"\";\"" + path + "\"");
    RunQueue();
    ASSERT_EQ(Item(0).fullPathFileName, "");
    ASSERT_TRUE(operations.SaveSession(home / "guest.qvj"));
    Clear();
    ASSERT_EQ(operations.OpenSessionFile(home / "guest.qvj"), SessionFileResult::Read);
    operations.FinishOpening();
    GuiQueue::RunUntil([] { return false; }, std::chrono::milliseconds(1500));
    EXPECT_EQ(state.playList.GetPlayListSize(), 1);
    EXPECT_EQ(Item(0).hash, present) << "in the session";
    Program next;
    ASSERT_EQ(next.Operations().OpenSessionFile(home / "guest.qvj"), SessionFileResult::Read);
    next.Operations().FinishOpening();
    EXPECT_EQ(next.State().playList.GetEntry(0).hash, present) << "alone";
}

/// "mv v3.mov latest.mov", and each has a session file of its own.
TEST_F(FilmsOfYesterday, OfTwoSessionFilesStayTwoItemsWhenOneWasMovedOverTheOther)
{
    const std::string latest = Render("studio/latest.mov", "640 480 100"),
                      v3 = Render("studio/v3.mov", "640 480 102");
    Program program;
    for (const std::string& path : {v3, latest}) {
        saved = {};
        Save(path);
        saved.annotations.SetMovieMarker(0, FrameMarker("ben", GetFileNameFromPath(path), "Label"));
        home.Put(GetFileNameFromPath(path) + ".qvj", WriteSessionXml(saved));
    }
    std::filesystem::rename(v3, latest);
    for (const std::string name : {"v3.mov.qvj", "latest.mov.qvj"}) {
        ASSERT_EQ(program.Operations().OpenSessionFile(home / name), SessionFileResult::Read);
        program.Operations().FinishOpening();
        RunQueue();
    }
    ASSERT_EQ(program.State().playList.GetPlayListSize(), 2);
    EXPECT_EQ(program.State().GetDisplayStore()->GetMovieMarkerText(0), "v3.mov");
    EXPECT_EQ(program.State().GetDisplayStore()->GetMovieMarkerText(1), "latest.mov");
}

/// Monday's and Tuesday's, on a journey.
TEST_F(FilmsOfYesterday, OfTwoDaysAreOneItemWhileTheirDiskIsAway)
{
    for (const bool isNewFirst : {false, true})
        for (const bool isPicture : {false, true}) {
            SCOPED_TRACE(isNewFirst);
            const std::string name = isPicture ? "disk/comp.png" : "disk/comp.mov";
            const std::string path = Render(name, "640 480 100");
            saved = {};
            Save(path);
            saved.annotations.SetMovieMarker(0, FrameMarker("ben", "monday", "Label"));
            home.Put("monday.qvj", WriteSessionXml(saved));
            Render(name, "640 480 168");
            MovieListEntry& item = saved.movies[0];
            item.copy = {ReadMediaContent(path)};
            item.SetRenderedContent(item.copy);
            saved.annotations.SetMovieMarker(0, FrameMarker("ben", "tuesday", "Label"));
            home.Put("tuesday.qvj", WriteSessionXml(saved));
            std::filesystem::rename(home / "disk", home / "away");
            Program program;
            for (const std::string file :
                 {isNewFirst ? "tuesday.qvj" : "monday.qvj", isNewFirst ? "monday.qvj" : "tuesday.qvj"}) {
                ASSERT_EQ(program.Operations().OpenSessionFile(home / file), SessionFileResult::Read);
                program.Operations().FinishOpening();
            }
            const OrderedMovieList& items = program.State().playList;
            std::filesystem::rename(home / "away", home / "disk");
            for (const MovieIndex movie : items.GetPlayList())
                program.session.controller->GetLocator().LocateMovie(movie, false);
            EXPECT_EQ(items.GetPlayListSize(), 1);
            std::filesystem::remove_all(home / "disk");
        }
}

/// A colleague has brought Monday's film, this user opens Tuesday's session, and the disk is away.
TEST_F(FilmsOfYesterday, OfAColleagueAreOneItemWhileTheDiskIsAway)
{
    const std::string path = Render("disk/comp.mov", "640 480 100");
    Save(path);
    Say("NEW_MOVIES_V13;1;0/0/\"comp.mov\"/16#" + saved.movies[0].hash);
    Say("PLAYLIST;1;0");
    Say("MOVIE_INFO_V21;0;640;480;100;1000;4000;25.0;9;-1;-1;\"\";\"\";\"" + path + "\"");
    ASSERT_TRUE(WaitFor([&] { return !Item(0).fullPathFileName.empty(); }));
    Render("disk/comp.mov", "640 480 168");
    saved.movies[0].copy = {ReadMediaContent(path)};
    saved.movies[0].SetRenderedContent(saved.movies[0].copy);
    home.Put("tuesday.qvj", WriteSessionXml(saved));
    std::filesystem::rename(home / "disk", home / "away");
    Clear();
    ASSERT_EQ(operations.OpenSessionFile(home / "tuesday.qvj"), SessionFileResult::Read);
    operations.FinishOpening();
    GuiQueue::RunUntil([] { return false; }, std::chrono::milliseconds(800));
    EXPECT_THAT(Sent(), testing::Not(testing::Contains(testing::StartsWith("REGISTER_MOVIES"))));
}

/// Somebody else has saved the session, who has the disk at another path.
TEST_F(FilmsOfYesterday, AreFoundWhereThisUserHadThemAlsoWhenTheyWereRenderedOverNight)
{
    Save(Render("here/comp.mov", "640 480 100"));
    FilmsHere().Remember(saved.movies);
    saved.movies[0].fullPathFileName = "/Volumes/films/comp.mov";
    home.Put("evening.qvj", ::WriteSessionXml(saved));
    for (const std::string film : {"640 480 100", "640 480 168"}) {
        const std::string path = Render("here/comp.mov", film);
        Program program;
        ASSERT_EQ(program.Operations().OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
        program.Operations().FinishOpening();
        EXPECT_EQ(program.State().playList.GetEntry(0).fullPathFileName, path);
        EXPECT_EQ(program.State().playList.GetEntry(0).hash, ComputeFileFingerprint(path));
    }
}

/// A version is kept to compare it with "latest", which was that version once and is a new one since.
TEST_F(FilmsOfYesterday, StayTwoItemsWhenOneHadTheOthersPicturesAndWasRenderedAgain)
{
    Save(Render("v002/comp.mov", "640 480 100"));
    const MediaContent kept = saved.movies[0].GetContent();
    Save(Render("latest/comp.mov", "640 480 102")).formerContents = {kept};
    FilmsHere().Remember(saved.movies);
    home.Put("latest/comp.mov", "640 480 104"); // a moment ago: the other item comes long before it
    home.Put("evening.qvj", ::WriteSessionXml(saved));
    Program program;
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
    ASSERT_TRUE(WaitFor([&] { return !program.Operations().IsOpeningSessionFile(); }));
    ASSERT_EQ(program.State().playList.GetPlayListSize(), 2);
    EXPECT_EQ(program.State().playList.GetEntry(0).hash, kept.hash);
}

/// This user has only had it in "latest", which leads to another version tomorrow.
TEST_F(FilmsOfYesterday, AreFoundWhereTheyWereSavedAndNotInAnotherFolder)
{
    const std::string latest = Render("latest/comp.mov", "640 480 100"),
                      path = Render("v001/comp.mov", "640 480 100");
    Save(latest);
    FilmsHere().Remember(saved.movies);
    saved.movies[0].fullPathFileName = path;
    home.Put("evening.qvj", ::WriteSessionXml(saved));
    Program program;
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
    program.Operations().FinishOpening();
    EXPECT_EQ(program.State().playList.GetEntry(0).fullPathFileName, path);
}

/// Two people have a playblast at "/local", or one unpacks last week's copies over night.
TEST_F(FilmsOfYesterday, OfSomebodyElseAreNotReplacedByWhatLiesAtTheirPathHere)
{
    const std::string theirs = Save(Render("local/playblast.mov", "640 480 100")).hash,
                      path = Render("local/playblast.mov", "640 480 168 another shot");
    home.Put("evening.qvj", ::WriteSessionXml(saved));
    Program program;
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
    program.Operations().FinishOpening();
    const MovieListEntry opened = program.State().playList.GetEntry(0);
    EXPECT_EQ(opened.hash, theirs);
    EXPECT_EQ(opened.fullPathFileName, path);
    EXPECT_TRUE(opened.HasDifferingMedia()) << "the user is told";
}

/// A colleague has opened yesterday's session, who has never had the film before, or has a copy at home.
/// Whoever brought the film yesterday may have had a copy, too: what replaces that is not everybody's.
TEST_F(FilmsOfYesterday, AreToldToBeRenderedAgainByWhoeverHadThemWhereTheOthersLook)
{
    struct Case {
        bool isOwn, isSoughtElsewhere;
    };
    for (const auto& [isOwn, isSoughtElsewhere] : {Case{true, false}, {false, true}, {true, true}}) {
        SCOPED_TRACE(std::to_string(isOwn) + std::to_string(isSoughtElsewhere));
        const bool isCopy = isOwn && isSoughtElsewhere;
        const std::string path = Render("disk/comp.mov", "640 480 100");
        saved = {};
        MovieListEntry& item = Save(path);
        const std::string former = item.hash;
        item.addedLocally = isOwn;
        item.remoteInfo.fullPathFileName = path;
        controller.GetLocator().GetSearch().filmsHere.Remember(saved.movies);
        Render("disk/comp.mov", "640 480 168");
        Say("NEW_MOVIES_V13;1;0/0/\"comp.mov\"/16#" + former);
        Say("PLAYLIST;1;0");
        Say("MOVIE_INFO_V21;0;640;480;100;1000;4000;25.0;9;-1;-1;\"\";\"\";\"" +
            (isSoughtElsewhere ? "/home/ben/comp.mov" : path) + "\"");
        ASSERT_TRUE(WaitFor([&] { return Item(0).fullPathFileName == path; }));
        EXPECT_EQ(Item(0).hash == ComputeFileFingerprint(path), !isCopy);
        EXPECT_EQ(Item(0).HasDifferingMedia(), isCopy);
        operations.RemoveMovies({0});
    }
}

/// Over night the film was rendered again, but neither the download nor the proxy of it. A new proxy has come
/// to its place.
TEST_F(FilmsOfYesterday, DoNotPassForTheNewOnesByTheirNames)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    for (const std::string copy : {"640 480 100", "320 240 100", "320 240 100 new"}) {
        SCOPED_TRACE(copy);
        const bool isNew = copy.ends_with("new");
        saved = {};
        MovieListEntry& item = Save(Render("home/comp.mov", isNew ? "320 240 100" : copy));
        item.remoteInfo.fullPathFileName = "/films/comp.mov";
        if (copy != "640 480 100") { // a proxy
            item.SetContent({"yesterday's", "", {}});
            item.AcceptCopy(MediaContent(item.copy));
        }
        const std::string yesterdays = item.hash;
        controller.GetLocator().GetSearch().filmsHere.Remember(saved.movies);
        Render("home/comp.mov", copy);
        enum class Way { Searched, Offered, Told };
        for (const Way way : {Way::Searched, Way::Offered, Way::Told}) {
            Say("NEW_MOVIES_V13;1;0/0/\"comp.mov\"/16#today's");
            Say("PLAYLIST;1;0");
            Say("MOVIE_INFO_V21;0;640;480;100;1000;4000;25.0;9;-1;-1;\"\";\"\";\"/films/comp.mov\"");
            if (way == Way::Told) // whoever has opened yesterday's session tells both
                for (const std::string& hash : {yesterdays, std::string("today's")})
                    Say("MOVIE_HASH;0;16#" + hash + ";undefined");
            if (way == Way::Offered)
                controller.GetLocator().OfferSmallerCopies({home / "home/comp.mov"});
            else
                controller.GetLocator().LocateMovie(0, {home / "home"}, false);
            EXPECT_TRUE(WaitFor([&] { return Item(0).fullPathFileName == home / "home/comp.mov"; }));
            EXPECT_EQ(Item(0).HasDifferingMedia(), !isNew) << static_cast<int>(way);
            operations.RemoveMovies({0});
        }
    }
}

/// This user has downloaded the film yesterday. Today the disk is there that the others have it on.
TEST_F(FilmsOfYesterday, AreNotReplacedByAnotherOneThatWasDownloadedToTheirPlace)
{
    const std::string download = Render("downloads/cut.mov", "640 480 100"),
                      path = Render("disk/cut.mov", "640 480 100");
    const std::string hash = Save(download).hash;
    controller.GetLocator().GetSearch().filmsHere.Remember(saved.movies);
    Render("downloads/cut.mov", "640 480 168 of another project");
    Say("NEW_MOVIES_V13;1;0/0/\"cut.mov\"/16#" + hash);
    Say("PLAYLIST;1;0");
    Say("MOVIE_INFO_V21;0;640;480;100;1000;4000;25.0;9;-1;-1;\"\";\"\";\"" + path + "\"");
    EXPECT_TRUE(WaitFor([&] { return Item(0).fullPathFileName == path; }));

    FilmsHere().Remember(saved.movies);
    saved.movies[0].fullPathFileName = path;
    home.Put("evening.qvj", ::WriteSessionXml(saved));
    Program program;
    ASSERT_EQ(program.Operations().OpenSessionFile(home / "evening.qvj"), SessionFileResult::Read);
    program.Operations().FinishOpening();
    EXPECT_EQ(program.State().playList.GetEntry(0).fullPathFileName, path);
    EXPECT_EQ(program.State().playList.GetEntry(0).hash, hash);
}

/// The others' film is newer than the proxy that lies at its path in this office.
TEST_F(FilmsOfYesterday, AreFoundByNameWhereProxiesLieAtTheirPaths)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    const std::string path = Render("jobs/comp.mov", "640 480 100");
    MovieListEntry& item = Save(path);
    item.copy.age.placed += 7200;
    item.copy.age.written += 7200;
    item.age = item.copy.age;
    Render("jobs/comp.mov", "320 240 100");
    Program program;
    Open(program);
    program.session.controller->GetLocator().LocateMovie(0, false);
    const MovieListEntry opened = program.State().playList.GetEntry(0);
    EXPECT_EQ(opened.fullPathFileName, path);
    EXPECT_EQ(opened.hash, item.hash);
    EXPECT_FALSE(opened.LacksMedia());
}

/// Guests save what the room has, and never had the film or only its former pictures. The next morning they
/// have the disk, and the film was rendered once more. They see it, and whoever had it there tells of it.
TEST_F(FilmsOfYesterday, OfGuestsAreWhatWasRenderedOverNight)
{
    const std::string path = home / "disk/comp.mov";
    enum class Night { NeverHad, HadFormer, BringsAnEarlierOneLate };
    for (const Night night : {Night::NeverHad, Night::HadFormer, Night::BringsAnEarlierOneLate}) {
        saved = {};
        MovieListEntry& item = Save(Render("disk/comp.mov", "640 480 100"));
        MediaContent told = ReadMediaContent(Render("disk/comp.mov", "640 480 102"));
        const double written = told.age.written;
        told.age = {night == Night::BringsAnEarlierOneLate ? written + 1 : written - 1, 0};
        item.SetRenderedContent(told);
        item.remoteInfo.fullPathFileName = path;
        item.remoteInfo.totalFrames = 102;
        if (night == Night::NeverHad) {
            item.fullPathFileName.clear();
            item.copy = {};
            item.formerContents.clear();
        }
        const std::string rendered = ComputeFileFingerprint(Render("disk/comp.mov", "640 480 168"));
        Program program;
        Open(program);
        const OrderedMovieList& items = program.State().playList;
        EXPECT_TRUE(GuiQueue::RunUntil([&] { return items.GetEntry(0).fullPathFileName == path; },
                                       std::chrono::seconds(3)));
        EXPECT_EQ(items.GetEntry(0).copy.hash, rendered);
        EXPECT_EQ(items.GetEntry(0).hash, told.hash) << static_cast<int>(night);
    }
}
