#pragma once

#include "common/graphics/DrawGeometry.h"
#include "common/graphics/ResourceTexture.h"
#include "widgets/movie/OverlayLook.h"
#include "widgets/movie/OverlayText.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>

/// Paints the heads-up overlay, in a projection of its points (OverlayLayout.h). The GL context is current
/// for every call, the destructor included.
class OverlayPainter
{
public:
    explicit OverlayPainter(int scale); ///< pixels a point
    ~OverlayPainter();

    int GetScale() const { return scale; }
    void Draw(const OverlayLook& look);
    float GetTimeWidth() const { return timeText.GetWidth(); } ///< as it was drawn last
    void DrawFps(QVPoint<float> place, int framesPerSecond);

private:
    void DrawImage(std::string_view name, const OverlayRect& rect, Colour colour = {});
    void DrawBar(const OverlayLayout& layout);
    void DrawTexts(const OverlayLook& look);
    void DrawTransportButtons(const OverlayLook& look);
    void DrawToolbar(const OverlayLook& look);
    void DrawPopup(const OverlayLook& look);
    void DrawVolume(const OverlayLook& look);

    const int scale;
    const std::shared_ptr<FreeType::Font> font;
    std::map<std::string, OverlayImage, std::less<>> images; ///< loaded when they are first drawn
    OverlayText titleText, timeText, fpsText;
};
