/*
 * Reads pictures from files or memory into FreeImage bitmaps, prepares them for showing and writes
 * thumbnails. LoadImageFile and DecodeImage find the format, then choose between the EXR reader,
 * the library in this process and a process apart. The bitmap they return still has the numbers of
 * the file: ToDisplayable applies inks or a colour profile and narrows the pixel type,
 * ConvertFloats brings the samples to the type for rendering, and MakeFrameBuffer describes the
 * result without copying it. That order matters, because half floats are kept in a bitmap type
 * that otherwise holds integers of 16 bits. Failure is told by an empty Image.
 */
#include "widgets/media/ImageFile.h"

#include "common/colour/HdrPixels.h"
#include "common/foundations/EncryptionKeys.h"
#include "common/foundations/Files.h"
#include "common/foundations/MediaCipher.h"
#include "widgets/media/ColourProfile.h"
#include "widgets/media/ExrFile.h"
#include "widgets/media/FilmScans.h"
#include "widgets/media/FloatSamples.h"
#include "widgets/media/IsolatedDecoding.h"
#include "widgets/media/UnpackedPng.h"

#include <FreeImage.h>
#include <tiffio.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <fstream>

static constexpr int thumbnailSize = 256;
// The variable exists for the sake of its initializer, which makes the registration run before the
// functions below are used.
[[maybe_unused]] static const bool filmScansAreKnown = RegisterFilmScans();

// Of an integer from black to white.
static unsigned char ToByte(uint16_t value)
{
    // Adding about half the divisor rounds to the nearest level: 32767 gives 127 and 32768 gives
    // 128. The largest sum is some 16.7 million, so 32 bits are enough.
    return static_cast<unsigned char>((value * 255U + 32767) / 65535);
}

static uint16_t ToHalf(uint16_t value)
{
    // A half counts its exponent from 15 and a float from 127, so the difference is taken off in
    // the place where a float has its exponent.
    constexpr int lesserExponent = (127 - 15) << 23; // than in a float
    constexpr int lostBits = 23 - 10;
    const auto bits = std::bit_cast<int32_t>(static_cast<float>(int{value}) * (1 / 65535.0f));
    // From 4 on, value / 65535 is at least 2^-14, the smallest normal half. Below that a half has
    // no exponent to adjust and counts in steps of 2^-24, of which one level of 16 bits is about
    // 256, hence the shift by 8: 3 becomes 768.
    const bool isTooDark = value < 4; // for the usual way to write them
    // Half of the last kept bit is added before the shift, for rounding; a carry into the exponent
    // still gives the right number. White is 0x3F800000 as a float, 0x07800000 after the
    // subtraction and 0x3C00 at the end, which is 1.0.
    return static_cast<uint16_t>(isTooDark ? value << 8
                                           : (bits - lesserExponent + (1 << (lostBits - 1))) >> lostBits);
}

