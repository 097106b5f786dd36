#include "widgets/viewing/Masking.h"

#include "common/foundations/Text.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/session/SessionFrame.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string_view>

// -- Masks as texts -----------------------------------------------------------------------------------------

std::string GetMaskName(const MovieMask& mask)
{
    const auto format = [](float part) { return FormatFixed(part, part == std::trunc(part) ? 0 : 2); };
    if (!mask.IsEnabled())
        return noMaskName;
    if (mask.GetHeight() == 1)
        return FormatFixed(mask.GetWidth(), 2);
    return format(mask.GetWidth()) + ":" + format(mask.GetHeight());
}

namespace
{

enum class Rest { Ignored, Refused };

/// 0 when the text does not begin with a number that a float can hold.
float ReadNumber(std::string_view text, Rest rest)
{
    if (text.starts_with('+'))
        text.remove_prefix(1);
    float number = 0;
    const char* const end = text.data() + text.size();
    const bool isWhole = std::from_chars(text.data(), end, number).ptr == end;
    return isWhole || rest == Rest::Ignored ? number : 0;
}

} // namespace

void SetMaskFromText(MovieMask& mask, std::string text, const MovieMask& lastUsed)
{
    std::erase(text, ' ');
    std::ranges::replace(text, ',', '.'); // "2,35", as most of Europe writes it
    std::ranges::replace(text, '/', ':'); // "16/9", as in France and Spain
    const size_t colon = text.find(':');
    const bool hasTwoParts = colon != std::string::npos;
    const float width = ReadNumber(text.substr(0, colon), hasTwoParts ? Rest::Refused : Rest::Ignored);
    const float height = hasTwoParts ? ReadNumber(text.substr(colon + 1), Rest::Refused) : 1;
    if (!IsUsableMaskRatio(width, height)) {
        mask.SetEnabled(false);
        mask.SetName(noMaskName);
        return;
    }
    if (text == lastUsed.GetName()) {
        const bool isMoving = mask.IsMoving(), isForAll = mask.GetApplyToAllMovies();
        mask = lastUsed;
        mask.SetMoving(isMoving);
        mask.SetApplyToAllMovies(isForAll || lastUsed.GetApplyToAllMovies());
    } else {
        mask.SetRatio(width, height);
        mask.AlignCentre();
        mask.FitToFrame();
        mask.SetName(text);
    }
    mask.SetEnabled(true);
    mask.awaitingSavedMask = false;
}

// -- The shown item's mask ----------------------------------------------------------------------------------

static MovieMask GetMaskOf(const SessionFrame& frame, MovieIndex movie)
{
    return frame.GetSessionState()->playList.GetLockedEntry(movie)->movieMask.Copy();
}

void ChangeMaskOf(SessionFrame& frame, MovieIndex movie, const std::function<void(MovieMask&)>& change,
                  DragStep drag)
{
    MovieMask mask = GetMaskOf(frame, movie);
    change(mask);
    frame.GetSessionController()->GetOperations().SetMovieMask(movie, mask, drag);
}

/// No ratio was ever chosen, though it may be meant for all items or have come from somebody else.
static bool IsUntouched(MovieMask mask)
{
    mask.SetApplyToAllMovies(false);
    return mask.IsDefault();
}

MovieMask GetMask(const SessionFrame& frame)
{
    return GetMaskOf(frame, frame.GetDisplayedMovieIndex());
}

MovieMask GetLastUsedMask()
{
    const std::string text = Preferences::GetInstance()->LastUsedMask;
    MovieMask mask = MovieMask::FromText(text);
    // Size and pixel ratio are still those of the picture that it was used on.
    mask.SetMovieSize(0, 0);
    mask.SetPixelRatio(1);
    return IsUntouched(mask) ? MovieMask::FromText("") : mask;
}

void ChangeMask(SessionFrame& frame, const std::function<void(MovieMask&)>& change)
{
    ChangeMaskOf(frame, frame.GetDisplayedMovieIndex(), change);
}

void ToggleMask(SessionFrame& frame)
{
    ChangeMask(frame, [](MovieMask& mask) {
        const bool on = !mask.IsEnabled();
        if (on && (mask.awaitingSavedMask || IsUntouched(mask))) {
            const bool isShared = mask.GetApplyToAllMovies();
            mask = GetLastUsedMask();
            mask.SetApplyToAllMovies(isShared || mask.GetApplyToAllMovies());
        }
        mask.awaitingSavedMask = false;
        mask.SetEnabled(on);
        mask.SetMoving(false);
    });
}

void ShareMask(SessionFrame& frame, bool on)
{
    const auto change = [on](MovieMask& mask) { mask.SetApplyToAllMovies(on); };
    if (on) {
        ChangeMask(frame, change);
        return;
    }
    for (const MovieIndex movie : frame.GetSessionState()->playList.GetPlayList())
        ChangeMaskOf(frame, movie, change);
}
