#include "widgets/media/ColourProfile.h"

#include <FreeImage.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

// A profile has a head of 128 bytes, the number of its entries, and for each a name, a place and a size. All
// numbers are big-endian, fractions are counted in 65536ths.

namespace
{

uint32_t ReadNumber(std::string_view data, size_t place, size_t size = 4)
{
    uint32_t number = 0;
    for (size_t i = place; i < place + size; ++i)
        number = number << 8 | (i < data.size() ? static_cast<unsigned char>(data[i]) : 0);
    return number;
}

double ReadFraction(std::string_view data, size_t place)
{
    return static_cast<int32_t>(ReadNumber(data, place)) / 65536.0;
}

/// Empty when there is none, or not all of it.
std::string_view FindEntry(std::string_view data, std::string_view name)
{
    constexpr size_t headSize = 128, rowSize = 12;
    constexpr uint32_t mostEntries = 200;
    const uint32_t count = std::min(ReadNumber(data, headSize), mostEntries);
    for (size_t row = headSize + 4; row < headSize + 4 + count * rowSize && row + rowSize <= data.size();
         row += rowSize) {
        if (data.substr(row, 4) != name)
            continue;
        const size_t place = ReadNumber(data, row + 4), size = ReadNumber(data, row + 8);
        return place + size <= data.size() ? data.substr(place, size) : std::string_view();
    }
    return {};
}

/// A table of numbers; one alone is the exponent, none stands for linear light.
double LookUp(std::string_view curve, double value)
{
    constexpr size_t start = 12;
    const size_t count = std::min<size_t>(ReadNumber(curve, 8), (curve.size() - start) / 2);
    if (count == 0)
        return value;
    if (count == 1)
        return std::pow(value, ReadNumber(curve, start, 2) / 256.0);
    const double place = value * static_cast<double>(count - 1);
    const auto before = std::min(static_cast<size_t>(place), count - 2);
    const double share = place - static_cast<double>(before);
    return ((1 - share) * ReadNumber(curve, start + before * 2, 2) +
            share * ReadNumber(curve, start + before * 2 + 2, 2)) /
           65535;
}

/// (a x + b) ^ g + e from d on, and c x + f below it. The simpler kinds leave out the last ones.
double Compute(std::string_view curve, double value)
{
    constexpr size_t start = 12;
    const uint32_t kind = ReadNumber(curve, 8, 2);
    const auto at = [&](size_t index) { return ReadFraction(curve, start + index * 4); };
    const double g = at(0);
    if (kind == 0)
        return std::pow(value, g);
    const double a = at(1), b = at(2);
    const auto raise = [&] { return std::pow(std::max(a * value + b, 0.0), g); };
    if (kind <= 2) {
        const double rest = kind == 2 ? at(3) : 0;
        return a * value + b >= 0 ? raise() + rest : rest;
    }
    const bool hasRests = kind == 4;
    if (value >= at(4))
        return raise() + (hasRests ? at(5) : 0);
    return at(3) * value + (hasRests ? at(6) : 0);
}

std::optional<std::array<float, 256>> ReadCurve(std::string_view curve)
{
    const bool isTable = curve.starts_with("curv");
    if (curve.size() < 12 || (!isTable && !curve.starts_with("para")))
        return {};
    std::array<float, 256> light{};
    for (size_t i = 0; i < light.size(); ++i) {
        const double value = static_cast<double>(i) / 255;
        const double result = isTable ? LookUp(curve, value) : Compute(curve, value);
        if (!std::isfinite(result))
            return {};
        light[i] = static_cast<float>(std::clamp(result, 0.0, 1.0));
    }
    return light;
}

/// The screen's number for light in steps of 1/65535.
const std::vector<unsigned char>& GetScreenNumbers()
{
    static const std::vector<unsigned char> numbers = [] {
        std::vector<unsigned char> made(65536);
        for (size_t i = 0; i < made.size(); ++i) {
            const double light = static_cast<double>(i) / 65535;
            const double value =
                light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
            made[i] = static_cast<unsigned char>(std::lround(value * 255));
        }
        return made;
    }();
    return numbers;
}

} // namespace

std::optional<ColourProfile> ColourProfile::Read(std::string_view data)
{
    if (data.substr(0, 24).substr(std::min<size_t>(data.size(), 16)) != "RGB XYZ ")
        return {};
    // From the profiles' common space, whose white is that of daylight indoors (D50).
    constexpr double toScreen[3][3] = {{3.1338561, -1.6168667, -0.4906146},
                                       {-0.9787684, 1.9161415, 0.0334540},
                                       {0.0719453, -0.2289914, 1.4052427}};
    constexpr std::string_view primaries[] = {"rXYZ", "gXYZ", "bXYZ"};
    constexpr std::string_view curves[] = {"rTRC", "gTRC", "bTRC"};
    ColourProfile profile{};
    double difference = 0;
    for (size_t channel = 0; channel < 3; ++channel) {
        const std::string_view primary = FindEntry(data, primaries[channel]);
        const auto curve = ReadCurve(FindEntry(data, curves[channel]));
        if (primary.size() < 20 || !curve)
            return {};
        for (size_t row = 0; row < 3; ++row) {
            double share = 0;
            for (size_t i = 0; i < 3; ++i)
                share += toScreen[row][i] * ReadFraction(primary, 8 + i * 4);
            for (size_t number = 0; number < curve->size(); ++number)
                profile.light[channel][number][row] = static_cast<float>(share * 65535) * (*curve)[number];
            difference = std::max(difference, std::abs(share - (row == channel ? 1 : 0)));
        }
    }
    constexpr double noticeable = 0.02;
    return difference > noticeable ? std::optional(profile) : std::nullopt;
}

void ColourProfile::Apply(FIBITMAP* picture) const
{
    const unsigned char* const numbers = GetScreenNumbers().data();
    const unsigned width = FreeImage_GetWidth(picture);
    for (unsigned y = 0; y < FreeImage_GetHeight(picture); ++y) {
        BYTE* pixel = FreeImage_GetScanLine(picture, static_cast<int>(y));
        for (unsigned x = 0; x < width; ++x, pixel += 3) {
            const auto& red = light[0][pixel[FI_RGBA_RED]];
            const auto& green = light[1][pixel[FI_RGBA_GREEN]];
            const auto& blue = light[2][pixel[FI_RGBA_BLUE]];
            std::array<int, 4> sum{};
            for (size_t i = 0; i < sum.size(); ++i)
                sum[i] = static_cast<int>(std::clamp(red[i] + green[i] + blue[i], 0.0f, 65535.0f));
            pixel[FI_RGBA_RED] = numbers[static_cast<size_t>(sum[0])];
            pixel[FI_RGBA_GREEN] = numbers[static_cast<size_t>(sum[1])];
            pixel[FI_RGBA_BLUE] = numbers[static_cast<size_t>(sum[2])];
        }
    }
}
