/*
 * Decides with which matrix and range a frame is to be read, and gives the luma weights of a
 * matrix. The choice for a frame first sorts out formats without a YUV matrix, then hands tag,
 * range and size to the choice by values. Whatever comes out of either is a case of GetLumaWeights
 * or falls to its default.
 */
#include "widgets/media/YuvMatrix.h"

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/pixdesc.h>
}

#include <string_view>

AVColorSpace ChooseYuvMatrix(AVColorSpace tag, bool fullRange, int width, int height)
{
    // PAL, and with the 32 lines above the picture that some tapes have. 1080 by 608 is HD made smaller.
    const int tallestSd = width == 720 ? 608 : 576;
    switch (tag) {
    case AVCOL_SPC_BT709:
    case AVCOL_SPC_FCC:
    case AVCOL_SPC_BT470BG:
    case AVCOL_SPC_SMPTE170M:
    case AVCOL_SPC_SMPTE240M:
    case AVCOL_SPC_BT2020_NCL:
        return tag;
    case AVCOL_SPC_BT2020_CL:
        return AVCOL_SPC_BT2020_NCL; // the nearest that is a matrix
    default:
        // Untagged, 720 by 608 in video range stays SMPTE 170M, while 704 by 608 becomes BT.709,
        // as its limit is 576.
        return !fullRange && (width >= 1280 || height > tallestSd) ? AVCOL_SPC_BT709 : AVCOL_SPC_SMPTE170M;
    }
}

/// Not so RGB, the colours of a palette, and the stimuli of digital cinema.
static bool HasMatrix(const AVFrame& frame)
{
    const AVPixFmtDescriptor* const kind = av_pix_fmt_desc_get(static_cast<AVPixelFormat>(frame.format));
    return kind && !(kind->flags & (AV_PIX_FMT_FLAG_RGB | AV_PIX_FMT_FLAG_PAL)) &&
           !std::string_view(kind->name).starts_with("xyz");
}

AVColorSpace ChooseYuvMatrix(const AVFrame& frame)
{
    if (!HasMatrix(frame))
        return AVCOL_SPC_SMPTE170M;
    return ChooseYuvMatrix(frame.colorspace, HasFullRange(frame), frame.width, frame.height);
}

bool HasFullRange(const AVFrame& frame)
{
    const AVPixFmtDescriptor* const kind = av_pix_fmt_desc_get(static_cast<AVPixelFormat>(frame.format));
    const bool isGrey = kind && kind->nb_components < 3;
    // A "yuvj" format has full range whatever its tag says. Grey, with or without alpha, loses it
    // only by the MPEG tag, and grey floats not even then.
    return frame.color_range == AVCOL_RANGE_JPEG ||
           (kind && std::string_view(kind->name).starts_with("yuvj")) ||
           (isGrey && (frame.color_range != AVCOL_RANGE_MPEG || (kind->flags & AV_PIX_FMT_FLAG_FLOAT)));
}

LumaWeights GetLumaWeights(AVColorSpace matrix)
{
    switch (matrix) {
    case AVCOL_SPC_BT709:
        return {0.2126, 0.0722};
    case AVCOL_SPC_FCC:
        return {0.30, 0.11};
    case AVCOL_SPC_SMPTE240M:
        return {0.212, 0.087};
    case AVCOL_SPC_BT2020_NCL:
        return {0.2627, 0.0593};
    default:
        return {0.299, 0.114};
    }
}
