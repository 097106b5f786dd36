#include "common/annotations/LineDisplayEntry.h"
#include "common/session/SessionState.h"
#include "common/trackers/ExportNotes.h"
#include "common/trackers/HostedMedia.h"
#include "common/trackers/ReplyValues.h"
#include "common/trackers/TakeOverEdits.h"
#include "common/transfer/SafeStreamAccount.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace
{

TEST(TrackerDates, AreShownInLocalTime)
{
    const struct {
        const char *zone, *text, *shown;
    } cases[] = {
        {"Europe/Berlin", "2019-07-01T12:00:00+00:00", "01/07/19 14:00"},
        {"Africa/Algiers", "2019-07-01T12:00:00+00:00", "01/07/19 13:00"},
        {"Europe/Berlin", "2019-01-01T12:00:00", "01/01/19 13:00"},
        {"UTC", "2019-07-01T12:00:00.250-05:00", "01/07/19 17:00"},
        {"UTC", "2040-07-01T12:00:00Z", "01/07/40 12:00"},
        {"UTC", "2019-07-01", "01/07/19 00:00"},
        {"UTC", "", ""},
        {"UTC", "yesterday", ""},
    };
    for (const auto& [zone, text, shown] : cases) {
        setenv("TZ", zone, 1);
        const std::optional<int64_t> seconds = ParseTrackerDate(text);
        EXPECT_EQ(seconds ? FormatTrackerDate(*seconds) : "", shown) << text;
    }
}

TEST(EditedNotes, KeepTheUsersWordsAndGetWhatWasAddedSince)
{
    const std::string before = "Good\n\n-- Frame: 4 --\nearly\n\n";
    const std::string after = before + "-- Frame: 21 --\nlate\n\n";
    const struct {
        std::string edited, after, result;
    } cases[] = {
        {before, after, after},
        {before + "Of the site", after, after + "Of the site"},
        {before, "Good\n\n", "Good\n\n"},
        {"Bad", before, "Bad"},
        {"Bad", after, "Bad\n\n-- Frame: 21 --\nlate\n\n"},
        {"", before, ""},
    };
    for (const auto& [edited, now, result] : cases) {
        EXPECT_EQ(TakeOverEdits(edited, before, now), result) << edited;
        EXPECT_EQ(TakeOverEdits(edited + "Theirs", before, now, "Theirs"), result + "Theirs") << edited;
    }
}

TEST(HostedAccounts, FollowTheAddress)
{
    EXPECT_FALSE(MakeHostedAccount("/mnt/shots/a.mov", {}));
    EXPECT_FALSE(MakeHostedAccount("file:///etc/passwd", {}));
    const std::string link = "https://storage.example/a.mov?sig=a%2Bb";
    EXPECT_EQ(MakeHostedAccount(link, {})->url.ToString(), link);
    const auto marked = MakeHostedAccount(link, {.watermark = true});
    EXPECT_EQ(marked->url.ToString(), "ss://api.safestream.com/a.mov");
    EXPECT_EQ(dynamic_cast<SafeStreamAccount&>(*marked).sourceUrl, link);
    EXPECT_EQ(MakeHostedAccount("ftp://storage.example/a.mov", {.watermark = true})->url.scheme, "ftp");
}

TEST(ExportNotes, HoldNotesAndPicturesInFrameOrder)
{
    SessionState state;
    state.sessionKey = "abc1";
    state.playList.AddRemoteMovies(
        {{-1, "a.mov", "1", 0}, {-1, "silent.mov", "2", 1}, {-1, "other.mov", "3", 2}});
    state.playList.SetPlayList({2, 1, 0});
    const auto marker = [](const char* text) {
        FrameMarker note;
        note.text = text;
        return note;
    };
    const auto draw = [&](int frame, DrawingCamera camera, const char* id) {
        auto line = std::make_unique<LineDisplayEntry>("me", 0.5f, 0.5f, 255, 2.0f, id);
        line->camera = camera;
        state.AddDisplayEntry(0, frame, std::move(line));
    };
    draw(10, {}, "a");
    draw(10, {0.5f, 0.1f, 60}, "b");
    draw(10, {1.5f, 0.1f, 60}, "c");
    draw(20, {}, "d"); // its picture is missing
    state.GetDisplayStore()->SetMovieMarker(0, marker("Good"));
    state.GetDisplayStore()->SetMovieMarker(2, marker("Of another tracker"));
    state.GetDisplayStore()->SetFrameMarker(0, 20, marker("late"));
    state.GetDisplayStore()->SetFrameMarker(0, 3, marker("early"));
    const auto collect = [&](ExportForm form) {
        return CollectExportNotes(
            state, form, [](const MovieListEntry& item) { return item.movieIndex != 2; },
            [](const MovieListEntry&, int frame, const DrawingCamera& view) {
                return frame == 20 ? "" : view.IsFlat() ? "flat" : view.pitch < 1 ? "left" : "right";
            });
    };

    std::vector<ExportFrame> frames = {
        {"left", 11, "", "b \n"}, {"right", 11, "", "c \n"}, {"flat", 11, "", "a \n"}};
    std::vector<ExportNote> notes = collect(ExportForm::OneText);
    ASSERT_EQ(notes.size(), 1u);
    EXPECT_EQ(notes[0].sessionLabel, "Quorvane_ABC1");
    EXPECT_EQ(notes[0].content, "Good\n\n-- Frame: 4 --\nearly\n\n-- Frame: 21 --\nlate\n\n");
    EXPECT_EQ(notes[0].frames, frames);

    frames.push_back({"", 21, "late", "d \n"});
    notes = collect(ExportForm::NotePerFrame);
    EXPECT_EQ(notes.at(0).content, "Good");
    EXPECT_EQ(notes.at(0).frames, frames);
}

} // namespace
