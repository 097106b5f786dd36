#include "common/session/ZoomState.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr float smallestScale = 0.05f;

/// The side of the view that is longer than the picture shows its surplus on both ends, in pictures.
void Widen(float& low, float& high, float view, float picture)
{
    low = -(view - picture) * 0.5f / picture;
    high = 1 - low;
}

} // namespace

ZoomState ZoomState::GetShown(bool flipped, bool flopped, bool is360) const
{
    if (is360)
        return {};
    return {scale, flipped ? 1 - centreX : centreX, flopped ? 1 - centreY : centreY};
}

void ZoomState::SetShown(const ZoomState& shown, bool flipped, bool flopped)
{
    *this = shown.GetShown(flipped, flopped);
}

void ZoomState::Clamp()
{
    const auto isNumber = [](float value) { return std::isfinite(value); };
    if (!isNumber(scale) || !isNumber(centreX) || !isNumber(centreY))
        Reset();
    scale = std::max(std::min(scale, 1.f), smallestScale);
    const float half = scale / 2;
    centreX = std::max(half, std::min(centreX, 1 - half));
    centreY = std::max(half, std::min(centreY, 1 - half));
}

QVPoint<float> ZoomState::ViewToMovie(float x, float y) const
{
    return {scale * x + (centreX - scale / 2), scale * y + (centreY - scale / 2)};
}

void ZoomState::ZoomBy(float step, QVPoint<float> pivot)
{
    const QVPoint<float> fixed = ViewToMovie(pivot.x, pivot.y);
    centreX = fixed.x;
    centreY = fixed.y;
    scale = std::min(std::max(scale - step, smallestScale), 1.f);
    const QVPoint<float> moved = ViewToMovie(pivot.x, pivot.y);
    centreX = 2 * fixed.x - moved.x;
    centreY = 2 * fixed.y - moved.y;
    Clamp();
}

void ZoomState::ZoomToRect(float x1, float y1, float x2, float y2)
{
    const QVPoint<float> first = ViewToMovie(x1, y1), second = ViewToMovie(x2, y2);
    centreX = (first.x + second.x) / 2;
    centreY = (first.y + second.y) / 2;
    scale *= std::max(std::abs(y1 - y2), std::abs(x1 - x2));
    Clamp();
}

Extents ZoomState::GetVisibleRect(const Extents& view) const
{
    const float halfWidth = scale * (view.right - view.left) / 2;
    const float halfHeight = scale * (view.top - view.bottom) / 2;
    return {centreX - halfWidth, centreX + halfWidth, centreY - halfHeight, centreY + halfHeight};
}

Extents GetViewExtents(QVPoint<int> viewSize, QVPoint<int> movieSize, QVPoint<float> aspectScale,
                       bool actualSize)
{
    const int width = static_cast<int>(movieSize.x * aspectScale.x);
    const int height = static_cast<int>(movieSize.y * aspectScale.y);
    Extents extents;
    if (width <= 0 || height <= 0 || viewSize.x <= 0 || viewSize.y <= 0)
        return extents;
    const float viewWidth = viewSize.x, viewHeight = viewSize.y;
    if (actualSize && width < viewSize.x && height < viewSize.y) {
        Widen(extents.left, extents.right, viewWidth, width);
        Widen(extents.bottom, extents.top, viewHeight, height);
        return extents;
    }
    const float shape = static_cast<float>(width) / height;
    if (shape > viewWidth / viewHeight)
        Widen(extents.bottom, extents.top, viewHeight, viewWidth / shape);
    else if (shape < viewWidth / viewHeight)
        Widen(extents.left, extents.right, viewWidth, viewHeight * shape);
    return extents;
}
