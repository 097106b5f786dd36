#pragma once

#include "common/annotations/DrawingCamera.h"
#include "common/graphics/PictureGeometry.h"

class BrushTexture;

/// What the drawings of a frame need to know of the picture that they are painted on. The projection runs
/// over the picture's places, 0 to 1, as entries store theirs. Everything is a copy: painting asks nobody.
struct AnnotationDrawContext {
    PixelSize pictureSize;  ///< of the picture in its own pixels, stretched for its pixel ratio
    PixelSize viewportSize; ///< of the view that it is painted in, in pixels of the screen
    float textBoxScale = 1; ///< how many of those pixels one of a text box takes (GetTextBoxScale)
    /// What the view shows before the zoom; with viewportSize the size of a pixel.
    Extents view;
    /// The flat view or that of the 360-degree view: drawings made in another view are hidden.
    DrawingCamera camera;
    bool flip = false;             ///< the item is shown mirrored, left to right
    bool flop = false;             ///< and top to bottom
    bool onScreen = true;          ///< a text box shows its icon, caret and selection; not in a file
    BrushTexture* brush = nullptr; ///< the strokes' stamp; without one there are no strokes
};
