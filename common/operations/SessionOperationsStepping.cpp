// From one item or annotated frame to the next, around the end.
#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"

#include <algorithm>

// -- Items --------------------------------------------------------------------------------------------------

/// Keys that were pressed while an item was being opened come right behind it. Only the item to which all of
/// them lead is opened then.
void SessionOperations::PauseAndSelect(MovieIndex movie)
{
    if (!State().IsSessionActive() || State().playList.GetPlayListSize() < 2)
        return;
    constexpr double rightBehind = 50; // ms; nobody types as fast
    const bool isBehind = Stopwatch::NowMs() - leafedAt < rightBehind;
    SetPlayState(0, HoldFrame(0));
    SelectMovie(movie, isBehind ? Opening::Awaited : Opening::AtOnce);
    if (isBehind)
        openLeafed.Request();
    leafedAt = Stopwatch::NowMs();
}

/// Begins anew when the current item has been removed.
void SessionOperations::GoToNextMediaFile()
{
    const OrderedMovieList& playList = State().playList;
    const MovieIndex current = State().currentMovieIndex;
    PauseAndSelect(current == MovieIndex_Invalid ? playList.GetFirstMovieIndex()
                                                 : playList.GetNextMovieIndex(current, true));
}

void SessionOperations::GoToPreviousMediaFile()
{
    const OrderedMovieList& playList = State().playList;
    const MovieIndex current = State().currentMovieIndex;
    PauseAndSelect(playList.GetPreviousMovieIndex(
        current == MovieIndex_Invalid ? playList.GetFirstMovieIndex() : current, true));
}

void SessionOperations::GoToNextMediaFileInGroup()
{
    const OrderedMovieList& playList = State().playList;
    PauseAndSelect(
        playList.GetNextMovieIndexInGroup(State().currentMovieIndex, true, playList.GetCurrentGroupName()));
}

void SessionOperations::GoToPreviousMediaFileInGroup()
{
    const OrderedMovieList& playList = State().playList;
    PauseAndSelect(playList.GetPreviousMovieIndexInGroup(State().currentMovieIndex, true,
                                                         playList.GetCurrentGroupName()));
}

void SessionOperations::GoToNextMediaFileInSequence()
{
    StepInSequence(true);
}

void SessionOperations::GoToPreviousMediaFileInSequence()
{
    StepInSequence(false);
}

void SessionOperations::StepInSequence(bool forward)
{
    const SessionMedia& media = controller.GetMedia();
    std::vector<int> starts = media.GetSequenceStartFrames();
    if (!State().IsSessionActive() || !media.IsCurrentMovieRefFile() || starts.empty())
        return;
    starts.insert(starts.begin(), 0);
    const int frame = controller.GetCurrentFrame();
    const int frameCount = State().playList.GetLockedEntry(State().currentMovieIndex)->totalFrames;
    if (frame < 0 || frame >= frameCount)
        return;
    const size_t next = std::upper_bound(starts.begin(), starts.end(), frame) - starts.begin();
    SetPlayState(0, starts[(forward ? next : next + starts.size() - 2) % starts.size()]);
}

// -- Annotated frames ---------------------------------------------------------------------------------------

void SessionOperations::GoToNextAnnotation()
{
    StepAnnotation(true);
}

void SessionOperations::GoToPreviousAnnotation()
{
    StepAnnotation(false);
}

namespace
{

/// The compared item may be longer, and the film itself may have been when somebody drew on it: what lies
/// behind its end is never shown.
int FindAnnotatedFrame(SessionController& controller, bool forward)
{
    SessionState& state = *controller.GetState();
    const int frame = controller.GetSharedFrame();
    if (controller.GetMedia().IsCurrentMovieRefFile())
        return forward ? state.NextSequenceAnnotatedFrame(frame)
                       : state.PreviousSequenceAnnotatedFrame(frame);
    const MovieIndex movie = state.currentMovieIndex;
    const MovieIndex linked = controller.GetMedia().HasSecondaryMedia()
                                  ? state.playList.GetLinkedEntry(movie)->movieIndex
                                  : MovieIndex_Invalid;
    const int frameCount = state.playList.GetLockedEntry(movie)->GetWholeFrameCount();
    const auto find = [&](int from) {
        const LockedStore store = state.GetDisplayStore();
        return forward ? store->NextAnnotatedFrameOfPair(movie, linked, from)
                       : store->PreviousAnnotatedFrameOfPair(movie, linked, from);
    };
    int found = find(frame);
    if (found >= frameCount)
        found = find(forward ? -1 : frameCount);
    return found < frameCount ? found : -1;
}

/// Drawings in a sequence belong to the film that it plays there.
std::vector<DisplayStore::CameraView> GetCameraViews(SessionController& controller, int frame)
{
    std::pair place(controller.GetState()->currentMovieIndex.load(), frame);
    if (controller.GetMedia().IsCurrentMovieRefFile())
        place = controller.GetMedia().SequenceFrameToMovie(frame);
    return controller.GetState()->GetDisplayStore()->GetFrameCameras(place.first, place.second);
}

} // namespace

bool SessionOperations::HasAnnotatedFrames()
{
    return FindAnnotatedFrame(controller, true) != -1;
}

/// In the 360-degree view a frame may be annotated in several directions: these come one after another before
/// another frame does.
void SessionOperations::StepAnnotation(bool forward)
{
    const MovieIndex movie = State().currentMovieIndex;
    if (!State().playList.IsMovieIndexValid(movie))
        return;
    const bool is360 = State().view->is360;
    if (is360) {
        annotationCursor += forward ? 1 : -1;
        if (ShowAnnotationView(movie, controller.GetCurrentFrame()))
            return;
    }
    const int frame = FindAnnotatedFrame(controller, forward);
    if (frame == -1)
        return;
    SetPlayState(0, frame);
    if (!is360)
        return;
    annotationCursor = forward ? 0 : static_cast<int>(GetCameraViews(controller, frame).size()) - 1;
    ShowAnnotationView(movie, frame);
}

/// Turns to the view that the cursor is at. False when it is behind the frame's last or before its first one.
bool SessionOperations::ShowAnnotationView(MovieIndex movie, int frame)
{
    const std::vector<DisplayStore::CameraView> views = GetCameraViews(controller, frame);
    if (annotationCursor < 0 || annotationCursor >= static_cast<int>(views.size()))
        return false;
    const DrawingCamera& camera = views[annotationCursor].camera;
    Set360Camera(movie, camera.pitch, camera.yaw, camera.fov);
    return true;
}
