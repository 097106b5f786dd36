#pragma once

#include "widgets/media/ImageFile.h"

#include <functional>
#include <string_view>

/// A TIFF file's picture, upright and as ToDisplayable gives it. `load` reads the same file with FreeImage,
/// which takes some kinds of scans and prints for others or refuses them: here that is made good. For
/// damaged files call it where a crash harms nobody.
Image LoadTiff(std::string_view data, const std::function<Image()>& load);
