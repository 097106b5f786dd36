#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/graphics/PictureGeometry.h"
#include "common/session/AspectRatioModifiers.h"
#include "common/session/ColourSettings.h"
#include "common/session/MovieMask.h"
#include "common/session/ViewState.h"
#include "common/session/ZoomState.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

class SessionState;
struct DrawingCamera;
struct MovieListEntry;

/// One item as a paint shows it.
struct ShownItem {
    MovieIndex movieIndex = MovieIndex_Invalid;
    int frame = 0; ///< of the item's own file
    int frameCount = 0;
    float framesPerSecond = 0;
    std::string displayName;
    int inFrame = 0, outFrame = 0;
    bool playOnlyRange = false;

    AspectRatioModifiers ratio;
    MovieMask mask;
    ZoomState zoom; ///< as the mirrored item shows it
    bool flip = false;
    bool flop = false;

    ColourSettings colours;
    std::string ocioColourSpace;
    std::string ocioLook;
};

/// Everything that a paint needs of the session and the settings: a copy, made before GL is touched, so that
/// no lock of the session is held while the picture is painted.
struct RenderScene {
    PictureLayout layout;
    ViewState view;
    int frame = 0; ///< of the shown media; a sequence of items counts through
    /// The item, or the one that a sequence plays at the frame; in a compare view also the linked one.
    std::array<ShownItem, 2> items;
    float horizontalAngle = 0, verticalAngle = 0; ///< of the 360-degree view
    std::vector<QVPoint<float>> pointers;         ///< of the other participants

    // From the window
    QVPoint<float> brush; ///< where the brush's outline is, in the view before the zoom
    int screenX = 0;      ///< the view's upper left corner on the screen
    int screenY = 0;

    bool sessionOpen = false;
    bool actualSize = false; ///< pictures smaller than the view are not made larger
    bool drawingsWhilePlaying = false;
    int ghostsBefore = 0; ///< frames whose drawings are seen faintly
    int ghostsAfter = 0;
    bool ghostsInFiles = false; ///< also in saved pictures
    bool coloursShown = false;  ///< gradings and the display transform
    /// Until the files of the transform are read. The screen leaves the picture out meanwhile.
    bool waitsForColours = true;
    float displayGamma = 0; ///< the user's own, on top of every grading
    bool showFps = false;
    bool classicInterface = false;
    float lineThickness = 2;

    const ShownItem& GetItem(int pass) const { return items[layout.compare && pass == 1 ? 1 : 0]; }
};

/// Nothing when no item is current. `wait` false, for playback threads: also nothing while the playlist is in
/// use.
std::optional<RenderScene> TakeScene(SessionState& state, int frame, bool hasSecondMedia, bool wait);

/// Any item on its own, seen flat or in that direction of the 360-degree view, as it goes into a file: the
/// eyes of a stereo pair lie as they do in the media. With a zoom (as everybody shares it) the file holds
/// what the window shows then, else the whole picture. The caller sets the frame. GUI thread.
RenderScene TakeSceneForFile(const SessionState& state, const MovieListEntry& entry,
                             const DrawingCamera& camera, const ZoomState& zoom = {});

/// The settings that decide where pictures lie; any thread.
PictureLayout GetPictureLayout(const ViewState& view, bool hasSecondMedia);
