#pragma once

#include <string_view>

/// The colour profile in a JPEG 2000 file (.jp2), which the reader of such files leaves out. Empty when there
/// is none.
std::string_view ReadJpeg2000Profile(std::string_view file);
