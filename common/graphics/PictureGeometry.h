// Where a picture lies in its window, and back from a place in the window to one in the picture. Pure
// functions: the painting, the mouse and the tools all use these, so they always agree.
//
// Places in a picture run from 0 to 1 across the frame, x to the right and y upwards. Places in the window
// are pixels of the screen. A pass paints one of at most two pictures: pass 0 the first, pass 1 the second
// eye of a stereo picture or the item that the first one is compared with.
#pragma once

#include "common/foundations/ViewingModes.h"
#include "common/session/ViewState.h"

#include <array>
#include <optional>

/// Everything that decides about the places: a copy of the settings of the moment.
struct PictureLayout {
    bool stereo = false;
    StereoEyes stereoEyes = StereoEyes_Both;
    StereoLayout stereoInput = StereoLayout_SideBySide; ///< how a frame holds its two halves
    StereoLayout stereoOutput = StereoLayout_SideBySide;
    StereoAspect stereoAspect = StereoAspect_1To1;
    bool is360 = false;
    bool compare = false; ///< there is a second item
    bool stacked = false; ///< which lies over the first one; else beside it

    bool IsBesideEachOther() const { return compare && !stacked; }
    bool HasSecondPass() const { return stereo || compare; }
};

struct PixelSize {
    int width = 0;
    int height = 0;
    bool operator==(const PixelSize&) const = default;
};

/// In GL's way: from the lower left corner.
struct PixelRect {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    bool operator==(const PixelRect&) const = default;
};

// -- Fitting

/// The picture as large as it fits, in the middle; the 360-degree view fills just this part.
PixelRect FitIntoArea(PixelSize picture, PixelSize area);

/// The size of the picture that one pass shows of a frame: half of it for stereo.
PixelSize GetEyeSize(PixelSize frame, const PictureLayout& layout);

/// How a picture is stretched for pixels that are not square; the larger factor is 1. The ratio is that of
/// the item: `sourceWidth` : `sourceHeight` of the media, shown as `targetWidth` : `targetHeight`.
/// With negative source sides, as one preset has them, the picture grows instead: the smaller factor is 1.
QVPoint<float> GetAspectScale(float sourceWidth, float sourceHeight, float targetWidth, float targetHeight,
                              const PictureLayout& layout);

/// The part of the window in which a pass paints.
PixelRect GetPassArea(int pass, PixelSize window, const PictureLayout& layout);

/// Which half of a stereo frame a pass shows; without stereo the pass itself.
int GetEyeOfPass(int pass, const PictureLayout& layout);

/// When the view shows the picture at its own size, so that each of its pixels has one of the screen, moves
/// the picture by less than a pixel so that they meet, and answers true: the picture then needs no filter and
/// arrives unchanged.
bool AlignToPixels(Extents& view, PixelSize area, PixelSize picture);

/// The largest size of the same shape that fits a texture; a smaller frame keeps its size.
PixelSize FitIntoTexture(PixelSize frame, int maximum);

/// The shift of an eye's picture or drawings for a place of the slider from -0.5 to 0.5, fine in the middle.
float GetConvergence(float place);

// -- Painting

/// Corners of the frame, and of the part of a texture that goes there: lower left, upper left, upper right,
/// lower right, two floats each.
inline constexpr std::array<float, 8> pictureQuad = {0, 0, 0, 1, 1, 1, 1, 0};

struct FrameInTexture {
    float width = 1; ///< the part of the texture that the frame fills
    float height = 1;
    bool bottomUp = false; ///< the texture's first row is the lowest of the frame
};
/// `flip` mirrors left and right, `flop` top and bottom.
std::array<float, 8> GetTextureCoordinates(int eye, const PictureLayout& layout, const FrameInTexture& frame,
                                           bool flip, bool flop);

// -- From the window to the picture

struct WindowMapping {
    PixelSize window;
    PixelSize picture; ///< the media's size, for the 360-degree view
    Extents main;      ///< what the views show before the zoom
    Extents second;
    /// Where a drag has begun. It stays in that half of a stereo picture, also when it goes beyond its edge.
    std::optional<QVPoint<float>> press = {};
};
/// `x` and `y` from the window's upper left corner, in pixels. Finds the picture under the
/// pointer: the second item of a compare view, either half of a stereo picture, the 360-degree view inside
/// its bands.
QVPoint<float> MapWindowPoint(float x, float y, const WindowMapping& mapping, const PictureLayout& layout);
/// The pointer as a part of the window, 0 to 1 from the lower left corner.
QVPoint<float> GetPointerFraction(float x, float y, const WindowMapping& mapping,
                                  const PictureLayout& layout);
