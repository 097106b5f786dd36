// Some readers of FreeImage believe whatever a file tells them, and a cut or damaged one makes them
// write anywhere in memory. They run in a process of their own, where that harms nobody.
#pragma once

#include "widgets/media/ImageFile.h"

#include <string_view>

bool NeedsIsolation(int format);

/// The picture as ToDisplayable gives it. Empty when the reader refuses the data, reads beyond its end,
/// crashes or does not finish. Any thread.
Image DecodeInIsolation(std::string_view data, int format);
