#include "common/documents/ExportNames.h"
#include "common/documents/NotesPdf.h"
#include "common/documents/PdfDocument.h"
#include "common/documents/TimelineXml.h"

#include "common/annotations/CircleDisplayEntry.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "tests/support/CommandOutput.h"
#include "tests/support/TestHome.h"

#include <FreeImage.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <future>
#include <set>
#include <utility>

using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

class Exports : public testing::Test
{
protected:
    Exports()
    {
        *Preferences::GetInstance().operator->() = ApplicationPreferences();
        Preferences::GetInstance()->SaveDrawingsFolder = home / "reviews";
        state.sessionKey = "abc-123";
    }

    std::string MakeImage(const std::string& name, int width, int height) const
    {
        FIBITMAP* const bitmap = FreeImage_Allocate(width, height, 24);
        FreeImage_Save(name.ends_with(".png") ? FIF_PNG : FIF_JPEG, bitmap, (home / name).c_str());
        FreeImage_Unload(bitmap);
        return home / name;
    }
    void AddItems(const std::vector<std::string>& names)
    {
        std::vector<MovieIndex> order;
        for (const std::string& name : names) {
            order.push_back(MovieIndex::FromNumber(std::ssize(order)));
            state.playList.AddRemoteMovies({{-1, name, "#" + name, order.back()}});
        }
        state.playList.SetPlayList(order);
    }
    std::string Ask(const std::string& tool, const std::string& more = "") const
    {
        return GetCommandOutput(tool + " '" + pdfPath + "' " + more);
    }
    std::vector<std::string> GetPages() const { return SplitStringOnAny(Ask("pdftotext -raw", "-"), "\f"); }

    const TestHome home;
    const std::string pdfPath = home / "out.pdf";
    SessionState state;
};

TEST_F(Exports, NothingIsOverwrittenAndTheNewestPictureIsFound)
{
    EXPECT_EQ(GetExportFolder(state, false), "");
    const std::string first = GetExportFolder(state, true);
    EXPECT_EQ(first, home / "reviews/" + TrimWhiteSpace(GetCommandOutput("date +%F")) + "-ABC-123");
    state.exportFolder.clear();
    const std::string folder = GetExportFolder(state, true);
    EXPECT_EQ(folder, first + " (2)");

    MovieListEntry clip;
    clip.fileName = "clip.mov";
    EXPECT_EQ(FindSavedFrameFile(state, clip, 11, {}), "");
    for (const char* name : {"clip_mov.00012.jpg", "clip_mov.00012(2).jpg", "clip_mov.00012(3).jpg"}) {
        ASSERT_EQ(MakeSavedFrameFileName(state, clip, 11, {}), JoinPath(folder, name));
        WriteWholeFile(JoinPath(folder, name), "x");
        EXPECT_EQ(FindSavedFrameFile(state, clip, 11, {}), JoinPath(folder, name));
    }
    Preferences::GetInstance()->SaveFormat = FrameFormat_Png;
    EXPECT_EQ(MakeSavedFrameFileName(state, clip, 0, {1, -0.5f, 90}),
              folder + "/clip_mov.57_28_90_00001.png");
    WriteWholeFile(MakeMovieExportFileName(folder, GetMovieExportName(state, clip)), "x");
    EXPECT_EQ(MakeMovieExportFileName(folder, GetMovieExportName(state, clip)), folder + "/clip (2).mov");
}

TEST_F(Exports, WhoeverExportsToASharedPlaceAtTheSameMomentHasAFolderOfTheirOwn)
{
    std::vector<std::future<std::set<std::string>>> people;
    for (int person = 0; person < 4; ++person)
        people.push_back(std::async(std::launch::async, [] {
            SessionState session;
            std::set<std::string> folders;
            for (int time = 0; time < 50; ++time) {
                session.exportFolder.clear();
                folders.insert(GetExportFolder(session, true));
            }
            return folders;
        }));
    std::set<std::string> folders;
    for (auto& person : people)
        folders.merge(person.get());
    EXPECT_EQ(folders.size(), 200u);
}

