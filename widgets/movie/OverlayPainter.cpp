#include "widgets/movie/OverlayPainter.h"

#include "Resources/EmbeddedFiles.h"
#include "common/foundations/Text.h"
#include "common/graphics/FreeType.h"
#include "common/graphics/GlFunctions.h"
#include "widgets/movie/ToolTable.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

using Control = OverlayControl;

namespace
{

/// White, darker and more transparent in equal measure.
constexpr Colour Dimmed(float level)
{
    return {level, level, level, level};
}

std::array<float, 8> GetCorners(const OverlayRect& rect)
{
    return {rect.left,       rect.bottom,   rect.left,       rect.GetTop(),
            rect.GetRight(), rect.GetTop(), rect.GetRight(), rect.bottom};
}

void Fill(const OverlayRect& rect, Colour colour)
{
    DrawQuads(GetCorners(rect), colour, DrawFlag_Blend);
}

const char* GetPopupImage(Control item, bool fullScreen)
{
    for (const ToolEntry& tool : toolTable)
        if (tool.control == item)
            return tool.overlayPicture;
    switch (item) {
    case Control::Stereo:
        return "tools-view-3d-inactive";
    case Control::Mask:
        return "tools-view-mask-inactive";
    case Control::ColourGrading:
        return "tools-view-rgb-inactive";
    default:
        return fullScreen ? "tools-view-resize-inactive" : "tools-view-gofullscreen-inactive";
    }
}

/// Parts of the timeline in one colour. What falls on the same points is drawn once, so a long film with many
/// marks costs no more than the timeline is wide.
class Stripes
{
public:
    explicit Stripes(const OverlayLook& look)
        : look(look), timeline(look.layout.GetRect(Control::Timeline)), isSet(size_t(timeline.width))
    {
    }
    void Add(int frame)
    {
        if (frame >= 0 && frame < look.frameCount)
            isSet[GetPoint(frame)] = true;
    }
    void AddRange(int first, int last)
    {
        std::fill(isSet.begin() + long(GetPoint(first)), isSet.begin() + long(GetPoint(last)) + 1, true);
    }
    void Draw(float bottom, float height, Colour colour) const
    {
        std::vector<float> vertices;
        for (auto end = isSet.begin(); end != isSet.end();) {
            const auto begin = std::find(end, isSet.end(), true);
            end = std::find(begin, isSet.end(), false);
            if (begin == end)
                break;
            const std::array<float, 8> corners = GetCorners(
                {timeline.left + float(begin - isSet.begin()), bottom, float(end - begin), height});
            vertices.insert(vertices.end(), corners.begin(), corners.end());
        }
        DrawQuads(vertices, colour);
    }

private:
    size_t GetPoint(int frame) const
    {
        return std::min(size_t(look.layout.GetPlaceOf(frame, look.frameCount) - timeline.left),
                        isSet.size() - 1);
    }

    const OverlayLook& look;
    const OverlayRect timeline;
    std::vector<bool> isSet;
};

void DrawMarks(const OverlayLook& look, const std::vector<int>& frames, Colour colour)
{
    Stripes marks(look);
    for (const int frame : frames)
        marks.Add(frame);
    const OverlayRect timeline = look.layout.GetRect(Control::Timeline);
    marks.Draw(timeline.bottom, timeline.height, colour);
}

void DrawCachedFrames(const OverlayLook& look)
{
    const std::vector<bool>& cached = look.cachedFrames;
    Stripes runs(look);
    for (auto end = cached.begin(); end != cached.end();) {
        const auto begin = std::find(end, cached.end(), true);
        end = std::find(begin, cached.end(), false);
        if (begin != end)
            runs.AddRange(int(begin - cached.begin()), int(end - cached.begin()) - 1);
    }
    runs.Draw(look.layout.GetRect(Control::Timeline).bottom - 5, 3, {0, 0, 0.75f, 1});
}

void DrawTimeline(const OverlayLook& look)
{
    const OverlayRect bar = look.layout.GetRect(Control::Timeline);
    const auto place = [&](int frame) { return look.layout.GetPlaceOf(frame, look.frameCount); };
    Fill({bar.left - 1, bar.bottom - 1, bar.width + 2, bar.height + 2}, {0.25f, 0.25f, 0.25f, 1});
    Fill(bar, {0.014f, 0.014f, 0.014f, 0.5f});
    Fill({bar.left, bar.bottom, place(look.frame) - bar.left, bar.height}, {});

    constexpr Colour shade{0.6f, 0.6f, 0.6f, 1};
    const float height = look.rangeEnabled ? bar.height : bar.height / 2;
    if (look.frameCount > 1 && look.rangeStart > 0)
        Fill({bar.left, bar.bottom, place(look.rangeStart) - bar.left, height}, shade);
    if (look.frameCount > 1 && look.rangeEnd >= 0 && look.rangeEnd < look.frameCount - 1) {
        const float end = place(std::max(look.rangeStart, look.rangeEnd));
        Fill({end, bar.bottom, bar.GetRight() - end, height}, shade);
    }
    DrawMarks(look, look.drawnFrames, {0.5f, 0.5f, 0.5f, 1});
    DrawMarks(look, look.partStarts, {0.5f, 0, 0, 1});
    DrawCachedFrames(look);
}

} // namespace

OverlayPainter::OverlayPainter(int scale)
    : scale(scale), font(FreeType::Library::Create()->OpenMemoryFace(FindData("Resources/Arial.ttf")))
{
    font->SetCharSize(10 * scale);
}

OverlayPainter::~OverlayPainter()
{
    for (const auto& [name, image] : images)
        glDeleteTextures(1, &image.texture);
}

