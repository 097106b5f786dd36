#include "widgets/media/YuvMatrix.h"

extern "C" {
#include <libavutil/frame.h>
}

AVColorSpace ChooseYuvMatrix(AVColorSpace tag, bool fullRange, int width, int height)
{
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
        return !fullRange && (width >= 1280 || height > 576) ? AVCOL_SPC_BT709 : AVCOL_SPC_SMPTE170M;
    }
}

AVColorSpace ChooseYuvMatrix(const AVFrame& frame)
{
    return ChooseYuvMatrix(frame.colorspace, HasFullRange(frame), frame.width, frame.height);
}

bool HasFullRange(const AVFrame& frame)
{
    return frame.color_range == AVCOL_RANGE_JPEG || frame.format == AV_PIX_FMT_YUVJ420P ||
           frame.format == AV_PIX_FMT_YUVJ422P || frame.format == AV_PIX_FMT_YUVJ444P;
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