TEST_F(Exports, ItemsAndViewsOfOneNameKeepTheirOwnPictures)
{
    AddItems({"clip.mov", "clip.mov"});
    const MovieListEntry first = state.playList.GetEntry(0), second = state.playList.GetEntry(1);
    const auto save = [this](const MovieListEntry& item, const DrawingCamera& view) {
        const std::string path = MakeSavedFrameFileName(state, item, 0, view);
        WriteWholeFile(path, "x");
        return path;
    };
    const DrawingCamera left{0, -1, 90}, right{0, 1, 90};
    const std::string flat = save(first, {}), toTheLeft = save(first, left);
    save(first, right);
    EXPECT_EQ(FindSavedFrameFile(state, second, 0, {}), "");
    save(second, {});
    Preferences::GetInstance()->SaveFormat = FrameFormat_Png;
    EXPECT_EQ(FindSavedFrameFile(state, first, 0, {}), flat);
    EXPECT_EQ(FindSavedFrameFile(state, first, 0, left), toTheLeft);
    state.exportFolder.clear(); // as for the next session
    EXPECT_EQ(FindSavedFrameFile(state, first, 0, {}), "");
}

TEST_F(Exports, PicturesAndMoviesTellWhichOfTwoFilmsWithOneFileNameTheyAreOf)
{
    AddItems({"final.mov", "final.mov"});
    const auto locate = [this](int movie, const std::string& path) {
        state.playList.ChangeEntry(MovieIndex::FromNumber(movie),
                                   [&](MovieListEntry& item) { item.fullPathFileName = path; });
    };
    locate(0, "/lena/final.mov");
    locate(1, "/tim/final.mov");
    const MovieListEntry film = state.playList.GetEntry(1);
    EXPECT_EQ(GetFileNameFromPath(MakeSavedFrameFileName(state, film, 0, {})), "final_mov_(tim).00001.jpg");
    EXPECT_EQ(GetMovieExportName(state, film), "final (tim)");
}

TEST_F(Exports, LettersBeyondTheWesternOnesAreKept)
{
    PdfDocument pdf(true);
    pdf.WriteText("Łukasz Dvořák: слишком тёмно, φως € 🙂 end", 10);
    pdf.WriteText("u\u0308ber", 10); // as a Mac names files
    std::string longWord;
    for (int letter = 0; letter < 300; ++letter)
        longWord += "ж";
    pdf.WriteText("see " + longWord, 10);
    ASSERT_TRUE(pdf.Save(pdfPath));
    std::string text = Ask("pdftotext -layout", "-");
    EXPECT_THAT(text, HasSubstr("see ж")) << "the line has room";
    std::erase_if(text, [](char byte) { return byte == ' ' || byte == '\n' || byte == '\f'; });
    EXPECT_EQ(text, "ŁukaszDvořák:слишкомтёмно,φως€endübersee" + longWord);
}

TEST_F(Exports, HebrewIsReadFromTheRightOnEachLine)
{
    PdfDocument pdf(true);
    std::string words;
    for (int word = 0; word < 40; ++word)
        words += "מילה" + std::to_string(word) + " ";
    pdf.WriteText(words, 14);
    ASSERT_TRUE(pdf.Save(pdfPath));
    std::vector<std::vector<int>> lines; // the words' numbers, from left to right
    float above = 0;
    for (const std::string& line : SplitString(Ask("pdftotext -bbox", "-"), '\n')) {
        float left = 0, top = 0, right = 0, bottom = 0;
        int number = 0;
        if (std::sscanf(line.c_str(), " <word xMin=\"%f\" yMin=\"%f\" xMax=\"%f\" yMax=\"%f\">%d", &left,
                        &top, &right, &bottom, &number) != 5)
            continue;
        if (std::exchange(above, top) != top)
            lines.emplace_back();
        lines.back().push_back(number);
    }
    ASSERT_GT(lines.size(), 1u);
    int next = 0;
    for (const std::vector<int>& line : lines)
        for (auto number = line.rbegin(); number != line.rend(); ++number)
            EXPECT_EQ(*number, next++);
    EXPECT_EQ(next, 40);
}

