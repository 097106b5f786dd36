#include "widgets/media/ExrFile.h"

#include "common/foundations/Files.h"
#include "common/foundations/MediaCipher.h"
#include "common/foundations/Text.h"
#include "widgets/media/ExrLayers.h"
#include "widgets/media/FloatSamples.h"

#include <FreeImage.h>
#include <OpenEXR/ImfChannelList.h>
#include <OpenEXR/ImfFrameBuffer.h>
#include <OpenEXR/ImfHeader.h>
#include <OpenEXR/ImfInputPart.h>
#include <OpenEXR/ImfMultiPartInputFile.h>
#include <OpenEXR/ImfRgbaFile.h>
#include <OpenEXR/ImfStdIO.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <exception>
#include <fstream>
#include <type_traits>

using Format = MediaFrameBuffer::Format;
using Imath::half;

bool IsExrData(std::string_view data)
{
    return data.starts_with("\x76\x2f\x31\x01");
}

bool IsExrFile(const std::string& path)
{
    std::array<char, 4> start{};
    return IsReadable(path) && std::ifstream(path, std::ios::binary).read(start.data(), start.size()) &&
           IsExrData({start.data(), start.size()});
}

namespace
{

/// The library has made sure that the corners are in order and that their distances fit.
ExrWindow ToWindow(const Imath::Box2i& box)
{
    return {box.min.x, box.min.y, box.max.x - box.min.x + 1, box.max.y - box.min.y + 1};
}

bool IsOfSaneSize(const ExrWindow& window)
{
    return IsSaneSize(window.width, window.height);
}

/// What a conversion makes of each of the 65536 half floats.
template <auto convert> const auto& GetHalfTable()
{
    static const auto table = [] {
        std::vector<decltype(convert(0.0f))> values(1 << 16);
        for (size_t bits = 0; bits < values.size(); ++bits)
            values[bits] = convert(half(half::FromBits, static_cast<uint16_t>(bits)));
        return values;
    }();
    return table;
}

/// A function that converts one sample.
template <auto convert, class Sample> auto GetConversion()
{
    if constexpr (std::is_same_v<Sample, half>)
        return [table = GetHalfTable<convert>().data()](half sample) { return table[sample.bits()]; };
    else
        return [](float sample) { return convert(sample); };
}

/// Pixels of red, green, blue and alpha become those of a frame.
template <class Sample> void ConvertRow(const Sample* source, int count, Format format, unsigned char* target)
{
    if (format == Format::Bgrx8) {
        const auto toByte = GetConversion<ToByte, Sample>();
        for (int x = 0; x < count; ++x, source += 4, target += 4) {
            const uint32_t pixel = toByte(source[2]) | toByte(source[1]) << 8 | toByte(source[0]) << 16;
            std::memcpy(target, &pixel, sizeof(pixel));
        }
    } else if (format == Format::BgrHalf) {
        const auto toHalf = GetConversion<ToHalf, Sample>();
        for (int x = 0; x < count; ++x, source += 4, target += 6) {
            const uint16_t pixel[] = {toHalf(source[2]), toHalf(source[1]), toHalf(source[0])};
            std::memcpy(target, pixel, sizeof(pixel));
        }
    } else {
        const int channels = format == Format::RgbaFloat ? 4 : 3;
        auto* floats = reinterpret_cast<float*>(target);
        for (int x = 0; x < count; ++x, source += 4)
            floats = std::transform(source, source + channels, floats, ToFinite);
    }
}

/// Memory that a window of the file is read into.
struct Target {
    ExrWindow window;
    Format format;
    unsigned char* top; ///< the upper row
    ptrdiff_t pitch;    ///< to the row below it

