#include "common/foundations/ComposeText.h"

#include <glib.h>

#include <algorithm>
#include <memory>

std::string ComposeText(std::string_view text)
{
    const auto isAscii = [](char c) { return static_cast<unsigned char>(c) < 0x80; };
    if (std::ranges::all_of(text, isAscii))
        return std::string(text);
    const std::unique_ptr<char, decltype(&g_free)> composed(
        g_utf8_normalize(text.data(), static_cast<gssize>(text.size()), G_NORMALIZE_NFC), g_free);
    return composed ? composed.get() : std::string(text); // null for what is no UTF-8
}