namespace
{

// Owns a memory stream of the library. Made without data it is a buffer that grows while it is
// written to.
struct MemoryStream {
    MemoryStream() : stream(FreeImage_OpenMemory()) {}
    // The library reads the caller's bytes in place, so they must outlive the stream. The
    // const_cast is only for its signature.
    explicit MemoryStream(std::string_view data)
        : stream(FreeImage_OpenMemory(reinterpret_cast<BYTE*>(const_cast<char*>(data.data())), data.size()))
    {
    }
    ~MemoryStream() { FreeImage_CloseMemory(stream); }
    MemoryStream(const MemoryStream&) = delete;
    MemoryStream& operator=(const MemoryStream&) = delete;
    FIMEMORY* stream;
};

/// The library behind TIFF files tells of every tag that it doesn't know, and the toolkit opens a box for
/// each.
void SilenceTiff()
{
    // The handlers hold for the whole process. A static local is initialised once, even when
    // several threads load their first picture together.
    [[maybe_unused]] static const bool once = [] {
        TIFFSetErrorHandler(nullptr);
        TIFFSetWarningHandler(nullptr);
        return true;
    }();
}

/// So that pictures have the colours that other programs for film work show.
int GetLoadFlags(int format, std::string_view file)
{
    // The library's fast way is no faster, but off by many levels, most of all beside edges.
    if (format == FIF_JPEG)
        return JPEG_ACCURATE | JPEG_EXIFROTATE | JPEG_CMYK;
    if (format != FIF_PNG)
        return 0;
    // Frames that were taken from a film tell its gamma, and would become brighter than the film. The linear
    // light of a renderer would stay much too dark.
    constexpr std::string_view linearGamma("gAMA\0\1\x86\xa0", 8);
    // The gamma of a PNG comes before its pixels, so the search stops there and compressed bytes
    // cannot be taken for it. Without an IDAT the whole data is searched.
    const std::string_view beforePixels = file.substr(0, file.find("IDAT"));
    // A file that names linear light is loaded with its gamma applied; with another gamma, or
    // none, the numbers stay as they are.
    return beforePixels.find(linearGamma) == std::string_view::npos ? PNG_IGNOREGAMMA : 0;
}

/// The readers of these came through thousands of damaged files unharmed. All other formats are read in a
/// process of their own.
constexpr std::string_view robustFormats[] = {"PNG", "JPEG", "DPX", "CINEON"};

// Compares names, as the list does. An unknown format has an empty name, is not in the list and so
// goes to the other process.
bool IsRobust(int format)
{
    return std::ranges::find(robustFormats, GetImageFormatName(format)) != std::end(robustFormats);
}

/// The library's reader writes beyond the picture when the packets of a TGA hold more pixels than it has.
bool IsWholeTarga(std::string_view file)
{
    const auto byteAt = [&](size_t place) -> size_t { return static_cast<unsigned char>(file[place]); };
    constexpr size_t headerSize = 18;
    // A colour map or another depth than 24 or 32 bits is turned down here, and the length check
    // comes first because byteAt looks at no bounds.
    if (file.size() < headerSize || byteAt(1) != 0 || (byteAt(16) != 24 && byteAt(16) != 32))
        return false;
    const size_t pixelSize = byteAt(16) / 8;
    const size_t pixels = (byteAt(12) | byteAt(13) << 8) * (byteAt(14) | byteAt(15) << 8);
    // The header is followed by an identification text, whose length is in the first byte.
    size_t place = headerSize + byteAt(0);
    constexpr size_t plain = 2, packed = 10;
    if (byteAt(2) == plain)
        return place + pixels * pixelSize <= file.size();
    size_t unpacked = 0;
    while (byteAt(2) == packed && unpacked < pixels && place < file.size()) {
        // The low seven bits of a packet's first byte are its pixels less one. With the top bit
        // set one pixel follows, to be repeated; otherwise all of them follow. At 24 bits, 0x83
        // stands for 4 pixels in 4 bytes, and 0x03 for 4 pixels in 13 bytes.
        const size_t count = (byteAt(place) & 127) + 1;
        place += 1 + pixelSize * (byteAt(place) & 128 ? 1 : count);
        unpacked += count;
    }
    // The count must be met exactly: a last packet that goes past the picture makes it larger, and
    // a file that ends early leaves it smaller or puts `place` beyond the end.
    return unpacked == pixels && place <= file.size();
}

template <size_t size> std::array<unsigned char, size> ReadHeader(const std::string& path)
{
    // Filled with zeros first, so a missing or short file leaves zeros in the rest and the callers
    // need not ask how much was read.
    std::array<unsigned char, size> header{};
    std::ifstream(path, std::ios::binary).read(reinterpret_cast<char*>(header.data()), size);
    return header;
}

/// Of 24 or 32 bits, not packed and not cut.
bool IsPlainBitmap(const std::string& path)
{
    // The file header of 14 bytes and the usual information header of 40.
    const auto header = ReadHeader<54>(path);
    const auto numberAt = [&](size_t place) {
        // Copied, because the numbers do not lie at multiples of four. They are widened to 64 bits
        // so that the product of the sizes below cannot overflow.
        int32_t number = 0;
        std::memcpy(&number, &header[place], sizeof(number));
        return int64_t{number};
    };
    const int bits = header[28] | header[29] << 8;
    const int64_t width = numberAt(18);
    // A negative height means that the rows go from top to bottom.
    const int64_t height = std::abs(numberAt(22));
    // The size is tested before it is multiplied, and the sum tells whether the file is long
    // enough for its pixels behind the place where they begin.
    return numberAt(14) == 40 && (bits == 24 || bits == 32) && numberAt(30) == 0 &&
           IsSaneSize(width, height) && numberAt(10) + width * height * (bits / 8) <= GetFileSize(path);
}

/// Of three or four channels of a byte. The library can't tell the size of these alone.
bool IsUsualSgi(const std::string& path)
{
    const auto header = ReadHeader<12>(path);
    // These files have the high byte first.
    const auto numberAt = [&](size_t place) { return header[place] << 8 | header[place + 1]; };
    const bool isPacked = header[2] != 0;
    const bool isOfBytes = header[3] == 1;
    const int64_t width = numberAt(6);
    const int64_t height = numberAt(8);
    const int64_t channels = numberAt(10);
    const int64_t rowSize = isPacked ? 2 * sizeof(uint32_t) : width; // at least: its place and its length
    // At 1920 x 1080 with three channels a plain file needs 512 + 3 * 1080 * 1920 = 6221312 bytes.
    // A packed one needs at least 26432, for the header and the tables of its rows; the packed
    // rows themselves are not checked here.
    return isOfBytes && numberAt(4) == 3 && (channels == 3 || channels == 4) && IsSaneSize(width, height) &&
           512 + channels * height * rowSize <= GetFileSize(path);
}

/// The usual kinds of these formats hold as well. Their others do not.
bool IsUsualKind(const std::string& path, int format)
{
    // A file that cannot be read becomes an empty string, which is too short for a header and is
    // turned down.
    if (format == FIF_TARGA)
        return IsWholeTarga(ReadWholeFile(path).value_or(""));
    if (format == FIF_BMP)
        return IsPlainBitmap(path);
    if (format == FIF_SGI)
        return IsUsualSgi(path);
    // For formats that were not dealt with above nothing is opened, and the answer is no. The "m"
    // keeps the library from mapping the file into memory.
    const std::unique_ptr<TIFF, void (*)(TIFF*)> file(
        format == FIF_TIFF ? TIFFOpen(path.c_str(), "rm") : nullptr, [](TIFF* opened) { TIFFClose(opened); });
    if (!file)
        return false;
    // The library writes through a pointer whose type it cannot check, so this may be used for
    // tags of 16 bits only. Tags that are absent count with their default, if they have one.
    const auto isAmong = [&](uint32_t tag, std::initializer_list<uint16_t> values) {
        uint16_t value = 0;
        return TIFFGetFieldDefaulted(file.get(), tag, &value) == 1 &&
               std::ranges::find(values, value) != values.end();
    };
    // All of these must hold together; one unusual tag is enough to send the file to the other
    // process.
    return isAmong(TIFFTAG_BITSPERSAMPLE, {8, 16, 32}) && isAmong(TIFFTAG_SAMPLESPERPIXEL, {3, 4}) &&
           isAmong(TIFFTAG_PHOTOMETRIC, {PHOTOMETRIC_RGB}) &&
           isAmong(TIFFTAG_PLANARCONFIG, {PLANARCONFIG_CONTIG}) &&
           isAmong(TIFFTAG_ORIENTATION, {ORIENTATION_TOPLEFT}) &&
           isAmong(TIFFTAG_COMPRESSION, {COMPRESSION_NONE, COMPRESSION_LZW, COMPRESSION_ADOBE_DEFLATE,
                                         COMPRESSION_DEFLATE, COMPRESSION_PACKBITS});
}

// Asks the readers in the order of the list and takes the first that agrees. FIF_UNKNOWN therefore
// means none of these, not that the data is no picture.
template <class Test> int FindRobustFormat(Test isOfFormat)
{
    for (const std::string_view name : robustFormats) {
        const FREE_IMAGE_FORMAT format = FreeImage_GetFIFFromFormat(name.data());
        if (isOfFormat(format))
            return format;
    }
    return FIF_UNKNOWN;
}

void CopyProfile(FIBITMAP* from, FIBITMAP* to)
{
    const FIICCPROFILE& profile = *FreeImage_GetICCProfile(from);
    // The library copies the data, so both bitmaps have a profile of their own. The flags are not
    // part of the call and follow by hand; they tell, among other things, whether the colours are
    // CMYK.
    FreeImage_CreateICCProfile(to, profile.data, static_cast<long>(profile.size));
    FreeImage_GetICCProfile(to)->flags = profile.flags;
}

/// The size is asked for before any memory is taken for it.
template <class Load> Image LoadRobust(int format, int flags, Load load)
{
    // Such a reader cannot give the size alone, so the picture is loaded at once and without the
    // check of its size.
    if (!FreeImage_FIFSupportsNoPixels(static_cast<FREE_IMAGE_FORMAT>(format)))
        return Image(load(flags));
    // `load` is called twice when the pixels are wanted, so it has to begin at the start of the
    // data each time.
    Image header(load(flags | FIF_LOAD_NOPIXELS));
    if (!header || !IsSaneSize(FreeImage_GetWidth(header.get()), FreeImage_GetHeight(header.get())))
        return {};
    // The caller asked for the header alone and has it already.
    if (flags & FIF_LOAD_NOPIXELS)
        return header;
    Image picture(load(flags));
    // A photograph that is turned upright loses its colour profile.
    if (picture)
        CopyProfile(header.get(), picture.get());
    return picture;
}

ImageFile ReadMainLayer(const std::unique_ptr<ExrFile>& file)
{
    // The format is given even when the file could not be opened, so callers have to look at the
    // bitmap to see whether it worked.
    return {file ? file->ReadLayer(file->GetMainLayer()) : nullptr, FIF_EXR};
}

template <class Pixel> auto GetBlueGreenRed(const Pixel& pixel)
{
    // The order in which the converted rows are stored. Alpha, where there is one, is dropped.
    return std::array{pixel.blue, pixel.green, pixel.red};
}

// Preferred to the template for a plain number, so grey rows become three equal channels in the
// same loops.
std::array<uint16_t, 3> GetBlueGreenRed(uint16_t grey)
{
    return {grey, grey, grey};
}

template <class Pixel> void RowToRgb8(const BYTE* source, BYTE* target, unsigned width)
{
    // Writes three bytes a pixel, whatever the source has. The type of the sample chooses the
    // ToByte.
    const auto* pixels = reinterpret_cast<const Pixel*>(source);
    for (unsigned x = 0; x < width; ++x) {
        for (const auto sample : GetBlueGreenRed(pixels[x]))
            *target++ = ToByte(sample);
    }
}

/// At the usual level it would take three times as long, which sequences with 16 bits would show.
template <class Pixel>
[[gnu::optimize("O3")]] void RowToHalf(const BYTE* source, BYTE* target, unsigned width)
{
    const auto* pixels = reinterpret_cast<const Pixel*>(source);
    // Writes six bytes a pixel, so the target needs room for 6 * width.
    auto* halves = reinterpret_cast<uint16_t*>(target);
    for (unsigned x = 0; x < width; ++x) {
        for (const auto sample : GetBlueGreenRed(pixels[x]))
            *halves++ = ToHalf(sample);
    }
}

using RowConversion = void (*)(const BYTE* source, BYTE* target, unsigned width);

// Both are set or neither is. Callers take an empty pair as the sign that there is nothing to
// convert.
struct RowConversions {
    RowConversion toRgb8 = nullptr;
    RowConversion toHalf = nullptr;
};

template <class Pixel> constexpr RowConversions conversions{&RowToRgb8<Pixel>, &RowToHalf<Pixel>};

/// None for 8 bits a channel.
RowConversions GetRowConversions(FIBITMAP* displayable)
{
    switch (FreeImage_GetImageType(displayable)) {
    case FIT_UINT16:
        return conversions<uint16_t>;
    case FIT_RGB16:
        return conversions<FIRGB16>;
    case FIT_RGBA16:
        return conversions<FIRGBA16>;
    case FIT_RGBF:
        return conversions<FIRGBF>;
    case FIT_RGBAF:
        return conversions<FIRGBAF>;
    default:
        return {};
    }
}

/// A bitmap of the type with the same size.
Image ConvertRows(FIBITMAP* source, FREE_IMAGE_TYPE type, RowConversion convert)
{
    const unsigned width = FreeImage_GetWidth(source);
    const unsigned height = FreeImage_GetHeight(source);
    // The depth and the masks count for FIT_BITMAP only; the other types have a depth of their
    // own.
    Image result(FreeImage_AllocateT(type, width, height, 24, FI_RGBA_RED_MASK, FI_RGBA_GREEN_MASK,
                                     FI_RGBA_BLUE_MASK));
    // Rows are asked for one by one since their padding differs between the types. Without memory
    // the loop is skipped and the result is empty.
    for (unsigned y = 0; result && y < height; ++y)
        convert(FreeImage_GetScanLine(source, y), FreeImage_GetScanLine(result.get(), y), width);
    return result;
}

/// A compositor's frames may have the alpha of one layer only, and the whole picture all the same. Paint
/// programs leave one colour where nothing was drawn, but for some pixels at the edge of strokes.
bool HasPictureBeneathAlpha(FIBITMAP* bitmap)
{
    // A majority vote in one pass, without a table of colours: `usual` is the candidate, and it is
    // replaced once the others have used up its votes. The bitmap must have 32 bits.
    uint32_t usual = 0;
    int64_t count = 0, votes = 0; // each pixel of another colour takes one away
    for (unsigned y = 0; y < FreeImage_GetHeight(bitmap); ++y) {
        const BYTE* pixel = FreeImage_GetScanLine(bitmap, static_cast<int>(y));
        for (unsigned x = 0; x < FreeImage_GetWidth(bitmap); ++x, pixel += 4) {
            // Pixels that can be seen at least faintly say nothing about what lies beneath.
            if (pixel[FI_RGBA_ALPHA] != 0)
                continue;
            const uint32_t colour =
                pixel[FI_RGBA_RED] << 16 | pixel[FI_RGBA_GREEN] << 8 | pixel[FI_RGBA_BLUE];
            if (votes == 0)
                usual = colour;
            votes += colour == usual ? 1 : -1;
            ++count;
        }
    }
    // Of 100 transparent pixels, 90 of one colour followed by 10 others leave 80 votes: 400 < 400
    // is false, and the ground may be filled. With 89 and 11 there are 78 votes, 390 < 400, and it
    // counts as a picture. Without transparent pixels the answer is no.
    return votes * 5 < count * 4; // not even nine in ten are alike
}

/// What `ToDisplayable` gives, in the numbers of the file.
Image ToDisplayableType(Image bitmap)
{
    switch (FreeImage_GetImageType(bitmap.get())) {
    case FIT_RGBF:
    case FIT_RGBAF:
    case FIT_UINT16: // microscopes fill the lowest 12 bits only: 8 bits would keep 16 greys to brighten
    case FIT_RGB16:
    case FIT_RGBA16:
        return bitmap;
    case FIT_FLOAT:
        return Image(FreeImage_ConvertToRGBF(bitmap.get()));
    case FIT_BITMAP:
        // Bitmaps with fewer bits, or with alpha, go on to the conversion at the end.
        if (FreeImage_GetBPP(bitmap.get()) == 24)
            return bitmap;
        break;
    default:
        // What is left has no range that is known beforehand, so its darkest and brightest values
        // are stretched to black and white.
        bitmap.reset(FreeImage_ConvertToType(bitmap.get(), FIT_BITMAP, TRUE));
    }
    return Image(bitmap ? FreeImage_ConvertTo24Bits(bitmap.get()) : nullptr);
}

} // namespace

