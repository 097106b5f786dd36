#include "widgets/media/FilmScans.h"

#include "widgets/media/FloatSamples.h"
#include "widgets/media/ImageFile.h"

#include <FreeImage.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <memory>
#include <vector>

// Rows are unpacked several pixels at a time.
#pragma GCC optimize("O3")

namespace
{

/// The file's header, whose numbers have the byte order that its first four bytes tell.
class Header
{
public:
    Header(FreeImageIO& io, fi_handle handle, size_t size) : bytes(size)
    {
        if (io.read_proc(bytes.data(), 1, static_cast<unsigned>(size), handle) != size)
            bytes.clear();
    }
    explicit operator bool() const { return !bytes.empty(); }
    void SetLittleEndian() { isLittle = true; }
    bool IsLittleEndian() const { return isLittle; }

    int GetByte(size_t at) const { return bytes[at]; }
    int64_t GetLong(size_t at) const
    {
        const int64_t first = GetShort(at);
        const int64_t second = GetShort(at + 2);
        return isLittle ? second << 16 | first : first << 16 | second;
    }
    int GetShort(size_t at) const
    {
        return isLittle ? bytes[at + 1] << 8 | bytes[at] : bytes[at] << 8 | bytes[at + 1];
    }

private:
    std::vector<unsigned char> bytes;
    bool isLittle = false;
};

/// How the pixels lie in the file.
struct Scan {
    int64_t offset = 0; ///< from the beginning of the picture's file
    int64_t width = 0;
    int64_t height = 0;
    int bits = 0;         ///< of a sample
    int pixelBytes = 0;   ///< 0: nobody knows how to read them, and the picture is black
    int64_t rowBytes = 0; ///< from one row to the next
    int lowestBit = 0;    ///< of blue in a word of 10-bit samples, or of a 12-bit sample in its two bytes
    bool isLittle = false;

