#pragma once

#include <optional>

class wxKeyEvent;

/// The toolkit tells AltGr as Ctrl and Alt. What it writes, as "€", "@" or "[", must not run their shortcuts.
/// Empty: AltGr is not pressed, or the key writes nothing; 0: an accent for the next letter.
std::optional<unsigned> GetSignOfAltGr(const wxKeyEvent& event);

/// The key as shortcuts name it. With a Russian or Greek layout switched on, "S" arrives as another letter:
/// then it is what stands on the same key in the user's other layouts, or else on an American keyboard.
/// What is written with AltGr has no such key: 0.
int GetLatinKey(const wxKeyEvent& event);

/// The digit or other sign that the key writes with or without Shift, whether or not that is pressed; 0: a
/// letter, or nothing.
int GetSign(const wxKeyEvent& event, bool withShift);

/// It has neither Ctrl nor Alt, so it is a letter while somebody types. AltGr counts as neither.
bool IsTypedKey(const wxKeyEvent& event);
