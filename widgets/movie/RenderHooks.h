// The parts of a picture that other classes paint. Each may be missing: then the picture is painted without
// it. All are called with the window's GL context current, on the GUI thread or on one that plays media, and
// so never call the toolkit.
#pragma once

#include "common/graphics/PictureGeometry.h"

#include <array>
#include <memory>
#include <vector>

class MediaHolder;
struct RenderScene;
struct ShownItem;

/// One of the at most two pictures of a paint.
struct RenderPass {
    const RenderScene& scene;
    const ShownItem& item;
    int pass = 0;
    int eye = 0;                      ///< of a stereo picture; without stereo the pass
    bool onScreen = true;             ///< else for a file, a thumbnail or the video monitor
    PixelSize window;                 ///< the view that the passes share
    PixelRect area;                   ///< this pass's part of it
    PixelSize frame;                  ///< the shown picture's own size
    QVPoint<float> aspectScale{1, 1}; ///< stretches the picture for its pixel ratio
    Extents fitted;                   ///< what the area shows before the zoom
    Extents view;                     ///< what it shows after the zoom: the projection
    bool pixelExact = false;          ///< each pixel of the frame has one of the area: no filter is wanted
    float shift = 0;                  ///< of the picture to the right, for the eye
    float alpha = 1;
};

/// The controls over the picture, and the frame rate when the user wants to see it (scene.showFps).
class IHeadsUp
{
public:
    virtual ~IHeadsUp() = default;
    virtual void Draw(const RenderPass& pass, const MediaHolder& media) = 0;
};

struct RenderHooks {
    std::unique_ptr<IHeadsUp> headsUp;
};