void ImageDeleter::operator()(FIBITMAP* bitmap) const
{
    FreeImage_Unload(bitmap);
}

ImageFile LoadImageFile(const std::string& path, const std::optional<EncryptionKeys>& keys)
{
    // All three arguments are given to reach the other overload, which looks at the file itself.
    // With keys the file is decrypted into memory and decoded there, and a failure gives an empty
    // result.
    if (!keys)
        return LoadImageFile(path, FIF_UNKNOWN, 0);
    const std::optional<std::string> plain = MediaCipher(*keys).DecryptFile(path);
    return plain ? DecodeImage(*plain) : ImageFile();
}

bool BeginsAsFilm(const std::string& path)
{
    const auto header = ReadHeader<12>(path);
    // The view has 12 characters even when the file is shorter, so the `substr` below cannot go
    // out of range.
    const std::string_view start(reinterpret_cast<const char*>(header.data()), header.size());
    const bool isMov = start.substr(4, 4) == "ftyp" && !start.ends_with("crx "); // a camera's photographs
    const bool isMatroska = start.starts_with("\x1a\x45\xdf\xa3");
    const bool isMxf = start.starts_with("\x06\x0e\x2b\x34");
    return isMov || isMatroska || isMxf;
}

ImageFile LoadImageFile(const std::string& path, int format, int flags)
{
    if (!IsReadable(path))
        return {};
    // Comes first because EXR has a reader of its own, which does not get the flags: the layer is
    // read even when only a header was asked for.
    if (format == FIF_EXR || IsExrFile(path))
        return ReadMainLayer(ExrFile::Open(path));
    SilenceTiff();
    if (format == FIF_UNKNOWN)
        format =
            FindRobustFormat([&](FREE_IMAGE_FORMAT each) { return FreeImage_Validate(each, path.c_str()); });
    // To have all readers of pictures look, in a process of their own, would hold up the first picture.
    if (format == FIF_UNKNOWN && BeginsAsFilm(path))
        return {};
    // The way through another process would slow down the usual frames of a sequence.
    if (!IsRobust(format) && !IsUsualKind(path, format))
        return LoadInIsolation(path, format);
    // With pixels, a PNG takes the way through memory, where its own unpacking and its profile are
    // handled. For the header alone the library is enough.
    if (format == FIF_PNG && !(flags & FIF_LOAD_NOPIXELS))
        return DecodeImage(ReadWholeFile(path).value_or(""), format);
    return {LoadRobust(format, GetLoadFlags(format, {}) | flags,
                       [&](int allFlags) {
                           return FreeImage_Load(static_cast<FREE_IMAGE_FORMAT>(format), path.c_str(),
                                                 allFlags);
                       }),
            format};
}