    /// Takes what lies within the window of some rows of four samples a pixel.
    template <class Sample> void Take(const ExrWindow& rows, const Sample* samples) const
    {
        const int left = std::max(rows.x, window.x);
        const int right = std::min(rows.x + rows.width, window.x + window.width);
        const int bottom = std::min(rows.y + rows.height, window.y + window.height);
        for (int y = std::max(rows.y, window.y); y < bottom && left < right; ++y)
            ConvertRow(samples + (ptrdiff_t{y - rows.y} * rows.width + left - rows.x) * 4, right - left,
                       format, top + (y - window.y) * pitch + (left - window.x) * BytesPerPixel(format));
    }
};

/// A few rows at a time, which stay in the processor's cache until they are converted.
template <class Sample> void ReadChannels(Imf::InputPart& part, const ExrLayer& layer, const Target& target)
{
    constexpr int rowsAtOnce = 32;
    constexpr Imf::PixelType type = std::is_same_v<Sample, half> ? Imf::HALF : Imf::FLOAT;
    constexpr size_t pixelSize = 4 * sizeof(Sample);
    const ExrWindow data = ToWindow(part.header().dataWindow());
    std::vector<Sample> samples(static_cast<size_t>(data.width) * rowsAtOnce * 4, Sample(0));
    for (int done = 0; done < data.height; done += rowsAtOnce) {
        const ExrWindow rows{data.x, data.y + done, data.width, std::min(rowsAtOnce, data.height - done)};
        Imf::FrameBuffer buffer;
        for (size_t channel = 0; channel < layer.channels.size(); ++channel)
            buffer.insert(layer.channels[channel],
                          Imf::Slice::Make(type, samples.data() + channel, Imath::V2i(rows.x, rows.y),
                                           rows.width, rows.height, pixelSize, pixelSize * rows.width));
        part.setFrameBuffer(buffer);
        part.readPixels(rows.y, rows.y + rows.height - 1);
        if (layer.channels.size() == 1) {
            for (size_t at = 0; at < samples.size(); at += 4)
                samples[at + 1] = samples[at + 2] = samples[at];
        }
        target.Take(rows, samples.data());
    }
}

/// Only the library's reader of whole pixels turns brightness and colour differences into colours.
void ReadLuminanceAndChroma(Imf::IStream& stream, const Target& target)
{
    const uint64_t place = stream.tellg(); // the other reader counts on it
    stream.seekg(0);
    Imf::RgbaInputFile file(stream);
    const ExrWindow data = ToWindow(file.dataWindow());
    std::vector<Imf::Rgba> row(static_cast<size_t>(data.width));
    file.setFrameBuffer(row.data() - data.x, 1, 0);
    for (int y = data.y; y < data.y + data.height; ++y) {
        file.readPixels(y);
        target.Take({data.x, y, data.width, 1}, &row[0].r);
    }
    stream.seekg(place);
}

} // namespace

struct ExrFile::Source {
    explicit Source(std::unique_ptr<Imf::IStream> opened) : stream(std::move(opened)), file(*stream) {}

    bool Read(const ExrLayer& layer, const Target& target)
    {
        try {
            const Imf::ChannelList& channels = file.header(layer.part).channels();
            const auto isHalf = [&](const std::string& name) { return channels[name].type == Imf::HALF; };
            Imf::InputPart part(file, layer.part);
            if (IsLuminanceAndChroma(layer))
                ReadLuminanceAndChroma(*stream, target);
            else if (std::all_of(layer.channels.begin(), layer.channels.end(), isHalf))
                ReadChannels<half>(part, layer, target);
            else
                ReadChannels<float>(part, layer, target);
            return true;
        } catch (const std::exception&) {
            stream->clear(); // another layer may be whole
            return false;
        }
    }
    ExrWindow GetDataWindow(const ExrLayer& layer) const
    {
        return ToWindow(file.header(layer.part).dataWindow());
    }

    const std::unique_ptr<Imf::IStream> stream;
    Imf::MultiPartInputFile file;
};

// -- Opening

/// Throws unless the stream holds all attributes. The library takes up to 2 GB for each before it looks.
static void CheckHeaders(Imf::IStream& stream)
{
    std::array<char, 4096> buffer;
    const auto readText = [&] {
        size_t length = 0;
        do
            stream.read(buffer.data(), 1);
        while (buffer[0] != '\0' && ++length);
        return length;
    };
    const auto readNumber = [&] {
        int32_t number = 0;
        stream.read(reinterpret_cast<char*>(&number), sizeof(number));
        return number;
    };
    stream.seekg(sizeof(int32_t)); // behind the mark of the format
    constexpr int severalParts = 0x1000;
    const bool hasSeveralParts = readNumber() & severalParts;
    bool isEmpty = false;
    do {
        for (isEmpty = true; readText() > 0; isEmpty = false) {
            readText(); // the type
            int left = readNumber();
            for (int count = 0; left > 0; left -= count) {
                count = std::min(left, static_cast<int>(buffer.size()));
                stream.read(buffer.data(), count);
            }
        }
    } while (hasSeveralParts && !isEmpty);
    stream.seekg(0);
}

