#include "widgets/movie/RenderScene.h"

#include "common/colour/OcioInterface.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <ctime>

static constexpr int pointerLifetime = 5; // seconds

static ShownItem MakeShownItem(const MovieListEntry& entry, int frame, bool is360)
{
    ShownItem item;
    item.movieIndex = entry.movieIndex;
    item.frame = frame;
    item.frameCount = entry.totalFrames;
    item.framesPerSecond = entry.framesPerSecond;
    item.displayName = entry.GetDisplayName();
    item.inFrame = entry.inFrame;
    item.outFrame = entry.outFrame;
    item.playOnlyRange = entry.playOnlyRange;
    item.ratio = entry.aspectRatioModifiers.Copy();
    item.mask = entry.movieMask.Copy();
    item.flip = entry.enableFlip;
    item.flop = entry.enableFlop;
    item.zoom = entry.zoomState.Copy().GetShown(item.flip, item.flop, is360);
    item.colours = entry.colourSettings;
    item.ocioColourSpace = GetOcioConfiguration().GetColourSpaceOf(entry);
    item.ocioLook = entry.ocioLook;
    return item;
}

PictureLayout GetPictureLayout(const ViewState& view, bool hasSecondMedia)
{
    PictureLayout layout;
    auto settings = Preferences::GetInstance().operator->();
    layout.stereoInput = settings->StereoInputType;
    layout.stereoOutput = settings->StereoOutputType;
    layout.stereoAspect = settings->StereoAspectRatio;
    layout.stereo = view.stereoEnabled;
    layout.stereoEyes = view.stereo.eyes;
    layout.is360 = view.is360;
    layout.compare = hasSecondMedia;
    layout.stacked = view.compareMode == CompareMode_Stacked;
    return layout;
}

static void CopySettings(RenderScene& scene)
{
    auto settings = Preferences::GetInstance().operator->();
    scene.actualSize = settings->RenderFrameNonScaled;
    scene.drawingsWhilePlaying = settings->DisplayDrawingsWhilstPlaying;
    if (scene.view.ghosting) {
        scene.ghostsBefore = settings->GhostPreFrame;
        scene.ghostsAfter = settings->GhostPostFrame;
        scene.ghostsInFiles = settings->ExportGhostFrames;
    }
    scene.coloursShown = settings->UseColourGlue && scene.view.shadersUsable;
    scene.displayGamma = settings->BaseGamma;
    scene.showFps = settings->FramePlaybackShowFPS;
    scene.classicInterface = settings->UseClassicInterface;
    scene.lineThickness = settings->LineThickness;
}

std::optional<RenderScene> TakeScene(SessionState& state, int frame, bool hasSecondMedia, bool wait)
{
    RenderScene scene;
    scene.view = state.view.Copy();
    scene.layout = GetPictureLayout(scene.view, hasSecondMedia);
    scene.frame = frame;
    scene.horizontalAngle = state.cameraPitch;
    scene.verticalAngle = state.cameraYaw;
    scene.sessionOpen = state.IsRoomOpen();
    scene.waitsForColours = false;
    CopySettings(scene);

    const MovieIndex current = state.currentMovieIndex;
    std::pair shown(current, frame);
    if (const SequenceParts sequence = state.sequence.Copy(); !sequence.parts.empty())
        shown = sequence.SequenceFrameToMovieFrame(frame);
    const auto pointers = state.pointerPositions.Copy();

    const PlaylistLockHandle guard = wait ? state.playList.GetLock() : state.playList.TryGetLock();
    if (!guard || !state.playList.IsMovieIndexValid(current) ||
        !state.playList.IsMovieIndexValid(shown.first))
        return {};
    const LockedEntry first = state.playList.GetLockedEntry(shown.first);
    scene.items[0] = MakeShownItem(*first, shown.second, scene.view.is360);
    if (hasSecondMedia) { // it follows the zoom of the first one
        const LockedEntry linked = state.playList.GetLinkedEntry(current);
        scene.items[1] = MakeShownItem(*linked, std::clamp(frame, 0, std::max(linked->totalFrames - 1, 0)),
                                       scene.view.is360);
    }
    scene.items[1].zoom =
        first->zoomState.Copy().GetShown(scene.items[1].flip, scene.items[1].flop, scene.view.is360);
    const LockedEntry entry = state.playList.GetLockedEntry(current);
    for (const auto& [user, pointer] : pointers) {
        if (std::time(nullptr) - pointer.time < pointerLifetime &&
            entry->usersWhoHaveLocatedThis.contains(user))
            scene.pointers.push_back({pointer.x, pointer.y});
    }
    return scene;
}

static bool IsShown(const SessionState& state, MovieIndex movie)
{
    const MovieIndex current = state.currentMovieIndex;
    const LockedEntry linked = state.playList.GetLinkedEntry(current);
    return movie == current || (linked && linked->movieIndex == movie);
}

RenderScene TakeSceneForFile(const SessionState& state, const MovieListEntry& entry,
                             const DrawingCamera& camera, const ZoomState& zoom)
{
    RenderScene scene;
    scene.view = state.view.Copy();
    scene.view.is360 = !camera.IsFlat();
    if (scene.view.is360) {
        scene.view.stereoEnabled = false;
        scene.view.fieldOfView360 = camera.fov;
        scene.horizontalAngle = camera.pitch;
        scene.verticalAngle = camera.yaw;
    }
    scene.layout = GetPictureLayout(scene.view, false);
    if (!IsShown(state, entry.movieIndex)) { // two others may share the window now
        const QVPoint<int> window = scene.view.windowSize;
        const PixelRect area = GetPassArea(0, {window.x, window.y}, scene.layout);
        scene.view.viewSize = {float(area.width), float(area.height)};
    }
    scene.layout.stereoOutput = scene.layout.stereoInput;
    scene.layout.stereoEyes = StereoEyes_Both;
    CopySettings(scene);
    scene.actualSize =
        scene.actualSize && (zoom != ZoomState() || Preferences::GetInstance()->SaveAtScreenSize);
    if (!scene.ghostsInFiles)
        scene.ghostsBefore = scene.ghostsAfter = 0;
    scene.items[0] = MakeShownItem(entry, 0, scene.view.is360);
    scene.items[0].zoom = zoom.GetShown(entry.enableFlip, entry.enableFlop, scene.view.is360);
    return scene;
}