ImageFile DecodeImage(std::string_view data, int format)
{
    // The reader gets a copy of its own, so `data` need not live on.
    if (format == FIF_EXR || IsExrData(data))
        return ReadMainLayer(ExrFile::OpenData(std::string(data)));
    SilenceTiff();
    if (format == FIF_UNKNOWN)
        format = FindRobustFormat([&](FREE_IMAGE_FORMAT each) {
            return FreeImage_ValidateFromMemory(each, MemoryStream(data).stream);
        });
    // Stricter than for files: the usual kinds are told by a path, so here even a plain TIFF goes
    // to the other process.
    if (!IsRobust(format))
        return DecodeInIsolation(data, format);
    // Stays empty for other formats, and then the library gets `data` itself. It is declared
    // before the stream, which reads from it until the end.
    const std::string unpacked = format == FIF_PNG ? UnpackPng(data) : "";
    const MemoryStream memory(unpacked.empty() ? data : unpacked);
    Image bitmap = LoadRobust(format, GetLoadFlags(format, data), [&](int flags) {
        // LoadRobust reads the header first, which leaves the stream somewhere in the middle.
        FreeImage_SeekMemory(memory.stream, 0, SEEK_SET);
        return FreeImage_LoadFromMemory(static_cast<FREE_IMAGE_FORMAT>(format), memory.stream, flags);
    });
    std::string profile = format == FIF_PNG ? ReadPngProfile(data) : "";
    if (bitmap && !profile.empty())
        FreeImage_CreateICCProfile(bitmap.get(), profile.data(), static_cast<long>(profile.size()));
    return {std::move(bitmap), format};
}

