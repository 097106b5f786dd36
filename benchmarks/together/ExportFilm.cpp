// Exporting a film with drawings on every frame, against ffmpeg transcoding it with the same encoder
// settings.
#include "benchmarks/Figure.h"
#include "benchmarks/Processes.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/LineDisplayEntry.h"
#include "common/session/SessionState.h"
#include "tests/support/TestHome.h"
#include "widgets/movie/MovieWindowSaveFrame.h"
#include "widgets/movie/RenderScene.h"

#include <cmath>
#include <cstdlib>
#include <memory>
#include <string>

// Makes a film of 120 frames, lays a curve and a circle on each of them, and times two transcodes
// by ffmpeg and then two exports. The outcome of every step is gathered in one flag: once it is
// false, the later commands are skipped, no figure is printed and the program returns 1. The
// display is started before anything is drawn and ended on both outcomes.
static constexpr int frameCount = 120;

static void DrawOnEveryFrame(DisplayStore& drawings)
{
    for (int frame = 0; frame < frameCount; ++frame) {
        // Frame 7 gets the ids "me:7a" and "me:7b", so no two entries in the store share one.
        const std::string id = "me:" + std::to_string(frame);
        auto line = std::make_unique<LineDisplayEntry>("me", 0.1f, 0.5f, 0xff0000ff, 4.0f, id + "a");
        // About 200 points from left to right, with heights between 0.3 and 0.7.
        for (float x = 0.1f; x < 0.9f; x += 0.004f)
            line->AddPoint({x, 0.5f + 0.2f * std::sin(x * 20), 1}, false);
        drawings.AddEntry(0, frame, std::move(line));
        drawings.AddEntry(0, frame,
                          std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0.3f, 0.8f, 0.6f, 0.3f},
                                                               0xff00ff00, id + "b"));
    }
}

int main()
{
    const TestHome home;
    const pid_t display = StartDisplay();
    MovieListEntry entry;
    entry.movieIndex = 0;
    entry.mediaKind = MediaKind_Movie;
    entry.SetFullPath(home / "film.mov");
    bool worked = std::system(("ffmpeg -v error -f lavfi -i testsrc2=1920x1080:24 -frames " +
                               std::to_string(frameCount) + " -preset veryfast " + entry.fullPathFileName)
                                  .c_str()) == 0;
    SessionState state;
    DisplayStore drawings;
    DrawOnEveryFrame(drawings);

    const std::string transcode = "ffmpeg -v error -y -i " + entry.fullPathFileName +
                                  " -c:v libx264 -preset slow -crf 20 " + home / "theirs.mov";
    const double theirs =
        BestMilliseconds(2, [&] { worked = worked && std::system(transcode.c_str()) == 0; });
    const double ours = BestMilliseconds(2, [&] {
        // Built inside the timed work, so its setting up counts as part of the export.
        MovieWindowSaveFrame saver(entry, {}, {});
        worked = worked && saver.ExportAnnotatedMovie(TakeSceneForFile(state, entry, {}), drawings,
                                                      home / "ours.mov", [](int, int) { return true; });
    });
    // The export may take twice as long as ffmpeg: 10 s against 20 s gives 50, the limit.
    if (worked)
        PrintAtLeast("media.export_1080", 100 * theirs / ours, "%", 50);
    End(display);
    return worked ? 0 : 1;
}