    bool IsFine() const { return bits == 10 || bits == 12 || bits == 16; }
    int64_t GetRowBytes() const { return pixelBytes > 0 ? width * pixelBytes : (width * 3 * bits + 7) / 8; }
};

/// What samples of more than 8 bits become, and where they lie in a pixel.
struct FineSamples {
    /// `convert` takes them as 0 … 1.
    template <class Convert> FineSamples(int bits, int red, Convert convert)
        : numbers(size_t{1} << bits), red(red), blue(2 - red)
    {
        const auto white = static_cast<float>(std::max<size_t>(numbers.size() - 1, 1));
        for (size_t sample = 0; sample < numbers.size(); ++sample)
            numbers[sample] = convert(static_cast<float>(sample) / white);
    }
    std::vector<uint16_t> numbers;
    int red, blue;
};

// Whatever the loops need is copied first: they write numbers, and could change those of the records.

/// Three of 10 bits in each word.
void UnpackWords(const Scan& scan, const FineSamples& samples, const unsigned char* row, uint16_t* pixel)
{
    constexpr uint32_t mask = (1 << 10) - 1;
    const uint16_t* const numbers = samples.numbers.data();
    const int red = samples.red, blue = samples.blue, lowestBit = scan.lowestBit;
    const bool isLittle = scan.isLittle;
    for (const uint16_t* const end = pixel + 3 * scan.width; pixel < end; pixel += 3, row += 4) {
        uint32_t word = 0;
        std::memcpy(&word, row, sizeof(word));
        word = (isLittle ? word : __builtin_bswap32(word)) >> lowestBit;
        pixel[red] = numbers[word >> 20 & mask];
        pixel[1] = numbers[word >> 10 & mask];
        pixel[blue] = numbers[word & mask];
    }
}

/// Each of 12 or 16 bits in two bytes.
void UnpackPairs(const Scan& scan, const FineSamples& samples, const unsigned char* row, uint16_t* pixel)
{
    const size_t mask = samples.numbers.size() - 1;
    const uint16_t* const numbers = samples.numbers.data();
    const int red = samples.red, blue = samples.blue, lowestBit = scan.lowestBit;
    const int high = scan.isLittle ? 1 : 0;
    const auto getNumber = [=](const unsigned char* pair) {
        return numbers[static_cast<size_t>(pair[high] << 8 | pair[1 - high]) >> lowestBit & mask];
    };
    for (const uint16_t* const end = pixel + 3 * scan.width; pixel < end; pixel += 3, row += 6) {
        pixel[red] = getNumber(row);
        pixel[1] = getNumber(row + 2);
        pixel[blue] = getNumber(row + 4);
    }
}

void UnpackFine(const Scan& scan, const FineSamples& samples, const unsigned char* row, unsigned char* pixels)
{
    (scan.bits == 10 ? UnpackWords : UnpackPairs)(scan, samples, row, reinterpret_cast<uint16_t*>(pixels));
}

/// Of 8 bits a sample; blue comes first, as FreeImage has it in memory.
template <int targetBytes>
void UnpackBytes(const Scan& scan, const unsigned char* __restrict row, unsigned char* __restrict pixel)
{
    const int pixelBytes = scan.pixelBytes;
    for (int64_t x = 0; x < scan.width; ++x, row += pixelBytes, pixel += targetBytes) {
        pixel[FI_RGBA_RED] = row[0];
        pixel[FI_RGBA_GREEN] = row[1];
        pixel[FI_RGBA_BLUE] = row[2];
    }
}

FIBITMAP* Fail(int format, const char* reason)
{
    FreeImage_OutputMessageProc(format, "%s", reason);
    return nullptr;
}

/// The place of the pixels in the file, and how far apart its rows are; nothing when it is too short for
/// them.
bool FindRows(Scan& scan, FreeImageIO& io, fi_handle handle, long start)
{
    if (!IsSaneSize(scan.width, scan.height))
        return false;
    io.seek_proc(handle, 0, SEEK_END);
    const int64_t available = io.tell_proc(handle) - start - scan.offset;
    // Some programs fill each row up to whole words, others don't; no field tells.
    const int64_t filled = (scan.GetRowBytes() + 3) / 4 * 4;
    scan.rowBytes = filled * scan.height <= available ? filled : scan.GetRowBytes();
    io.seek_proc(handle, static_cast<long>(start + scan.offset), SEEK_SET);
    return scan.rowBytes * scan.height <= available;
}

/// Hands over the rows of the file from the upper one on.
template <class TakeRow> void ReadRows(const Scan& scan, FreeImageIO& io, fi_handle handle, TakeRow takeRow)
{
    std::vector<unsigned char> row(static_cast<size_t>(scan.rowBytes));
    for (int64_t y = 0; y < scan.height; ++y) {
        io.read_proc(row.data(), 1, static_cast<unsigned>(scan.rowBytes), handle);
        takeRow(y, row.data());
    }
}

FIBITMAP* LoadPixels(Scan scan, FreeImageIO& io, fi_handle handle, long start, int flags, int format)
{
    if (!FindRows(scan, io, handle, start))
        return Fail(format, "invalid image size");
    FIBITMAP* bitmap = FreeImage_AllocateT(scan.IsFine() ? FIT_RGB16 : FIT_BITMAP,
                                           static_cast<int>(scan.width), static_cast<int>(scan.height), 24,
                                           FI_RGBA_RED_MASK, FI_RGBA_GREEN_MASK, FI_RGBA_BLUE_MASK);
    if (!bitmap)
        return Fail(format, "DIB allocation failed");
    if (scan.pixelBytes == 0 || (flags & FIF_LOAD_NOPIXELS))
        return bitmap;
    const FineSamples samples(scan.IsFine() ? scan.bits : 0, 0,
                              [](float value) { return static_cast<uint16_t>(value * 65535 + 0.5f); });
    ReadRows(scan, io, handle, [&](int64_t y, const unsigned char* row) {
        unsigned char* const line = FreeImage_GetScanLine(bitmap, static_cast<int>(scan.height - 1 - y));
        if (scan.IsFine())
            UnpackFine(scan, samples, row, line);
        else
            UnpackBytes<3>(scan, row, line);
    });
    return bitmap;
}

// -- DPX

constexpr size_t dpxHeaderSize = 1664;
constexpr int64_t dpxMagic = 0x53445058;         // "SDPX"
constexpr int64_t dpxMagicReversed = 0x58504453; // "XPDS": all numbers have their lowest byte first
int dpxFormat = -1;

Header ReadDpxHeader(FreeImageIO& io, fi_handle handle)
{
    Header header(io, handle, dpxHeaderSize);
    if (header && header.GetLong(0) == dpxMagicReversed)
        header.SetLittleEndian();
    return header;
}

bool HasDpxColours(const Header& header)
{
    constexpr int rgb = 50;
    constexpr int rgba = 51;
    const int descriptor = header.GetByte(800);
    return descriptor == rgb || (descriptor == rgba && header.GetByte(803) == 8);
}

/// Also of a kind that is refused: another reader would take it for a camera's photo and show noise.
BOOL ValidateDpx(FreeImageIO* io, fi_handle handle)
{
    const Header header = ReadDpxHeader(*io, handle);
    return header && header.GetLong(0) == dpxMagic;
}

/// Null, or the reason why it cannot be read.
const char* DescribeDpx(FreeImageIO& io, fi_handle handle, Scan& scan)
{
    const Header header = ReadDpxHeader(io, handle);
    if (!header || header.GetLong(4) < int64_t{dpxHeaderSize})
        return "invalid dpx header";
    const int elements = header.GetShort(770);
    if (header.GetLong(0) != dpxMagic || elements < 1 || elements > 8 || !HasDpxColours(header))
        return "invalid dpx data";
    scan.offset = header.GetLong(4);
    scan.width = header.GetLong(772);
    scan.height = header.GetLong(776);
    scan.bits = header.GetByte(803);
    constexpr int filledFromBelow = 2;
    if (header.GetShort(804) != filledFromBelow)
        scan.lowestBit = scan.bits == 12 ? 4 : scan.bits == 10 ? 2 : 0;
    scan.isLittle = header.IsLittleEndian();
    if (scan.bits == 8)
        scan.pixelBytes = header.GetByte(800) == 51 ? 4 : 3;
    else if (scan.bits == 10)
        scan.pixelBytes = 4;
    else if (scan.bits == 12 || scan.bits == 16)
        scan.pixelBytes = 6;
    else if (scan.bits != 1 && scan.bits != 32 && scan.bits != 64) // these exist, and are black here
        return "invalid dpx data";
    return nullptr;
}

FIBITMAP* LoadDpx(FreeImageIO* io, fi_handle handle, int, int flags, void*)
{
    const long start = io->tell_proc(handle);
    Scan scan;
    const char* reason = DescribeDpx(*io, handle, scan);
    return reason ? Fail(dpxFormat, reason) : LoadPixels(scan, *io, handle, start, flags, dpxFormat);
}

// -- Cineon

constexpr size_t cineonHeaderSize = 1024;
constexpr int64_t cineonMagic = 0x802A5FD7;
int cineonFormat = -1;

BOOL ValidateCineon(FreeImageIO* io, fi_handle handle)
{
    const Header header(*io, handle, cineonHeaderSize);
    return header && header.GetLong(0) == cineonMagic && header.GetLong(4) >= int64_t{cineonHeaderSize};
}

const char* DescribeCineon(FreeImageIO& io, fi_handle handle, Scan& scan, int& packing)
{
    const Header header(io, handle, cineonHeaderSize);
    if (!header || header.GetLong(4) < int64_t{cineonHeaderSize})
        return "invalid cineon header";
    if (header.GetLong(0) != cineonMagic || header.GetByte(193) > 8)
        return "invalid cineon data";
    scan.offset = header.GetLong(4);
    scan.width = header.GetLong(200);
    scan.height = header.GetLong(204);
    scan.bits = 10;
    packing = header.GetByte(681);
    constexpr int leftJustified = 5;
    constexpr int rightJustified = 6;
    if (packing == leftJustified || packing == rightJustified) {
        scan.pixelBytes = 4;
        scan.lowestBit = packing == leftJustified ? 2 : 0;
    }
    return nullptr;
}

FIBITMAP* LoadCineon(FreeImageIO* io, fi_handle handle, int, int flags, void*)
{
    const long start = io->tell_proc(handle);
    Scan scan;
    int packing = 0;
    if (const char* reason = DescribeCineon(*io, handle, scan, packing))
        return Fail(cineonFormat, reason);
    FIBITMAP* bitmap = LoadPixels(scan, *io, handle, start, flags, cineonFormat);
    const bool isBlack = scan.pixelBytes == 0 && !(flags & FIF_LOAD_NOPIXELS);
    for (int64_t row = 0; bitmap && isBlack && row < scan.height; ++row)
        std::fprintf(stderr, "Don't understand packing value of %d.\n", packing);
    return bitmap;
}

// -- Registration

BOOL SupportsDepth(int depth)
{
    return depth == 1 || depth == 8 || depth == 24 || depth == 32;
}

BOOL SaveNothing(FreeImageIO*, FIBITMAP*, fi_handle, int, int, void*)
{
    return FALSE;
}

void InitDpx(Plugin* plugin, int format)
{
    dpxFormat = format;
    plugin->format_proc = [] { return "DPX"; };
    plugin->description_proc = [] { return "DPX image file format"; };
    plugin->extension_proc = [] { return "dpx"; };
    plugin->load_proc = LoadDpx;
    plugin->save_proc = SaveNothing;
    plugin->validate_proc = ValidateDpx;
    plugin->supports_export_bpp_proc = SupportsDepth;
}

void InitCineon(Plugin* plugin, int format)
{
    cineonFormat = format;
    plugin->format_proc = [] { return "CINEON"; };
    plugin->description_proc = [] { return "Cineon image file format"; };
    plugin->extension_proc = [] { return "cin"; };
    plugin->load_proc = LoadCineon;
    plugin->save_proc = SaveNothing;
    plugin->validate_proc = ValidateCineon;
    plugin->supports_export_bpp_proc = SupportsDepth;
}

} // namespace

