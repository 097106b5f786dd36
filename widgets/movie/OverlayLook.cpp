#include "widgets/movie/OverlayLook.h"

#include "common/foundations/ComposeText.h"
#include "common/foundations/Text.h"

#include <cmath>

std::string ShortenOverlayTitle(const std::string& title)
{
    const std::u32string characters = ToCharacters(ComposeText(title)); // as many as are seen
    if (characters.size() <= 53)
        return title;
    return FromCharacters(characters.substr(0, 26) + U"..." + characters.substr(characters.size() - 26));
}

std::string AddSpeed(const std::string& timeText, float speed)
{
    return std::abs(speed) > 1 ? timeText + FormatText("  x%.0f", std::trunc(std::abs(speed))) : timeText;
}

int GetShownFrameRate(float speed, float framesPerSecond, float measured)
{
    if (speed == 0)
        return 0;
    const float expected = std::abs(speed) * framesPerSecond;
    return static_cast<int>(std::abs(std::trunc(measured) - expected) < 2 ? expected : measured);
}
