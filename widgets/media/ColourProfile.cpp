/*
 * Turns the colours of pictures into those of an sRGB screen. For red, green and blue,
 * ColourProfile::Read makes tables of the light that each number of a channel adds to the screen's
 * three colours; Apply sums the entries for a pixel and looks up the screen's numbers, in place.
 * For inks, ShowInks makes a new 24-bit picture, with lcms2 if the profile allows it and by plain
 * arithmetic otherwise. Both share out the rows by ForEachRow, so work on one row must not touch
 * another.
 */
#include "widgets/media/ColourProfile.h"

#include <FreeImage.h>
#include <lcms2.h>

#include <algorithm>
#include <cmath>
#include <future>
#include <limits>
#include <memory>
#include <vector>

namespace
{

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
using Transform = std::unique_ptr<void, decltype(&cmsDeleteTransform)>;

/// Empty unless it is a sound one for such colours.
Profile Open(const FIICCPROFILE& file, cmsColorSpaceSignature colours)
{
    // lcms2 gives null for data that it can't read. A profile for other colours is dropped, too,
    // as it would misread the samples.
    Profile profile(cmsOpenProfileFromMem(file.data, file.size), &cmsCloseProfile);
    if (profile && cmsGetColorSpace(profile.get()) != colours)
        profile.reset();
    return profile;
}

/// The screen's number for light in steps of 1/65535.
template <class Sample> const std::vector<Sample>& GetScreenNumbers()
{
    // Made once for each type of sample, on the first call. For BYTE, entry 0 is 0, entry 32768 is
    // 188 and entry 65535 is 255.
    static const std::vector<Sample> numbers = [] {
        std::vector<Sample> made(65536);
        for (size_t i = 0; i < made.size(); ++i) {
            const double light = static_cast<double>(i) / 65535;
            const double value =
                light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
            made[i] = static_cast<Sample>(std::lround(value * std::numeric_limits<Sample>::max()));
        }
        return made;
    }();
    return numbers;
}

/// Several at once: those of a large photograph take a second or more one after another.
template <class Show> void ForEachRow(unsigned height, const Show& show)
{
    // Part 1 takes rows 1, 5, 9 and so on, so no row falls to two parts, and any height is shared
    // out about evenly.
    constexpr unsigned parts = 4;
    const auto showPart = [&](unsigned part) {
        for (unsigned y = part; y < height; y += parts)
            show(static_cast<int>(y));
    };
    std::array<std::future<void>, parts> threads;
    for (unsigned part = 0; part < parts; ++part)
        threads[part] = std::async(showPart, part);
    // The rows are done only after this: std::async may put a part off until it is waited for. The
    // parts also refer to `show`, which belongs to the caller.
    for (const std::future<void>& thread : threads)
        thread.wait();
}

using Light = std::array<float, 4>;

const Light& GetLight(const std::array<Light, 256>& channel, BYTE number)
{
    return channel[number];
}

Light GetLight(const std::array<Light, 256>& channel, uint16_t number)
{
    // The 256 entries lie 257 numbers apart, and what is between them is interpolated: 300 is
    // 43/257 of the way from entry 1 to entry 2. For 65535 both entries are number 255, so the
    // index stays inside the table.
    constexpr unsigned step = 65535 / 255;
    const Light& below = channel[number / step];
    const Light& above = channel[(number + step - 1) / step];
    const float share = static_cast<float>(number % step) / step;
    Light light;
    for (size_t i = 0; i < light.size(); ++i)
        light[i] = below[i] + (above[i] - below[i]) * share;
    return light;
}

/// The places are those of red, green and blue in a pixel of so many samples.
template <class Sample> void ApplyToSamples(const std::array<std::array<Light, 256>, 3>& light,
                                            FIBITMAP* picture, const std::array<size_t, 3>& places,
                                            size_t samples)
{
    const Sample* const numbers = GetScreenNumbers<Sample>().data();
    const unsigned width = FreeImage_GetWidth(picture);
    ForEachRow(FreeImage_GetHeight(picture), [&](int y) {
        auto* pixel = reinterpret_cast<Sample*>(FreeImage_GetScanLine(picture, y));
        for (unsigned x = 0; x < width; ++x, pixel += samples) {
            const auto& red = GetLight(light[0], pixel[places[0]]);
            const auto& green = GetLight(light[1], pixel[places[1]]);
            const auto& blue = GetLight(light[2], pixel[places[2]]);
            std::array<int, 4> sum{};
            // Colours beyond the screen's give sums below 0 or above 65535, which would index
            // outside the 65536 numbers.
            for (size_t i = 0; i < sum.size(); ++i)
                sum[i] = static_cast<int>(std::clamp(red[i] + green[i] + blue[i], 0.0f, 65535.0f));
            for (size_t i = 0; i < places.size(); ++i)
                pixel[places[i]] = numbers[static_cast<size_t>(sum[i])];
        }
    });
}

/// From inks to the screen; empty without a sound profile of inks.
Transform MakeTransform(const FIICCPROFILE& file, unsigned sampleSize)
{
    const Profile source = Open(file, cmsSigCmykData);
    const Profile screen(cmsCreate_sRGBProfile(), &cmsCloseProfile);
    const cmsUInt32Number inks = COLORSPACE_SH(PT_CMYK) | CHANNELS_SH(4) | BYTES_SH(sampleSize);
    // Black ink on paper is the screen's black, as in programs for print. Threads can't share the cache.
    constexpr cmsUInt32Number flags = cmsFLAGS_BLACKPOINTCOMPENSATION | cmsFLAGS_NOCACHE;
    // The finished transform does not need the two profiles any more; they are closed on return.
    return {source ? cmsCreateTransform(source.get(), inks, screen.get(), TYPE_BGR_8,
                                        INTENT_RELATIVE_COLORIMETRIC, flags)
                   : nullptr,
            &cmsDeleteTransform};
}

void ShowPerfectInks(const BYTE* inks, unsigned sampleSize, BYTE* pixel, unsigned width)
{
    constexpr unsigned colours[] = {FI_RGBA_RED, FI_RGBA_GREEN, FI_RGBA_BLUE}; // which the inks take away
    const BYTE* ink = inks + sampleSize - 1;                                   // the upper half of 16 bits
    for (unsigned x = 0; x < width; ++x, ink += 4 * sampleSize, pixel += 3) {
        const int black = ink[3 * sampleSize];
        // Each ink leaves a part of the white, and black leaves a part of that: ink 55 with black
        // 55 gives 200 * 200 / 255 = 156.
        for (unsigned i = 0; i < 3; ++i)
            pixel[colours[i]] = static_cast<BYTE>((255 - ink[i * sampleSize]) * (255 - black) / 255);
    }
}

} // namespace

