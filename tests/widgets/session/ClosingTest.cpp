// The session window over the program's own session, which ends with it.
#include "common/annotations/LineDisplayEntry.h"
#include "common/operations/AddMoviesResult.h"
#include "common/session/AddMovieOptions.h"
#include "tests/support/SessionWindow.h"
#include "widgets/session/AutoSave.h"

#include <memory>

TEST(Closing, WaitsForAnAutoSave)
{
    const TestHome home;
    StubApplication application;
    FilmProbe probe;
    App().preferences->AutoSaveFolder = home / "saved";
    SessionServices services{App().send, probe, App().temporaryDownloads};
    services.createWindow = CreateSessionFrame;
    App().session.Start(std::move(services));
    SessionFrame& frame = *SessionFrame::instance;
    SessionState& state = *frame.GetSessionState();
    frame.GetSessionController()->GetOperations().AddMovies(BUILD_FOLDER "/share/quorvane/test_video_2.mov",
                                                            {}, {});
    // So long that writing it takes far more time than closing does.
    auto stroke = std::make_unique<LineDisplayEntry>("me", 0.f, 0.f, 255, 2.f);
    for (int point = 0; point < 300'000; ++point)
        stroke->AddPoint({0.5f, 0.5f, 1}, false);
    state.AddDisplayEntry(state.playList.GetFirstMovieIndex(), 100, std::move(stroke));
    const std::string path = App().preferences.GetAutoSavePath(state.sessionKey);

    frame.GetAutoSave().SaveIfChanged();
    frame.EndSession();
    EXPECT_GT(GetFileSize(path), 0);
    EXPECT_TRUE(application.hasExited);
    delete &frame;
}
