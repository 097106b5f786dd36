#include "widgets/media/FrameConverter.h"

#include "widgets/media/FfmpegPointers.h"
#include "widgets/media/FloatSamples.h"

extern "C" {
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <string>
#include <utility>
#include <vector>

namespace
{

struct Colour {
    double red, green, blue; ///< 0 to 255
};

struct Format {
    AVPixelFormat format;
    AVColorRange range;
    AVColorSpace matrix = AVCOL_SPC_UNSPECIFIED; ///< by which the frame is made, BT.601 or BT.709
};

constexpr Colour allColours[] = {{0, 0, 0},   {255, 255, 255}, {255, 0, 0},  {0, 255, 0},
                                 {0, 0, 255}, {128, 128, 128}, {200, 90, 17}};

/// A frame of one colour, made from the textbook's equations.
class Painter
{
public:
    Painter(const Format& format, int width, int height)
        : kind(*av_pix_fmt_desc_get(format.format)), frame(av_frame_alloc(), FfmpegDeleter()),
          isRgb((kind.flags & (AV_PIX_FMT_FLAG_RGB | AV_PIX_FMT_FLAG_PAL | AV_PIX_FMT_FLAG_BAYER)) != 0),
          isFull(isRgb || format.range == AVCOL_RANGE_JPEG || std::string(kind.name).starts_with("yuvj") ||
                 kind.comp[0].depth == 1 || (kind.flags & AV_PIX_FMT_FLAG_FLOAT) ||
                 (IsGrey() && format.range == AVCOL_RANGE_UNSPECIFIED)),
          red(format.matrix == AVCOL_SPC_BT709 ? 0.2126 : 0.299),
          blue(format.matrix == AVCOL_SPC_BT709 ? 0.0722 : 0.114)
    {
        frame->format = format.format;
        frame->width = width;
        frame->height = height;
        frame->colorspace = format.matrix;
        frame->color_range = format.range;
        av_frame_get_buffer(frame.get(), 0);
        for (AVBufferRef* const buffer : frame->buf) {
            if (buffer)
                std::memset(buffer->data, 0, buffer->size);
        }
    }

    /// Returns the colour that the rounded samples stand for.
    Colour Paint(const Colour& colour)
    {
        if (kind.flags & AV_PIX_FMT_FLAG_PAL)
            return PaintPalette(colour);
        if (std::string(kind.name).starts_with("xyz"))
            return PaintXyz(colour);
        const double luma = red * colour.red + (1 - red - blue) * colour.green + blue * colour.blue;
        if (IsGrey()) {
            const double level = std::clamp(Fill(0, luma / 255) * 255, 0.0, 255.0);
            return {level, level, level};
        }
        if (isRgb)
            return {Fill(0, colour.red / 255) * 255, Fill(1, colour.green / 255) * 255,
                    Fill(2, colour.blue / 255) * 255};
        const double exactLuma = Fill(0, luma / 255) * 255;
        const double exactBlue =
            exactLuma + Fill(1, (colour.blue - luma) / 255 / (2 - 2 * blue)) * 255 * (2 - 2 * blue);
        const double exactRed =
            exactLuma + Fill(2, (colour.red - luma) / 255 / (2 - 2 * red)) * 255 * (2 - 2 * red);
        const double exactGreen = (exactLuma - red * exactRed - blue * exactBlue) / (1 - red - blue);
        return {std::clamp(exactRed, 0.0, 255.0), std::clamp(exactGreen, 0.0, 255.0),
                std::clamp(exactBlue, 0.0, 255.0)};
    }

    std::shared_ptr<AVFrame> GetFrame() const { return frame; }

private:
    bool IsGrey() const { return kind.nb_components < 3 && !(kind.flags & AV_PIX_FMT_FLAG_PAL); }

    /// One component everywhere; returns what the rounded sample stands for. Colour differences lie around 0.
    double Fill(int component, double value)
    {
        const bool isDifference = !isRgb && component > 0;
        const int depth = kind.comp[component].depth;
        if (kind.flags & AV_PIX_FMT_FLAG_FLOAT) {
            const auto sample = static_cast<float>(value);
            Write(component, depth == 16 ? ToHalf(sample) : std::bit_cast<uint32_t>(sample));
            return value;
        }
        const double highest = std::pow(2, depth) - 1;
        const double unit = std::pow(2, depth - 8);
        const double scale = isFull ? highest : (isDifference ? 224 : 219) * unit;
        const double zero = isDifference ? 128 * unit : isFull ? 0 : 16 * unit;
        const double sample = std::min(std::round(value * scale + zero), highest);
        const bool isInverted = frame->format == AV_PIX_FMT_MONOWHITE;
        Write(component, static_cast<uint32_t>(isInverted ? highest - sample : sample));
        return (sample - zero) / scale;
    }

    void Write(int component, uint32_t sample)
    {
        const bool isSmall = !isRgb && !IsGrey() && component > 0;
        const int width = isSmall ? AV_CEIL_RSHIFT(frame->width, kind.log2_chroma_w) : frame->width;
        const int height = isSmall ? AV_CEIL_RSHIFT(frame->height, kind.log2_chroma_h) : frame->height;
        const std::vector<uint32_t> row(static_cast<size_t>(width), sample);
        for (int y = 0; y < height; ++y)
            av_write_image_line2(row.data(), frame->data, frame->linesize, &kind, 0, y, component, width,
                                 sizeof(sample));
    }

    Colour PaintPalette(const Colour& colour)
    {
        const auto level = [](double value) { return static_cast<uint32_t>(std::lround(value)); };
        const uint32_t entry =
            0xff000000 | level(colour.red) << 16 | level(colour.green) << 8 | level(colour.blue);
        std::memcpy(frame->data[1], &entry, sizeof(entry)); // all pixels are of the first one
        return colour;
    }

    /// Digital cinema: light of the three standard stimuli, with a gamma of 2.6. Screens have 2.2.
    Colour PaintXyz(const Colour& wanted)
    {
        const Colour colour = {wanted.red * 0.9, wanted.green * 0.9,
                               wanted.blue * 0.9}; // or white is too much
        constexpr double toXyz[3][3] = {
            {0.4124, 0.3576, 0.1805}, {0.2126, 0.7152, 0.0722}, {0.0193, 0.1192, 0.9505}};
        const double light[3] = {std::pow(colour.red / 255, 2.2), std::pow(colour.green / 255, 2.2),
                                 std::pow(colour.blue / 255, 2.2)};
        for (int component = 0; component < 3; ++component) {
            const auto& share = toXyz[component];
            const double sum = share[0] * light[0] + share[1] * light[1] + share[2] * light[2];
            Write(component,
                  static_cast<uint32_t>(std::lround(std::min(std::pow(sum, 1 / 2.6), 1.0) * 4095)));
        }
        return colour;
    }

    const AVPixFmtDescriptor& kind;
    const std::shared_ptr<AVFrame> frame;
    const bool isRgb, isFull;
    const double red, blue; ///< their shares in the luma
};

std::shared_ptr<AVFrame> MakeFrame(const Format& format, int width, int height, Colour& colour)
{
    Painter painter(format, width, height);
    colour = painter.Paint(colour);
    return painter.GetFrame();
}

/// How far the first and the last pixel are from the colour.
double MeasureError(const MediaFrameBuffer& buffer, const Colour& colour)
{
    double worst = buffer.format == MediaFrameBuffer::Format::Bgrx8 ? 0 : 255;
    for (const auto& [x, y] : {std::pair(0, 0), std::pair(buffer.width - 1, buffer.height - 1)}) {
        const unsigned char* const pixel = buffer.planes[0].data + y * buffer.planes[0].pitch + 4 * x;
        worst = std::max({worst, std::abs(pixel[2] - colour.red), std::abs(pixel[1] - colour.green),
                          std::abs(pixel[0] - colour.blue)});
    }
    return worst;
}

TEST(FrameConverter, EveryKindOfPixelHasItsColoursInBothSizes)
{
    int kinds = 0;
    for (const AVPixFmtDescriptor* kind = nullptr; (kind = av_pix_fmt_desc_next(kind));) {
        const AVPixelFormat format = av_pix_fmt_desc_get_id(kind);
        // FFmpeg describes RGB8 wrongly, and the filters of a sensor not at all.
        const bool isUntold = format == AV_PIX_FMT_RGB8 || (kind->flags & AV_PIX_FMT_FLAG_BAYER);
        if (!sws_isSupportedInput(format) || (kind->flags & AV_PIX_FMT_FLAG_HWACCEL) || isUntold)
            continue;
        ++kinds;
        // FFmpeg counts the light of digital cinema in steps that are too coarse for dark colours. Where a
        // sample has few bits, it leaves the lower ones empty.
        const int depth = kind->comp[0].depth;
        const double tolerance = std::string(kind->name).starts_with("xyz") ? 7
                                 : depth >= 8 || depth == 1                 ? 1.1
                                                                            : 15;
        for (const auto& [width, matrix] : {std::pair(64, AVCOL_SPC_SMPTE170M), {1280, AVCOL_SPC_BT709}}) {
            for (const AVColorRange range : {AVCOL_RANGE_UNSPECIFIED, AVCOL_RANGE_MPEG, AVCOL_RANGE_JPEG}) {
                const bool isFull = range == AVCOL_RANGE_JPEG || std::string(kind->name).starts_with("yuvj");
                for (const Colour& wanted : allColours) {
                    Colour colour = wanted;
                    const auto frame =
                        MakeFrame({format, range, isFull ? AVCOL_SPC_SMPTE170M : matrix}, width, 8, colour);
                    frame->colorspace = AVCOL_SPC_UNSPECIFIED;
                    for (const int shown : {width, width / 2}) // a frame that is scaled goes another way
                        EXPECT_LE(MeasureError(FrameConverter({shown, 8}).Convert(0, frame), colour),
                                  tolerance)
                            << kind->name << ", width " << width << " as " << shown << ", range " << range
                            << ", colour " << wanted.red << " " << wanted.green << " " << wanted.blue;
                }
            }
        }
    }
    EXPECT_GT(kinds, 100);
}

TEST(FrameConverter, TheUsualKindsAreExactToTheLevel)
{
    const Format formats[] = {
        {AV_PIX_FMT_YUV420P, AVCOL_RANGE_MPEG, AVCOL_SPC_BT709},
        {AV_PIX_FMT_YUV420P, AVCOL_RANGE_MPEG},
        {AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_JPEG, AVCOL_SPC_SMPTE170M},
        {AV_PIX_FMT_YUV422P10, AVCOL_RANGE_MPEG, AVCOL_SPC_BT709},
        {AV_PIX_FMT_YUV444P12, AVCOL_RANGE_JPEG, AVCOL_SPC_BT709},
        {AV_PIX_FMT_YUV410P, AVCOL_RANGE_MPEG},
        {AV_PIX_FMT_YUVA444P16, AVCOL_RANGE_MPEG, AVCOL_SPC_BT709},
        {AV_PIX_FMT_GRAY8, AVCOL_RANGE_MPEG},
    };
    for (const Format& format : formats) {
        for (const auto& [width, height] : {std::pair(64, 16), std::pair(37, 11)}) {
            for (const Colour& wanted : allColours) {
                Colour colour = wanted;
                const std::shared_ptr<AVFrame> frame = MakeFrame(format, width, height, colour);
                const MediaFrameBuffer buffer = FrameConverter({width, height}).Start(5, frame).get();
                EXPECT_EQ(buffer.frame, 5);
                EXPECT_LE(MeasureError(buffer, colour), 0.51)
                    << av_get_pix_fmt_name(format.format) << ", colour " << wanted.red;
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
                 {AVCOL_SPC_UNSPECIFIED, false, 16, 610, AVCOL_SPC_BT709},
                 {AVCOL_SPC_UNSPECIFIED, false, 1278, 576, AVCOL_SPC_SMPTE170M},
                 {AVCOL_SPC_UNSPECIFIED, false, 720, 608, AVCOL_SPC_SMPTE170M},
                 {AVCOL_SPC_UNSPECIFIED, false, 1080, 608, AVCOL_SPC_BT709},
                 {AVCOL_SPC_UNSPECIFIED, true, 1280, 720, AVCOL_SPC_SMPTE170M},
                 {AVCOL_SPC_BT470BG, false, 1280, 720, AVCOL_SPC_SMPTE170M},
                 {AVCOL_SPC_BT709, true, 16, 16, AVCOL_SPC_BT709}};
    for (const auto& [tag, isFullRange, width, height, matrix] : films) {
        Colour colour{200, 90, 17};
        const AVColorRange range = isFullRange ? AVCOL_RANGE_JPEG : AVCOL_RANGE_MPEG;
        const auto frame = MakeFrame({AV_PIX_FMT_YUV420P, range, matrix}, width, height, colour);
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
    const Format format{AV_PIX_FMT_YUV420P, AVCOL_RANGE_JPEG, AVCOL_SPC_BT709};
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
        MakeFrame({AV_PIX_FMT_YUV420P, AVCOL_RANGE_MPEG, AVCOL_SPC_BT709}, 37, 11, grey);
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