std::optional<ColourProfile> ColourProfile::Read(const FIICCPROFILE& file)
{
    const Profile source = Open(file, cmsSigRgbData);
    // The tables are built from three primaries and three curves; a profile without them gives
    // nothing.
    if (!source || !cmsIsMatrixShaper(source.get()))
        return {};
    // From the profiles' common space, whose white is that of daylight indoors (D50).
    constexpr double toScreen[3][3] = {{3.1338561, -1.6168667, -0.4906146},
                                       {-0.9787684, 1.9161415, 0.0334540},
                                       {0.0719453, -0.2289914, 1.4052427}};
    constexpr cmsTagSignature primaries[] = {cmsSigRedColorantTag, cmsSigGreenColorantTag,
                                             cmsSigBlueColorantTag};
    constexpr cmsTagSignature curves[] = {cmsSigRedTRCTag, cmsSigGreenTRCTag, cmsSigBlueTRCTag};
    ColourProfile profile{};
    double difference = 0;
    for (size_t channel = 0; channel < 3; ++channel) {
        // Both belong to the profile: they are valid while `source` lives and must not be freed.
        const auto* primary = static_cast<const cmsCIEXYZ*>(cmsReadTag(source.get(), primaries[channel]));
        const auto* curve = static_cast<const cmsToneCurve*>(cmsReadTag(source.get(), curves[channel]));
        if (!primary || !curve)
            return {};
        for (size_t row = 0; row < 3; ++row) {
            const auto& [x, y, z] = toScreen[row];
            // How much of one screen colour the channel's full light holds. The red of sRGB
            // itself, about (0.4361, 0.2225, 0.0139), gives 1.00 for red and 0.00 for green, so
            // such a profile comes close to the unit matrix.
            const double share = x * primary->X + y * primary->Y + z * primary->Z;
            for (size_t number = 0; number < 256; ++number) {
                const float value = cmsEvalToneCurveFloat(curve, static_cast<float>(number) / 255);
                // NaN would pass through the clamps and reach the conversion to int in
                // ApplyToSamples.
                if (!std::isfinite(value))
                    return {};
                profile.light[channel][number][row] =
                    static_cast<float>(share * 65535) * std::clamp(value, 0.0f, 1.0f);
            }
            difference = std::max(difference, std::abs(share - (row == channel ? 1 : 0)));
        }
    }
    // If all nine shares are within this of the unit matrix, the result is empty, as for an
    // unreadable profile. One share of 1.03 or -0.03 is enough for a table.
    constexpr double noticeable = 0.02;
    return difference > noticeable ? std::optional(profile) : std::nullopt;
}

bool ColourProfile::Apply(FIBITMAP* picture) const
{
    switch (FreeImage_GetImageType(picture)) {
    case FIT_BITMAP:
        // Pixels are 3 bytes apart here, so the bitmap must have 24 bits per pixel. Their order
        // depends on the platform, hence the FI_RGBA constants; the 16-bit kinds begin with red.
        ApplyToSamples<BYTE>(light, picture, {FI_RGBA_RED, FI_RGBA_GREEN, FI_RGBA_BLUE}, 3);
        return true;
    case FIT_RGB16:
        ApplyToSamples<uint16_t>(light, picture, {0, 1, 2}, 3);
        return true;
    case FIT_RGBA16:
        // The fourth sample, the opacity, is stepped over and stays as it is.
        ApplyToSamples<uint16_t>(light, picture, {0, 1, 2}, 4);
        return true;
    default:
        return false;
    }
}

bool IsInInks(FIBITMAP* bitmap)
{
    // Goes by the flag, not by the profile's data, so inks without a usable profile are
    // recognised, too.
    return FreeImage_GetICCProfile(bitmap)->flags & FIICC_COLOR_IS_CMYK;
}

Image ShowInks(FIBITMAP* inks)
{
    const unsigned width = FreeImage_GetWidth(inks);
    const unsigned height = FreeImage_GetHeight(inks);
    // A pixel has four inks: 32 bits make 1 byte for each, 64 bits make 2.
    const unsigned sampleSize = FreeImage_GetBPP(inks) / 32;
    Image picture(FreeImage_Allocate(static_cast<int>(width), static_cast<int>(height), 24));
    if (!picture)
        return {};
    const Transform transform = MakeTransform(*FreeImage_GetICCProfile(inks), sampleSize);
    ForEachRow(height, [&](int y) {
        const BYTE* const source = FreeImage_GetScanLine(inks, y);
        BYTE* const target = FreeImage_GetScanLine(picture.get(), y);
        if (transform)
            cmsDoTransform(transform.get(), source, target, width);
        else
            ShowPerfectInks(source, sampleSize, target, width);
    });
    return picture;
}
