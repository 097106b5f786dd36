// Film scans for the image library: DPX and Cineon files, which it does not read by itself. From then on it
// finds them by their contents like any other picture, as "DPX" and "CINEON".
#pragma once

/// At start-up, before any other thread uses the library. True, for the initialisation of a constant.
bool RegisterFilmScans();

/// A flag for loading them: 4 bytes a pixel instead of 3, ready for the screen.
constexpr int filmScanWithFourBytes = 0x1000;
