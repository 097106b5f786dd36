#include "widgets/controls/LatinKey.h"

#include <gtk/gtk.h>
#include <wx/event.h>

#include <string_view>
#include <utility>

std::optional<unsigned> GetSignOfAltGr(const wxKeyEvent& event)
{
    GdkModifierType state{};
    gtk_get_current_event_state(&state);
    constexpr int all = GDK_CONTROL_MASK | GDK_MOD1_MASK | GDK_MOD5_MASK;
    if ((state & all) != GDK_MOD5_MASK || event.GetUnicodeKey() < WXK_SPACE ||
        event.GetUnicodeKey() == WXK_DELETE)
        return std::nullopt;
    // The toolkit's event names the key by what it writes without AltGr.
    guint value = 0;
    GdkEvent* const current = gtk_get_current_event();
    gdk_event_get_keyval(current, &value);
    gdk_event_free(current);
    return gdk_keyval_to_unicode(value);
}

int GetSign(const wxKeyEvent& event, bool withShift)
{
    int layout = 0;
    if (GdkEvent* const current = gtk_get_current_event()) {
        layout = current->type == GDK_KEY_PRESS ? current->key.group : 0;
        gdk_event_free(current);
    }
    guint value = 0;
    gdk_keymap_translate_keyboard_state(
        gdk_keymap_get_for_display(gdk_display_get_default()), event.GetRawKeyFlags(),
        withShift ? GDK_SHIFT_MASK : GdkModifierType(), layout, &value, nullptr, nullptr, nullptr);
    return value > ' ' && value < 0x7F && !g_ascii_isalpha(value) ? static_cast<int>(value) : 0;
}

int GetLatinKey(const wxKeyEvent& event)
{
    constexpr wxChar lastLatinLetter = 0x24F;
    if (GetSignOfAltGr(event))
        return 0;
    if (const int sign = GetSign(event, false))
        return sign; // the toolkit would name it by the first of several keyboard layouts
    // Turkish keyboards have "ı" with "I" on one key and "i" with "İ" on another. The toolkit knows neither
    // "ı" nor "İ".
    const unsigned value = event.GetRawKeyCode();
    if (value == GDK_KEY_i || value == GDK_KEY_I || value == GDK_KEY_idotless || value == GDK_KEY_Iabovedot)
        return 'I';
    if (event.GetUnicodeKey() <= lastLatinLetter)
        return event.GetKeyCode();

    const unsigned hardwareKey = event.GetRawKeyFlags();
    GdkKeymapKey* places = nullptr;
    guint* values = nullptr;
    int count = 0;
    gdk_keymap_get_entries_for_keycode(gdk_keymap_get_for_display(gdk_display_get_default()), hardwareKey,
                                       &places, &values, &count);
    int letter = 0;
    for (int at = 0; at < count && letter == 0; ++at) {
        const bool isWithoutShift = places[at].level == 0; // Arabic keys of letters have "}" or "]" there
        if (isWithoutShift && values[at] == GDK_KEY_idotless)
            letter = 'I';
        else if (isWithoutShift && values[at] > ' ' && values[at] < 0x7F)
            letter = static_cast<int>(gdk_keyval_to_upper(values[at]));
    }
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

bool IsTypedKey(const wxKeyEvent& event)
{
    return GetSignOfAltGr(event) || (!event.ControlDown() && !event.AltDown());
}
