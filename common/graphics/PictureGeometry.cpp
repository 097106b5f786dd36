#include "common/graphics/PictureGeometry.h"

#include <algorithm>
#include <cmath>
#include <utility>

PixelRect FitIntoArea(PixelSize picture, PixelSize area)
{
    if (picture.width <= 0 || picture.height <= 0)
        return {0, 0, area.width, area.height};
    int width = area.width;
    int height = static_cast<int>(int64_t{area.width} * picture.height / picture.width);
    if (height > area.height) {
        height = area.height;
        width = static_cast<int>(int64_t{area.height} * picture.width / picture.height);
    }
    return {(area.width - width) / 2, (area.height - height) / 2, width, height};
}

PixelSize GetEyeSize(PixelSize frame, const PictureLayout& layout)
{
    if (layout.stereo && layout.stereoInput == StereoLayout_SideBySide)
        frame.width /= 2;
    else if (layout.stereo && layout.stereoInput == StereoLayout_TopBottom)
        frame.height /= 2;
    return frame;
}

QVPoint<float> GetAspectScale(float sourceWidth, float sourceHeight, float targetWidth, float targetHeight,
                              const PictureLayout& layout)
{
    if (layout.is360)
        return {1, 1};
    float x = std::abs(targetWidth / sourceWidth);
    float y = std::abs(targetHeight / sourceHeight);
    if (layout.stereo && layout.stereoAspect == StereoAspect_2To1)
        y *= 0.5f;
    else if (layout.stereo && layout.stereoAspect == StereoAspect_1To2)
        x *= 0.5f;
    if (!(x > 0 && y > 0 && std::isfinite(x / y)))
        return {1, 1};
    constexpr float mostStretch = 4; // the numbers may come from anybody
    if (sourceWidth < 0 && sourceHeight < 0 && std::max(x / y, y / x) <= mostStretch)
        return x > y ? QVPoint<float>{x / y, 1} : QVPoint<float>{1, y / x};
    return x > y ? QVPoint<float>{1, y / x} : QVPoint<float>{x / y, 1};
}

PixelRect GetPassArea(int pass, PixelSize window, const PictureLayout& layout)
{
    PixelRect area{0, 0, window.width, window.height};
    if (layout.IsBesideEachOther()) {
        area.width /= 2;
        area.x = pass * area.width;
    } else if (layout.stereo) {
        const int place = layout.stereoEyes == StereoEyes_Swapped ? 1 - pass : pass;
        if (layout.stereoOutput == StereoLayout_SideBySide) {
            area.width /= 2;
            area.x = place * area.width;
        } else if (layout.stereoOutput == StereoLayout_TopBottom) {
            area.height /= 2;
            area.y = (1 - place) * area.height;
        }
    }
    return area;
}

int GetEyeOfPass(int pass, const PictureLayout& layout)
{
    if (layout.stereo && layout.stereoEyes == StereoEyes_Left)
        return 0;
    if (layout.stereo && layout.stereoEyes == StereoEyes_Right)
        return 1;
    return pass;
}

/// One axis of AlignToPixels: the view from `low` to `high` covers `pixels` of the screen.
static bool AlignAxis(float& low, float& high, int pixels, int picture)
{
    const double shown = pixels / (double{high} - low); // pixels of the screen that the whole picture takes
    if (picture <= 0 || std::abs(shown - picture) > 0.01)
        return false;
    const double margin = std::round(-low * shown);
    low = static_cast<float>(-margin / picture);
    high = static_cast<float>((pixels - margin) / picture);
    return true;
}

bool AlignToPixels(Extents& view, PixelSize area, PixelSize picture)
{
    Extents aligned = view;
    if (!AlignAxis(aligned.left, aligned.right, area.width, picture.width) ||
        !AlignAxis(aligned.bottom, aligned.top, area.height, picture.height))
        return false;
    view = aligned;
    return true;
}

PixelSize FitIntoTexture(PixelSize frame, int maximum)
{
    if (frame.width <= maximum && frame.height <= maximum)
        return frame;
    const double ratio = double(frame.width) / frame.height;
    if (ratio > 1)
        return {maximum, static_cast<int>(std::ceil(maximum / ratio))};
    return {static_cast<int>(std::ceil(maximum * ratio)), maximum};
}

float GetConvergence(float place)
{
    return (0.8f * place * place * place + 0.2f * place) * -0.012f;
}

std::array<float, 8> GetTextureCoordinates(int eye, const PictureLayout& layout, const FrameInTexture& frame,
                                           bool flip, bool flop)
{
    // The part of the frame that the eye sees, top and bottom counted from the frame's top.
    float left = 0;
    float right = 1;
    float top = 0;
    float bottom = 1;
    if (layout.stereo && layout.stereoInput == StereoLayout_SideBySide)
        (eye == 0 ? right : left) = 0.5f;
    else if (layout.stereo && layout.stereoInput == StereoLayout_TopBottom)
        (eye == 0 ? bottom : top) = 0.5f;
    if (frame.bottomUp) {
        top = 1 - top;
        bottom = 1 - bottom;
    }
    if (flip)
        std::swap(left, right);
    if (flop)
        std::swap(top, bottom);
    left *= frame.width;
    right *= frame.width;
    top *= frame.height;
    bottom *= frame.height;
    return {left, bottom, left, top, right, top, right, bottom};
}

/// The part of the window that the pictures take, measured from its upper left corner.
static PixelRect GetPictureArea(const WindowMapping& mapping, const PictureLayout& layout)
{
    if (layout.is360)
        return FitIntoArea(mapping.picture, mapping.window);
    return {0, 0, mapping.window.width, mapping.window.height};
}

QVPoint<float> GetPointerFraction(float x, float y, const WindowMapping& mapping, const PictureLayout& layout)
{
    const PixelRect area = GetPictureArea(mapping, layout);
    return {x / std::max(area.width, 1), (area.height - y) / std::max(area.height, 1)};
}

QVPoint<float> MapWindowPoint(float x, float y, const WindowMapping& mapping, const PictureLayout& layout)
{
    const PixelRect area = GetPictureArea(mapping, layout);
    float width = std::max(area.width, 1);
    float height = std::max(area.height, 1);
    const bool beside = layout.IsBesideEachOther();
    const bool stereoBeside = layout.stereo && layout.stereoOutput == StereoLayout_SideBySide;
    const bool stereoBelow = layout.stereo && layout.stereoOutput == StereoLayout_TopBottom;
    if (beside || stereoBeside)
        width /= 2;
    else if (stereoBelow)
        height /= 2;

    float across = (x - area.x) / width;
    float up = (height - (y - area.y)) / height;
    const QVPoint<float> press = mapping.press.value_or(QVPoint<float>{x, y});
    const Extents* view = &mapping.main;
    if (beside && across >= 1) {
        view = &mapping.second;
        across -= 1;
    } else if (stereoBeside && press.x - area.x > width) {
        across -= 1;
    } else if (stereoBelow && !beside && press.y - area.y > height) {
        up += 1;
    }
    return {view->left + (view->right - view->left) * across, view->bottom + (view->top - view->bottom) * up};
}
