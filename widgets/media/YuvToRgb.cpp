// The library's own fast conversion is off by up to 3 of 255 levels, and its exact one takes ten times as
// long.

#include "widgets/media/YuvToRgb.h"

#include "widgets/media/YuvMatrix.h"

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/pixdesc.h>
}

#include <cmath>
#include <cstdint>
#include <vector>

// Everything below is loops over rows, written for the compiler to do several pixels at once. Without it a
// debug build could not play.
#pragma GCC optimize("O3")

namespace
{

// At any depth, the brightest luma in video range comes to about 312 million and the blue share of
// U to at most about 290 million, so the sums stay well inside an int.
constexpr int fraction = 20; // bits behind the point

struct Coefficients {
    int luma, offset; ///< of the luma, with one half for the rounding
    int redV, greenU, greenV, blueU;
};

// Joins the stretch to 0 to 255 and the matrix into one factor for each product. For BT.709 in
// video range with 8 bits, luma is 255 / 219 = 1.164, stored as 1220945, and redV is 0.7874 * 510
// / 224 = 1.793.
Coefficients GetCoefficients(AVColorSpace matrix, bool fullRange, int depth)
{
    const auto [red, blue] = GetLumaWeights(matrix);
    const double green = 1 - red - blue;
    const double levels = 1 << (depth - 8); // that one of 8 bits is divided into
    const double full = fullRange ? (1 << depth) - 1 : 0;
    const double luma = 255 / (fullRange ? full : 219 * levels);
    const double chroma = 2 * 255 / (fullRange ? full : 224 * levels);
    const auto fixed = [](double value) { return static_cast<int>(std::lround(value * (1 << fraction))); };
    Coefficients result;
    result.luma = fixed(luma);
    // The half makes the shift in ToLevel round to the nearest level instead of down. Black, 16
    // with 8 bits and 64 with 10, is taken off here once instead of at each pixel.
    result.offset = (1 << (fraction - 1)) - (fullRange ? 0 : fixed(luma * 16 * levels));
    result.redV = fixed((1 - red) * chroma);
    result.blueU = fixed((1 - blue) * chroma);
    // Green follows from luma = red * R + green * G + blue * B: what U and V add to blue and red
    // has to be taken from green, hence the minus.
    result.greenU = fixed(-(1 - blue) * blue / green * chroma);
    result.greenV = fixed(-(1 - red) * red / green * chroma);
    return result;
}

__attribute__((always_inline)) inline uint32_t ToLevel(int value)
{
    // Sums outside the range are ordinary, as many combinations of Y, U and V are no RGB colour.
    // They must be cut here, or they would spill into the neighbouring bytes of the pixel.
    const int level = value >> fraction;
    return static_cast<uint32_t>(level < 0 ? 0 : level > 255 ? 255 : level);
}

/// One value for each pixel of the row, around 0.
template <class Sample> __attribute__((always_inline)) inline void
SpreadRow(const Sample* __restrict source, int16_t* __restrict target, int width, int shift, int middle)
{
    // Halved chroma is the usual case and gets a loop without a shift for each pixel. With a width
    // of 5, the loop fills pixels 0 to 3 from samples 0 and 1, and the last pixel takes sample 2.
    if (shift == 1) {
        for (int x = 0; x < width / 2; ++x) {
            const auto value = static_cast<int16_t>(source[x] - middle);
            target[2 * x] = value;
            target[2 * x + 1] = value;
        }
        if (width % 2 != 0)
            target[width - 1] = static_cast<int16_t>(source[width / 2] - middle);
        return;
    }
    for (int x = 0; x < width; ++x)
        target[x] = static_cast<int16_t>(source[x >> shift] - middle);
}

template <class Sample> __attribute__((always_inline)) inline void
ConvertRow(const Sample* __restrict luma, const int16_t* __restrict u, const int16_t* __restrict v,
           uint32_t* __restrict pixels, int width, const Coefficients c)
{
    for (int x = 0; x < width; ++x) {
        const int base = c.luma * luma[x] + c.offset;
        // Blue goes into the lowest byte, which comes first in memory on a little-endian machine.
        // The unused byte is filled with 255.
        pixels[x] = ToLevel(base + c.blueU * u[x]) | ToLevel(base + c.greenU * u[x] + c.greenV * v[x]) << 8 |
                    ToLevel(base + c.redV * v[x]) << 16 | 0xff000000u;
    }
}

template <class Sample> __attribute__((always_inline)) inline void
ConvertPlanes(const YuvPicture& picture, unsigned char* pixels, int pitch)
{
    const AVFrame& frame = *picture.frame;
    const AVPixFmtDescriptor& format = *av_pix_fmt_desc_get(static_cast<AVPixelFormat>(frame.format));
    const int depth = format.comp[0].depth;
    // The matrix depends on what the frame says about its own range, the stretching of the levels
    // on what the caller put into the picture.
    const Coefficients coefficients = GetCoefficients(ChooseYuvMatrix(frame), picture.fullRange, depth);
    const bool isGrey = format.nb_components == 1;
    // Zero is neutral chroma here, because SpreadRow takes the middle off. A grey frame never
    // fills these rows, so its red, green and blue come out equal.
    std::vector<int16_t> chroma(2 * static_cast<size_t>(frame.width)); // none yet
    int16_t* const u = chroma.data();
    int16_t* const v = u + frame.width;
    int spread = -1; // the row of colours that lies in them
    for (int y = 0; y < frame.height; ++y) {
        const auto row = [&](int plane, int at) {
            return reinterpret_cast<const Sample*>(frame.data[plane] +
                                                   static_cast<ptrdiff_t>(at) * frame.linesize[plane]);
        };
        // With chroma of half the height, rows 0 and 1 both use chroma row 0, which is spread only
        // once.
        if (const int at = y >> format.log2_chroma_h; !isGrey && at != spread) {
            spread = at;
            SpreadRow(row(1, at), u, frame.width, format.log2_chroma_w, 1 << (depth - 1));
            SpreadRow(row(2, at), v, frame.width, format.log2_chroma_w, 1 << (depth - 1));
        }
        auto* const line = reinterpret_cast<uint32_t*>(pixels + static_cast<ptrdiff_t>(y) * pitch);
        ConvertRow(row(0, y), u, v, line, frame.width, coefficients);
    }
}

// Inlined by force, like all it calls, so that the loops are compiled again inside each caller,
// with the instructions which that caller may use.
__attribute__((always_inline)) inline void ConvertDepth(const YuvPicture& picture, int depth,
                                                        unsigned char* pixels, int pitch)
{
    if (depth == 8)
        ConvertPlanes<uint8_t>(picture, pixels, pitch);
    else
        ConvertPlanes<uint16_t>(picture, pixels, pitch);
}

#ifdef __x86_64__
// May be called only after the processor was asked for AVX2; elsewhere its instructions would end
// the program.
__attribute__((target("avx2"))) void ConvertWithAvx2(const YuvPicture& picture, int depth,
                                                     unsigned char* pixels, int pitch)
{
    ConvertDepth(picture, depth, pixels, pitch);
}
#endif

void ConvertAnywhere(const YuvPicture& picture, int depth, unsigned char* pixels, int pitch)
{
    ConvertDepth(picture, depth, pixels, pitch);
}

bool IsYuvInPlanes(const AVPixFmtDescriptor& format)
{
    constexpr uint64_t others = AV_PIX_FMT_FLAG_BE | AV_PIX_FMT_FLAG_RGB | AV_PIX_FMT_FLAG_FLOAT |
                                AV_PIX_FMT_FLAG_HWACCEL | AV_PIX_FMT_FLAG_PAL;
    const bool isGrey = format.nb_components == 1;
    if ((format.flags & others) || (!isGrey && !(format.flags & AV_PIX_FMT_FLAG_PLANAR)))
        return false;
    // Each part needs a plane of its own, which rules out NV12 with U and V in one. A fourth
    // component, alpha, is not looked at, so such frames pass and their alpha is ignored.
    for (int part = 0; part < (isGrey ? 1 : 3); ++part) {
        const AVComponentDescriptor& component = format.comp[part];
        if (component.plane != part || component.shift != 0 || component.depth != format.comp[0].depth ||
            component.step != (component.depth > 8 ? 2 : 1))
            return false;
    }
    // GetCoefficients shifts by the depth minus 8, which must not be negative, and 16 bits around
    // their middle just fit into the int16_t of SpreadRow.
    return format.comp[0].depth >= 8 && format.comp[0].depth <= 16;
}

} // namespace

bool ConvertYuvToBgrx(const YuvPicture& picture, unsigned char* pixels, int pitch)
{
    const AVPixFmtDescriptor* format = av_pix_fmt_desc_get(static_cast<AVPixelFormat>(picture.frame->format));
    // Refused before a pixel is written, so the target is unchanged when the result is false.
    if (!format || !IsYuvInPlanes(*format))
        return false;
    const int depth = format->comp[0].depth;
#ifdef __x86_64__
    if (__builtin_cpu_supports("avx2")) {
        ConvertWithAvx2(picture, depth, pixels, pitch);
        return true;
    }
#endif
    ConvertAnywhere(picture, depth, pixels, pitch);
    return true;
}