bool RegisterFilmScans()
{
    FreeImage_RegisterLocalPlugin(InitCineon);
    FreeImage_RegisterLocalPlugin(InitDpx);
    return true;
}

bool ReadFilmScan(const std::string& path, int width, int height, MediaFrameBuffer::Format format,
                  unsigned char* pixels)
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
    if (!file)
        return false;
    FreeImageIO io{};
    io.read_proc = [](void* buffer, unsigned size, unsigned count, fi_handle handle) {
        return static_cast<unsigned>(std::fread(buffer, size, count, static_cast<std::FILE*>(handle)));
    };
    io.seek_proc = [](fi_handle handle, long offset, int origin) {
        return std::fseek(static_cast<std::FILE*>(handle), offset, origin);
    };
    io.tell_proc = [](fi_handle handle) { return std::ftell(static_cast<std::FILE*>(handle)); };
    Scan scan;
    int packing = 0;
    if (DescribeDpx(io, file.get(), scan)) {
        std::rewind(file.get());
        if (DescribeCineon(io, file.get(), scan, packing))
            return false;
    }
    const auto kept = scan.IsFine() ? MediaFrameBuffer::Format::BgrHalf : MediaFrameBuffer::Format::Bgrx8;
    if (format != kept || scan.width != width || scan.height != height || scan.pixelBytes == 0 ||
        !FindRows(scan, io, file.get(), 0))
        return false;
    const FineSamples samples(scan.IsFine() ? scan.bits : 0, 2, [](float value) { return ToHalf(value); });
    ReadRows(scan, io, file.get(), [&](int64_t, const unsigned char* row) {
        if (scan.IsFine())
            UnpackFine(scan, samples, row, pixels);
        else
            UnpackBytes<4>(scan, row, pixels);
        pixels += ptrdiff_t{width} * BytesPerPixel(format);
    });
    return true;
}
