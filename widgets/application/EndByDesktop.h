#pragma once

#include <functional>

/// At start-up: when the desktop or the terminal ends the program, by a signal or by taking the display away,
/// `save` runs on the GUI thread first, or on another while that one hangs. The program ends after it, and
/// also when that takes more than a few seconds.
void SaveWhenEndedByDesktop(std::function<void()> save);
