#include "widgets/media/FrameConverter.h"

#include "widgets/media/FfmpegPointers.h"

extern "C" {
#include <libavutil/pixdesc.h>
}

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

struct Colour {
    double red, green, blue; ///< 0 to 255
};

struct Format {
    AVPixelFormat format;
    bool isFullRange;
    AVColorSpace matrix;
};

/// A frame of one colour, and the colour that its rounded samples stand for.
std::shared_ptr<AVFrame> MakeFrame(const Format& format, int width, int height, Colour& colour)
{
    const std::shared_ptr<AVFrame> frame(av_frame_alloc(), FfmpegDeleter());
    frame->format = format.format;
    frame->width = width;
    frame->height = height;
    frame->colorspace = format.matrix;
    frame->color_range = format.isFullRange ? AVCOL_RANGE_JPEG : AVCOL_RANGE_MPEG;
    av_frame_get_buffer(frame.get(), 0);
    const AVPixFmtDescriptor& kind = *av_pix_fmt_desc_get(format.format);
    const int depth = kind.comp[0].depth;
    const double unit = 1 << (depth - 8);
    const double red = format.matrix == AVCOL_SPC_BT709 ? 0.2126 : 0.299;
    const double blue = format.matrix == AVCOL_SPC_BT709 ? 0.0722 : 0.114;
    const double lumaScale = format.isFullRange ? ((1 << depth) - 1) / 255.0 : 219 * unit / 255;
    const double chromaScale = format.isFullRange ? lumaScale : 224 * unit / 255;
    const double black = format.isFullRange ? 0 : 16 * unit;
    const double luma = red * colour.red + (1 - red - blue) * colour.green + blue * colour.blue;
    const double middle = 1 << (depth - 1);
    const int highest = (1 << depth) - 1;
    const std::array<long, 3> samples = {
        std::lround(luma * lumaScale + black),
        std::min<long>(std::lround((colour.blue - luma) / (2 - 2 * blue) * chromaScale + middle), highest),
        std::min<long>(std::lround((colour.red - luma) / (2 - 2 * red) * chromaScale + middle), highest)};
    for (int plane = 0; plane < 3; ++plane) {
        const int rows = plane == 0 ? height : AV_CEIL_RSHIFT(height, kind.log2_chroma_h);
        for (int y = 0; y < rows; ++y) {
            uint8_t* const row = frame->data[plane] + y * frame->linesize[plane];
            if (depth == 8)
                std::fill_n(row, frame->linesize[plane], static_cast<uint8_t>(samples[plane]));
            else
                std::fill_n(reinterpret_cast<uint16_t*>(row), frame->linesize[plane] / 2,
                            static_cast<uint16_t>(samples[plane]));
        }
    }
    const double exactLuma = (static_cast<double>(samples[0]) - black) / lumaScale;
    const double exactBlue =
        exactLuma + (static_cast<double>(samples[1]) - middle) / chromaScale * (2 - 2 * blue);
    const double exactRed =
        exactLuma + (static_cast<double>(samples[2]) - middle) / chromaScale * (2 - 2 * red);
    const double exactGreen = (exactLuma - red * exactRed - blue * exactBlue) / (1 - red - blue);
    colour = {std::clamp(exactRed, 0.0, 255.0), std::clamp(exactGreen, 0.0, 255.0),
              std::clamp(exactBlue, 0.0, 255.0)};
    return frame;
}

