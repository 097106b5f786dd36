// EXR files for tests, whose samples tell their channel and their place.
#pragma once

#include <OpenEXR/ImfChannelList.h>
#include <OpenEXR/ImfFrameBuffer.h>
#include <OpenEXR/ImfHeader.h>
#include <OpenEXR/ImfMultiPartOutputFile.h>
#include <OpenEXR/ImfOutputPart.h>
#include <OpenEXR/ImfPartType.h>
#include <OpenEXR/ImfTiledOutputPart.h>

#include <deque>
#include <string>
#include <vector>

struct ExrPart {
    std::vector<std::string> channels = {"R", "G", "B"};
    Imath::Box2i data{{0, 0}, {99, 69}}; ///< which is the display window as well
    Imf::PixelType type = Imf::HALF;
    Imf::Compression compression = Imf::ZIP_COMPRESSION;
    bool isTiled = false;
    Imf::LineOrder order = Imf::INCREASING_Y;
    std::string name = "rgba";
};

/// The sample of the channel with that place in ExrPart::channels. Half floats hold it exactly.
inline float GetExrSample(int channel, int x, int y)
{
    return static_cast<float>(channel) / 2 + static_cast<float>(x + 2 * y + 40) / 256;
}

inline void WriteExrPart(Imf::MultiPartOutputFile& file, int index, const ExrPart& part)
{
    std::deque<std::vector<float>> floats;
    std::deque<std::vector<Imath::half>> halves;
    Imf::FrameBuffer buffer;
    for (size_t channel = 0; channel < part.channels.size(); ++channel) {
        std::vector<float>& samples = floats.emplace_back();
        for (int y = part.data.min.y; y <= part.data.max.y; ++y) {
            for (int x = part.data.min.x; x <= part.data.max.x; ++x)
                samples.push_back(GetExrSample(static_cast<int>(channel), x, y));
        }
        const void* data = samples.data();
        if (part.type == Imf::HALF)
            data = halves.emplace_back(samples.begin(), samples.end()).data();
        buffer.insert(part.channels[channel], Imf::Slice::Make(part.type, data, part.data));
    }
    if (part.isTiled) {
        Imf::TiledOutputPart tiles(file, index);
        tiles.setFrameBuffer(buffer);
        tiles.writeTiles(0, tiles.numXTiles() - 1, 0, tiles.numYTiles() - 1);
    } else {
        Imf::OutputPart rows(file, index);
        rows.setFrameBuffer(buffer);
        rows.writePixels(part.data.size().y + 1);
    }
}

inline std::string WriteExr(const std::string& path, const std::vector<ExrPart>& parts)
{
    std::vector<Imf::Header> headers;
    for (const ExrPart& part : parts) {
        Imf::Header& header = headers.emplace_back(ExrPart().data, part.data);
        header.compression() = part.compression;
        header.lineOrder() = part.order;
        header.setName(part.name);
        header.setType(part.isTiled ? Imf::TILEDIMAGE : Imf::SCANLINEIMAGE);
        if (part.isTiled)
            header.setTileDescription({24, 20});
        for (const std::string& channel : part.channels)
            header.channels().insert(channel, Imf::Channel(part.type));
    }
    Imf::MultiPartOutputFile file(path.c_str(), headers.data(), static_cast<int>(headers.size()));
    for (size_t index = 0; index < parts.size(); ++index)
        WriteExrPart(file, static_cast<int>(index), parts[index]);
    return path;
}