TEST_F(Exports, ArabicIsWrittenThoughTheEmbeddedFontLacksIt)
{
    const auto paint = [this](const char* text) {
        PdfDocument pdf(true);
        pdf.WriteText(text, 14);
        EXPECT_TRUE(pdf.Save(pdfPath));
        return Ask("pdftoppm -r 100");
    };
    const std::string page = paint("سلام");
    EXPECT_FALSE(page == paint("كتاب")) << "four boxes each";
    EXPECT_FALSE(page == paint("س\u200cل\u200cا\u200cم")) << "the letters are not joined";
    EXPECT_FALSE(paint("𠮷田") == paint("?田")) << "a family's name";

    std::string notes;
    for (int note = 0; note < 200; ++note)
        notes += "يرجى جعل السماء أكثر دفئا في هذه اللقطة\n";
    paint(notes.c_str());
    EXPECT_LT(GetFileSize(pdfPath), 300'000) << "it is sent by mail";
}

/// The font has both as the same green picture.
TEST_F(Exports, ColouredSignsAreSeen)
{
    std::filesystem::create_directories(home / "data/fonts");
    std::filesystem::copy_file(SOURCE_FOLDER "/tests/common/documents/signs.ttf",
                               home / "data/fonts/signs.ttf");
    for (const char* sign : {"✅", "👍"}) {
        PdfDocument pdf(true);
        pdf.WriteText(sign, 14);
        ASSERT_TRUE(pdf.Save(pdfPath));
        EXPECT_THAT(Ask("pdftoppm -r 100"), HasSubstr(std::string("\0\xa0\x3c", 3))) << sign;
    }
}

TEST_F(Exports, NamesFromOthersStayInTheFolder)
{
    state.sessionKey = "x/../../../key";
    const std::string folder = GetExportFolder(state, true);
    EXPECT_EQ(GetParentDirectory(folder), home / "reviews");
    for (const std::string& name :
         {std::string("../../a.mov"), std::string("..\\b.mov"), std::string(900, 'n')}) {
        MovieListEntry clip;
        clip.fileName = name;
        for (const std::string& path : {MakeMovieExportFileName(folder, GetMovieExportName(state, clip)),
                                        MakeSavedFrameFileName(state, clip, 0, {})}) {
            EXPECT_EQ(GetParentDirectory(path), folder);
            EXPECT_TRUE(WriteWholeFile(path, "x"));
        }
    }
    state.exportFolder.clear();
    home.Put("file", "x");
    Preferences::GetInstance()->SaveDrawingsFolder = home / "file";
    EXPECT_EQ(MakeNotesPdfPath(state), "");
}

TEST_F(Exports, TextIsWrappedWithinTheMarginsOfEveryPage)
{
    PdfDocument pdf(true);
    pdf.WriteText("Première", 14);
    std::string text;
    for (int word = 0; word < 2000; ++word)
        text += "wörd" + std::to_string(word) + "  ";
    pdf.WriteText(text + std::string(70000, 'i') + " end", 10);
    EXPECT_FALSE(PdfDocument(true).Save(home / "missing/out.pdf"));
    ASSERT_TRUE(pdf.Save(pdfPath));

    int words = 0;
    for (const std::string& line : SplitString(Ask("pdftotext -bbox", "-"), '\n')) {
        float left = 0, top = 0, right = 0, bottom = 0;
        if (std::sscanf(line.c_str(), " <word xMin=\"%f\" yMin=\"%f\" xMax=\"%f\" yMax=\"%f\"", &left, &top,
                        &right, &bottom) != 4)
            continue;
        ASSERT_TRUE(left >= 20 && right <= 575.3f && top >= 20 && bottom <= 825) << line;
        words += line.find("wörd") != std::string::npos;
        if (line.find("Première") !=
            std::string::npos) { // letters reach 0.207 of their size below the baseline
            EXPECT_NEAR(841.89 - bottom + 0.207 * 14, 787, 0.1);
        }
    }
    EXPECT_EQ(words, 2000);
    EXPECT_THAT(GetPages().front(), HasSubstr("Première"));
    EXPECT_THAT(GetPages().back(), HasSubstr("end"));
}

TEST_F(Exports, PicturesAreFittedAndADamagedOneCostsNothingElse)
{
    home.Put("damaged.png", TestHome::Slurp(MakeImage("whole.png", 300, 300)).substr(0, 60));
    for (const bool fullResolution : {true, false}) {
        PdfDocument pdf(fullResolution);
        pdf.AddImage(MakeImage("wide.jpg", 2000, 1000));
        pdf.AddImage(home / "damaged.png");
        EXPECT_FALSE(pdf.HasImage(home / "damaged.png"));
        pdf.AddImage(MakeImage("high.png", 1000, 2000));
        pdf.WriteText("after", 10);
        ASSERT_TRUE(pdf.Save(pdfPath));
        const std::string list = Ask("pdfimages -list");
        // Page, number, kind, pixels, and at the end the pixels to an inch
        EXPECT_THAT(list, ContainsRegex(fullResolution ? "1 +0 image +2000 +1000 [^\n]* 259 +260 "
                                                       : "1 +0 image +555 +277 [^\n]* 72 +72 "));
        EXPECT_THAT(list,
                    ContainsRegex(fullResolution ? "2 +1 image +1000 +2000 " : "2 +1 image +315 +631 "));
        EXPECT_THAT(GetPages().back(), HasSubstr("after"));
    }
}

TEST_F(Exports, TheNotesListEachItemThatHasSomeOnAPageOfItsOwn)
{
    AddItems({"a.mov", "silent.mov", "all.refA,B.ref", "é.mov"});
    const LockedStore store = state.GetDisplayStore();
    store->SetSessionMarker({"me", "Über alles", "LabelSession"});
    store->SetMovieMarker(0, {"me", "whole film", "LabelMovie"});
    store->SetMovieMarker(2, {"me", "sequence", "LabelMovie"});
    store->SetFrameMarker(1, 3, {"me", "", "Label"});
    store->SetFrameMarker(3, 9, {"me", "trop foncé\n\n5 €", "Label"});
    store->AddEntry(3, 0,
                    std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0, 1, 1, 0}, 0xff, "me:1"));
    ASSERT_TRUE(WriteNotesPdf(state, pdfPath));
    EXPECT_THAT(GetPages()[0], HasSubstr(GetCommandOutput("date +-%m-%Y")));
    EXPECT_THAT(
        GetPages(),
        ElementsAre(
            HasSubstr("Session Key: ABC-123\nSession\nÜber alles\nFile: a.mov\nMovie Note:\nwhole film"),
            HasSubstr("File: é.mov\nFrame: 1:\nFrame: 10:\ntrop foncé\n5 €")));
}

