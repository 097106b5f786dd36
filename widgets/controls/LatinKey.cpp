#include "widgets/controls/LatinKey.h"

#include <gdk/gdk.h>
#include <wx/event.h>

#include <algorithm>
#include <span>
#include <string_view>
#include <utility>

int GetLatinKey(const wxKeyEvent& event)
{
    constexpr wxChar lastLatinLetter = 0x24F;
    const wxChar written = event.GetUnicodeKey();
    const bool isSign = g_unichar_ispunct(static_cast<gunichar>(written)); // AltGr+E writes a euro sign
    if (written <= lastLatinLetter || isSign)
        return event.GetKeyCode();

    const unsigned hardwareKey = event.GetRawKeyFlags();
    GdkKeymapKey* places = nullptr;
    guint* values = nullptr;
    int count = 0;
    gdk_keymap_get_entries_for_keycode(gdk_keymap_get_for_display(gdk_display_get_default()), hardwareKey,
                                       &places, &values, &count);
    const std::span<const guint> letters(values, count);
    const auto found = std::ranges::find_if(letters, [](guint value) { return value > ' ' && value < 0x7F; });
    const int letter = found == letters.end() ? 0 : static_cast<int>(gdk_keyval_to_upper(*found));
    g_free(places);
    g_free(values);
    if (letter > 0)
        return letter;

    constexpr std::pair<unsigned, std::string_view> rows[] = {
        {10, "1234567890-="}, {24, "QWERTYUIOP[]"}, {38, "ASDFGHJKL;'"}, {52, "ZXCVBNM,./"}};
    for (const auto& [first, keys] : rows)
        if (hardwareKey >= first && hardwareKey < first + keys.size())
            return keys[hardwareKey - first];
    return 0;
}
