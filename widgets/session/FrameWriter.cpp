#include "widgets/session/FrameWriter.h"

#include "common/session/SessionState.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/movie/RenderScene.h"
#include "widgets/session/SessionFrame.h"

FrameWriter::FrameWriter(SessionFrame& window, MovieIndex movie)
    : window(window), movie(movie),
      saver(window.GetSessionState()->playList.GetEntry(movie),
            window.GetSessionState()->encryptionKeys.Copy(), window.GetMovieWindow().GetViewSize())
{
}

bool FrameWriter::WriteImage(int frame, const DrawingCamera& view, const ZoomState& zoom,
                             const std::string& path)
{
    // The window is painted, but takes no input: the session does not change during a save.
    window.Refresh(false);
    window.Update();
    SessionState& state = *window.GetSessionState();
    const RenderScene scene = TakeSceneForFile(state, state.playList.GetEntry(movie), view, zoom);
    return saver.RenderAndSave(scene, frame, state, path);
}
