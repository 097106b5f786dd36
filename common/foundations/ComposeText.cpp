#include "common/foundations/ComposeText.h"

#include <glib.h>

#include <algorithm>
#include <memory>

static bool IsAscii(char character)
{
    return static_cast<unsigned char>(character) < 0x80;
}

std::string ComposeText(std::string_view text)
{
    if (std::ranges::all_of(text, IsAscii))
        return std::string(text);
    const std::unique_ptr<char, decltype(&g_free)> composed(
        g_utf8_normalize(text.data(), static_cast<gssize>(text.size()), G_NORMALIZE_NFC), g_free);
    return composed ? composed.get() : std::string(text); // null for what is no UTF-8
}

/// Composing is slow. It leaves the end behind the last accent as it is, and most names differ there: by
/// their numbers.
bool IsSameName(std::string_view one, std::string_view other)
{
    if (one == other)
        return true;
    const auto [left, right] = std::mismatch(one.rbegin(), one.rend(), other.rbegin(), other.rend());
    const bool differAtEnd = left != one.rend() && right != other.rend() && IsAscii(*left) &&
                             IsAscii(*right) && std::all_of(one.rbegin(), left, IsAscii);
    return !differAtEnd && ComposeText(one) == ComposeText(other);
}