TEST_F(Exports, TheNotesTellWhichOfTwoVersionsWithOneFileNameTheyAreAbout)
{
    AddItems({"comp.1001.png", "comp.1001.png"});
    for (const int version : {1, 2}) {
        const auto movie = MovieIndex::FromNumber(version - 1);
        const auto locate = [&](MovieListEntry& item) {
            item.fullPathFileName = JoinPath("v00" + std::to_string(version), item.fileName);
        };
        state.playList.ChangeEntry(movie, locate);
        state.GetDisplayStore()->SetMovieMarker(movie, {"me", "darker", "LabelMovie"});
    }
    ASSERT_TRUE(WriteNotesPdf(state, pdfPath));
    EXPECT_THAT(GetPages(), ElementsAre(HasSubstr("File: comp.1001.png (v001)\n"),
                                        HasSubstr("File: comp.1001.png (v002)\n")));
}

TEST_F(Exports, TheNotesTellThatAFileWasReplacedSinceSomeOfThem)
{
    AddItems({"cut.mov", "grade.mov"});
    state.playList.ChangeEntry(0, [](MovieListEntry& item) { item.formerContents.push_back({"monday"}); });
    for (const MovieIndex movie : {MovieIndex(0), MovieIndex(1)})
        state.GetDisplayStore()->SetFrameMarker(movie, 4, {"me", "boom in the frame", "Label"});
    ASSERT_TRUE(WriteNotesPdf(state, pdfPath));
    EXPECT_THAT(GetPages(), ElementsAre(HasSubstr("File: cut.mov\nThis file was replaced during the review."),
                                        HasSubstr("File: grade.mov\nFrame: 5:")));
}