std::string GetImageFormatName(int format)
{
    const char* name = FreeImage_GetFormatFromFIF(static_cast<FREE_IMAGE_FORMAT>(format));
    return name ? name : "";
}

Image ToDisplayable(Image bitmap)
{
    if (!bitmap)
        return {};
    // Inks are turned into colours on a way of their own, without the steps below.
    if (IsInInks(bitmap.get()))
        return ShowInks(bitmap.get());
    // Read before the bitmap is given away, since the conversion may put a new one without the
    // profile in its place.
    const std::optional<ColourProfile> profile = ColourProfile::Read(*FreeImage_GetICCProfile(bitmap.get()));
    Image picture = ToDisplayableType(std::move(bitmap));
    // Once applied, the profile has to go, or a second call, as in ToRgb8, would change the
    // colours again. It stays when it could not be applied.
    if (picture && profile && profile->Apply(picture.get()))
        FreeImage_DestroyICCProfile(picture.get());
    return picture;
}

Image FillTransparentGround(ImageFile file)
{
    const bool isOfPaintPrograms = file.format == FIF_PNG || file.format == FIF_GIF;
    // Other formats, opaque pictures and a missing bitmap pass through unchanged.
    if (!isOfPaintPrograms || !file.bitmap || !FreeImage_IsTransparent(file.bitmap.get()))
        return std::move(file.bitmap);
    const Image drawing(FreeImage_ConvertTo32Bits(file.bitmap.get()));
    if (!drawing || HasPictureBeneathAlpha(drawing.get()))
        return std::move(file.bitmap);
    RGBQUAD ground{128, 128, 128, 0}; // small letters can be read on it, white ones as well as black ones
    // Half-transparent pixels are mixed with the grey. FALSE keeps a background colour that the
    // file may name out of it.
    Image filled(FreeImage_Composite(drawing.get(), FALSE, &ground));
    if (filled)
        CopyProfile(file.bitmap.get(), filled.get());
    return filled;
}

