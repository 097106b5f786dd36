// Most readers of FreeImage believe whatever a file tells them, and a cut or damaged one makes them write
// anywhere in memory or go on for ever. They run in a process of their own, where that harms nobody.
#pragma once

#include "widgets/media/ImageFile.h"

#include <string>
#include <string_view>

/// Called while the program has one thread only (EarlyCopy.h tells why). Otherwise the first picture calls
/// it.
void PrepareIsolation();

/// The format as for DecodeImage, the picture as ToDisplayable gives it. Empty when no reader knows the data,
/// or when its reader refuses it, wants more than there is, crashes or does not finish. Any thread.
ImageFile DecodeInIsolation(std::string_view data, int format);
ImageFile LoadInIsolation(const std::string& path, int format); ///< the same of a file
