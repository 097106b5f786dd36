#pragma once

class wxKeyEvent;

/// The key as shortcuts name it. With a Russian or Greek layout switched on, "S" arrives as another letter:
/// then it is what stands on the same key in the user's other layouts, or else on an American keyboard.
/// What is written with AltGr is no key of a shortcut: 0.
int GetLatinKey(const wxKeyEvent& event);
