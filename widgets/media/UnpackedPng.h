#pragma once

#include <string>
#include <string_view>

/// The same PNG file with its pixels stored plainly. To unpack them first takes half the time that the reader
/// of PNG files would need for it. Empty when they can't be unpacked at once: the file is interlaced,
/// damaged, huge or no PNG.
std::string UnpackPng(std::string_view file);

/// The colour profile in the file, which the reader of PNG files leaves out. Empty when there is none.
std::string ReadPngProfile(std::string_view file);