Image ToRgb8(FIBITMAP* bitmap)
{
    // ToDisplayable takes its bitmap over, so it gets a copy and the caller's stays as it was.
    Image shown = ToDisplayable(Image(FreeImage_Clone(bitmap)));
    return shown ? ConvertFloats(std::move(shown), FloatRenderType_Bytes) : nullptr;
}

Image ScaleBitmap(FIBITMAP* bitmap, int width, int height)
{
    return Image(FreeImage_Rescale(bitmap, width, height, FILTER_BOX));
}

Image FitPicture(Image picture, int width, int height)
{
    // A missing picture counts as fitting and is returned as it is.
    const double ownWidth = picture ? FreeImage_GetWidth(picture.get()) : width;
    const double ownHeight = picture ? FreeImage_GetHeight(picture.get()) : height;
    if (ownWidth == width && ownHeight == height)
        return picture;
    // The smaller factor keeps the whole picture inside: 1920 x 1080 in 1280 x 1280 becomes 1280 x
    // 720, with bars of 280 rows above and below.
    const double scale = std::min(width / ownWidth, height / ownHeight);
    int fittingWidth = std::max(static_cast<int>(std::lround(ownWidth * scale)), 1);
    int fittingHeight = std::max(static_cast<int>(std::lround(ownHeight * scale)), 1);
    // Smaller copies have rounded sides, which are no other shape.
    if (fittingWidth > 0.99 * width && fittingHeight > 0.99 * height) {
        // A copy of 240 x 135 for 1918 x 1080 would come out as 1918 x 1079. It is stretched by
        // that row instead of getting a black line.
        fittingWidth = width;
        fittingHeight = height;
    }
    picture.reset(FreeImage_Rescale(picture.get(), fittingWidth, fittingHeight, FILTER_CATMULLROM));
    // Halves are rounded down, and the other side gets what is left: 5 spare columns become 2 and
    // 3.
    const int left = (width - fittingWidth) / 2;
    const int top = (height - fittingHeight) / 2;
    constexpr std::array<unsigned char, 16> black{}; // of any kind of pixel
    if (picture && (fittingWidth < width || fittingHeight < height))
        picture.reset(FreeImage_EnlargeCanvas(picture.get(), left, top, width - fittingWidth - left,
                                              height - fittingHeight - top, black.data()));
    return picture;
}

