// Film scans for FreeImage: DPX and Cineon files, which it does not read by itself. From then on it
// finds them by their contents like any other picture, as "DPX" and "CINEON".
#pragma once

#include "widgets/media/MediaFrameBuffer.h"

#include <string>

/// At start-up, before any other thread uses FreeImage. Returns true, so that a constant can be initialised
/// with it.
bool RegisterFilmScans();

/// Reads a scan straight into memory for the screen, without FreeImage, the upper row first. False when the
/// file is no scan of that size, or has another format: half floats for more than 8 bits a sample, else
/// Bgrx8.
bool ReadFilmScan(const std::string& path, int width, int height, MediaFrameBuffer::Format format,
                  unsigned char* pixels);
