#include "widgets/media/UnpackedPng.h"

#include <libdeflate.h>

#include <cstdint>
#include <iterator>
#include <memory>

// A PNG file is a signature and a row of chunks: the length of the content, a name, the content, a checksum.
// The contents of all chunks "IDAT" together are one zlib stream.

namespace
{

constexpr size_t numberSize = 4;
constexpr size_t nameSize = 4;
constexpr size_t chunkFrame = numberSize + nameSize + numberSize;

size_t ReadNumber(std::string_view data, size_t place)
{
    size_t number = 0;
    for (const char byte : data.substr(place, numberSize))
        number = number << 8 | static_cast<unsigned char>(byte);
    return number;
}

void AppendNumber(std::string& data, size_t number)
{
    for (const int shift : {24, 16, 8, 0})
        data += static_cast<char>(number >> shift);
}

/// Of all rows, each with a byte that tells its filter. 0 for what is not unpacked here.
size_t CountPixelBytes(std::string_view header)
{
    constexpr size_t headerSize = 13;
    constexpr size_t mostBytes = 256 << 20;              // beside the picture itself
    constexpr size_t channels[] = {1, 0, 3, 1, 2, 0, 4}; // by the kind of the colours
    if (header.size() != headerSize)
        return 0;
    const size_t depth = static_cast<unsigned char>(header[8]);
    const size_t colours = static_cast<unsigned char>(header[9]);
    const bool isInterlaced = header[12] != 0;
    if (colours >= std::size(channels) || isInterlaced)
        return 0;
    const size_t row = 1 + (ReadNumber(header, 0) * channels[colours] * depth + 7) / 8;
    const size_t height = ReadNumber(header, numberSize);
    return height <= mostBytes / row ? row * height : 0;
}

/// Empty unless there are exactly as many bytes as there should be.
std::string Unpack(std::string_view packed, size_t size)
{
    const std::unique_ptr<libdeflate_decompressor, void (*)(libdeflate_decompressor*)> decompressor(
        libdeflate_alloc_decompressor(), &libdeflate_free_decompressor);
    std::string data(size, '\0');
    const bool isWhole =
        decompressor && libdeflate_zlib_decompress(decompressor.get(), packed.data(), packed.size(),
                                                   data.data(), size, nullptr) == LIBDEFLATE_SUCCESS;
    return isWhole ? data : "";
}

/// As one chunk, whose stream stores them as they are.
void AppendPixels(std::string& file, std::string_view pixels)
{
    const std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor*)> storer(
        libdeflate_alloc_compressor(0), &libdeflate_free_compressor);
    std::string chunk = "IDAT";
    chunk.resize(nameSize + libdeflate_zlib_compress_bound(storer.get(), pixels.size()));
    const size_t length = libdeflate_zlib_compress(storer.get(), pixels.data(), pixels.size(),
                                                   &chunk[nameSize], chunk.size() - nameSize);
    chunk.resize(nameSize + length);
    AppendNumber(file, length);
    file += chunk;
    AppendNumber(file, libdeflate_crc32(0, chunk.data(), chunk.size()));
}

} // namespace

std::string UnpackPng(std::string_view file)
{
    constexpr std::string_view signature = "\x89PNG\r\n\x1a\n";
    if (!file.starts_with(signature))
        return {};
    std::string result(signature);
    std::string packed;
    size_t size = 0;
    for (size_t place = signature.size(); place + chunkFrame <= file.size();) {
        const size_t length = ReadNumber(file, place);
        if (length > file.size() - place - chunkFrame)
            return {};
        const std::string_view name = file.substr(place + numberSize, nameSize);
        const std::string_view content = file.substr(place + numberSize + nameSize, length);
        if (name == "IHDR")
            size = CountPixelBytes(content);
        if (name == "IDAT") {
            packed += content;
        } else {
            if (!packed.empty()) {
                const std::string pixels = Unpack(packed, size);
                if (pixels.empty())
                    return {};
                AppendPixels(result, pixels);
                packed.clear();
            }
            result += file.substr(place, length + chunkFrame);
        }
        place += length + chunkFrame;
    }
    return packed.empty() ? result : "";
}
