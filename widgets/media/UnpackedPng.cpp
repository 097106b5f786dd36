#include "widgets/media/UnpackedPng.h"

#include <libdeflate.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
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
    constexpr size_t mostBytes = 64 << 20; // of larger ones, fresh memory costs more than is won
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

/// As one chunk, whose stream stores them as they are, in blocks with a head each. False unless there are
/// exactly as many as there should be.
bool AppendPixels(std::string& file, std::string_view packed, size_t size)
{
    constexpr std::string_view beginning = "IDAT\x78\x01"; // the chunk's name, and the stream's two marks
    constexpr size_t mostInBlock = 0xffff;
    constexpr size_t blockHead = 5;
    const size_t blocks = (size + mostInBlock - 1) / mostInBlock;
    const size_t length = beginning.size() - nameSize + blocks * blockHead + size + numberSize;
    AppendNumber(file, length);
    const size_t start = file.size();
    file += beginning;
    file.resize(start + nameSize + length - numberSize);

    // They are unpacked at the end of their place, and moved forward from there: a second place would cost
    // more time than the unpacking does.
    char* source = file.data() + file.size() - size;
    const std::unique_ptr<libdeflate_decompressor, void (*)(libdeflate_decompressor*)> decompressor(
        libdeflate_alloc_decompressor(), &libdeflate_free_decompressor);
    if (!decompressor || libdeflate_zlib_decompress(decompressor.get(), packed.data(), packed.size(), source,
                                                    size, nullptr) != LIBDEFLATE_SUCCESS)
        return false;
    const uint32_t sum = libdeflate_adler32(1, source, size);
    char* target = file.data() + start + beginning.size();
    for (size_t left = size; left > 0;) {
        const size_t count = std::min(left, mostInBlock);
        left -= count;
        const char head[blockHead] = {left == 0, static_cast<char>(count), static_cast<char>(count >> 8),
                                      static_cast<char>(~count), static_cast<char>(~count >> 8)};
        target = std::copy_n(head, blockHead, target);
        std::memmove(target, source, count);
        target += count;
        source += count;
    }
    AppendNumber(file, sum);
    AppendNumber(file, libdeflate_crc32(0, file.data() + start, file.size() - start));
    return true;
}

} // namespace

std::string UnpackPng(std::string_view file)
{
    constexpr std::string_view signature = "\x89PNG\r\n\x1a\n";
    if (!file.starts_with(signature))
        return {};
    std::string result(signature);
    std::string packed;
    packed.reserve(file.size());
    size_t size = 0;
    for (size_t place = signature.size(); place + chunkFrame <= file.size();) {
        const size_t length = ReadNumber(file, place);
        if (length > file.size() - place - chunkFrame)
            return {};
        const std::string_view name = file.substr(place + numberSize, nameSize);
        const std::string_view content = file.substr(place + numberSize + nameSize, length);
        if (name == "IHDR")
            size = CountPixelBytes(content);
        if (size == 0)
            return {};
        if (name == "IDAT") {
            packed += content;
        } else {
            if (!packed.empty()) {
                result.reserve(result.size() + size + size / 1000 + file.size() - place + chunkFrame);
                if (!AppendPixels(result, packed, size))
                    return {};
                packed.clear();
            }
            result += file.substr(place, length + chunkFrame);
        }
        place += length + chunkFrame;
    }
    return packed.empty() ? result : "";
}

std::string ReadPngProfile(std::string_view file)
{
    constexpr size_t signatureSize = 8;
    constexpr size_t mostBytes = 4 << 20; // a screen's takes a few hundred
    for (size_t place = signatureSize; place + chunkFrame <= file.size();) {
        const size_t length = ReadNumber(file, place);
        const std::string_view name = file.substr(place + numberSize, nameSize);
        const std::string_view content = file.substr(place + numberSize + nameSize, length);
        const size_t endOfTitle = name == "iCCP" ? content.find('\0') : std::string_view::npos;
        if (name == "IDAT" || length > file.size() - place - chunkFrame)
            return {};
        if (endOfTitle != std::string_view::npos && endOfTitle + 2 <= content.size()) {
            const std::string_view packed = content.substr(endOfTitle + 2); // behind the kind of packing
            std::string profile(std::min(mostBytes, packed.size() * 1100), '\0');
            size_t size = 0;
            const std::unique_ptr<libdeflate_decompressor, void (*)(libdeflate_decompressor*)> decompressor(
                libdeflate_alloc_decompressor(), &libdeflate_free_decompressor);
            if (!decompressor ||
                libdeflate_zlib_decompress(decompressor.get(), packed.data(), packed.size(), profile.data(),
                                           profile.size(), &size) != LIBDEFLATE_SUCCESS)
                return {};
            profile.resize(size);
            return profile;
        }
        place += length + chunkFrame;
    }
    return {};
}
