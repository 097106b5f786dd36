// The one choice of the matrix between YUV and RGB. Whatever reads a film asks here: the converter and the
// screen's shader. Otherwise two participants, or the screen and a saved frame, would differ. The encoder
// tags its films with the matrix that it uses.
#pragma once

extern "C" {
#include <libavutil/pixfmt.h>
}

struct AVFrame;

/// The film's tag decides. A film without one is BT.709 when it has video range and the size of HD, else
/// BT.601. The result can be given to sws_getCoefficients.
AVColorSpace ChooseYuvMatrix(AVColorSpace tag, bool fullRange, int width, int height);
/// A frame that is not YUV is BT.601, by which FFmpeg's scaler takes most of them through YUV and back.
AVColorSpace ChooseYuvMatrix(const AVFrame& frame);

/// The frame says that its levels run from 0 to 255 instead of 16 to 235. So do those of a grey one that says
/// nothing.
bool HasFullRange(const AVFrame& frame);

/// The shares of red and blue in the luma, from which the whole matrix follows.
struct LumaWeights {
    double red, blue;
};
LumaWeights GetLumaWeights(AVColorSpace matrix);