ExrFile::ExrFile(std::unique_ptr<Source> opened) : source(std::move(opened))
{
    for (int part = 0; part < source->file.parts(); ++part) {
        const Imf::Header& header = source->file.header(part);
        if (!IsOfSaneSize(ToWindow(header.dataWindow())))
            continue;
        std::vector<std::string> channels;
        for (auto channel = header.channels().begin(); channel != header.channels().end(); ++channel)
            channels.emplace_back(channel.name());
        AddExrLayers(layers, part, header.hasName() ? header.name() : "", channels);
    }
    for (ExrLayer& layer : layers)
        layer.name = ToValidUtf8(layer.name);
}

ExrFile::~ExrFile() = default;

template <class MakeStream> std::unique_ptr<ExrFile> ExrFile::OpenStream(MakeStream makeStream)
{
    [[maybe_unused]] static const bool isLimited = [] {
        Imf::Header::setMaxImageSize(longestPictureSide, longestPictureSide);
        Imf::Header::setMaxTileSize(longestPictureSide, longestPictureSide);
        return true;
    }();
    try {
        auto stream = makeStream();
        CheckHeaders(*stream);
        std::unique_ptr<ExrFile> file(new ExrFile(std::make_unique<Source>(std::move(stream))));
        return file->layers.empty() ? nullptr : std::move(file);
    } catch (const std::exception&) {
        return nullptr;
    }
}

std::unique_ptr<ExrFile> ExrFile::Open(const std::string& path, const std::optional<EncryptionKeys>& keys)
{
    if (keys)
        return OpenData(MediaCipher(*keys).DecryptFile(path).value_or(""));
    if (!IsExrFile(path))
        return nullptr;
    return OpenStream([&] { return std::make_unique<Imf::StdIFStream>(path.c_str()); });
}

std::unique_ptr<ExrFile> ExrFile::OpenData(std::string data)
{
    if (!IsExrData(data))
        return nullptr;
    return OpenStream([&] {
        auto stream = std::make_unique<Imf::StdISStream>();
        stream->str(data);
        return stream;
    });
}

int ExrFile::GetMainLayer() const
{
    const auto getRank = [](const ExrLayer& layer) {
        // The last one is what Blender has put together from its layers, which are finished pictures, too.
        if (layer.name == "Default" || layer.name == "Y" || layer.name == "Composite")
            return 4;
        if (layer.channels.size() < 3)
            return 0;
        if (HasAxes(layer.channels))
            return 1;
        return IsOfFinishedPicture(layer.channels[0]) ? 3 : 2;
    };
    return static_cast<int>(std::ranges::max_element(layers, {}, getRank) - layers.begin());
}

// -- Pixels

Image ExrFile::ReadBitmap(const ExrLayer& layer, const ExrWindow& window, bool withAlpha)
{
    Image bitmap(FreeImage_AllocateT(withAlpha ? FIT_RGBAF : FIT_RGBF, window.width, window.height));
    if (!bitmap || !source->Read(layer, {window, withAlpha ? Format::RgbaFloat : Format::RgbFloat,
                                         FreeImage_GetScanLine(bitmap.get(), window.height - 1),
                                         -ptrdiff_t{FreeImage_GetPitch(bitmap.get())}}))
        return {};
    return bitmap;
}

Image ExrFile::ReadLayer(int index)
{
    const ExrLayer& layer = layers[static_cast<size_t>(index)];
    return ReadBitmap(layer, source->GetDataWindow(layer), layer.channels.size() == 4);
}

ExrCanvas ExrFile::GetCanvas() const
{
    const Imf::Header& header = source->file.header(layers[static_cast<size_t>(GetMainLayer())].part);
    const ExrWindow display = ToWindow(header.displayWindow());
    return {display, IsOfSaneSize(display) ? display : ToWindow(header.dataWindow())};
}

bool ExrFile::ReadFrame(const ExrCanvas& canvas, Format format, unsigned char* pixels)
{
    if (GetCanvas().display != canvas.display)
        return false;
    const ExrLayer& layer = layers[static_cast<size_t>(GetMainLayer())];
    const ptrdiff_t pitch = ptrdiff_t{canvas.shown.width} * BytesPerPixel(format);
    if (source->GetDataWindow(layer) != canvas.shown)
        std::memset(pixels, 0, static_cast<size_t>(pitch * canvas.shown.height));
    return source->Read(layer, {canvas.shown, format, pixels, pitch});
}

Image ExrFile::ReadFrame(const ExrCanvas& canvas)
{
    if (GetCanvas().display != canvas.display)
        return {};
    return ReadBitmap(layers[static_cast<size_t>(GetMainLayer())], canvas.shown, false);
}