Image ConvertFloats(Image picture, FloatRenderType floatRenderType)
{
    const RowConversions rows = GetRowConversions(picture.get());
    // Pictures with 8 bits a channel stay so, whatever type was asked for.
    if (!rows.toHalf)
        return picture;
    const FREE_IMAGE_TYPE type = FreeImage_GetImageType(picture.get());
    const bool isOfFloats = type == FIT_RGBF || type == FIT_RGBAF;
    if (floatRenderType == FloatRenderType_Float)
        return isOfFloats ? std::move(picture) : Image(FreeImage_ConvertToRGBF(picture.get()));
    // The halves lie in an FIT_RGB16 bitmap, blue first, though the library takes that type for
    // integers. Such a result must not come here again, or its halves would be converted as if
    // they were integers.
    return floatRenderType == FloatRenderType_Half ? ConvertRows(picture.get(), FIT_RGB16, rows.toHalf)
                                                   : ConvertRows(picture.get(), FIT_BITMAP, rows.toRgb8);
}

bool WriteHalfFloats(FIBITMAP* displayable, unsigned char* target)
{
    const RowConversion convert = GetRowConversions(displayable).toHalf;
    const unsigned width = FreeImage_GetWidth(displayable);
    // The library stores the bottom row first. Going backwards puts the top row first in `target`,
    // which must hold all rows without padding between them.
    for (int y = static_cast<int>(FreeImage_GetHeight(displayable)) - 1; convert && y >= 0; --y) {
        convert(FreeImage_GetScanLine(displayable, y), target, width);
        target += size_t{width} * BytesPerPixel(MediaFrameBuffer::Format::BgrHalf);
    }
    // False for 8 bits a channel, with nothing written.
    return convert;
}