TEST(FrameConverter, ColoursAreExactToTheLevel)
{
    const Format formats[] = {
        {AV_PIX_FMT_YUV420P, false, AVCOL_SPC_BT709},     {AV_PIX_FMT_YUV420P, false, AVCOL_SPC_UNSPECIFIED},
        {AV_PIX_FMT_YUVJ420P, true, AVCOL_SPC_SMPTE170M}, {AV_PIX_FMT_YUV422P10, false, AVCOL_SPC_BT709},
        {AV_PIX_FMT_YUV444P12, true, AVCOL_SPC_BT709},    {AV_PIX_FMT_YUV410P, false, AVCOL_SPC_UNSPECIFIED},
        {AV_PIX_FMT_YUVA444P16, false, AVCOL_SPC_BT709},
    };
    for (const Format& format : formats) {
        for (const auto& [width, height] : {std::pair(64, 16), std::pair(37, 11)}) {
            for (const Colour& wanted :
                 {Colour{0, 0, 0}, Colour{255, 255, 255}, Colour{255, 0, 0}, Colour{0, 255, 0},
                  Colour{0, 0, 255}, Colour{128, 128, 128}, Colour{200, 90, 17}}) {
                Colour colour = wanted;
                const std::shared_ptr<AVFrame> frame = MakeFrame(format, width, height, colour);
                const MediaFrameBuffer buffer = FrameConverter({width, height}).Start(5, frame).get();
                ASSERT_EQ(buffer.format, MediaFrameBuffer::Format::Bgrx8);
                EXPECT_EQ(buffer.frame, 5);
                for (const auto& [x, y] : {std::pair(0, 0), std::pair(width - 1, height - 1)}) {
                    const unsigned char* pixel = buffer.planes[0].data + y * buffer.planes[0].pitch + 4 * x;
                    const std::string where = av_get_pix_fmt_name(format.format) + std::string(" at ") +
                                              std::to_string(x) + ", colour " + std::to_string(wanted.red);
                    EXPECT_NEAR(pixel[2], colour.red, 0.51) << where;
                    EXPECT_NEAR(pixel[1], colour.green, 0.51) << where;
                    EXPECT_NEAR(pixel[0], colour.blue, 0.51) << where;
                }
            }
        }
    }
}

TEST(FrameConverter, TheTagDecidesTheMatrixAndElseTheSize)
{
    const struct {
        AVColorSpace tag;
        bool isFullRange;
        int width, height;
        AVColorSpace matrix;
    } films[] = {{AVCOL_SPC_UNSPECIFIED, false, 1280, 16, AVCOL_SPC_BT709},
                 {AVCOL_SPC_UNSPECIFIED, false, 16, 578, AVCOL_SPC_BT709},
                 {AVCOL_SPC_UNSPECIFIED, false, 1278, 576, AVCOL_SPC_SMPTE170M},
                 {AVCOL_SPC_UNSPECIFIED, true, 1280, 720, AVCOL_SPC_SMPTE170M},
                 {AVCOL_SPC_BT470BG, false, 1280, 720, AVCOL_SPC_SMPTE170M},
                 {AVCOL_SPC_BT709, true, 16, 16, AVCOL_SPC_BT709}};
    for (const auto& [tag, isFullRange, width, height, matrix] : films) {
        Colour colour{200, 90, 17};
        const auto frame = MakeFrame({AV_PIX_FMT_YUV420P, isFullRange, matrix}, width, height, colour);
        frame->colorspace = tag;
        // A frame that is scaled goes another way.
        for (const int shownWidth : {width, width / 2}) {
            const MediaFrameBuffer buffer = FrameConverter({shownWidth, height}).Convert(0, frame);
            EXPECT_NEAR(buffer.planes[0].data[2], colour.red, 1) << width << " by " << height;
            EXPECT_NEAR(buffer.planes[0].data[1], colour.green, 1) << width << " by " << height;
        }
    }
}

TEST(FrameConverter, TheUserMayKnowTheRangeBetter)
{
    Colour grey{128, 128, 128};
    const Format format{AV_PIX_FMT_YUV420P, true, AVCOL_SPC_BT709};
    const std::shared_ptr<AVFrame> frame = MakeFrame(format, 16, 16, grey);
    const auto getLevel = [&](int range) {
        return FrameConverter({16, 16, static_cast<ColourRange>(range)}).Convert(0, frame).planes[0].data[0];
    };
    EXPECT_EQ(getLevel(0), 128);
    EXPECT_EQ(getLevel(1), 130) << "(128 - 16) * 255 / 219";
    EXPECT_EQ(getLevel(2), 128);
}

TEST(FrameConverter, PlanesAreShared)
{
    Colour grey{128, 128, 128};
    const std::shared_ptr<AVFrame> frame =
        MakeFrame({AV_PIX_FMT_YUV420P, false, AVCOL_SPC_BT709}, 37, 11, grey);
    const MediaFrameBuffer buffer = FrameConverter({37, 11, ColourRange_AsInFile, true}).Convert(0, frame);
    EXPECT_EQ(buffer.format, MediaFrameBuffer::Format::Yuv);
    EXPECT_FALSE(buffer.yuv.fullRange);
    EXPECT_EQ(buffer.planes[0].data, frame->data[0]);
    EXPECT_EQ(buffer.planes[2].width, 19);
    EXPECT_EQ(buffer.planes[2].height, 6);
    // A frame of another size comes in the film's.
    EXPECT_EQ(FrameConverter({64, 32, ColourRange_AsInFile, true}).Convert(0, frame).format,
              MediaFrameBuffer::Format::Bgrx8);
}

} // namespace