void OverlayPainter::Draw(const OverlayLook& look)
{
    DrawBar(look.layout);
    DrawTimeline(look);
    DrawTexts(look);
    DrawTransportButtons(look);
    DrawToolbar(look);
    DrawPopup(look);
    DrawVolume(look);
    DrawImage("playback-restart", look.layout.GetRect(Control::Loop), Dimmed(look.looping ? 1 : 0.75f));
    DrawImage("close", look.layout.GetRect(Control::Close));
}

void OverlayPainter::DrawFps(QVPoint<float> place, int framesPerSecond)
{
    fpsText.Set(FormatText("FPS: %d", framesPerSecond), *font, scale);
    // The ground keeps it readable on a bright picture.
    Fill({place.x - 3, place.y - 4, fpsText.GetWidth() + 6, 18}, {0, 0, 0, 0.6f});
    fpsText.Draw(place);
}

void OverlayPainter::DrawImage(std::string_view name, const OverlayRect& rect, Colour colour)
{
    auto found = images.find(name);
    if (found == images.end()) {
        const std::string folder = scale > 1 ? "../Images/2x/controls/" : "../Images/controls/";
        found = images.emplace(name, LoadOverlayImage(folder + std::string(name) + ".png")).first;
    }
    const OverlayImage& image = found->second;
    if (!image.texture)
        return;
    const float right = float(image.size.width) / float(image.textureSize.width);
    const float bottom = float(image.size.height) / float(image.textureSize.height);
    const std::array<float, 8> coordinates = {0, bottom, 0, 0, right, 0, right, bottom};
    DrawTexturedQuads(GetCorners(rect), coordinates, image.texture, colour,
                      DrawFlag_Blend | DrawFlag_Nearest);
}

void OverlayPainter::DrawBar(const OverlayLayout& layout)
{
    const OverlayRect bar = layout.GetRect(Control::Bar);
    constexpr float cap = OverlayLayout::capWidth;
    DrawImage("transport-bar-left", {0, bar.bottom, cap, bar.height});
    DrawImage("transport-bar-middle", {cap, bar.bottom, bar.width - 2 * cap, bar.height});
    DrawImage("transport-bar-right", {bar.width - cap, bar.bottom, cap, bar.height});
}

void OverlayPainter::DrawTexts(const OverlayLook& look)
{
    titleText.Set(look.title, *font, scale);
    titleText.Draw(
        {std::floor((look.layout.width - titleText.GetWidth()) / 2), OverlayLayout::titleBaseLine});
    const OverlayRect time = look.layout.GetRect(Control::Time);
    timeText.Set(look.timeText, *font, scale);
    timeText.Draw({time.left, time.bottom});
}

void OverlayPainter::DrawTransportButtons(const OverlayLook& look)
{
    const auto draw = [&](Control control, const char* image) {
        DrawImage(image, look.layout.GetRect(control), Dimmed(look.IsEnabled(control) ? 0.9f : 0.5f));
    };
    draw(Control::StepBack, "playback-backwards");
    draw(Control::Play, look.playing ? "playback-pause" : "playback-play");
    draw(Control::StepForward, "playback-forward");
}

void OverlayPainter::DrawToolbar(const OverlayLook& look)
{
    const OverlayLayout& layout = look.layout;
    const OverlayRect colour = layout.GetRect(Control::Colour);
    DrawImage("tools-colour-hori-left", layout.GetRect(Control::DisplayTools));
    DrawImage("tools-colour-hori-middle", layout.GetRect(Control::DrawTools));
    DrawImage("tools-colour-hori-middle", layout.GetRect(Control::Playlist));
    DrawImage("tools-colour-hori-right", colour);

    const auto channel = [&](int shift) { return float(look.drawingColour >> shift & 255) / 255; };
    Fill({colour.left + 6, colour.bottom + 5, colour.width - 12, colour.height - 10},
         {channel(0), channel(8), channel(16), channel(24)});
    DrawImage("tools-playlist-inactive", layout.GetRect(Control::Playlist));
    const ToolEntry* const tool = FindTool(look.tool);
    if (layout.popup != Control::DrawTools)
        DrawImage((tool ? *tool : toolTable[0]).overlayPicture, layout.GetRect(Control::DrawTools));
    if (layout.popup != Control::DisplayTools)
        DrawImage("tools-view-inactive", layout.GetRect(Control::DisplayTools));
}

void OverlayPainter::DrawPopup(const OverlayLook& look)
{
    const std::span<const Control> items = look.layout.GetPopupItems();
    for (const Control item : items) {
        const OverlayRect rect = look.layout.GetRect(item);
        DrawImage(item == items.front()  ? "tools-colour-vert-bottom"
                  : item == items.back() ? "tools-colour-vert-top"
                                         : "tools-colour-vert-middle",
                  rect);
        const Colour colour = !look.IsEnabled(item)  ? Dimmed(0.5f)
                              : item == look.hovered ? Colour{}
                                                     : Colour{0.65f, 0.65f, 0.65f, 0.9f};
        DrawImage(GetPopupImage(item, look.fullScreen), rect, colour);
    }
}

void OverlayPainter::DrawVolume(const OverlayLook& look)
{
    const Colour colour = Dimmed(look.IsEnabled(Control::VolumeUp) ? 1 : 0.75f);
    const char* const icon = look.volume < 0.1f   ? "volume-mute"
                             : look.volume < 0.5f ? "volume-low"
                             : look.volume < 0.9f ? "volume-mid"
                                                  : "volume-full";
    DrawImage(icon, look.layout.GetRect(Control::VolumeIcon), colour);
    DrawImage("volume-up", look.layout.GetRect(Control::VolumeUp), colour);
    DrawImage("volume-down", look.layout.GetRect(Control::VolumeDown), colour);
}