MediaFrameBuffer MakeFrameBuffer(std::shared_ptr<FIBITMAP> bitmap)
{
    MediaFrameBuffer buffer;
    if (!bitmap)
        return buffer;
    using Format = MediaFrameBuffer::Format;
    switch (FreeImage_GetImageType(bitmap.get())) {
    case FIT_RGBF:
        buffer.format = Format::RgbFloat;
        break;
    case FIT_RGBAF:
        buffer.format = Format::RgbaFloat;
        break;
    // Every bitmap of this type is taken for halves, so integers of 16 bits have to go through
    // ConvertFloats before.
    case FIT_RGB16:
        buffer.format = Format::BgrHalf;
        break;
    default:
        buffer.format = FreeImage_GetBPP(bitmap.get()) == 32 ? Format::Bgrx8 : Format::Bgr8;
    }
    buffer.width = static_cast<int>(FreeImage_GetWidth(bitmap.get()));
    buffer.height = static_cast<int>(FreeImage_GetHeight(bitmap.get()));
    buffer.bottomUp = true;
    // Points at the first row in memory, which is the bottom one; hence `bottomUp`.
    buffer.planes[0] = {FreeImage_GetBits(bitmap.get()), static_cast<int>(FreeImage_GetPitch(bitmap.get())),
                        buffer.width, buffer.height};
    // The buffer shares the bitmap from here on, which keeps the pixels alive. It is moved last
    // because the lines above still read from it.
    buffer.memory = std::move(bitmap);
    return buffer;
}

bool WriteThumbnail(FIBITMAP* bitmap, const std::string& path, const std::optional<EncryptionKeys>& keys)
{
    // The longer side becomes 256, and TRUE brings other types of pixel down to 8 bits a channel.
    const Image small(FreeImage_MakeThumbnail(bitmap, thumbnailSize, TRUE));
    const MemoryStream memory;
    BYTE* bytes = nullptr;
    DWORD size = 0;
    if (!small || !FreeImage_SaveToMemory(FIF_PNG, small.get(), memory.stream, 0) ||
        !FreeImage_AcquireMemory(memory.stream, &bytes, &size))
        return false;
    // Looks into the buffer of the stream, so it is good only as long as `memory` lives.
    const std::string_view png(reinterpret_cast<const char*>(bytes), size);
    return keys ? MediaCipher(*keys).EncryptToFile(path, png) : WriteWholeFile(path, png);
}

bool WriteFileThumbnail(const ImageFile& file, const std::string& path,
                        const std::optional<EncryptionKeys>& keys)
{
    const Image small(FreeImage_MakeThumbnail(file.bitmap.get(), thumbnailSize, TRUE));
    // EXR holds linear light, which would look too dark in a thumbnail: 51 of 255 becomes about
    // 123.
    if (small && file.format == FIF_EXR)
        FreeImage_AdjustGamma(small.get(), 2.2);
    return small && WriteThumbnail(small.get(), path, keys);
}

bool WriteBorderedThumbnail(const MediaFrameBuffer& pixels, const std::string& path,
                            const std::optional<EncryptionKeys>& keys)
{
    constexpr int width = 256;
    constexpr int height = 144;
    if (!pixels)
        return false;
    const MediaFrameBuffer::Plane& plane = pixels.planes[0];
    // Takes the first plane as four bytes a pixel with the top row first, and copies it, so the
    // source is not changed despite the const_cast.
    const Image full(FreeImage_ConvertFromRawBits(const_cast<unsigned char*>(plane.data), pixels.width,
                                                  pixels.height, plane.pitch, 32, FI_RGBA_RED_MASK,
                                                  FI_RGBA_GREEN_MASK, FI_RGBA_BLUE_MASK, TRUE));
    const Image colours(full ? FreeImage_ConvertTo24Bits(full.get()) : nullptr);
    if (!colours)
        return false;
    // Tells which side touches the border. 1920 x 1080 gives exactly 144 rows and fills the frame;
    // 1440 x 1080 would need 192, so it becomes 192 x 144 with 32 black columns on either side.
    const bool isWide = pixels.width > pixels.height && pixels.height * width / pixels.width <= height;
    const int smallWidth = isWide ? width : std::max(pixels.width * height / pixels.height, 1);
    const int smallHeight = isWide ? std::max(pixels.height * width / pixels.width, 1) : height;
    const Image small = ScaleBitmap(colours.get(), smallWidth, smallHeight);
    const Image thumbnail(FreeImage_Allocate(width, height, 24));
    // The new bitmap is black, which makes the borders. A weight above 255 pastes without
    // blending.
    if (!small || !thumbnail ||
        !FreeImage_Paste(thumbnail.get(), small.get(), (width - smallWidth) / 2, (height - smallHeight) / 2,
                         256))
        return false;
    // Done in place after scaling, so only 256 x 144 pixels have to be converted.
    if (!pixels.hdrColourSpace.empty())
        ConvertHdrPixels(pixels.hdrColourSpace, {FreeImage_GetBits(thumbnail.get()), width, height,
                                                 static_cast<int>(FreeImage_GetPitch(thumbnail.get()))});
    return WriteThumbnail(thumbnail.get(), path, keys);
}
