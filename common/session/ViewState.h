#pragma once

#include "common/annotations/Geometry.h"
#include "common/annotations/MovieIndex.h"
#include "common/session/CompareMode.h"
#include "common/session/StereoDisplaySettings.h"

/// The sides of a rectangle with y upwards. The picture itself is 0 to 1 both ways.
struct Extents {
    float left = 0, right = 1, bottom = 0, top = 1;

    bool operator==(const Extents&) const = default;
};

/// How this client looks at the session: what the movie window, the tools and the option windows tell each
/// other. SessionState holds it guarded; nothing of it is stored.
struct ViewState {
    // Modes
    bool is360 = false;
    int fieldOfView360 = 90; ///< degrees, 40 to 120
    bool stereoEnabled = false;
    StereoDisplaySettings stereo; ///< at start `eyes` comes from the preference StereoEyes
    bool ghosting = false;
    CompareMode compareMode = CompareMode_SideBySide;
    float compareOpacity = 0.5f;
    bool fullScreen = false;
    bool windowAtMediaSize = false;
    bool videoOutputEnabled = false;
    bool shadersUsable = true; ///< cleared when grading is off, a shader fails or GL is too old
    bool brushCursorShown = false;

    // The picture in the movie window
    QVPoint<float> aspectScale{1, 1};     ///< stretches the picture for its pixel ratio
    QVPoint<int> windowSize;              ///< in pixels, when the extents were computed
    QVPoint<float> viewSize;              ///< of one picture's part of the window
    Extents mainExtents;                  ///< the view before the zoom, in pictures
    Extents secondExtents;                ///< of the compare picture
    QVPoint<float> pictureSize;           ///< of the shown picture in pixels
    QVPoint<float> pointer;               ///< fractions of the window from the left and the bottom
    QVPoint<float> zoomPivot{0.5f, 0.5f}; ///< zooming in and out keeps this point of the view in its place

    struct ZoomRectangle {
        bool shown = false;
        MovieIndex movieIndex = MovieIndex_Invalid;
        float x = 0, y = 0, width = 0, height = 0;
    };
    ZoomRectangle zoomRectangle; ///< being drawn with the zoom tool

    float displayScaleX = 1, displayScaleY = 1; ///< text resolution / 96, set once at start-up

    // Windows
    bool modalTransferDialog = false; ///< whether these dialogs are open now
};
