// The parts of a picture that other classes paint. Each may be missing: then the picture is painted without
// it. All are called with the window's GL context current, on the GUI thread or on one that plays media, and
// so never call the toolkit.
#pragma once

#include "common/graphics/PictureGeometry.h"

#include <array>
#include <memory>
#include <vector>

class FrameTexture;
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

/// Paints frames with their grading and display transform.
class IPictureShader
{
public:
    virtual ~IPictureShader() = default;

    /// Paints the frame on pictureQuad, with these texture coordinates, and without a filter when the pass is
    /// pixelExact. False when it cannot: the frame is painted as it is then.
    virtual bool Draw(const RenderPass& pass, const FrameTexture& frame,
                      const std::array<float, 8>& coordinates) = 0;
    /// It takes frames of three planes (MediaFrameBuffer::Format::Yuv). Any thread.
    virtual bool CanDrawPlanar() const = 0;
    /// Other media, or other colours: everything is made anew for the next paint.
    virtual void DeleteTextures() = 0;
};

/// Paints 360-degree media as seen from the middle of a sphere.
class ISphereView
{
public:
    virtual ~ISphereView() = default;
    virtual bool Draw(const RenderPass& pass, const FrameTexture& frame) = 0; ///< over the whole viewport
    virtual void DeleteTextures() = 0;
};

/// The controls over the picture, and the frame rate when the user wants to see it (scene.showFps).
class IHeadsUp
{
public:
    virtual ~IHeadsUp() = default;
    virtual void Draw(const RenderPass& pass, const MediaHolder& media) = 0;
};

struct RenderHooks {
    std::unique_ptr<IPictureShader> shader;
    std::unique_ptr<ISphereView> sphere;
    std::unique_ptr<IHeadsUp> headsUp;
};
