#include "widgets/media/TiffFile.h"

#include <FreeImage.h>
#include <tiffio.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <initializer_list>
#include <memory>
#include <utility>
#include <vector>

namespace
{

struct TiffLayout {
    uint16_t orientation = ORIENTATION_TOPLEFT; ///< which side of the picture the first row and column are
    uint16_t colours = PHOTOMETRIC_RGB;
    uint16_t bits = 8;    ///< of a sample
    uint16_t samples = 1; ///< of a pixel, its alpha included
};

using Tiff = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

struct MemoryFile {
    std::string_view data;
    toff_t place = 0;
};

Tiff OpenTiff(MemoryFile& memory)
{
    const auto read = [](thandle_t self, void* buffer, tmsize_t size) -> tmsize_t {
        MemoryFile& file = *static_cast<MemoryFile*>(self);
        const size_t start = std::min<size_t>(file.place, file.data.size());
        const size_t count = file.data.copy(static_cast<char*>(buffer), static_cast<size_t>(size), start);
        file.place += count;
        return static_cast<tmsize_t>(count);
    };
    const auto write = [](thandle_t, void*, tmsize_t) -> tmsize_t { return 0; };
    const auto seek = [](thandle_t self, toff_t offset, int origin) -> toff_t {
        MemoryFile& file = *static_cast<MemoryFile*>(self);
        const toff_t from = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? file.place : file.data.size();
        return file.place = from + offset;
    };
    const auto close = [](thandle_t) { return 0; };
    const auto getSize = [](thandle_t self) -> toff_t { return static_cast<MemoryFile*>(self)->data.size(); };
    return {TIFFClientOpen("", "rm", &memory, read, write, seek, close, getSize, nullptr, nullptr),
            &TIFFClose};
}

TiffLayout ReadTiffLayout(std::string_view data)
{
    MemoryFile memory{data};
    TiffLayout layout;
    if (const Tiff file = OpenTiff(memory)) {
        TIFFGetFieldDefaulted(file.get(), TIFFTAG_ORIENTATION, &layout.orientation);
        TIFFGetField(file.get(), TIFFTAG_PHOTOMETRIC, &layout.colours);
        TIFFGetFieldDefaulted(file.get(), TIFFTAG_BITSPERSAMPLE, &layout.bits);
        TIFFGetFieldDefaulted(file.get(), TIFFTAG_SAMPLESPERPIXEL, &layout.samples);
    }
    return layout;
}

/// The library refuses pictures with more than four samples: inks with an alpha, and colours beside which a
/// selection was kept.
bool HasExtraSamples(const TiffLayout& layout)
{
    const bool isKnown = layout.colours == PHOTOMETRIC_RGB || layout.colours == PHOTOMETRIC_SEPARATED;
    return isKnown && layout.samples > 4 && (layout.bits == 8 || layout.bits == 16);
}

/// Such a picture in its colours alone, with 8 bits for each.
Image ReadColours(std::string_view data, const TiffLayout& layout)
{
    MemoryFile memory{data};
    const Tiff file = OpenTiff(memory);
    uint32_t width = 0, height = 0, profileSize = 0;
    uint16_t planes = 0;
    void* profile = nullptr;
    TIFFGetField(file.get(), TIFFTAG_IMAGEWIDTH, &width);
    TIFFGetField(file.get(), TIFFTAG_IMAGELENGTH, &height);
    TIFFGetFieldDefaulted(file.get(), TIFFTAG_PLANARCONFIG, &planes);
    if (!IsSaneSize(width, height) || planes != PLANARCONFIG_CONTIG || TIFFIsTiled(file.get()))
        return {};
    const bool isInInks = layout.colours == PHOTOMETRIC_SEPARATED;
    std::vector<size_t> places{FI_RGBA_RED, FI_RGBA_GREEN, FI_RGBA_BLUE};
    if (isInInks)
        places = {0, 1, 2, 3};
    Image picture(FreeImage_Allocate(static_cast<int>(width), static_cast<int>(height),
                                     static_cast<int>(places.size() * 8)));
    const size_t sampleSize = layout.bits / 8;
    std::vector<BYTE> row(static_cast<size_t>(TIFFScanlineSize(file.get())));
    for (uint32_t y = 0; picture && y < height; ++y) {
        if (TIFFReadScanline(file.get(), row.data(), y) < 0)
            return {};
        const BYTE* source = row.data() + sampleSize - 1; // the upper half
        BYTE* target = FreeImage_GetScanLine(picture.get(), static_cast<int>(height - 1 - y));
        for (uint32_t x = 0; x < width; ++x, source += layout.samples * sampleSize, target += places.size()) {
            for (size_t i = 0; i < places.size(); ++i)
                target[places[i]] = source[i * sampleSize];
        }
    }
    if (picture && TIFFGetField(file.get(), TIFFTAG_ICCPROFILE, &profileSize, &profile))
        FreeImage_CreateICCProfile(picture.get(), profile, static_cast<long>(profileSize));
    if (picture && isInInks)
        FreeImage_GetICCProfile(picture.get())->flags = FIICC_COLOR_IS_CMYK;
    return picture;
}

/// The library takes the samples of greys with 16 bits and an alpha for colours: two samples for four of 8
/// bits, the second of which is the upper half of the grey, and more for one colour each. Nor does it look
/// whether 0 is white.
Image RestoreGreys(Image picture, const TiffLayout& layout)
{
    const bool isWhiteZero = layout.colours == PHOTOMETRIC_MINISWHITE;
    if ((!isWhiteZero && layout.colours != PHOTOMETRIC_MINISBLACK) || layout.bits != 16)
        return picture;
    if (isWhiteZero)
        FreeImage_Invert(picture.get());
    if (layout.samples == 1)
        return picture;
    return ToDisplayable(
        Image(FreeImage_GetChannel(picture.get(), layout.samples == 2 ? FICC_GREEN : FICC_RED)));
}

/// Scanners and cameras turn a picture by telling how it lies. The library reads the rows as they are stored,
/// but mirrors pictures that are not in RGB as if they did not lie on their side.
Image TurnUpright(Image picture, const TiffLayout& layout)
{
    const auto isOneOf = [&](std::initializer_list<uint16_t> orientations) {
        return std::ranges::find(orientations, layout.orientation) != orientations.end();
    };
    const bool isMirrored = layout.colours == PHOTOMETRIC_YCBCR || layout.colours == PHOTOMETRIC_CIELAB ||
                            layout.colours == PHOTOMETRIC_ICCLAB || layout.colours == PHOTOMETRIC_ITULAB;
    if (!isMirrored &&
        isOneOf({ORIENTATION_TOPRIGHT, ORIENTATION_BOTRIGHT, ORIENTATION_RIGHTTOP, ORIENTATION_RIGHTBOT}))
        FreeImage_FlipHorizontal(picture.get());
    if (!isMirrored &&
        isOneOf({ORIENTATION_BOTRIGHT, ORIENTATION_BOTLEFT, ORIENTATION_RIGHTBOT, ORIENTATION_LEFTBOT}))
        FreeImage_FlipVertical(picture.get());
    if (!isOneOf({ORIENTATION_LEFTTOP, ORIENTATION_RIGHTTOP, ORIENTATION_RIGHTBOT, ORIENTATION_LEFTBOT}))
        return picture;
    constexpr double toTheRight = -90;
    Image turned(FreeImage_Rotate(picture.get(), toTheRight));
    if (isOneOf({ORIENTATION_LEFTTOP, ORIENTATION_RIGHTBOT}))
        FreeImage_FlipHorizontal(turned.get());
    else
        FreeImage_FlipVertical(turned.get());
    return turned;
}

} // namespace

Image LoadTiff(std::string_view data, const std::function<Image()>& load)
{
    const TiffLayout layout = ReadTiffLayout(data);
    Image picture = ToDisplayable(HasExtraSamples(layout) ? ReadColours(data, layout) : load());
    return picture ? TurnUpright(RestoreGreys(std::move(picture), layout), layout) : nullptr;
}
