#pragma once

struct AVFrame;

struct YuvPicture {
    const AVFrame* frame;
    bool fullRange; ///< levels from 0 to 255 instead of 16 to 235
};

/// Makes pixels of 4 bytes (blue, green, red, unused) of a frame with three planes, or a grey one, and 8 to
/// 16 bits a sample. Each level is rounded to the nearest one. False for any other kind of frame.
bool ConvertYuvToBgrx(const YuvPicture& picture, unsigned char* pixels, int pitch);