TEST_F(Exports, AFramesNumberIsNeverPartedFromItsPicture)
{
    AddItems({"a.mov"});
    state.GetDisplayStore()->SetFrameMarker(0, 0, {"me", "first", "Label"});
    state.GetDisplayStore()->SetFrameMarker(0, 1, {"me", "second", "Label"});
    for (int height = 320; height < 360; height += 4) {
        const auto findImage = [&](const MovieListEntry&, int frame, const DrawingCamera&) {
            return MakeImage(std::to_string(frame) + ".png", 100, height);
        };
        ASSERT_TRUE(WriteNotesPdf(state, pdfPath, findImage));
        const std::string page = GetPages().back().find("Frame: 1") == std::string::npos ? "2" : "1";
        EXPECT_THAT(GetPages().back(), HasSubstr("Frame: 2\nsecond")) << height;
        EXPECT_THAT(Ask("pdfimages -list"), ContainsRegex(" " + page + " +1 image")) << height;
    }
    Preferences::GetInstance()->PdfGenQuality = PdfQuality_Reduced;
    WriteNotesPdf(state, pdfPath, [&](const auto&...) { return MakeImage("large.png", 2000, 10); });
    EXPECT_THAT(Ask("pdfimages -list"), HasSubstr(" 515 ")) << "no more pixels than points";
}

TEST(TimelineXml, WhatIsWrittenIsReadAgain)
{
    const std::string xml = WriteTimelineXml({{"/a b/é+.mov", {{7, "<late> & dark"}}, "é+.mov", 100, 24}});
    EXPECT_TRUE(xml.starts_with(
        "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>\n<!DOCTYPE xmeml>\n<xmeml version=\"3\">"));
    EXPECT_THAT(xml, HasSubstr("<pathurl>file:///a+b/%C3%A9%2B.mov</pathurl>"));
    EXPECT_THAT(xml, HasSubstr("<timebase>24.000000</timebase>"));
    const std::vector<TimelineClip> clips = ReadTimelineXml(xml).value();
    ASSERT_EQ(clips.size(), 1u);
    EXPECT_EQ(clips[0].path, "/a b/é+.mov");
    EXPECT_THAT(clips[0].markers, ElementsAre(Pair(7, "<late> & dark")));
}

TEST(TimelineXml, OtherProgramsWriteAPlusAsItIs)
{
    const TestHome home;
    home.Put("a+b 1.mov", "");
    const std::string url = "file://localhost" + home / "a+b%201.mov";
    const std::string xml =
        "<xmeml version='4'><clip><file><pathurl>" + url + "</pathurl></file></clip></xmeml>";
    EXPECT_EQ(ReadTimelineXml(xml).value().at(0).path, home / "a+b 1.mov");
}

TEST(TimelineXml, ClipsAreFoundInProjectsAndSequences)
{
    const std::string clip = "<file><pathurl>file://localhost/a.mov</pathurl></file>"
                             "<marker><name>old</name><in>3</in></marker><marker><in>4</in></marker>"
                             "<marker><name>new</name><in>3x</in></marker>";
    for (const std::string& body : {"<clip/><clip>" + clip + "</clip>",
                                    "<project><children><clip>" + clip + "</clip></children></project>",
                                    "<sequence><media><video><track><clipitem>" + clip +
                                        "</clipitem></track></video></media></sequence>"}) {
        const std::vector<TimelineClip> clips =
            ReadTimelineXml("<xmeml version='4'>" + body + "</xmeml>").value();
        ASSERT_EQ(clips.size(), 1u) << body;
        EXPECT_EQ(clips[0].path, "/a.mov");
        EXPECT_THAT(clips[0].markers, ElementsAre(Pair(3, "new")));
    }
    for (const char* refused :
         {"<xmeml version='1'/>", "<xmeml/>", "<other version='3'/>", "<xmeml version='3'>",
          "<!DOCTYPE xmeml [<!ENTITY a 'b'>]><xmeml version='3'/>"})
        EXPECT_FALSE(ReadTimelineXml(refused)) << refused;
}
