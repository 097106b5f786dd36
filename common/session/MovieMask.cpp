#include "common/session/MovieMask.h"

#include <algorithm>
#include <cmath>

bool IsUsableMaskRatio(double width, double height)
{
    return std::isfinite(width) && std::isfinite(height) && width > 0 && height > 0;
}

void MovieMask::SetEnabled(bool value)
{
    enabled = value;
    SetScaleFactor(scaleFactor);
}

bool MovieMask::SetRatio(float width, float height)
{
    const bool isUsable = IsUsableMaskRatio(width, height);
    ratioWidth = isUsable ? width : 1;
    ratioHeight = isUsable ? height : 1;
    if (!isUsable) {
        enabled = false;
        name = "No Mask";
    }
    SetScaleFactor(scaleFactor);
    return isUsable;
}

void MovieMask::SetMovieSize(float width, float height)
{
    movieWidth = width;
    movieHeight = height;
}

void MovieMask::SetPixelRatio(float ratio)
{
    if (!std::isfinite(ratio) || ratio == 0)
        return;
    pixelRatio = ratio;
    SetScaleFactor(scaleFactor);
}

void MovieMask::SetScaleFactor(float value)
{
    float limit = 1;
    if (movieWidth > 0 && movieHeight > 0) {
        // Where pixels are not square, one side of the opening may reach out of the frame.
        const Opening whole = RectFor(ratioWidth, ratioHeight, 1, 0, 0);
        limit = 1 / std::max({1.0f, whole.right - whole.left, whole.top - whole.bottom});
    }
    scaleFactor = value < limit ? value : limit;
    SetCenter(centreX, centreY);
}

void MovieMask::SetCenter(float x, float y)
{
    if (!std::isfinite(x) || !std::isfinite(y))
        return;
    centreX = x;
    centreY = y;
    if (movieWidth <= 0 || movieHeight <= 0)
        return;
    const Opening opening = RectFor(ratioWidth, ratioHeight, scaleFactor, x, y);
    if (opening.right > 1)
        centreX = x - (opening.right - 1);
    if (opening.left < 0)
        centreX = x - opening.left;
    if (opening.top > 1)
        centreY = y - (opening.top - 1);
    if (opening.bottom < 0)
        centreY = y - opening.bottom;
}

void MovieMask::AlignCentre()
{
    centreX = 0.5f;
    centreY = 0.5f;
}

MovieMask::Opening MovieMask::RectFor(float width, float height, float scale, float x, float y) const
{
    const float frame = movieWidth > 0 && movieHeight > 0 ? movieWidth / movieHeight : 1;
    const float ratio = width / height;
    const float shape = ratio / frame * pixelRatio; // the opening's width by its height, in fractions
    const float half = scale / 2;
    const float halfWidth = frame <= ratio ? half : shape * half;
    const float halfHeight = frame <= ratio ? half / shape : half;
    return {x - halfWidth,  x + halfWidth,  y - halfHeight,
            y + halfHeight, 0.075f / frame, 0.075f / pixelRatio};
}

MovieMask::Opening MovieMask::GetOpening() const
{
    return RectFor(ratioWidth, ratioHeight, scaleFactor, centreX, centreY);
}

MovieMask::Opening MovieMask::GetOpening(bool flipped, bool flopped) const
{
    return RectFor(ratioWidth, ratioHeight, scaleFactor, flipped ? 1 - centreX : centreX,
                   flopped ? 1 - centreY : centreY);
}

namespace
{

bool IsNear(float x, float y, float cornerX, float cornerY, const MovieMask::Opening& opening)
{
    return std::abs(x - cornerX) <= opening.handleWidth && std::abs(y - cornerY) <= opening.handleHeight;
}

} // namespace

bool MovieMask::IsOnBottomLeftCorner(float x, float y) const
{
    const Opening opening = GetOpening();
    return IsNear(x, y, opening.left, opening.bottom, opening);
}

bool MovieMask::IsOnBottomRightCorner(float x, float y) const
{
    const Opening opening = GetOpening();
    return IsNear(x, y, opening.right, opening.bottom, opening);
}

bool MovieMask::IsOnTopLeftCorner(float x, float y) const
{
    const Opening opening = GetOpening();
    return IsNear(x, y, opening.left, opening.top, opening);
}

bool MovieMask::IsOnTopRightCorner(float x, float y) const
{
    const Opening opening = GetOpening();
    return IsNear(x, y, opening.right, opening.top, opening);
}

bool MovieMask::IsInside(float x, float y) const
{
    const Opening opening = GetOpening();
    return opening.left < x && x < opening.right && opening.bottom < y && y < opening.top;
}

bool MovieMask::IsDefault() const
{
    return !enabled && !applyToAllMovies && ratioWidth == 1 && ratioHeight == 1 && scaleFactor == 1 &&
           centreX == 0 && centreY == 0;
}
