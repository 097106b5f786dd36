#pragma once

#include "common/foundations/EncryptionKeys.h"
#include "widgets/media/ImageFile.h"
#include "widgets/media/MediaFrameBuffer.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

bool IsExrFile(const std::string& path); ///< by its first bytes
bool IsExrData(std::string_view data);

/// Channels of an EXR file that are shown together.
struct ExrLayer {
    std::string name;                  ///< "Default" for the plain red, green and blue
    std::vector<std::string> channels; ///< shown as grey, or as red, green, blue and alpha
    int part = 0;
};

/// A rectangle in the pixel coordinates of an EXR file, which count from the upper left.
struct ExrWindow {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    bool operator==(const ExrWindow&) const = default;
};

/// Where the frames of a sequence lie. A renderer may store only the part of each frame that has something in
/// it, or more than the picture, so the frames differ in size and place, and still belong on the same canvas.
struct ExrCanvas {
    ExrWindow display; ///< the same in all frames that belong on it
    ExrWindow shown;   ///< the same without overscan, so that films of the shot fit over it
};

/// An OpenEXR file of any build: rows or tiles, one part or several. FreeImage must never get one,
/// since it crashes on pictures with overscan. One thread at a time; nothing is thrown.
class ExrFile
{
public:
    /// Reads the headers. Null when it is no EXR file or a damaged one. With keys it is deciphered first.
    static std::unique_ptr<ExrFile> Open(const std::string& path,
                                         const std::optional<EncryptionKeys>& keys = {});
    static std::unique_ptr<ExrFile> OpenData(std::string data);
    ~ExrFile();

    /// At least one: "Default" first, the others in the order of the header.
    const std::vector<ExrLayer>& GetLayers() const { return layers; }
    int GetMainLayer() const; ///< the one that stands for the file, in a thumbnail or a sequence

    /// The layer's data window as 32-bit floats, with alpha when it has four channels. Empty when the pixels
    /// are damaged.
    Image ReadLayer(int index);

    ExrCanvas GetCanvas() const; ///< of a sequence that begins with this file
    /// Reads the main layer as a frame of that sequence, black where it has no pixels. The format is Bgrx8,
    /// BgrHalf or RgbFloat; the upper row comes first and the rows have no padding. False when the file is
    /// damaged or belongs on another canvas.
    bool ReadFrame(const ExrCanvas& canvas, MediaFrameBuffer::Format format, unsigned char* pixels);
    Image ReadFrame(const ExrCanvas& canvas); ///< the same as a bitmap of floats

private:
    struct Source;
    explicit ExrFile(std::unique_ptr<Source> source);
    template <class MakeStream> static std::unique_ptr<ExrFile> OpenStream(MakeStream makeStream);
    Image ReadBitmap(const ExrLayer& layer, const ExrWindow& window, bool withAlpha);

    std::unique_ptr<Source> source;
    std::vector<ExrLayer> layers;
};
